import { CUSTOM_ITEM_PREFIX } from "./order";

interface Dish {
  menuItemId: string;
  name?: string;
  quantity: number;
}

/** A free-text line has another id wherever it stands. */
const keyOf = ({ menuItemId, name }: Dish): string =>
  menuItemId.startsWith(CUSTOM_ITEM_PREFIX) && name ? name : menuItemId;

/** By how many units two orders differ, however their dishes are spread over lines. */
export function unitsApart(some: readonly Dish[], others: readonly Dish[]): number {
  const counts = new Map<string, number>();
  const count = (dishes: readonly Dish[], sign: 1 | -1) =>
    dishes.forEach((dish) => void counts.set(keyOf(dish), (counts.get(keyOf(dish)) ?? 0) + sign * dish.quantity));

  count(some, 1);
  count(others, -1);
  return [...counts.values()].reduce((sum, difference) => sum + Math.abs(difference), 0);
}
