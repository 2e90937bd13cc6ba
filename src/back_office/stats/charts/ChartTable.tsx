/** The figures of a chart for whoever hears the screen instead of seeing it. */
export const ChartTable = ({
  title,
  rows,
}: {
  title: string;
  rows: ReadonlyArray<readonly [label: string, ...values: string[]]>;
}) => (
  <table className="sr-only">
    <caption>{title}</caption>
    <tbody>
      {rows.map(([label, ...values]) => (
        <tr key={label}>
          <th scope="row">{label}</th>
          {values.map((value, index) => (
            <td key={index}>{value}</td>
          ))}
        </tr>
      ))}
    </tbody>
  </table>
);
