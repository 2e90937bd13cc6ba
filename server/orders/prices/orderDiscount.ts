import { definedOnly } from "../../kernel/definedOnly";
import type { OrderDiscountFields, OrderRecord } from "../../model";
import type { RequestedOrderDiscount } from "../requests";

type EveryField = { [K in keyof Required<OrderDiscountFields>]: OrderDiscountFields[K] | undefined };

/** The types ask for every field: one that is forgotten here would stay on an order that gets another discount. */
const fieldsOf = (discount: RequestedOrderDiscount | undefined): EveryField => ({
  discountType: discount?.type,
  discountValue: discount?.value,
  discountGrantedBy: discount?.grantedBy,
  // Whoever gives an order its share of a table's discount says so afterwards.
  isDiscountOfTable: undefined,
});

/** The order with this discount in place of the one that it had, or with none. It has to be added up anew. */
export function withDiscount(order: OrderRecord, discount: RequestedOrderDiscount | null | undefined): OrderRecord {
  const fields = fieldsOf(discount && discount.value > 0 ? discount : undefined);
  const rest = Object.entries(order).filter(([name]) => !Object.hasOwn(fields, name));
  return { ...(Object.fromEntries(rest) as Omit<OrderRecord, keyof OrderDiscountFields>), ...definedOnly(fields) };
}
