import type { ReactNode } from "react";
import { cn, ds } from "@/ui/kit";
import { SplitItemTile } from "./SplitItemTile";
import type { SplitItem, SplitSelection } from "./splitPayment";

export interface SplitItemsSectionProps {
  items: readonly SplitItem[];
  title: string;
  hint?: string;
  /** Beside the title. */
  actions?: ReactNode;
  /** Under the title. */
  toolbar?: ReactNode;
  selected?: SplitSelection;
  paidQty?: (cartId: string) => number;
  onSelect?: (cartId: string) => void;
  onUnselect?: (cartId: string) => void;
}

/** The lines of a bill as tiles. */
export function SplitItemsSection({
  items,
  title,
  hint,
  actions,
  toolbar,
  selected,
  paidQty,
  onSelect,
  onUnselect,
}: SplitItemsSectionProps) {
  return (
    <section className="flex min-w-0 flex-col gap-3">
      <div className="flex min-h-11 flex-wrap items-center gap-x-3 gap-y-1">
        {/* On a phone the hint has a line of its own: an action that comes beside it would move the tiles. */}
        <div className="min-w-0 flex-1 max-md:contents">
          <h3 className={cn(ds.text.sectionTitle, "max-md:flex-1")}>{title}</h3>
          {hint && <p className="text-sm text-muted max-md:order-1 max-md:-mt-2 max-md:basis-full">{hint}</p>}
        </div>
        {actions}
      </div>
      {toolbar}
      {/* On a phone the ways of paying stand under the tiles: those of a long bill scroll by themselves. */}
      <div className="grid grid-cols-[repeat(auto-fill,minmax(8.5rem,1fr))] gap-2 max-md:-m-1 max-md:max-h-[var(--dishes-height,35dvh)] max-md:overflow-y-auto max-md:p-1">
        {items.map((item) => (
          <SplitItemTile
            key={item.cartId}
            item={item}
            selectedQty={selected?.[item.cartId] ?? 0}
            paidQty={paidQty?.(item.cartId) ?? 0}
            onSelect={onSelect}
            onUnselect={onUnselect}
          />
        ))}
      </div>
    </section>
  );
}
