import { getDisplayOrderNumber, orderNumberText } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { notifStore, toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import type { CheckoutMethod } from "@/core/payments/paymentDetails";
import { formatMoney, tr } from "@/i18n";
import { collect, resumeSetAside } from "@/payments/collect/collect";
import { type Booking, type Collection, defineCollector, isAllPaid, type Outcome } from "@/payments/collect/collection";
import { openDrawerForCash } from "@/payments/collect/drawer";
import { tellTrouble } from "@/payments/collect/tellTrouble";

/** What a change of a paid order may be collected by. */
export type BalanceMethod = Extract<CheckoutMethod, "CASH" | "CARD" | "COUNTER">;

const COLLECTOR = "balance";

function tellUnbooked({ order, details, balance = 0, ...booking }: Booking): void {
  const transaction = details?.tpeTransactionId;
  if (booking.state !== "unconfirmed" || !transaction) {
    toast(tr("Erreur encaissement du solde"), "error");
    return;
  }
  reportError("AdjustOrderDialog:chargedButNotBooked", booking.error);
  const p = { p0: getDisplayOrderNumber(order), p1: formatMoney(balance), p2: transaction };
  const message = booking.isLater
    ? tr("Commande #{{p0}} : carte débitée de {{p1}} (transaction {{p2}}). Le solde sera enregistré dès que le serveur répondra : ne l'encaissez pas une seconde fois.", p)
    : tr("Commande #{{p0}} : carte débitée de {{p1}} (transaction {{p2}}), mais ce solde n'est plus dû. S'il a été réglé autrement, remboursez le client depuis le TPE.", p);
  toast(message, "error", { about: order.id });
}

function endBalance(collection: Collection, outcome: Outcome): void {
  if (outcome.state === "refused") toast(outcome.reason, "error");
  else if (outcome.state === "unknown") tellTrouble(collection, outcome);
  else {
    for (const booking of outcome.bookings) {
      if (booking.state !== "paid") {
        tellUnbooked(booking);
        continue;
      }
      const { order, method, details } = booking;
      notifStore.getState().settleNotif(order.id);
      toast(tr("Solde encaisse"), "success");
      openDrawerForCash({ method, details, orderId: order.id, reason: `Solde especes commande ${orderNumberText(order)}`, context: "AdjustOrderDialog:openCashDrawer" });
    }
  }
}

defineCollector(COLLECTOR, { end: endBalance });

/** Collects what the change of a paid order costs more. True once it is booked. */
export async function collectBalance(order: Order, method: BalanceMethod, balance: number): Promise<boolean> {
  // A card that was charged earlier may have paid it already: then only the booking is missing, and a second charge would take the money twice.
  const earlier = await resumeSetAside(({ payments }) => payments.some((payment) => payment.balance !== undefined && payment.order.id === order.id));
  if (earlier.some(isAllPaid)) return true;
  return isAllPaid(await collect({ collector: COLLECTOR, work: null, payments: [{ order, method, balance }], cardAmount: method === "CARD" ? balance : 0, attempts: 1 }));
}
