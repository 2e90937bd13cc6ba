import type { Product } from "@/core/menu/menu";
import { tr } from "@/i18n";

type Priced = Pick<
  Product,
  "price" | "effectivePrice" | "originalPrice" | "priceSource" | "priceLabel" | "isHappyHour" | "offerBadge"
>;

export interface TilePrice {
  shown: number;
  /** The higher price that it replaces, to be struck through. */
  struck: number | null;
  isSpecial: boolean;
  badge: string | null;
}

const isAdjusted = ({ price, effectivePrice }: Priced): boolean =>
  effectivePrice !== undefined && effectivePrice !== price;

/** Why the price is not the usual one. */
export function tileBadgeLabel(item: Priced): string {
  if (!isAdjusted(item)) return item.offerBadge || "PROMO";
  if (item.priceLabel) return item.priceLabel;
  if (item.isHappyHour) return tr("Happy Hour");
  if (item.priceSource === "takeaway") return tr("A emporter");
  return item.priceSource === "menu" ? tr("Prix menu") : tr("Promo");
}

export function tilePrice(item: Priced): TilePrice {
  const shown = item.effectivePrice ?? item.price;
  const adjusted = isAdjusted(item);
  const reference = adjusted ? item.price : item.originalPrice;
  const struck = reference !== undefined && reference > shown ? reference : null;
  const isOnOffer = item.originalPrice !== undefined && item.originalPrice > item.price;

  return {
    shown,
    struck,
    isSpecial: struck !== null || item.priceSource === "promo" || item.priceSource === "happy-hour",
    badge: adjusted || isOnOffer ? tileBadgeLabel(item) : null,
  };
}
