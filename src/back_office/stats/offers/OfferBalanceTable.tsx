import { formatMoney, tr } from "@/i18n";
import { ds, EmptyState, Panel } from "@/ui/kit";
import { figuresTable, nameCell } from "@/ui/tables/tableStyles";
import type { OfferBalanceRow } from "../data/statsService";

interface OfferBalanceTableProps {
  title: string;
  hint?: string;
  emptyTitle: string;
  /** The header of the first column. */
  label: string;
  rows: ReadonlyArray<OfferBalanceRow & { key: string; name: string }>;
}

export const formatRoi = (roi: number | null): string =>
  roi === null ? "—" : `${(Math.round(roi * 10) / 10).toFixed(1).replace(".", ",")}x`;

export const OfferBalanceTable = ({ title, hint, emptyTitle, label, rows }: OfferBalanceTableProps) => (
  <Panel as="section" padding="none" className="min-w-0">
    <div className="px-4 py-3">
      <h2 className={ds.text.sectionTitle}>{title}</h2>
      {hint && <p className="text-sm text-muted">{hint}</p>}
    </div>
    {rows.length === 0 ? (
      <EmptyState compact title={emptyTitle} />
    ) : (
      <div className="overflow-x-auto">
        <table className={figuresTable}>
          <thead>
            <tr>
              <th>{label}</th>
              <th>{tr("Utilis.")}</th>
              <th>{tr("CA généré")}</th>
              <th>{tr("Coût")}</th>
              <th>{tr("Rentab.")}</th>
            </tr>
          </thead>
          <tbody>
            {rows.map(({ key, name, uses, revenue, cost, roi }) => (
              <tr key={key}>
                <td className={nameCell}>{name}</td>
                <td>{uses}</td>
                <td>{formatMoney(revenue)}</td>
                <td>{formatMoney(cost)}</td>
                <td className="font-semibold">{formatRoi(roi)}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    )}
  </Panel>
);
