import { onReconnectFlush } from "@/core/connection/reconnectTasks";
import { mayHaveBeenDone } from "@/core/http/failures";
import { orderNumberText } from "@/core/business/displayOrderNumber";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { fetchOrder, type GivenBack, refundOrder, unansweredRefunds } from "@/core/orders/orderService";
import { formatMoney, tr } from "@/i18n";
import { openDrawerForCash } from "@/payments/collect/drawer";

const TEXTS: Readonly<Record<string, (amount: string) => string>> = {
  CASH: (p0) => tr("{{p0}} à rendre en espèces", { p0 }),
  CARD: (p0) => tr("{{p0}} à rendre sur la carte depuis le TPE", { p0 }),
  COUNTER: (p0) => tr("{{p0}} à rendre depuis le TPE externe", { p0 }),
  MEAL_VOUCHER: (p0) => tr("{{p0}} à rendre en titres-restaurant", { p0 }),
  CREDIT_NOTE: (p0) => tr("{{p0}} remis sur l'avoir du client", { p0 }),
};

/** A refund is written down by the till and given by people: says by whom and how, and opens the drawer for cash. */
function tellRefund(order: Order, returned: readonly GivenBack[]): void {
  const text = returned.map(({ method, amount }) => (TEXTS[method] ?? TEXTS.COUNTER)?.(formatMoney(amount))).join(" · ");
  const isOnTerminal = returned.some(({ method }) => method === "CARD" || method === "COUNTER");
  // It had cost nothing.
  if (!text) return toast(tr("Commande annulée"), "info");
  // Nobody has given that money yet: the message stays until somebody closes it.
  toast(text, isOnTerminal ? "warning" : "success", isOnTerminal ? { about: `refund:${order.id}` } : undefined);
  if (returned.some(({ method }) => method === "CASH")) {
    openDrawerForCash({ method: "CASH", orderId: order.id, reason: `Remboursement commande ${orderNumberText(order)}`, context: "orderRefund:openCashDrawer" });
  }
}

/** The orders that somebody is giving back at this moment. */
const underWay = new Set<string>();

/** Gives back the whole order, or only the lines named, and says how the customer gets the money. */
export async function giveBack(order: Order, itemIds?: string[]): Promise<void> {
  underWay.add(order.id);
  try {
    tellRefund(order, (await refundOrder(order.id, undefined, itemIds)).returned);
  } finally {
    underWay.delete(order.id);
  }
}

/**
 * The server gave an order back, and its answer never came: the order shows it, and nobody knows that the customer is
 * still to get the money. What the server never heard of stays undone: whoever asked for it was told so.
 */
async function tellUnheardRefunds(): Promise<void> {
  for (const { orderId, itemIds, forget } of unansweredRefunds()) {
    if (underWay.has(orderId)) continue;
    const order = await fetchOrder(orderId);
    const { paymentStatus, refundedItemIds = [] } = order;
    if (paymentStatus !== "REFUNDED" && (itemIds.length === 0 || itemIds.some((id) => !refundedItemIds.includes(id)))) continue;
    await giveBack(order, itemIds).catch((error: unknown) => {
      // A colleague was first.
      if (!mayHaveBeenDone(error)) forget();
    });
  }
}

onReconnectFlush(tellUnheardRefunds);
