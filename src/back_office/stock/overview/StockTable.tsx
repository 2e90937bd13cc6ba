import type { ReactNode, RefObject } from "react";
import { LongList } from "@/back_office/shared/LongList";
import { type SortState, SortableColumnHeader } from "@/back_office/shared/SortableColumnHeader";
import { StockBadge } from "@/back_office/shared/stock/StockBadge";
import { formatDay, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import type { OpenedStock } from "../StockPanel";
import type { StockOverviewRow, StockSortKey } from "../stockRows";

/** A row of the list, or the name of the category that follows. */
export type TableEntry = StockOverviewRow | { id: string; heading: string };

interface StockTableProps {
  rows: readonly TableEntry[];
  scroller: RefObject<HTMLElement | null>;
  /** What the first column holds. */
  nameLabel: string;
  sort?: SortState<StockSortKey>;
  onSort?: (column: StockSortKey) => void;
  opened: OpenedStock | undefined;
  onOpen: (row: StockOverviewRow) => void;
  hasRestocks?: boolean;
  /** Beside the row, pressed by itself. */
  lead?: (row: StockOverviewRow) => ReactNode;
  count?: (row: StockOverviewRow) => ReactNode;
  action?: (row: StockOverviewRow) => ReactNode;
}

const ROW_HEIGHT = 52;
const HEADING_HEIGHT = 40;
const widths = {
  lead: "w-11 shrink-0",
  quantity: "w-24 shrink-0 text-end tabular-nums",
  status: "w-40 shrink-0 @max-2xl:hidden",
  restocked: "w-36 shrink-0 whitespace-nowrap @max-5xl:hidden",
  action: "w-38 shrink-0 @max-3xl:w-11",
};

/** What is left of everything. The lists of products and of options differ in what stands beside the name. */
export function StockTable({
  rows,
  scroller,
  nameLabel,
  sort,
  onSort,
  opened,
  onOpen,
  hasRestocks = false,
  lead,
  count,
  action,
}: StockTableProps) {
  const head = (column: StockSortKey, label: string) =>
    sort && onSort ? (
      <SortableColumnHeader column={column} label={label} sort={sort} onSort={onSort} />
    ) : (
      <span className={ds.text.eyebrow}>{label}</span>
    );

  return (
    <div className="@container">
      <div className="flex min-h-8 items-center gap-2 border-b border-border px-2 md:gap-4">
        {lead && <span className={widths.lead} />}
        <span className="min-w-0 flex-1">{head("name", nameLabel)}</span>
        <span className={widths.quantity}>{head("quantity", tr("Quantite"))}</span>
        <span className={widths.status}>{head("status", tr("Statut"))}</span>
        {hasRestocks && <span className={widths.restocked}>{head("lastRestocked", tr("Dernier restock"))}</span>}
        {action && <span className={widths.action} />}
      </div>
      <LongList
        items={rows}
        scroller={scroller}
        heightOf={(row) => ("heading" in row ? HEADING_HEIGHT : ROW_HEIGHT)}
        renderRow={(row) =>
          "heading" in row ? (
            <h3 className="flex h-10 items-end px-2 pb-1 text-sm font-semibold text-muted">{row.heading}</h3>
          ) : (
            <div
              className={cn(
                "relative flex h-13 items-center gap-2 border-b border-border bg-surface px-2 md:gap-4",
                opened?.id === row.id &&
                  opened.entityType === row.entityType &&
                  "bg-action/8 inset-ring-2 inset-ring-action/40",
              )}
            >
              {lead && <span className={cn(widths.lead, "relative z-1")}>{lead(row)}</span>}
              {/* Its face is the whole row; what can be pressed by itself lies above it. */}
              <button
                type="button"
                onClick={() => onOpen(row)}
                className="focus-halo min-w-0 flex-1 rounded-sm text-start after:absolute after:inset-0"
              >
                <span className="block truncate text-sm font-semibold">{row.name}</span>
                <span className="flex items-center gap-2 text-xs text-muted">
                  <StockBadge stock={row} className="shrink-0 px-1.5 py-0.5 @2xl:hidden" />
                  <span className="truncate">
                    {row.categoryName || (row.entityType === "product" ? tr("Sans categorie") : "")}
                  </span>
                </span>
              </button>
              <span className={cn(widths.quantity, "text-sm font-semibold")}>
                {count?.(row) ?? row.quantity ?? "—"}
              </span>
              <span className={widths.status}>
                <StockBadge stock={row} />
              </span>
              {hasRestocks && (
                <span className={cn(widths.restocked, "text-sm text-muted tabular-nums")}>
                  {row.lastRestockedAt ? formatDay(row.lastRestockedAt) : "—"}
                </span>
              )}
              {action && <span className={cn(widths.action, "relative z-1 text-end")}>{action(row)}</span>}
            </div>
          )
        }
      />
    </div>
  );
}
