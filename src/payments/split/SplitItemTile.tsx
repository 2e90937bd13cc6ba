import { Check, Minus } from "lucide-react";
import { optionSummaryText } from "@/core/orders/texts/optionText";
import { formatMoney, tr, trPlural } from "@/i18n";
import { cartLineTotal } from "@/pricing/cartLine";
import { cn } from "@/ui/kit";
import type { SplitItem } from "./splitPayment";

export interface SplitItemTileProps {
  item: SplitItem;
  selectedQty?: number;
  paidQty?: number;
  onSelect?: (cartId: string) => void;
  onUnselect?: (cartId: string) => void;
}

function StateBadge({ left, selectedQty, paidQty }: { left: number; selectedQty: number; paidQty: number }) {
  const badge = "absolute end-1.5 top-1.5 inline-flex items-center gap-1 rounded-full px-2 py-0.5 text-xs font-bold";
  if (left <= 0) return <span className={cn(badge, "bg-success text-success-foreground")}>{tr("Payé")}</span>;

  if (selectedQty > 0) {
    return (
      <span className={cn(badge, "bg-action text-action-foreground")}>
        <Check aria-hidden size={14} strokeWidth={3} />
        {left > 1 && `${selectedQty}/${left}`}
      </span>
    );
  }

  return paidQty > 0 ? (
    <span className={cn(badge, "bg-surface text-success")}>{trPlural(paidQty, "{{n}} payé", "{{n}} payés")}</span>
  ) : null;
}

/** One line of a shared bill: a tap gives one more unit of it to the person being served. */
export function SplitItemTile({ item, selectedQty = 0, paidQty = 0, onSelect, onUnselect }: SplitItemTileProps) {
  const { cartId, name, quantity, image, selectedOptions, note } = item;
  const left = quantity - paidQty;
  const isSelectable = onSelect !== undefined && left > 0;
  const isSelected = selectedQty > 0;
  /** What tells it from another of the same name. */
  const details = [optionSummaryText(selectedOptions), note].filter(Boolean).join(" · ");

  return (
    <div className="relative">
      <button
        type="button"
        disabled={!isSelectable}
        aria-pressed={isSelectable ? isSelected : undefined}
        // All of them chosen, the next tap would choose none.
        data-meaning={selectedQty < left ? "one more" : "none"}
        aria-label={
          isSelectable || isSelected
            ? tr("{{p0}}, {{p1}} sur {{p2}} sélectionné(s)", { p0: name, p1: selectedQty, p2: left })
            : undefined
        }
        aria-describedby={`details-${cartId}`}
        onClick={() => onSelect?.(cartId)}
        className={cn(
          "focus-halo flex h-full w-full flex-col overflow-hidden rounded-md border bg-surface text-start text-main transition-colors disabled:cursor-default",
          isSelected ? "border-action-text ring-2 ring-action-text" : "border-border can-hover:border-action-text",
          left <= 0 && "opacity-50",
        )}
      >
        <span className="relative flex h-16 max-md:h-8 w-full items-center justify-center bg-surface-2 font-display text-2xl font-bold text-muted">
          {image ? (
            <img src={image} alt="" loading="lazy" className="size-full object-contain p-1" />
          ) : (
            <span aria-hidden>{name.trim().charAt(0).toUpperCase()}</span>
          )}
          {quantity > 1 && (
            <span className="absolute start-1.5 top-1.5 rounded-full bg-surface px-2 py-0.5 text-xs font-bold text-main tabular-nums">
              ×{quantity}
            </span>
          )}
          <StateBadge left={left} selectedQty={selectedQty} paidQty={paidQty} />
        </span>
        <span className="flex w-full flex-1 flex-col gap-0.5 p-2">
          <span className="line-clamp-2 text-sm leading-tight font-semibold">{name}</span>
          <span id={`details-${cartId}`} className="line-clamp-2 text-xs text-muted empty:hidden">
            {details}
          </span>
          <span className="mt-auto pt-1 text-sm font-semibold tabular-nums">{formatMoney(cartLineTotal(item))}</span>
        </span>
      </button>
      {isSelected && onUnselect && (
        <button
          type="button"
          aria-label={tr("Retirer un {{p0}}", { p0: name })}
          title={tr("Retirer un {{p0}}", { p0: name })}
          onClick={() => onUnselect(cartId)}
          className="focus-halo absolute end-0 bottom-0 flex size-11 items-center justify-center"
        >
          <span className="flex size-8 items-center justify-center rounded-full border border-border bg-surface text-main">
            <Minus aria-hidden size={18} />
          </span>
        </button>
      )}
    </div>
  );
}
