import { Info, TriangleAlert } from "lucide-react";
import { memo } from "react";
import { useStore } from "zustand";
import { availabilityLabel, getAvailabilityStatus } from "@/core/menu/availability";
import type { Product } from "@/core/menu/menu";
import { hapticLight } from "@/core/platform/haptics";
import { formatMoney, tr } from "@/i18n";
import { deviceSettingsStore } from "@/printing/settings/deviceSettingsStore";
import { cn } from "@/ui/kit";
import { hasOptionGroups } from "../../options/catalogProducts";
import { tilePrice } from "./tilePrice";

export interface ProductTileProps {
  item: Product;
  onAdd: (product: Product) => void;
  onShowInfo?: (product: Product) => void;
  /** A text tile, without a picture. */
  compact: boolean;
  titleSize?: number;
}

const BADGE = "max-w-full truncate rounded-xs px-1.5 py-px text-[11px] leading-4 font-bold";

export const ProductTile = memo(function ProductTile({ item, onAdd, onShowInfo, compact, titleSize }: ProductTileProps) {
  const { showProductImages, displayOptions } = useStore(deviceSettingsStore);
  const status = getAvailabilityStatus(item);
  const isAvailable = status === "available";
  const price = tilePrice(item);
  const hasPhoto = !compact && showProductImages;
  const hasInfoButton = onShowInfo !== undefined && displayOptions.productInfoButton;
  const hasBadges = !isAvailable || price.badge !== null;

  return (
    <div className="relative size-full min-w-0">
      <button
        type="button"
        disabled={!isAvailable}
        onClick={() => {
          void hapticLight();
          onAdd(item);
        }}
        className={cn(
          "flex size-full flex-col overflow-hidden rounded-md border border-border bg-surface text-start text-main shadow-raised focus-visible:-outline-offset-2",
          // The finger is answered before the sale is: no transition may stand in between.
          "can-hover:border-action-text active:border-action-text active:bg-action/15",
          compact ? "px-2 py-1.5" : "p-2",
        )}
      >
        {hasBadges && (
          <span className={cn("flex w-full shrink-0 items-start justify-between gap-1", hasPhoto && "absolute inset-x-0 top-0 z-1 p-1.5")}>
            {!isAvailable && <span className={cn(BADGE, "bg-main text-surface")}>{availabilityLabel(status)}</span>}
            {price.badge !== null && <span className={cn(BADGE, "ms-auto bg-warning-solid text-varno-green-900")}>{price.badge}</span>}
          </span>
        )}
        <span className={cn("flex min-h-0 w-full flex-1 flex-col", !isAvailable && "opacity-45")}>
          {hasPhoto && (
            <span className="relative min-h-12 w-full flex-1">
              {item.image && <img src={item.image} alt="" loading="lazy" decoding="async" draggable={false} className="absolute inset-0 m-auto max-h-[88%] max-w-[90%] rounded-sm object-contain" />}
            </span>
          )}
          <span className={cn("line-clamp-2 w-full shrink leading-[1.2] font-bold break-words uppercase", hasPhoto && "mt-1")} style={{ fontSize: titleSize ?? (compact ? 11 : 13) }}>
            {item.name}
            {item.allergens.length > 0 && displayOptions.allergenBadge && <TriangleAlert aria-label={item.allergens.join(", ")} className="ms-1 inline-block size-[1em] shrink-0 -translate-y-px text-warning" />}
          </span>
          <span className={cn("mt-auto flex w-full shrink-0 flex-wrap items-baseline gap-x-1.5 pt-0.5 leading-tight tabular-nums", hasInfoButton && "pe-6")}>
            <span className={cn("font-bold", price.isSpecial && "text-action-text")} style={{ fontSize: titleSize ? titleSize + 2 : compact ? 14 : 17 }}>
              {formatMoney(price.shown)}
            </span>
            {price.struck !== null && <s className="text-[11px] text-muted">{formatMoney(price.struck)}</s>}
            {hasOptionGroups(item) && displayOptions.optionsLabel && <span className="text-[11px] text-muted">Options</span>}
          </span>
        </span>
      </button>
      {hasInfoButton && <InfoButton item={item} onShowInfo={onShowInfo} compact={compact} size={titleSize ? Math.max(20, Math.min(26, Math.round(titleSize * 1.6))) : undefined} />}
    </div>
  );
});

interface InfoButtonProps {
  item: Product;
  onShowInfo: (product: Product) => void;
  compact: boolean;
  size: number | undefined;
}

function InfoButton({ item, onShowInfo, compact, size }: InfoButtonProps) {
  const label = tr("Informations sur {{p0}}", { p0: item.name });
  return (
    <button
      type="button"
      aria-label={label}
      onClick={() => onShowInfo(item)}
      style={size ? { width: size, height: size } : undefined}
      className={cn(
        "absolute end-1.5 bottom-1.5 flex items-center justify-center rounded-full bg-surface-2 text-muted can-hover:text-main active:bg-border",
        !size && "size-6 md:size-7",
        // Fingers get more than is drawn, but on a small tile selling comes first.
        "after:absolute after:-end-1.5 after:-bottom-1.5",
        compact ? "after:size-8" : "after:size-11",
      )}
    >
      <Info aria-hidden className="size-[65%]" />
    </button>
  );
}
