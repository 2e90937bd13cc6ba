import { TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import type { StockAlert } from "@/back_office/shared/stock/records";
import { tr } from "@/i18n";
import { cn, ds, FilterLine } from "@/ui/kit";
import { useMediaQuery } from "@/ui/page/useMediaQuery";
import type { StatusFilter, summarizeStock } from "../stockRows";
import { StatusFilters } from "./StatusFilters";

interface StockSummaryCardsProps {
  title?: string;
  caption: string;
  summary: ReturnType<typeof summarizeStock>;
  status: StatusFilter;
  onFilter: (status: StatusFilter) => void;
  /** What a phone says of the list in the same line. */
  note?: ReactNode;
}

const card =
  "flex min-h-11 min-w-0 items-baseline gap-x-1.5 rounded-lg border border-border bg-surface px-3 py-2 text-start";

/** The whole of a list in four figures. Most of them filter it: a phone has them in the filters themselves. */
export function StockSummaryCards({ title, caption, summary, status, onFilter, note }: StockSummaryCardsProps) {
  const isPhone = useMediaQuery("(max-width: 639px)");

  if (isPhone) {
    return (
      <FilterLine>
        <StatusFilters
          status={status}
          onChange={onFilter}
          counts={{ all: summary.total, low: summary.low, out: summary.out }}
        />
        <div className="text-xs whitespace-nowrap text-muted tabular-nums">
          {note}
          <p>
            {summary.unlimited} {tr("illimités")}
          </p>
        </div>
        <div className="text-xs whitespace-nowrap text-muted">
          {title && <h2 className="font-semibold text-main">{title}</h2>}
          <p>{caption}</p>
        </div>
      </FilterLine>
    );
  }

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
      <div className="grid flex-1 basis-112 grid-cols-4 gap-2">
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
      <p className="line-clamp-2 min-w-0 flex-1 leading-snug max-sm:text-xs">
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
