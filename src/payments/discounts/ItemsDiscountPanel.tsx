import { Check } from "lucide-react";
import { useState } from "react";
import { round2 } from "@/core/lib/money";
import type { LineDiscount } from "@/core/orders/order";
import { formatMoney, tr } from "@/i18n";
import { DishDetails } from "@/ui/dishes/DishDetails";
import { cn, ds, POSButton } from "@/ui/kit";
import { entryOf, offeredTypes, readEntry } from "./discountEntry";
import { DiscountEntryFields } from "./DiscountEntryFields";
import type { DiscountItem, ItemSelection } from "./discountItems";
import { QuantityStepper } from "./QuantityStepper";
import { useLineDiscountRights } from "./useLineDiscountRights";

export interface ItemsDiscountPanelProps {
  items: readonly DiscountItem[];
  busy: boolean;
  /** `null` takes the line discounts of the chosen items away. */
  onApply: (selection: ItemSelection, discount: LineDiscount | null) => void;
}

const PRESETS = [10, 20, 30, 50];

const remainingOf = (item: DiscountItem): number => item.quantity - item.paidQuantity;
const referencePriceOf = (item: DiscountItem): number => item.originalPrice ?? item.price;

function presentDiscountLabel({ type, value }: LineDiscount): string {
  if (type === "free") return tr("Offert");
  return type === "percent" ? `-${value} %` : `-${formatMoney(value)}`;
}

/** One discount for several items at once. */
export function ItemsDiscountPanel({ items, busy, onApply }: ItemsDiscountPanelProps) {
  const rights = useLineDiscountRights();
  const types = offeredTypes(["free", "percent", "amount"], rights);
  const [entry, setEntry] = useState(() => entryOf(null, types));
  const [chosen, setChosen] = useState<ReadonlyMap<string, number>>(new Map());

  const open = items.filter((item) => remainingOf(item) > 0);
  // Read against the items as they are now: one may have been paid or removed since it was chosen.
  const selected = open.filter((item) => chosen.has(item.id));
  const unitsOf = (item: DiscountItem) => Math.min(chosen.get(item.id) ?? 0, remainingOf(item));
  const selection: ItemSelection = selected.map((item) => ({ id: item.id, quantity: unitsOf(item) }));
  const count = selection.reduce((sum, { quantity }) => sum + quantity, 0);

  const lowestPrice = Math.min(...selected.map(referencePriceOf));
  const typed = selected.length > 0 ? readEntry(entry, lowestPrice, rights) : null;
  const discount = typed && types.includes(typed.type) ? typed : null;

  const choose = (id: string, quantity: number | null) => {
    const next = new Map(chosen);
    if (quantity === null) next.delete(id);
    else next.set(id, quantity);
    setChosen(next);
  };

  const applyLabel =
    entry.type === "free"
      ? tr("Offrir {{p0}} article(s)", { p0: count })
      : tr("Remiser {{p0}} article(s)", { p0: count });

  return (
    <div className="flex flex-col gap-4">
      <ul
        aria-label={tr("Articles de la table")}
        className="flex max-h-[min(38dvh,320px)] flex-col overflow-y-auto overscroll-contain rounded-md border border-border"
      >
        {open.map((item) => {
          const remaining = remainingOf(item);
          const isChosen = chosen.has(item.id);

          return (
            <li key={item.id} className={cn("border-b border-border last:border-b-0", isChosen && "bg-action/10")}>
              <button
                type="button"
                role="checkbox"
                aria-checked={isChosen}
                onClick={() => choose(item.id, isChosen ? null : remaining)}
                className="flex min-h-13 w-full items-center gap-3 px-3 py-2 text-start focus-visible:-outline-offset-2"
              >
                <span
                  aria-hidden
                  className={cn(
                    "flex size-6 shrink-0 items-center justify-center rounded-sm border-2",
                    isChosen ? "border-action bg-action text-action-foreground" : "border-muted",
                  )}
                >
                  {isChosen && <Check size={16} strokeWidth={3} />}
                </span>
                <span className="min-w-0 flex-1">
                  <span className="block font-medium">{`${remaining > 1 ? `${remaining}× ` : ""}${item.name}`}</span>
                  <DishDetails options={item.selectedOptions} note={item.note} />
                </span>
                {item.lineDiscount && (
                  <span className={cn(ds.badge.base, ds.badge.action, "shrink-0")}>
                    {presentDiscountLabel(item.lineDiscount)}
                  </span>
                )}
                <span className="shrink-0 font-semibold tabular-nums">
                  {formatMoney(round2(referencePriceOf(item) * remaining))}
                </span>
              </button>
              {isChosen && remaining > 1 && (
                <div className="flex justify-end px-3 pb-2">
                  <QuantityStepper
                    value={unitsOf(item)}
                    max={remaining}
                    onChange={(quantity) => choose(item.id, quantity)}
                    label={tr("Quantité remisée : {{p0}}", { p0: item.name })}
                    lessLabel={tr("Moins")}
                    moreLabel={tr("Plus")}
                  />
                </div>
              )}
            </li>
          );
        })}
      </ul>
      <DiscountEntryFields entry={entry} onChange={setEntry} types={types} presets={PRESETS} isPerItem />
      <div className="sticky -bottom-5 -mx-5 -mb-5 flex gap-2 border-t border-border bg-surface px-5 py-3">
        {selected.some((item) => item.lineDiscount) && (
          <POSButton
            variant="secondary"
            disabled={busy}
            onClick={() => onApply(selection, null)}
            className="text-error"
          >
            {tr("Retirer")}
          </POSButton>
        )}
        <POSButton
          variant="action"
          disabled={!discount || busy}
          onClick={() => discount && onApply(selection, discount)}
          className="flex-1"
        >
          {busy ? tr("Envoi...") : applyLabel}
        </POSButton>
      </div>
    </div>
  );
}
