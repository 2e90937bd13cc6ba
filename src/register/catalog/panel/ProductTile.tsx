import { memo } from "react";
import { useStore } from "zustand";
import { availabilityLabel, getAvailabilityStatus } from "@/core/menu/availability";
import type { Product } from "@/core/menu/menu";
import { hapticLight } from "@/core/platform/haptics";
import { formatMoney, tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { DisplayOptions } from "@/settings/device/tillPreferences";
import { hasOptionGroups } from "../../options/catalogProducts";
import { hidePressed, showPressed } from "./showPressed";
import { tilePrice } from "./tilePrice";
import { fitsTwoLines, hasWideWord } from "./titleRoom";
import "./tiles.css";

export interface ProductTileProps {
  item: Product;
  onAdd: (product: Product) => void;
  onShowInfo?: (product: Product) => void;
  /** A text tile, without a picture. */
  compact: boolean;
  titleSize?: number;
}

/** The sizes of a tile's texts, for `tiles.css`: set once on whatever holds the tiles. */
export function tileSizes(compact: boolean, titleSize?: number): Record<`--${string}`, string> {
  const usual = compact ? { title: 11, price: 14 } : { title: 13, price: 17 };

  return {
    "--tile-title": `${titleSize ?? usual.title}px`,
    "--tile-price": `${titleSize ? titleSize + 2 : usual.price}px`,
    ...(titleSize ? { "--tile-info": `${Math.max(20, Math.min(26, Math.round(titleSize * 1.6)))}px` } : {}),
  };
}

/** One product to sell. */
export function ProductTile({ compact, titleSize, ...rest }: ProductTileProps) {
  const { showProductImages, displayOptions } = useStore(deviceSettingsStore);

  return (
    <div className="size-full" style={tileSizes(compact, titleSize)}>
      <PlainProductTile {...rest} hasPhoto={!compact && showProductImages} options={displayOptions} />
    </div>
  );
}

interface PlainProductTileProps extends Pick<ProductTileProps, "item" | "onAdd" | "onShowInfo"> {
  hasPhoto: boolean;
  options: DisplayOptions;
  /** The width of a line of its name, in sizes of that text; unknown before the grid is measured. */
  lineWidth?: number;
}

/**
 * The tile itself. A key in the search may bring a hundred of them: every element, icon and subscription here costs
 * a hundredfold, so the looks are in one style sheet and the settings come from the grid.
 */
export const PlainProductTile = memo(function PlainProductTile({
  item,
  onAdd,
  onShowInfo,
  hasPhoto,
  options,
  lineWidth = 0,
}: PlainProductTileProps) {
  const status = getAvailabilityStatus(item);
  const isAvailable = status === "available";
  const { shown, struck, isSpecial, badge } = tilePrice(item);
  const hasBadge = !isAvailable || badge !== null;
  const hasOptions = options.optionsLabel && hasOptionGroups(item);
  const hasAllergens = item.allergens.length > 0 && options.allergenBadge;
  const hasInfo = onShowInfo !== undefined && options.productInfoButton;
  // Without a picture its name takes the place, in larger letters: an empty white card would look broken.
  const isAlone = hasPhoto && !item.image;
  const room = isAlone ? lineWidth / 1.25 : lineWidth;
  const name = (
    <span
      className="tile-name"
      data-whole={(!hasAllergens && fitsTwoLines(item.name, room)) || undefined}
      data-wide={(room > 0 && hasWideWord(item.name, room - (hasAllergens ? 1.2 : 0))) || undefined}
      data-allergens={hasAllergens ? tr("allergènes") : undefined}
    >
      {item.name}
    </span>
  );

  return (
    <div className="tile">
      <button
        type="button"
        disabled={!isAvailable}
        data-photo={hasPhoto || undefined}
        data-badge={hasBadge || undefined}
        onPointerDown={showPressed}
        onPointerCancel={hidePressed}
        onClick={() => {
          void hapticLight();
          onAdd(item);
        }}
      >
        {hasPhoto && item.image && (
          <span className="tile-photo">
            <img src={item.image} alt="" loading="lazy" decoding="async" draggable={false} />
          </span>
        )}
        {isAlone ? <span className="tile-no-photo">{name}</span> : name}
        <span
          className="tile-price"
          data-special={isSpecial || undefined}
          data-info={hasInfo || undefined}
          data-more={struck !== null || hasOptions || undefined}
        >
          {formatMoney(shown)}
          {struck !== null && <s>{formatMoney(struck)}</s>}
          {hasOptions && <small>Options</small>}
        </span>
      </button>
      {hasBadge && (
        <span className="tile-badges">
          {!isAvailable && <b data-missing>{availabilityLabel(status)}</b>}
          {badge !== null && <b>{badge}</b>}
        </span>
      )}
      {hasInfo && (
        <button
          type="button"
          className="tile-info"
          aria-label={tr("Informations sur {{p0}}", { p0: item.name })}
          onClick={() => onShowInfo(item)}
        >
          i
        </button>
      )}
    </div>
  );
});
