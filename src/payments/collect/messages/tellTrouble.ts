import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { round2 } from "@/core/lib/money";
import { isTold, notifStore, toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { amountToPay } from "@/core/orders/owedFor";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { formatMoney, tr } from "@/i18n";
import { sumOf } from "../../split/splitPayment";
import { type Collection, isSilent, numbersOf, type OrderPayment, type Outcome } from "../collection";
import { forgetCards, moneyInHandOf, paidByCard, transactionsOf } from "../inHand/moneyInHand";

interface Charged {
  amount: number;
  transaction: string;
}

/**
 * What is to be done with an order that a card has paid and the server has not booked. Another sum than the card's must
 * not be booked as paid.
 */
function chargedText(p0: string, { amount, transaction }: Charged, dearerBy = 0): string {
  const p = { p0, p1: formatMoney(amount), p2: transaction, p3: formatMoney(Math.abs(dearerBy)) };

  if (dearerBy > 0) {
    return tr(
      'Commande #{{p0}} : carte DEJA DEBITEE de {{p1}} (transaction {{p2}}), mais la commande coûte maintenant {{p3}} de plus. Sur cette caisse, "Carte" ne demande plus que ces {{p3}}. Sur une autre, ne relancez pas la carte : rouvrez la commande en caisse et encaissez-la en "Paiement séparé", {{p1}} en TPE externe et les {{p3}} que le client doit encore.',
      p,
    );
  }

  if (dearerBy < 0) {
    return tr(
      'Commande #{{p0}} : carte DEJA DEBITEE de {{p1}} (transaction {{p2}}), mais la commande coûte maintenant {{p3}} de moins. Remboursez {{p3}} depuis le TPE, puis confirmez-la depuis Attente paiement en "paiement comptoir".',
      p,
    );
  }

  const text = tr(
    'Commande #{{p0}} : carte DEJA DEBITEE (transaction {{p1}}) mais confirmation impossible. Ne relancez pas la carte : confirmez-la depuis Attente paiement en "paiement comptoir", ou remboursez depuis le TPE.',
    { p0, p1: transaction },
  );

  return amount > 0 ? `${text} ${tr("La carte a payé {{p0}}.", { p0: p.p1 })}` : text;
}

/** The server has not answered. There is nothing to be done, and whoever collects the order again takes it twice. */
const bookedLaterText = (p0: string, { amount, transaction }: Charged): string =>
  tr(
    "Commande #{{p0}} : carte DEJA DEBITEE de {{p1}} (transaction {{p2}}). Le serveur n'a pas encore enregistré ce paiement : cette caisse le lui enverra toute seule dès qu'il répondra. N'encaissez pas la commande une seconde fois.",
    { p0, p1: formatMoney(amount), p2: transaction },
  );

/** What a card has paid of the order, earlier charges that are in no book included. */
function chargedFor({ order, details: { cardAmount = 0, tpeTransactionId = "" } = {} }: OrderPayment): Charged {
  const money = moneyInHandOf(order.id);

  return money.cards.length > 0
    ? { amount: paidByCard(money), transaction: transactionsOf(money) }
    : { amount: cardAmount, transaction: tpeTransactionId };
}

/** The orders whose card this page has told of. */
const told = new Set<string>();

/** After a reload: the message is shown once more, since nothing else recalls that money. */
export function tellCardAgain(order: Order): void {
  const money = moneyInHandOf(order.id);
  if (money.cards.length === 0 || told.has(order.id)) return;

  told.add(order.id);
  const charged = { amount: paidByCard(money), transaction: transactionsOf(money) };
  const dearerBy = round2(amountToPay(order) - charged.amount - sumOf(money.parts));
  toast(chargedText(getDisplayOrderNumber(order), charged, dearerBy), "error", aboutOrder(order.id));
}

/**
 * Says what went wrong with the money, where everybody must be told the same. A refused card and an order that only
 * still awaits its payment are for the screen that asked: it knows what can be done next.
 */
export function tellTrouble(collection: Collection, outcome: Outcome): void {
  if (outcome.state === "unknown") {
    const p0 = numbersOf(collection);
    const about = collection.payments[0]?.order.id;
    toast(
      tr(
        "Commande #{{p0}} : resultat du paiement carte inconnu, la carte a peut-etre ete debitee. Verifiez le terminal avant de relancer la carte.",
        { p0 },
      ),
      "error",
      about ? aboutOrder(about) : undefined,
    );
  }

  if (outcome.state !== "booked") return;

  for (const booking of outcome.bookings) {
    const { order } = booking;
    const p0 = getDisplayOrderNumber(order);

    // "Refund the card" must not stand there any more once the order is paid.
    if (booking.state === "paid") notifStore.getState().settleNotif(order.id);
    else if (booking.state === "unsettled") {
      reportError("ManualOrderPage:confirmedOrderNotSettled", new Error(booking.problem));
      toast(tr("Commande #{{p0}} : {{p1}}", { p0, p1: booking.problem }), "error", {
        ...aboutOrder(order.id),
        onClosed: () => forgetCards(order.id),
      });
    } else if (booking.details?.tpeTransactionId) {
      told.add(order.id);
      const charged = chargedFor(booking);
      const text = isSilent(booking) ? bookedLaterText(p0, charged) : chargedText(p0, charged, booking.dearerBy);
      // Once nobody waits for it, the till tries to book it every ten seconds.
      if (!collection.isSetAside || !isTold(order.id, text)) toast(text, "error", aboutOrder(order.id));
    }
  }
}
