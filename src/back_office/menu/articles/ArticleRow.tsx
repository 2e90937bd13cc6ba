import { Pencil, SquareCheckBig, Trash2 } from "lucide-react";
import { memo } from "react";
import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import { availabilityLabel, getAvailabilityStatus, isProductAvailable, saleStopLabel } from "@/core/menu/availability";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { PriceField } from "../../shared/prices/PriceField";
import type { PriceDrafts } from "../../shared/prices/usePriceDrafts";
import { ProductBadges } from "../products/ProductBadges";

/** What can be done from a row. The same functions on every drawing. */
export interface ArticleActions
  extends Record<string, (...values: never[]) => unknown>, Pick<PriceDrafts, "start" | "set" | "cancel"> {
  open: (product: AdminProduct) => void;
  select: (id: string) => void;
  remove: (product: AdminProduct) => void;
}

interface ArticleRowProps {
  product: AdminProduct;
  isSelected: boolean;
  isOpen: boolean;
  priceText: string | undefined;
  actions: ArticleActions;
  showsHappyHour?: boolean;
}

function AvailabilityPill({ product, className }: { product: AdminProduct; className: string }) {
  const status = getAvailabilityStatus(product);

  return (
    <span
      className={cn(ds.badge.base, "shrink-0", status === "available" ? ds.badge.success : ds.badge.warning, className)}
    >
      {status === "temporary_unavailable"
        ? saleStopLabel(product.stock?.temporaryUnavailableUntil)
        : availabilityLabel(status)}
    </span>
  );
}

/** The rows of a long list are only made when they come into view: all have the same height, that of `h-16 md:h-13`. */
export const articleRowHeight = (isPhone: boolean): number => (isPhone ? 64 : 52);

export const ArticleRow = memo(function ArticleRow({
  product,
  isSelected,
  isOpen,
  priceText,
  actions,
  showsHappyHour = false,
}: ArticleRowProps) {
  const { id, name } = product;

  return (
    <div
      className={cn(
        "flex h-16 md:h-13 items-center gap-1 border-b border-border bg-surface pe-1 md:gap-2",
        isSelected && "bg-action/8",
        isOpen && "inset-ring-2 inset-ring-action/40",
      )}
    >
      <label className="flex h-full w-11 shrink-0 items-center justify-center">
        <input
          type="checkbox"
          aria-label={`${tr("Selectionner")} ${name}`}
          checked={isSelected}
          onChange={() => actions.select(id)}
          className="size-5 accent-action"
        />
      </label>
      <button
        type="button"
        onClick={() => actions.open(product)}
        className="focus-halo flex h-full min-w-0 flex-1 items-center gap-3 rounded-sm text-start"
      >
        {product.image && (
          <img
            src={product.image}
            alt=""
            loading="lazy"
            className="size-11 shrink-0 rounded-sm bg-white object-cover"
          />
        )}
        <span className="min-w-0 flex-1">
          <span
            className={cn(
              "line-clamp-2 text-sm leading-tight font-semibold md:line-clamp-1",
              !product.active && "text-muted line-through",
            )}
          >
            {name}
          </span>
          <span className="scrollbar-none mt-0.5 flex gap-1 overflow-hidden whitespace-nowrap empty:hidden">
            {!isProductAvailable(product) && (
              <AvailabilityPill product={product} className="px-1.5 py-0.5 @2xl:hidden" />
            )}
            <ProductBadges product={product} />
            {showsHappyHour && product.happyHourEnabled && (
              <span className={cn(ds.badge.base, ds.badge.warning, "px-1.5 py-0.5")}>
                {product.happyHourLabel || tr("Happy Hour")}
              </span>
            )}
          </span>
        </span>
        <AvailabilityPill product={product} className="@max-2xl:hidden" />
      </button>
      <PriceField product={product} text={priceText} drafts={actions} />
      <button
        type="button"
        title={tr("Selectionner les articles")}
        aria-label={`${tr("Selectionner les articles")} : ${name}`}
        aria-pressed={isSelected}
        onClick={() => actions.select(id)}
        className={cn(ds.iconButton, "@max-2xl:hidden", isSelected && "text-action-text")}
      >
        <SquareCheckBig aria-hidden size={18} />
      </button>
      <button
        type="button"
        title={tr("Modifier")}
        aria-label={`${tr("Modifier")} ${name}`}
        onClick={() => actions.open(product)}
        className={cn(ds.iconButton, "@max-2xl:hidden")}
      >
        <Pencil aria-hidden size={18} />
      </button>
      <button
        type="button"
        title={tr("Supprimer")}
        aria-label={`${tr("Supprimer")} ${name}`}
        onClick={() => actions.remove(product)}
        className={cn(ds.iconButton, "@max-xl:hidden")}
      >
        <Trash2 aria-hidden size={18} />
      </button>
    </div>
  );
});
