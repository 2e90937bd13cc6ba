import type { ReactNode } from "react";
import { table, tableFrame } from "./tableStyles";

export const SalesTable = ({ heads, children }: { heads: readonly string[]; children: ReactNode }) => (
  <div className={tableFrame}>
    <table className={table}>
      <thead>
        <tr>
          {heads.map((head) => (
            <th key={head}>{head}</th>
          ))}
        </tr>
      </thead>
      <tbody>{children}</tbody>
    </table>
  </div>
);
