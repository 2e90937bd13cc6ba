import { ChevronRight } from "lucide-react";
import { formatAmount, tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { figuresTable, nameCell } from "@/ui/tables/tableStyles";
import { shareText } from "../amounts";
import type { CategoryGroupRow } from "./categorySales";

interface CategorySalesTableProps {
  rows: readonly CategoryGroupRow[];
  totalRevenue: number;
  onChoose: (row: CategoryGroupRow) => void;
}

export function CategorySalesTable({ rows, totalRevenue, onChoose }: CategorySalesTableProps) {
  if (rows.length === 0) return <p className="p-4 text-sm text-muted">{tr("Aucune vente sur la période.")}</p>;

  return (
    <table className={figuresTable}>
      <thead>
        <tr>
          <th>#</th>
          <th>{tr("Catégorie")}</th>
          <th>{tr("Produits")}</th>
          <th>{tr("Qte")}</th>
          <th>{tr("CA")}</th>
          <th>{tr("% CA")}</th>
          <th aria-hidden />
        </tr>
      </thead>
      <tbody>
        {rows.map((row, index) => {
          const canOpen = row.categoryIds.length > 0;

          return (
            <tr
              key={row.key}
              onClick={canOpen ? () => onChoose(row) : undefined}
              className={cn(canOpen && "cursor-pointer can-hover:bg-surface-2")}
            >
              <td className="text-muted">{index + 1}</td>
              <td className={nameCell}>{row.label}</td>
              <td>{row.products}</td>
              <td>{row.quantity}</td>
              <td>{formatAmount(row.revenue)}</td>
              <td>{shareText(row.revenue, totalRevenue)}</td>
              <td className="w-12">
                {canOpen && (
                  <button
                    type="button"
                    aria-label={`${tr("Voir les produits")} : ${row.label}`}
                    className="focus-halo flex size-11 items-center justify-center rounded-md text-muted"
                  >
                    <ChevronRight aria-hidden size={18} className="rtl:-scale-x-100" />
                  </button>
                )}
              </td>
            </tr>
          );
        })}
      </tbody>
    </table>
  );
}
