import { reportError } from "@/core/errors/reportError";
import { isAnswerAwaited } from "@/core/http/failures";
import { round2 } from "@/core/lib/money";
import { tr } from "@/i18n";
import { CUSTOM_ITEM_PREFIX, type Order } from "../order";
import type { RegisterOrderInput } from "./orderRequest";
import { fetchOrder, fullEditOrder, setOrderDiscount } from "./orderService";

async function discounted(order: Order, by: number): Promise<Order> {
  const { id, discountType, discountValue, discountAmount } = order;
  const given = (discountType === "percent" ? discountAmount : discountValue) ?? 0;
  await setOrderDiscount(id, { type: "amount", value: round2(given + by) });
  return fetchOrder(id);
}

async function withPaidLine(order: Order, by: number, request: RegisterOrderInput): Promise<Order> {
  // The percentage of the whole order comes off this line too.
  const kept = order.discountType === "percent" ? 1 - (order.discountValue ?? 0) / 100 : 1;
  const line = {
    menuItemId: `${CUSTOM_ITEM_PREFIX}paid`,
    name: tr("Prix payé à la vente"),
    price: round2(by / kept),
    quantity: 1,
  };

  return (await fullEditOrder(order, { ...request, items: [...request.items, line] })).order;
}

/**
 * An order whose customer was told another price than the server has by now: so much less becomes a discount, and what
 * is more (`by` is negative) a line of its own. Nothing when the server does not let it be changed.
 */
export async function countedLess(order: Order, by: number, request: RegisterOrderInput): Promise<Order | undefined> {
  try {
    return await (by > 0 ? discounted(order, by) : withPaidLine(order, -by, request));
  } catch (error) {
    // It may be done: whoever asks again finds that.
    if (isAnswerAwaited(error)) throw error;
    reportError("orders:countedLess", error);
    return undefined;
  }
}
