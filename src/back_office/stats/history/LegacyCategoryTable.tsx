/*
 * Shows sales by category in a table whose rows unfold into their products. The groups come ready
 * made and sorted, and the table keeps just the name of the open one. Shares are computed by
 * shareOf against the total passed in, for categories and products alike, so the shares of the
 * products add up to that of their category, rounding aside.
 */
import { ChevronRight } from "lucide-react";
import { Fragment, useState } from "react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { table, tableFrame } from "@/ui/tables/tableStyles";
import type { LegacyCategoryGroup } from "./comparison";

interface LegacyCategoryTableProps {
  categories: readonly LegacyCategoryGroup[];
  money: (amount: number) => string;
  total: number;
}

/**
 * A total of zero gives a dash, as the division would print NaN. 25 of 200 gives "12.5 %".
 */
export const shareOf = (amount: number, total: number): string =>
  total === 0 ? "—" : `${((amount / total) * 100).toFixed(1)} %`;
/**
 * Has to be on the header cell and on the body cells of a column alike, or the columns would shift
 * on narrow screens.
 */
const wide = "max-sm:hidden";

export function LegacyCategoryTable({ categories, money, total }: LegacyCategoryTableProps) {
  // Holds one name, so opening a category closes the one before. Names must be unique among the
  // categories, which groupLegacyProducts ensures by grouping on them.
  const [open, setOpen] = useState<string>();

  // The click is handled on the row; the button has no handler, and its click, from the keyboard
  // too, bubbles up to the row. Product keys include the index because two products may share a
  // name. A unit price of zero or none shows a dash.
  return (
    <section className={tableFrame}>
      <h2 className={cn(ds.text.sectionTitle, "px-4 pt-4 pb-2")}>{tr("Ventes par catégorie et par article")}</h2>
      <table className={cn(table, "tabular-nums")}>
        <thead>
          <tr>
            <th>{tr("Catégorie / article")}</th>
            <th>{tr("Qté")}</th>
            <th className={wide}>{tr("Prix unitaire")}</th>
            <th>{tr("CA")}</th>
            <th className={wide}>{tr("Part")}</th>
          </tr>
        </thead>
        <tbody>
          {categories.map(({ name, quantity, revenue, products }) => (
            <Fragment key={name}>
              <tr
                onClick={() => setOpen(open === name ? undefined : name)}
                className="cursor-pointer font-semibold can-hover:bg-surface-2"
              >
                <td>
                  <button
                    type="button"
                    aria-expanded={open === name}
                    className="focus-halo flex min-h-11 items-center gap-2 rounded-sm text-start"
                  >
                    <ChevronRight
                      aria-hidden
                      size={16}
                      className={cn("shrink-0 transition-transform", open === name ? "rotate-90" : "rtl:-scale-x-100")}
                    />
                    {name}
                  </button>
                </td>
                <td>{quantity}</td>
                <td aria-hidden className={wide} />
                <td>{money(revenue)}</td>
                <td className={wide}>{shareOf(revenue, total)}</td>
              </tr>
              {open === name &&
                products.map((product, index) => (
                  <tr key={`${product.name} ${index}`} className="text-muted">
                    <td className="ps-10!">{product.name}</td>
                    <td>{product.quantity}</td>
                    <td className={wide}>{product.unitPrice ? money(product.unitPrice) : "—"}</td>
                    <td>{money(product.revenue)}</td>
                    <td className={wide}>{shareOf(product.revenue, total)}</td>
                  </tr>
                ))}
            </Fragment>
          ))}
        </tbody>
      </table>
    </section>
  );
}
