import { Plus } from "lucide-react";
import { useEffect, useRef } from "react";
import { MAX_CUSTOMER_QUANTITY } from "@/core/display/displayCommands";
import { round2 } from "@/core/lib/money";
import { formatMoney, tr } from "@/i18n";
import { CartItemCard } from "@/register/cart/CartItemCard";
import { CartPanelShell } from "@/register/cart/CartPanelShell";
import { cn } from "@/ui/kit";
import { initialOf } from "../DisplayImage";
import { type CustomerDisplayItem, type CustomerDisplayState, displaySummaryLines } from "../displayState";

type SetQuantity = (cartId: string, quantity: number) => void;

const short = (amount: number) => formatMoney(amount, { compact: true });

function Quantity({ item, onSetQuantity }: { item: CustomerDisplayItem; onSetQuantity: SetQuantity }) {
  const { cartId, quantity, addedByCustomer } = item;
  if (!addedByCustomer) return <span className="font-semibold text-muted tabular-nums">{`× ${quantity}`}</span>;

  return (
    <span className="flex items-center gap-3 text-lg font-bold tabular-nums">
      {quantity}
      <button
        type="button"
        aria-label={tr("Ajouter un")}
        disabled={quantity >= MAX_CUSTOMER_QUANTITY}
        onClick={() => onSetQuantity(cartId, quantity + 1)}
        className="touch-target focus-halo relative flex size-10 items-center justify-center rounded-full bg-action text-action-foreground active:brightness-95 disabled:opacity-40"
      >
        <Plus aria-hidden className="size-5" strokeWidth={2.5} />
      </button>
    </span>
  );
}

interface DisplayCartProps {
  data: CustomerDisplayState;
  highlightedId: string | undefined;
  onSetQuantity: SetQuantity;
}

/** The one cart that the customer and the cashier fill together. */
export function DisplayCart({ data, highlightedId, onSetQuantity }: DisplayCartProps) {
  const { items, total } = data;
  const lines = useRef<HTMLUListElement>(null);
  useEffect(() => {
    lines.current?.querySelector("[data-highlighted]")?.scrollIntoView({ block: "nearest", behavior: "smooth" });
  }, [highlightedId, items]);

  return (
    <CartPanelShell
      title={tr("Panier")}
      itemCount={items.length}
      isEmpty={items.length === 0}
      emptyLabel={tr("Votre panier est vide")}
      emptyHint={tr("Touchez un article pour l'ajouter.")}
      items={
        <ul ref={lines}>
          {items.map((item) => {
            const isHighlighted = item.cartId === highlightedId;

            return (
              <li key={item.cartId} data-highlighted={isHighlighted || undefined}>
                <CartItemCard
                  name={item.name}
                  image={item.image ?? null}
                  {...(item.addedByCustomer ? { addedByCustomer: true } : {})}
                  fallbackInitial={initialOf(item.name)}
                  optionsLabel={item.optionsLabel ?? null}
                  lineTotal={round2(item.price * item.quantity)}
                  quantityControls={<Quantity item={item} onSetQuantity={onSetQuantity} />}
                  className={cn(isHighlighted && "ring-2 ring-action-text ring-inset")}
                />
              </li>
            );
          })}
        </ul>
      }
      footerRows={displaySummaryLines(data).map(({ label, amount }, index) => (
        <p key={`${index}:${label}`} className="flex justify-between gap-3 text-muted">
          {label}
          <span className={cn("font-semibold tabular-nums", amount < 0 && "text-action-text")}>
            {amount < 0 && "-"}
            {short(Math.abs(amount))}
          </span>
        </p>
      ))}
      totalLabel="Total"
      totalValue={short(total)}
      footerHint={tr("Le caissier encaisse votre commande.")}
    />
  );
}
