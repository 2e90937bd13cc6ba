import { formatMoney, orUnknown, tr } from "@/i18n";
import { tableLabel } from "@/tables/tableName";
import { cn, ds, POSButton } from "@/ui/kit";
import type { CollectView } from "./tablesToCollect";

interface OtherTableCardProps {
  name: string;
  /** Who serves it, or what was ordered. */
  about: string;
  left: number | undefined;
  view: CollectView;
  onCollect: () => void;
}

/** A table that another device serves. */
export function OtherTableCard({ name, about, left, view, onCollect }: OtherTableCardProps) {
  const isGrid = view === "grid";

  return (
    <article
      aria-label={tableLabel(name)}
      className={cn(ds.card, "p-4", isGrid ? "flex flex-col gap-3" : "flex flex-wrap items-center gap-x-4 gap-y-2")}
    >
      <div className={cn("min-w-0", !isGrid && "flex-1 basis-56")}>
        <h3 className="text-lg font-bold">{name}</h3>
        <p className="mt-0.5 text-sm text-muted tabular-nums">{about}</p>
      </div>
      <p className={cn("font-display font-bold tabular-nums", isGrid ? "text-3xl" : "text-xl")}>
        {orUnknown(left, formatMoney)}
      </p>
      <POSButton variant="action" onClick={onCollect} className={cn("h-12 px-5 max-sm:w-full", isGrid && "w-full")}>
        {tr("Encaisser")}
      </POSButton>
    </article>
  );
}
