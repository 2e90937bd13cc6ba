import { OFFLINE_ORDER_PREFIX, type Order } from "@/core/orders/order";
import type { PaymentDetails } from "@/core/payments/paymentDetails";
import { type CartLine, isFreeTextLine } from "@/pricing/cartLine";
import type { ReceiptOrder } from "@/printing/model/orderAmounts";
import { holdOnTicket } from "../cart/lines/hold";
import { paymentLinesFromDetails } from "./autoPrintPlan";

/** The server lists the free-price lines after the others; an order made offline keeps the order of the cart. */
const inOrderOf = (order: Pick<Order, "id">, lines: readonly CartLine[]): readonly CartLine[] =>
  order.id.startsWith(OFFLINE_ORDER_PREFIX)
    ? lines
    : [...lines.filter((line) => !isFreeTextLine(line)), ...lines.filter(isFreeTextLine)];

/** The order as the kitchen gets it: with the notes that the cashier typed, and when a dish is wanted that waits. */
export function buildKitchenOrder<T extends Pick<Order, "id" | "items" | "kitchenNote">>(
  order: T,
  cartLines: readonly CartLine[],
  cartKitchenNote?: string,
): T {
  const lines = inOrderOf(order, cartLines);

  return {
    ...order,
    kitchenNote: order.kitchenNote?.trim() || cartKitchenNote?.trim() || null,
    items: order.items.map(({ note: known, ...item }, index) => {
      const line = lines[index];
      const typed = line?.note?.trim() || known?.trim();
      const noted = typed ? { ...item, note: typed } : item;
      // Of an order that was taken up again the cart does not know when, unless somebody has said so anew.
      const isTold = line?.isHeld && line.holdDelayMinutes !== undefined;
      return isTold ? { ...noted, isHeld: false, ...holdOnTicket(line.holdDelayMinutes) } : noted;
    }),
  };
}

/** The order as a receipt gets it: a payment by several means is listed leg by leg. */
export function withPaymentLines(order: ReceiptOrder, method: string, details?: PaymentDetails): ReceiptOrder {
  const paymentLines = paymentLinesFromDetails(method, details);
  // The server's own list also has what was paid in advance.
  return paymentLines.length > 1 && !order.paymentLines ? { ...order, paymentLines } : order;
}
