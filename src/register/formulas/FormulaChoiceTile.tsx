import { Check, Minus, UtensilsCrossed } from "lucide-react";
import { isProductAvailable } from "@/core/menu/availability";
import type { Product } from "@/core/menu/menu";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { hasOptionGroups } from "../options/catalogProducts";

export interface FormulaChoiceTileProps {
  product: Product;
  /** How many times it is picked in the group. */
  count: number;
  takesSeveral: boolean;
  isSellable?: boolean;
  /** On offer: the deal does not take it, and it would cost its own price. */
  isKeptOut?: boolean;
  showImages: boolean;
  onPick: (product: Product) => void;
  onUnpick: (product: Product) => void;
}

export function FormulaChoiceTile({
  product,
  count,
  takesSeveral,
  isSellable = isProductAvailable(product),
  isKeptOut = false,
  showImages,
  onPick,
  onUnpick,
}: FormulaChoiceTileProps) {
  const isPicked = count > 0;

  const status = () => {
    if (!isSellable) return tr("Rupture");
    if (isKeptOut) return tr("En promotion : hors formule");
    if (isPicked) return tr("Choisi");
    return hasOptionGroups(product) ? tr("Options ensuite") : tr("Inclus");
  };

  return (
    <div className="relative">
      <button
        type="button"
        disabled={!isSellable || isKeptOut}
        aria-pressed={isPicked}
        data-meaning={takesSeveral ? "one more" : undefined}
        onClick={() => onPick(product)}
        className={cn(
          "focus-halo flex size-full min-h-20 flex-col rounded-md border-2 bg-surface p-2.5 text-start active:bg-action/15 disabled:opacity-45",
          isPicked ? "border-action-text bg-action/10" : "border-border",
        )}
      >
        {showImages && (
          <span className="relative mb-2 flex h-24 w-full items-center justify-center text-light">
            {product.image ? (
              <img
                src={product.image}
                alt=""
                loading="lazy"
                decoding="async"
                draggable={false}
                className="absolute inset-0 m-auto max-h-full max-w-[90%] rounded-sm object-contain"
              />
            ) : (
              <UtensilsCrossed aria-hidden size={28} />
            )}
          </span>
        )}
        <span className={cn("line-clamp-2 font-semibold break-words", isPicked && !showImages && "pe-7")}>
          {product.name}
        </span>
        <span
          className={cn("mt-auto pt-1 text-sm text-muted", takesSeveral && isPicked && "flex min-h-11 items-center")}
        >
          {status()}
        </span>
        {isPicked && (
          <span className="absolute end-2 top-2 flex h-6 min-w-6 items-center justify-center rounded-full bg-action px-1.5 text-sm font-bold tabular-nums text-action-foreground">
            {takesSeveral ? count : <Check aria-hidden size={16} />}
          </span>
        )}
      </button>
      {isPicked && takesSeveral && (
        <button
          type="button"
          aria-label={tr("Retirer un {{p0}}", { p0: product.name })}
          onClick={() => onUnpick(product)}
          className="focus-halo absolute end-2 bottom-2 flex size-11 items-center justify-center rounded-md border border-border bg-surface active:bg-surface-2"
        >
          <Minus aria-hidden size={18} />
        </button>
      )}
    </div>
  );
}
