import type { Kinds } from "../model";

/** The place of a new record behind those that are there. */
export const nextOrder = (list: readonly { order: number }[]): number =>
  list.reduce((next, { order }) => Math.max(next, order + 1), 0);

/** Takes a product off the menu. What was sold of it keeps its name, price and category. */
export function removeProduct({ products, removedProducts }: Kinds, restaurantId: string, productId: string): void {
  const product = products.find(restaurantId, productId);
  if (!product) return;
  removedProducts.put(restaurantId, product);
  products.remove(restaurantId, productId);
}
