import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { toast } from "@/core/notify/notifStore";
import { isCancelledHere } from "@/core/orders/cancelledHere";
import type { Order } from "@/core/orders/order";
import { stageOf } from "@/core/orders/orderActs";
import { formatMoney, tr } from "@/i18n";
import { isTakenHere } from "./takenHere";

/** Guests have paid a part of an order here, and it was ended without that: their money is in no book. */
interface ReceivedHere {
  orderId: string;
  message: string;
}

const isReceivedHere = (value: unknown): value is ReceivedHere =>
  isRecord(value) && typeof value.orderId === "string" && typeof value.message === "string";

const received = storedRecords("caisse_received_here", isReceivedHere, ({ orderId }) => orderId, { most: 20 });

const tell = ({ orderId, message }: ReceivedHere): void =>
  toast(message, "error", { about: `received:${orderId}`, onClosed: () => received.drop(orderId) });

export function endedText(order: Order): string {
  const p0 = getDisplayOrderNumber(order);

  return stageOf(order) === "cancelled"
    ? tr("Commande #{{p0}} annulée", { p0 })
    : tr("Commande #{{p0}} déjà encaissée", { p0 });
}

/**
 * The order ended while a customer's cash was being counted: they would pay twice. Nothing is said where this till has
 * ended it itself, by a quick button or in another window.
 */
export function tellCountedInVain(order: Order): void {
  if (isTakenHere(order.id) || isCancelledHere(order.id)) return;
  toast(`${endedText(order)} : ${tr("rien n’a été encaissé ici")}`, "error", { about: `counted:${order.id}` });
}

/**
 * Says so until somebody has closed the message, after a reload too: nothing else recalls that money. `more` holds for
 * this moment only.
 */
export function tellReceivedHere(
  order: Order,
  amount: number,
  { more = [], mayBeCounted = false }: { more?: readonly string[]; mayBeCounted?: boolean } = {},
): void {
  const orderId = order.id;
  const p0 = formatMoney(amount);
  const money = mayBeCounted
    ? tr("{{p0}} reçus ici en paiement séparé : s'ils ne sont pas comptés dans ce paiement, rendez-les", { p0 })
    : tr("{{p0}} reçus ici en paiement séparé ne sont pas comptés : rendez-les, ou voyez avec votre collègue", { p0 });
  const message = `${endedText(order)}. ${money}`;
  received.put({ orderId, message });
  tell({ orderId, message: [message, ...more].join(". ") });
}

received.read().forEach(tell);
