import { Square, SquareCheck } from "lucide-react";
import { toggledIn } from "@/core/lib/toggled";
import type { Order, OrderItem } from "@/core/orders/order";
import { formatMoney, tr } from "@/i18n";
import { DishDetails } from "@/ui/dishes/DishDetails";
import { cn, ds } from "@/ui/kit";
import { dishCount, isPartialSelection, orderVatBreakdown, selectionAmount } from "./orderMoney";
import { articleCountText, orderDateText, orderTotalLabel } from "./orderTexts";

const row = "flex items-baseline justify-between gap-3";

const Line = ({ quantity, name, options, note, totalPrice }: OrderItem) => (
  <>
    <span className="min-w-0 flex-1">
      <span className="text-muted">{quantity}×</span> <span className="font-medium">{name}</span>
      <DishDetails options={options} note={note} />
    </span>
    <span className="tabular-nums">{formatMoney(totalPrice)}</span>
  </>
);

const NONE: ReadonlySet<string> = new Set();

interface OrderContentsProps {
  order: Order;
  /** The ids of the lines chosen to be given back. */
  selected?: ReadonlySet<string>;
  /** Without it the lines are only shown. */
  onSelect?: ((selected: ReadonlySet<string>) => void) | undefined;
}

/** What was ordered, and what it comes to. */
export function OrderContents({ order, selected = NONE, onSelect }: OrderContentsProps) {
  const vat = orderVatBreakdown(order);
  const isPartial = isPartialSelection(selected, order.items.length);
  const givenBack = new Set(order.refundedItemIds);
  const selectable = order.items.filter(({ id }) => !givenBack.has(id));
  const isAll = selected.size === selectable.length;

  return (
    <>
      {onSelect && (
        <div className="flex items-center justify-between gap-3 text-sm">
          <p className="text-muted">{tr("Selectionner les articles a rembourser / avoir")}</p>
          <button
            type="button"
            data-taps="choose"
            data-meaning={isAll}
            onClick={() => onSelect(isAll ? NONE : new Set(selectable.map(({ id }) => id)))}
            className={cn(ds.button.base, ds.button.ghost, ds.focusRing, "h-11 shrink-0 px-2 text-action-text")}
          >
            {isAll ? tr("Tout deselectionner") : tr("Tout selectionner")}
          </button>
        </div>
      )}
      <ul className="divide-y divide-border text-sm">
        {order.items.map((item) => {
          const isSelected = selected.has(item.id);
          const Box = isSelected ? SquareCheck : Square;
          const isGivenBack = givenBack.has(item.id);
          // Given back by a colleague after it was chosen here: it can be left out again, or nothing more could be
          // given back.
          const isChoice = onSelect && (!isGivenBack || isSelected);

          return (
            <li key={item.id} className={cn(!isChoice && `${row} py-2`)}>
              {isChoice ? (
                <button
                  type="button"
                  aria-pressed={isSelected}
                  onClick={() => onSelect(toggledIn(selected, item.id))}
                  className={cn(
                    "focus-halo flex min-h-11 w-full items-center gap-3 rounded-sm py-2 text-start",
                    isSelected && "bg-action/10",
                  )}
                >
                  <Box
                    aria-hidden
                    size={20}
                    className={cn("shrink-0", isSelected ? "text-action-text" : "text-muted")}
                  />
                  {isGivenBack && <span className={cn(ds.badge.base, ds.badge.neutral)}>{tr("Remboursé")}</span>}
                  <Line {...item} />
                </button>
              ) : (
                <>
                  {isGivenBack && <span className={cn(ds.badge.base, ds.badge.neutral)}>{tr("Remboursé")}</span>}
                  <Line {...item} />
                </>
              )}
            </li>
          );
        })}
      </ul>
      <div className="flex items-end justify-between gap-3 border-t border-border pt-3">
        <p>
          <span className="block text-sm text-muted">{orderTotalLabel(isPartial, dishCount(order, selected))}</span>
          <span className={cn("font-display text-2xl font-bold tabular-nums", isPartial && "text-action-text")}>
            {formatMoney(selectionAmount(order, selected))}
          </span>
        </p>
        <p className="text-end text-sm text-muted">
          <span className="block">{articleCountText(dishCount(order))}</span>
          <span className="tabular-nums">{orderDateText(order.createdAt)}</span>
        </p>
      </div>
      {vat && (
        <dl aria-label={tr("Détail TVA")} className="space-y-1 rounded-md bg-surface-2 p-3 text-sm text-muted">
          <div className={row}>
            <dt>{tr("Total HT")}</dt>
            <dd className="tabular-nums">{formatMoney(vat.totalHt)}</dd>
          </div>
          {vat.lines.map((line) => (
            <div key={line.rate} className={row}>
              <dt>
                {tr("TVA")} {line.rate} %
              </dt>
              <dd className="tabular-nums">{formatMoney(line.vat)}</dd>
            </div>
          ))}
        </dl>
      )}
    </>
  );
}
