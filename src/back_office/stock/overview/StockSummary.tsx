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

const card =
  "flex min-h-11 min-w-0 flex-col justify-center gap-x-1.5 rounded-lg border border-border bg-surface px-1.5 text-start sm:flex-row sm:items-baseline sm:justify-start sm:px-3 sm:py-2";

/** The whole of a list in four figures. Most of them filter it. */
export function StockSummaryCards({ title, caption, summary, onFilter }: StockSummaryCardsProps) {
  const cards: ReadonlyArray<readonly [count: number, label: string, tone: string, filter?: StatusFilter]> = [
    [summary.total, tr("catalogue"), "text-main", "all"],
    [summary.unlimited, tr("illimités"), "text-muted"],
    [summary.low, tr("stock bas"), summary.low > 0 ? "text-warning" : "text-main", "low"],
    [summary.out, tr("rupture"), summary.out > 0 ? "text-error" : "text-main", "out"],
  ];

  return (
    <section className="flex flex-wrap items-center gap-x-4 gap-y-1">
      <div className="flex flex-wrap items-baseline gap-x-2 leading-tight lg:flex-col">
        {title && <h2 className={ds.text.sectionTitle}>{title}</h2>}
        <p className="text-[13px] text-muted">{caption}</p>
      </div>
      <div className="grid flex-1 basis-full grid-cols-4 gap-2 lg:basis-0">
        {cards.map(([count, label, tone, filter]) => {
          const content = (
            <>
              <span className={cn("font-display text-lg leading-tight font-bold tabular-nums", tone)}>{count}</span>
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
    <div role="status" className={cn(notice, "min-h-11 bg-error/10 py-0 text-error max-sm:gap-x-2 max-sm:px-2")}>
      <TriangleAlert aria-hidden size={18} className="shrink-0 max-sm:hidden" />
      <p className="line-clamp-3 min-w-0 flex-1 leading-snug max-sm:text-xs">
        <strong>
          {tr("{{p0}} produit{{p1}} en stock bas ou en rupture", {
            p0: alerts.length,
            p1: alerts.length > 1 ? "s" : "",
          })}
        </strong>{" "}
        <span>{alerts.map(({ productName }) => productName).join(", ")}</span>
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
