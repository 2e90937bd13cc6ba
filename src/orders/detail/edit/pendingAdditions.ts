import { round2 } from "@/core/lib/money";
import type { Order, SelectedOption } from "@/core/orders/order";
import type { OrderItemsEdit } from "@/core/orders/orderService";

/** A product that is to be added to an order, as often as `quantity` says. */
export interface PendingAddition {
  /** The product with its options, in whatever order they were chosen. */
  key: string;
  productId: string;
  name: string;
  /** Of one, its options included. */
  price: number;
  quantity: number;
  selectedOptions?: SelectedOption[];
}

const keyOf = (productId: string, options: readonly SelectedOption[]): string =>
  `${productId}:${options
    .map(({ id, subOptions }) =>
      subOptions?.length
        ? `${id}(${subOptions
            .map((option) => option.id)
            .sort()
            .join(",")})`
        : id,
    )
    .sort()
    .join(",")}`;

export function withAddition(
  additions: readonly PendingAddition[],
  product: { id: string; name: string },
  price: number,
  options: SelectedOption[] = [],
): PendingAddition[] {
  const key = keyOf(product.id, options);
  if (additions.some((each) => each.key === key)) return withQuantity(additions, key, 1);

  return [
    ...additions,
    {
      key,
      productId: product.id,
      name: product.name,
      price,
      quantity: 1,
      ...(options.length > 0 ? { selectedOptions: options } : {}),
    },
  ];
}

/** One more or one less; at none it is gone. */
export const withQuantity = (additions: readonly PendingAddition[], key: string, change: 1 | -1): PendingAddition[] =>
  additions
    .map((each) => (each.key === key ? { ...each, quantity: each.quantity + change } : each))
    .filter(({ quantity }) => quantity > 0);

/** From the lines alone: what is taken off the whole order is the server's to say. */
export const newTotal = (
  { items }: Pick<Order, "items">,
  removed: ReadonlySet<string>,
  additions: readonly PendingAddition[],
): number =>
  round2(
    items.reduce((sum, item) => (removed.has(item.id) ? sum : sum + item.totalPrice), 0) +
      additions.reduce((sum, { price, quantity }) => sum + price * quantity, 0),
  );

export const itemsEditOf = (removed: ReadonlySet<string>, additions: readonly PendingAddition[]): OrderItemsEdit => ({
  remove: [...removed],
  add: additions.map(({ productId, quantity, selectedOptions }) => ({
    productId,
    quantity,
    ...(selectedOptions ? { selectedOptions } : {}),
  })),
});
