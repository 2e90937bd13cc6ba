import { round2 } from "@/core/lib/money";
import { isUnpaid } from "@/core/orders/orderActs";
import type { Messenger, Messengers } from "../kernel/api";
import type { Store } from "../kernel/store";
import type { OrderRecord } from "../model";
import { dueOf } from "../orders/money/due";
import type { Desk } from "../orders/rights/desk";
import { businessSettings } from "../settings/business";
import { restaurantInfo } from "../settings/restaurantInfo";

/** Asked for again within this time, a reminder is the same one: its answer was lost, or two people thought of it. */
const SAME_REMINDER_MS = 10 * 60_000;
/** When each order was last reminded of. */
const remindersIn = (store: Store) => store.kind<{ id: string; at: string }>("order-reminder", {});

const underWay = new Map<string, Promise<boolean>>();

/** Why nobody was reminded. `NO_CHANNEL`: there is no number or address that this machine can write to. */
type Skipped = "NOT_DUE" | "NO_CHANNEL" | "FAILED";

function contactOf(
  { kinds, restaurantId }: Desk,
  order: OrderRecord,
  { SMS, EMAIL }: Messengers,
): { to: string; send: Messenger } | undefined {
  const customer = order.customerId ? kinds.customers.find(restaurantId, order.customerId) : undefined;
  const phone = order.customerPhone ?? customer?.phone;
  const email = order.customerEmail ?? customer?.email;
  if (SMS && phone) return { to: phone, send: SMS };
  return EMAIL && email ? { to: email, send: EMAIL } : undefined;
}

function textFor(desk: Desk, order: OrderRecord): string {
  const { store, restaurantId } = desk;
  const { currency, timeZone } = businessSettings(store, restaurantId);
  const { left, takenAtTable } = dueOf(desk, order);
  const due = round2(left - takenAtTable).toLocaleString("fr-FR", { style: "currency", currency });
  const day = new Date(order.createdAt).toLocaleDateString("fr-FR", { timeZone });
  return `${restaurantInfo(store, restaurantId).name} : il reste ${due} à régler pour votre commande n° ${order.displayOrderNumber} du ${day}.`;
}

async function remind(desk: Desk, messengers: Messengers, orderId: string): Promise<Skipped | undefined> {
  const { store, kinds, restaurantId, now } = desk;
  const order = kinds.orders.find(restaurantId, orderId);
  // Whoever still sits at the table has not forgotten to pay.
  if (!order || !isUnpaid(order) || dueOf(desk, order).payAt) return "NOT_DUE";

  const contact = contactOf(desk, order, messengers);
  if (!contact) return "NO_CHANNEL";

  const last = remindersIn(store).find(restaurantId, orderId);
  if (last && now.getTime() - Date.parse(last.at) < SAME_REMINDER_MS) return undefined;

  const key = `${restaurantId} ${orderId}`;
  const sending =
    underWay.get(key) ??
    contact.send({ to: contact.to, subject: "Commande à régler", text: textFor(desk, order) }).catch(() => false);

  underWay.set(key, sending);
  const hasLeft = await sending;
  // Before the writing, which may fail: if the entry stayed, every later reminder would get the result of this one and
  // not be sent.
  underWay.delete(key);
  if (hasLeft) store.transaction(() => remindersIn(store).put(restaurantId, { id: orderId, at: now.toISOString() }));
  return hasLeft ? undefined : "FAILED";
}

/** Writes to the customers of orders that wait for their money, and says whom that did not reach. */
export async function remindCustomers(desk: Desk, messengers: Messengers, orderIds: readonly string[]) {
  const skipped: Array<{ orderId: string; reason: Skipped }> = [];
  const ids = [...new Set(orderIds)];

  for (const orderId of ids) {
    const reason = await remind(desk, messengers, orderId);
    if (reason) skipped.push({ orderId, reason });
  }

  return { sent: ids.length - skipped.length, skipped };
}
