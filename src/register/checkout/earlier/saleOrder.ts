import { readFailure } from "@/core/http/failures";
import type { Order } from "@/core/orders/order";
import type { RegisterOrderInput } from "@/core/orders/service/orderRequest";
import { createOrder } from "@/core/orders/service/orderService";
import { leftBookings, resumeBooking } from "@/payments/collect/resumeCollections";
import { giveUpFormer } from "./leftSales";
import { forgetSaleKey, formerOrderIdOf, idempotencyKeyFor, noteOrder } from "./saleKey";

/** Thrown in place of selling the lines of a sale a second time: it was paid before, and has just been ended. */
export class PaidBefore extends Error {}

/** The cart is another sale by now. If the former one was paid after all, its lines must not be sold again. */
async function endFormerSale(request: RegisterOrderInput, cartId: string): Promise<void> {
  const orderId = formerOrderIdOf(request, cartId);
  const former = orderId && leftBookings().find(({ payments }) => payments.some(({ order }) => order.id === orderId));
  if (former && (await resumeBooking(former.id)) === "ended") throw new PaidBefore();
}

/** What the customer was told, and when. No part of the key: paid again later, it is still the same sale. */
type ShownPrice = Pick<RegisterOrderInput, "pricedAt" | "shownTotal">;

/** The server's order of a cart, one whatever number of times it is asked for. */
export async function createSaleOrder(
  request: RegisterOrderInput,
  cartId: string,
  shown: ShownPrice,
  signal?: AbortSignal,
): Promise<Order> {
  await endFormerSale(request, cartId);

  const create = async () => {
    const idempotencyKey = idempotencyKeyFor(request, cartId);
    await giveUpFormer(cartId);
    // Nobody waits for it any more: it may have been sold without the server.
    signal?.throwIfAborted();

    try {
      const { order } = await createOrder({ ...request, ...shown, idempotencyKey }, signal);
      noteOrder(cartId, order.id);
      return order;
    } catch (error) {
      const { kind, status } = readFailure(error);
      if (kind === "refused" && status !== undefined) noteOrder(cartId, null);
      throw error;
    }
  };

  const order = await create();
  if (order.status !== "CANCELLED") return order;

  // An earlier attempt to sell this cart was cancelled meanwhile: its order cannot be paid any more.
  forgetSaleKey(cartId);
  return create();
}
