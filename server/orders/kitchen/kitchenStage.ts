import type { OrderRecord } from "../../model";

/** How many of each dish the kitchen has been told to make. */
function calledFor({ items }: OrderRecord): Map<string, number> {
  const units = new Map<string, number>();

  for (const { productId, productName, quantity, isHeld } of items) {
    const dish = productId ?? productName;
    if (!isHeld) units.set(dish, (units.get(dish) ?? 0) + quantity);
  }

  return units;
}

/** What was ready is being cooked again when a dish is added or called for: the counter waits for that one too. */
export function withCookingResumed(before: OrderRecord, after: OrderRecord): OrderRecord {
  if (before.status !== "READY" || after.status !== "READY" || before.items === after.items) return after;
  const made = calledFor(before);

  // Weights that were split and are added up again differ by a trifle.
  return [...calledFor(after)].some(([dish, units]) => units > (made.get(dish) ?? 0) + 1e-6)
    ? { ...after, status: "PREPARING" }
    : after;
}
