/*
 * Compares each restaurant's business date with the one stored at its last pass and, when a new
 * day has begun, puts back on sale the products and options that were switched off without a
 * return date. The stored date and the changed records are written in one transaction. The event
 * goes out after it, and only if something went back on sale.
 */
import { businessDateOf } from "@/core/time";
import type { Context } from "../kernel/api";
import { regularly } from "../kernel/regularly";
import type { Kinds } from "../model";
import { businessSettings } from "../settings/business";
import { menuSettings } from "./settings";

const LAST_RESTOCK = "last-restock";
const EVERY_MS = 60_000;

const BACK_ON_SALE = { isAvailable: true, temporaryUnavailableUntil: null, temporaryUnavailableReason: null };

/** Taken off sale by hand, with no day for its return. What is counted and used up waits for a delivery. */
const isForgotten = (
  { isAvailable, temporaryUnavailableUntil }: { isAvailable: boolean; temporaryUnavailableUntil?: string | null },
  left: number | null | undefined,
): boolean => !isAvailable && !temporaryUnavailableUntil && (left ?? 1) > 0;

/** With a new business day, puts back on sale what somebody took off it the day before. */
export function runDailyRestock(
  { store, realtime, now }: Context,
  { products, optionCatalog }: Pick<Kinds, "products" | "optionCatalog">,
): void {
  for (const restaurantId of store.restaurants("account")) {
    const { timeZone, dayStartMinutes } = businessSettings(store, restaurantId);
    const today = businessDateOf(now(), timeZone, dayStartMinutes);
    const last = store.setting<string | null>(restaurantId, LAST_RESTOCK, null);
    // A date behind the stored one, as after a change of time zone or day start, also waits here.
    if (last !== null && last >= today) continue;

    // Without a stored date this is the first pass: it notes the day and leaves the menu as it is.
    const isWanted = last !== null && menuSettings(store, restaurantId).autoRestock === "DAILY";
    const changed = store.transaction(() => {
      // Saved even when restocking is off, so switching it on during the day takes effect with the
      // next business day, not within a minute.
      store.saveSetting(restaurantId, LAST_RESTOCK, today);
      if (!isWanted) return false;

      const dishes = products
        .list(restaurantId)
        .flatMap((product) =>
          product.stock && isForgotten(product.stock, product.stock.quantity)
            ? [{ ...product, stock: { ...product.stock, ...BACK_ON_SALE } }]
            : [],
        );
      // An option carries its flags and its count directly, a product inside its stock.
      const ingredients = optionCatalog.list(restaurantId).filter((entry) => isForgotten(entry, entry.stock));
      for (const product of dishes) products.put(restaurantId, product);
      for (const { id } of ingredients) optionCatalog.patch(restaurantId, id, BACK_ON_SALE);
      return dishes.length + ingredients.length > 0;
    });

    if (changed) realtime.emit(restaurantId, "stock:updated", {});
  }
}

export const startDailyRestock = (context: Context, kinds: Kinds): void =>
  regularly(context.store, "daily restock", EVERY_MS, () => runDailyRestock(context, kinds));
