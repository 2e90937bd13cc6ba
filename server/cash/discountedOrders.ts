import type { OrderLine, OrderRecord } from "../model/orders";
import { OrderCopies } from "./orderCopies";

export type DiscountedLine = Pick<
  OrderLine,
  "id" | "productName" | "quantity" | "grossUnitPrice" | "unitPrice" | "lineDiscount"
>;
export interface DiscountedOrder extends Pick<
  OrderRecord,
  "id" | "createdAt" | "displayOrderNumber" | "discountAmount" | "discountGrantedBy"
> {
  user: Pick<OrderRecord["user"], "id" | "name">;
  /** Those with a discount of their own. */
  items: DiscountedLine[];
}

/**
 * What the report of what was given away needs of the discounted orders. Nothing is given away before somebody paid the
 * rest.
 */
export const DISCOUNTED_ORDERS = new OrderCopies(
  "discounted_order",
  ({
    id,
    createdAt,
    displayOrderNumber,
    user,
    discountAmount,
    discountGrantedBy,
    items,
  }): DiscountedOrder | undefined => {
    const discounted = items.flatMap(
      ({ id, productName, quantity, grossUnitPrice, unitPrice, lineDiscount }): DiscountedLine[] =>
        lineDiscount ? [{ id, productName, quantity, grossUnitPrice, unitPrice, lineDiscount }] : [],
    );

    if (discounted.length === 0 && discountAmount <= 0) return undefined;

    return {
      id,
      createdAt,
      displayOrderNumber,
      user: { id: user.id, name: user.name },
      discountAmount,
      ...(discountGrantedBy ? { discountGrantedBy } : {}),
      items: discounted,
    };
  },
);
