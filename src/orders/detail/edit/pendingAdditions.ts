import { round2 } from "@/core/lib/money";
import { optionsKey } from "@/core/orders/optionKey";
import type { Order, OrderDiscount, OrderItem, SelectedOption } from "@/core/orders/order";
import type { OrderItemsEdit } from "@/core/orders/service/orderService";
import type { CartLine } from "@/pricing/cartLine";
import { amountDue } from "@/pricing/orderTotals";
import { orderLineToCartItem, resolveOrderLineOptions } from "@/register/editing/orderLineToCart";
import type { Deals } from "./orderDeals";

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

export function withAddition(
  additions: readonly PendingAddition[],
  product: { id: string; name: string },
  price: number,
  options: SelectedOption[] = [],
): PendingAddition[] {
  const key = `${product.id}:${optionsKey(options)}`;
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

export const lineOf = (item: OrderItem): CartLine => ({
  ...orderLineToCartItem(item, resolveOrderLineOptions(item, null)),
  ...(item.comboMenuId ? { comboMenuId: item.comboMenuId } : {}),
});

const lineToAdd = ({ key, productId, name, price, quantity, selectedOptions }: PendingAddition): CartLine => ({
  cartId: key,
  menuItemId: productId,
  name,
  price,
  quantity,
  image: null,
  ...(selectedOptions ? { selectedOptions } : {}),
});

const dealsAsTheyAre = (items: readonly OrderItem[]): ReadonlyMap<string, number> =>
  new Map(items.map(({ id, formula }) => [id, formula?.amount ?? 0]));

/** Whether the till comes to the same deals as the server did: else it can only guess at those of a changed order. */
export function knowsDealsOf({ items }: Order, deals: Deals | undefined): boolean {
  const found = deals?.(items.map(lineOf)).lineDiscounts ?? new Map<string, number>();
  return items.every(({ id, formula }) => round2((found.get(id) ?? 0) - (formula?.amount ?? 0)) === 0);
}

/**
 * What the order will cost: its deals are worked out anew, what was taken off the whole of it is taken off again, and
 * its delivery costs the same. Without `deals`, each line keeps what it has of one.
 */
export function newTotal(
  order: Order,
  removed: ReadonlySet<string>,
  additions: readonly PendingAddition[],
  deals?: Deals,
): number {
  const { items, totalAmount, discountType, discountValue, promoDiscountAmount, loyaltyDiscountAmount } = order;
  const discount: OrderDiscount | null =
    discountType === "percent" || discountType === "amount" ? { type: discountType, value: discountValue ?? 0 } : null;
  const given = (promoDiscountAmount ?? 0) + (loyaltyDiscountAmount ?? 0);
  const costOf = (lines: readonly number[]) => amountDue(lines, { discount, given }).total;
  const kept = items.filter(({ id }) => !removed.has(id));
  const saved = deals?.([...kept.map(lineOf), ...additions.map(lineToAdd)]).lineDiscounts ?? dealsAsTheyAre(kept);
  // The lines of a customer's group come with its percentage taken off.
  const paidShare = 1 - (order.groupDiscountPercent ?? 0) / 100;
  const left = kept.map(({ id, totalPrice, formula }) =>
    round2(totalPrice + ((formula?.amount ?? 0) - (saved.get(id) ?? 0)) * paidShare),
  );
  const added = additions.map(({ key, price, quantity }) =>
    round2((price * quantity - (saved.get(key) ?? 0)) * paidShare),
  );
  const before = costOf(items.map(({ totalPrice }) => totalPrice));
  return Math.max(0, round2(totalAmount + costOf([...left, ...added]) - before));
}

export const itemsEditOf = (removed: ReadonlySet<string>, additions: readonly PendingAddition[]): OrderItemsEdit => ({
  remove: [...removed],
  add: additions.map(({ productId, quantity, selectedOptions }) => ({
    productId,
    quantity,
    ...(selectedOptions ? { selectedOptions } : {}),
  })),
});
