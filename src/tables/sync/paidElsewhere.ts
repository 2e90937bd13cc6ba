import { isLess, round2, ROUNDING } from "@/core/lib/money";
import { isTold, notifStore, toast } from "@/core/notify/notifStore";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { formatMoney, tr } from "@/i18n";
import { hasMoneyOfItsOwn } from "@/tables/rules/billMoney";
import {
  cardCountedElsewhere,
  cashOnOrders,
  isOrderPaid,
  moneyInHand,
  returnedLegs,
  sumOfLegs,
} from "@/tables/rules/money";
import { visitOf, visitsOf } from "@/tables/rules/sessions";
import { givenTip } from "@/tables/rules/tips";
import { toGiveBack } from "@/tables/rules/totals";
import type { PaymentLeg, TableData, TableLine, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { tableDue } from "@/tables/tableDue";
import { tableLabel } from "@/tables/tableName";

/** What the people at a table's till must know when another one collects it. */
interface PaidTable {
  name: string;
  before: TableSession;
  /** Null: the table is free, and has no money left. */
  after: TableSession | null;
  isFree: boolean;
  /** What was paid there. */
  lines: TableLine[];
}

const toReturnTo = (visit: string) => `to-return:${visit}`;
/** Somebody has to see to these guests' money before they leave: it is settled with their table. */
export const toReturn = (session: TableSession): string => toReturnTo(visitOf(session));

/** By the plan as it was then: a table that is closed may leave it. */
const nameIn = (tables: TableData["tables"], tableId: string): string =>
  tableLabel(tables.find(({ id }) => id === tableId)?.name ?? "");

/** This table, if orders of it were paid at another till just now. This one writes down first what it books itself. */
function paidTable(before: TableSession, now: TableData, { history: [known], tables }: TableData): PaidTable | null {
  const { tableId, booking, orders, items } = before;
  const after = now.sessions[tableId] ?? null;
  const [last] = now.history;
  if (booking || after === before) return null;

  const name = nameIn(tables, tableId);
  if (last && last.id !== known?.id && last.isPaidElsewhere && last.tableId === tableId)
    return { name, before, after: last.withMoney ?? null, isFree: true, lines: items };
  if (!after || visitOf(after) !== visitOf(before)) return null;

  const paid = orders.flatMap((order) => (!order.paid && isOrderPaid(after, order.id) ? [order.id] : []));
  if (paid.length === 0) return null;

  return {
    name,
    before,
    after,
    isFree: false,
    lines: items.filter((line) => paid.includes(line.backendOrderId ?? "")),
  };
}

/** What was cancelled or changed here, and had not been sent, was paid as it was. */
function sayUnsentChanges({ name, lines }: PaidTable): void {
  const changes = lines.flatMap(({ name: dish, pendingCancel, pendingOptions }) => {
    if (pendingCancel && !pendingCancel.isOpen)
      return [tr("{{p0}} × {{p1}} annulé", { p0: pendingCancel.quantity, p1: dish })];
    return pendingOptions ? [tr("{{p0}} modifié", { p0: dish })] : [];
  });
  const orderId = lines.find(({ pendingCancel, pendingOptions }) => pendingCancel ?? pendingOptions)?.backendOrderId;

  if (changes.length > 0 && orderId)
    toast(
      tr(
        "{{p0}} : payée sur une autre caisse avant l’envoi de tes modifications ({{p1}}). La cuisine ne les a pas, et les clients ont payé sans elles.",
        { p0: name, p1: changes.join(", ") },
      ),
      "warning",
      { ...aboutOrder(orderId), about: `unsent:${orderId}` },
    );
}

/** What a guest has given of a share that is not paid yet: it has paid for nothing, and goes with the table. */
const halfGiven = ({ guestPart }: TableSession): number => sumOfLegs(guestPart?.legs);

/** What was taken at the table beyond the deposits on its orders: every till asks for less because of those. */
const besideDeposits = (session: TableSession): number => round2(moneyInHand(session) - cashOnOrders(session));

/** Also where its order was collected since, and has used it up. */
const hasPaidPart = ({ payments }: TableSession): boolean => payments.some(({ legs }) => legs.length > 0);

const aboutOpenBill = (tableId: string) => `counted:${tableId}`;

/**
 * So much of this money goes back. Cash goes without saying; what was paid on the terminal would be missing from the
 * drawer.
 */
export function amountToReturn(legs: readonly PaymentLeg[], amount = sumOfLegs(legs)): string {
  const byCard = -sumOfLegs(returnedLegs(legs, amount).filter(({ method }) => method === "COUNTER"));
  const p0 = formatMoney(amount);
  if (byCard <= 0) return p0;

  return isLess(byCard, amount)
    ? tr("{{p0}} (dont {{p1}} depuis le TPE externe)", { p0, p1: formatMoney(byCard) })
    : tr("{{p0}} (depuis le TPE externe)", { p0 });
}

const mayBeCounted = ({ orders }: TableSession): boolean => orders.some(({ paid }) => paid === "shared");

function returnText(p0: string, session: TableSession, legs = toGiveBack(session)): string {
  const p1 = amountToReturn(legs);

  return mayBeCounted(session)
    ? tr("{{p0}} : payée aussi sur une autre caisse. Rends {{p1}} aux clients si cet argent n’y a pas été compté.", {
        p0,
        p1,
      })
    : tr("{{p0}} : payée aussi sur une autre caisse. Rends {{p1}} aux clients.", { p0, p1 });
}

/** No order is left that could have it, so it is in no figures. Empty while one is, or where nobody gave any. */
function lostTipText(session: TableSession): string {
  const tip = givenTip(session);
  if (tip <= 0) return "";
  const amounts = { p0: formatMoney(tip), p1: session.servedBy?.name ?? tr("l’équipe") };
  return ` ${tr("Les {{p0}} de pourboire sont à {{p1}} : aucun rapport ne les compte.", amounts)}`;
}

function sayMoney({ name, before, after, isFree }: PaidTable): void {
  const { tableId, openedAt } = before;

  if (after) {
    const surplus = sumOfLegs(toGiveBack(after));
    const isOnNoBill = isFree && surplus > sumOfLegs(cardCountedElsewhere(after)) + ROUNDING;
    // What somebody has noted is not asked for again because another order is paid.
    const isNews = isOnNoBill || isTold(toReturn(before)) || surplus > sumOfLegs(toGiveBack(before)) + ROUNDING;
    if (surplus > ROUNDING && isNews && hasMoneyOfItsOwn(after))
      toast(returnText(name, after) + (isFree ? lostTipText(after) : ""), "warning", {
        about: toReturn(before),
        ...(isFree ? {} : { concerns: tableId, link: `/tables/${tableId}` }),
      });
    // Other tills may know the tables that have joined as two: the guests think that they have paid for both.
    else if (after.joinedVisits && tableDue(after) > 0)
      toast(
        tr("{{p0}} : une partie a été payée sur une autre caisse, il reste {{p1}}.", {
          p0: name,
          p1: formatMoney(tableDue(after)),
        }),
        "warning",
        { about: toReturn(before), link: `/tables/${tableId}` },
      );
    return;
  }

  const inHand = halfGiven(before);

  if (inHand > 0)
    toast(
      tr("{{p0}} : payée aussi sur une autre caisse. Rends {{p1}} aux clients.", {
        p0: name,
        p1: amountToReturn(before.guestPart?.legs ?? [], inHand),
      }),
      "warning",
      { about: toReturn(before) },
    );

  if (besideDeposits(before) > 0)
    // The waiters' bill has told the other till, but its list of orders asks for all.
    toast(
      tr(
        "{{p0}} : encaissée sur une autre caisse. Ce qui a été reçu ici compte dans ce règlement ; rendez-le si tout a été payé là-bas.",
        { p0: name },
      ),
      "info",
      { about: `collected:${tableId}@${openedAt}` },
    );
  else if (hasPaidPart(before))
    toast(
      tr("{{p0}} : le reste a été payé sur une autre caisse.", { p0: name }),
      "info",
      before.orders[0] && { link: aboutOrder(before.orders[0].id).link },
    );
}

/**
 * The same for whoever had the bill of this table open, and may be counting the cash of a guest: it waits until it is
 * noted. What becomes of money that was taken here is said already.
 */
export function sayOpenBillPaid(before: TableSession, tableName: string): void {
  if (halfGiven(before) > 0 || besideDeposits(before) > 0 || hasPaidPart(before)) return;
  toast(tr("{{p0}} : déjà encaissée ailleurs, rien n’a été encaissé ici", { p0: tableLabel(tableName) }), "error", {
    about: aboutOpenBill(before.tableId),
  });
}

const paidUnits = ({ items }: TableSession): number => items.reduce((sum, { paidQuantity }) => sum + paidQuantity, 0);

/** Dishes were taken off elsewhere, and guests had paid: somebody has to talk to them about it. */
function sayPaidDishGone(before: TableSession, { sessions, tables }: TableData): void {
  const { tableId, cancelledItems: known = [] } = before;
  const after = sessions[tableId];
  if (!after || after === before || visitOf(after) !== visitOf(before)) return;

  // Whoever cancels something at the table is named.
  const gone = after.cancelledItems?.filter(({ id, by }) => by === null && !known.some((dish) => dish.id === id)) ?? [];
  if (gone.length === 0 || !hasMoneyOfItsOwn(after)) return;

  const surplus = toGiveBack(after);
  const texts = {
    p0: nameIn(tables, tableId),
    p1: gone.map(({ quantity, name }) => `${quantity} × ${name}`).join(", "),
  };
  const about = { about: toReturn(before), concerns: tableId, link: `/tables/${tableId}` };

  if (sumOfLegs(surplus) > sumOfLegs(toGiveBack(before)) + ROUNDING)
    toast(
      mayBeCounted(after)
        ? returnText(texts.p0, after)
        : tr("{{p0}} : {{p1}} retiré de la table. Rends {{p2}} aux clients.", {
            ...texts,
            p2: amountToReturn(surplus),
          }),
      "warning",
      about,
    );
  else if (paidUnits(after) < paidUnits(before))
    toast(
      tr("{{p0}} : {{p1}} déjà payé, puis retiré de la table. Le reste à payer a baissé d’autant.", texts),
      "warning",
      about,
    );
}

/** What was too much pays for what these guests have ordered since: the bill counts it, and only the rest goes back. */
function sayWhatIsLeft(before: TableSession, { sessions, tables }: TableData): void {
  const session = sessions[before.tableId];
  const about = toReturn(before);
  if (!session || session === before || visitOf(session) !== visitOf(before) || !isTold(about)) return;

  const [was, now] = [sumOfLegs(toGiveBack(before)), sumOfLegs(toGiveBack(session))];
  if (was <= ROUNDING || Math.abs(was - now) <= ROUNDING) return;
  if (now <= ROUNDING) return notifStore.getState().settleNotif(about);

  const name = nameIn(tables, session.tableId);
  const tooMuch = tr("{{p0}} de trop ont été reçus : rends-les avant de solder la table.", {
    p0: amountToReturn(toGiveBack(session)),
  });

  toast(mayBeCounted(session) ? returnText(name, session) : `${name} : ${tooMuch}`, "warning", {
    about,
    concerns: session.tableId,
    link: `/tables/${session.tableId}`,
  });
}

/** The bill gives back what it counts. A card that another till may have counted is on none, and stays to be noted. */
function endToReturn(session: TableSession, visit: string, { tables }: TableData): void {
  const about = toReturnTo(visit);
  const card = cardCountedElsewhere(session);
  if (sumOfLegs(card) <= ROUNDING || !isTold(about)) return notifStore.getState().settleNotif(about);

  const name = nameIn(tables, session.tableId);
  toast(returnText(name, session, card), "warning", { about });
}

// It would be read as said of the next guests.
tableStore.subscribe(({ sessions }, { sessions: before }) => {
  if (sessions === before) return;
  for (const id of Object.keys(sessions)) if (!before[id]) notifStore.getState().settleNotif(aboutOpenBill(id));
});

export function sayPaidElsewhere(now: TableData, before: TableData): void {
  if (now.sessions === before.sessions) return;
  // They may have changed tables, or have joined others.
  const here = Object.values(now.sessions).flatMap(visitsOf);

  for (const session of Object.values(before.sessions)) {
    sayWhatIsLeft(session, now);
    sayPaidDishGone(session, now);
    const paid = paidTable(session, now, before);
    for (const visit of visitsOf(session)) if (!here.includes(visit)) endToReturn(session, visit, now);
    if (!paid) continue;

    sayUnsentChanges(paid);
    sayMoney(paid);
  }
}
