import { TriangleAlert } from "lucide-react";
import type { StockAlert } from "@/back_office/shared/stock/records";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import type { StatusFilter, summarizeStock } from "../stockRows";

interface StockSummaryCardsProps {
  title?: string;
  caption: string;
  summary: ReturnType<typeof summarizeStock>;
  onFilter: (status: StatusFilter) => void;
}

const card = "flex min-w-0 flex-col rounded-lg border border-border bg-surface px-3 py-1.5 text-start md:px-4 md:py-2";

/** The whole of a list in four figures. Most of them filter it. */
export function StockSummaryCards({ title, caption, summary, onFilter }: StockSummaryCardsProps) {
  const cards: ReadonlyArray<readonly [count: number, label: string, tone: string, filter?: StatusFilter]> = [
    [summary.total, tr("catalogue"), "text-main", "all"],
    [summary.unlimited, tr("illimités"), "text-muted"],
    [summary.low, tr("stock bas"), summary.low > 0 ? "text-warning" : "text-main", "low"],
    [summary.out, tr("rupture"), summary.out > 0 ? "text-error" : "text-main", "out"],
  ];

  return (
    <section className="flex flex-col gap-2">
      {title && <h2 className={ds.text.dialogTitle}>{title}</h2>}
      <p className="text-sm text-muted">{caption}</p>
      <div className="grid grid-cols-4 gap-2">
        {cards.map(([count, label, tone, filter]) => {
          const content = (
            <>
              <span className={cn("font-display text-xl font-bold tabular-nums", tone)}>{count}</span>
              <span className="truncate text-xs text-muted">{label}</span>
            </>
          );

          return filter ? (
            <button
              key={label}
              type="button"
              onClick={() => onFilter(filter)}
              className={cn(card, "focus-halo can-hover:bg-surface-2")}
            >
              {content}
            </button>
          ) : (
            <div key={label} className={card}>
              {content}
            </div>
          );
        })}
      </div>
    </section>
  );
}

export const notice = "flex flex-wrap items-center gap-x-3 gap-y-1 rounded-md px-3 py-2 text-sm";

/** What runs out, by name, whatever the list below is filtered by. */
export function StockAlertBanner({
  alerts,
  onShow,
}: {
  alerts: readonly StockAlert[];
  onShow?: (() => void) | undefined;
}) {
  if (alerts.length === 0) return null;

  return (
    <div role="status" className={cn(notice, "bg-error/10 text-error")}>
      <TriangleAlert aria-hidden size={18} className="shrink-0" />
      <p className="min-w-0 flex-1">
        <strong>
          {tr("{{p0}} produit{{p1}} en stock bas ou en rupture", {
            p0: alerts.length,
            p1: alerts.length > 1 ? "s" : "",
          })}
        </strong>
        <span className="line-clamp-2">{alerts.map(({ productName }) => productName).join(", ")}</span>
      </p>
      {onShow && (
        <button
          type="button"
          onClick={onShow}
          className="focus-halo min-h-11 rounded-sm font-semibold underline underline-offset-4"
        >
          {tr("Voir les alertes")}
        </button>
      )}
    </div>
  );
}
