import { formatMoney, formatTime, tr } from "@/i18n";
import { tableTitle } from "@/tables/tableName";
import { cn, ds, POSButton } from "@/ui/kit";
import type { CollectView, TableToCollect } from "./tablesToCollect";

export interface CollectTableCardProps {
  table: TableToCollect;
  view: CollectView;
  onCollect: () => void;
}

/** A table of this till, on the way to its screen, where it is paid. */
export function CollectTableCard({ table, view, onCollect }: CollectTableCardProps) {
  const { name, covers, itemCount, openedAt, remaining, billRequested } = table;
  const isGrid = view === "grid";

  return (
    <article
      aria-label={tableTitle(name)}
      className={cn(ds.card, "p-4", isGrid ? "flex flex-col gap-3" : "flex flex-wrap items-center gap-x-4 gap-y-2")}
    >
      <div className={cn("min-w-0", !isGrid && "flex-1 basis-56")}>
        <h3 className="flex flex-wrap items-center gap-2 text-lg font-bold">
          {name}
          <span className={cn(ds.badge.base, billRequested ? ds.badge.warning : ds.badge.neutral)}>
            {billRequested ? tr("Addition demandée") : tr("Ouverte")}
          </span>
        </h3>
        <p className="mt-0.5 text-sm text-muted tabular-nums">
          {tr("{{p0}} couvert(s) · {{p1}} article(s) · depuis {{p2}}", {
            p0: covers,
            p1: itemCount,
            p2: formatTime(openedAt),
          })}
        </p>
      </div>
      <p className={cn("font-display font-bold tabular-nums", isGrid ? "text-3xl" : "text-xl")}>
        {formatMoney(remaining)}
      </p>
      <POSButton variant="action" onClick={onCollect} className={cn("h-12 px-5 max-sm:w-full", isGrid && "w-full")}>
        {tr("Encaisser")}
      </POSButton>
    </article>
  );
}
