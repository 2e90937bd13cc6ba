import { isRecord } from "@/core/lib/json";
import { isAmount, round2 } from "@/core/lib/money";
import type { MenuCategory, Product } from "@/core/menu/menu";
import type { ServiceMode } from "@/core/orders/order";
import { tr } from "@/i18n";

/** The product at the price it sells for now: a menu's, else an offer's, else the takeaway price, else its own. */
export function applyMenuPrice(product: Product, serviceMode: ServiceMode, override?: number | null): Product {
  if (isAmount(override))
    return {
      ...product,
      effectivePrice: override,
      priceSource: "menu",
      priceLabel: tr("Prix menu"),
      isHappyHour: false,
    };

  const { originalPrice, takeawayPrice } = product;
  const isOffered = originalPrice !== undefined;
  if (serviceMode !== "TAKEAWAY" || isOffered || !isAmount(takeawayPrice)) return product;

  return {
    ...product,
    effectivePrice: takeawayPrice,
    priceSource: "takeaway",
    priceLabel: tr("A emporter"),
    isHappyHour: false,
  };
}

/** What a special of the day asks for a product. It never makes one dearer. */
export function specialPriceOf(
  price: number,
  { specialPrice, discountPercent }: { specialPrice: number | null; discountPercent: number | null },
): number {
  return Math.min(price, specialPrice ?? round2(price * (1 - Math.min(100, discountPercent ?? 0) / 100)));
}

/** What a product costs as it stands, without options. */
export const effectivePriceOf = (product: Pick<Product, "price" | "effectivePrice">): number =>
  product.effectivePrice ?? product.price;

export function priceForServiceMode(
  product: Product,
  serviceMode: ServiceMode,
  override?: number | null,
): number | null {
  const price = effectivePriceOf(applyMenuPrice(product, serviceMode, override));
  return Number.isFinite(price) ? price : null;
}

export function priceCategoryTree(
  category: MenuCategory,
  serviceMode: ServiceMode,
  overrides: ReadonlyMap<string, number>,
): MenuCategory {
  const items = category.items.map((item) => applyMenuPrice(item, serviceMode, overrides.get(item.id)));

  return {
    ...category,
    items,
    ...(category.children
      ? { children: category.children.map((child) => priceCategoryTree(child, serviceMode, overrides)) }
      : {}),
  };
}

/** The unit price at this quantity: the highest tier reached, else the base. */
export function tierPrice(base: number, tiers: unknown, quantity: number): number {
  let best: { minQty: number; price: number } | undefined;

  for (const tier of Array.isArray(tiers) ? (tiers as unknown[]) : []) {
    if (!isRecord(tier)) continue;

    const { minQty, price } = tier;
    if (typeof minQty !== "number" || !Number.isFinite(minQty) || !isAmount(price)) continue;

    const isReached = minQty <= quantity;
    if (isReached && (!best || minQty > best.minQty)) best = { minQty, price };
  }

  return best?.price ?? base;
}

/** What the quantity adds to the unit price. A menu, offer or takeaway price has no tiers. */
export function tierPriceDelta(
  product: Product,
  serviceMode: ServiceMode,
  override: number | null | undefined,
  quantity: number,
): number {
  if (isAmount(override) || product.originalPrice !== undefined) return 0;

  const priced = applyMenuPrice(product, serviceMode, override);
  if (priced.priceSource !== undefined && priced.priceSource !== "base") return 0;

  const base = effectivePriceOf(priced);
  return Number.isFinite(base) ? round2(tierPrice(base, product.tieredPricing, quantity) - base) : 0;
}
