import { whileOpen } from "@/core/connection/openWork";
import { isLess, isSameAmount, round2 } from "@/core/lib/money";
import { notifStore, toast } from "@/core/notify/notifStore";
import { getPermissions } from "@/core/permissions/usePermissions";
import { signedInRestaurant } from "@/core/session/authStore";
import { trainingGuard, trainingModeStore } from "@/core/training/trainingMode";
import { formatMoney, tr } from "@/i18n";
import { flushTableChanges } from "@/kitchen/table/flushTable";
import { settleBeforeClosing } from "@/payments/closing/unsentMoney";
import { forgetTableCash } from "@/payments/credits/deposits";
import { isPassedOn, isStillServedHere, tellTables } from "@/tables/otherTills/tellTables";
import { isWaiting, wholeRest } from "@/tables/rules/lines";
import { depositOn, legsInHand, returnedLegs, sumOfLegs, unpaidOrderIds } from "@/tables/rules/money";
import { shareBeforePayment, tableLoyaltyShareKey } from "@/tables/rules/payerLoyalty";
import { openTip, tipToAsk, withTip } from "@/tables/rules/tips";
import { amountForPoints, amountForSelection } from "@/tables/rules/totals";
import { cancelShare, registerShare } from "@/tables/server/loyaltyShares";
import type {
  PaymentLeg,
  PaymentSelectionEntry,
  TableLoyaltyShare,
  TablePaymentRecord,
  TableSession,
} from "@/tables/store/tableData";
import { tableStore, sessionOf } from "@/tables/store/tableStore";
import { toReturn } from "@/tables/sync/paidElsewhere";
import { tellDueAs } from "@/tables/tableDue";
import { labelOfTable } from "@/tables/tableName";
import { currentTableTotals } from "../../shared/tableFormulas";
import { vatRateOf } from "../../table/vatRateOf";
import { type BillFigures, billFigures } from "../rules/billFigures";
import { fitLegsToAmount } from "../rules/legs";
import { finishBooking } from "./bookTable";
import {
  nameOf,
  openDrawerFor,
  outcomeOf,
  type PaidTable,
  type PaymentOutcome,
  settle,
  type TablePayment,
  type TableMethod,
  takePart,
  unreachableText,
} from "./charge";
import { oneAtATime } from "./oneAtATime";
import { isTableOpen } from "./openTables";
// What could not be booked is told again by itself.
import "./resumeBookings";
import { PATIENTLY } from "./readEach";
import { chargedOrdersOf, readTableBill, tableBillStore } from "./tableBillStore";
import { inTurn } from "./tableDeposits";

/** What is said to be left is wrong from the next payment on. */
const leftOf = (tableId: string): string => `left:${tableId}`;

const isWholeRest = (session: TableSession, selection: readonly PaymentSelectionEntry[]): boolean =>
  wholeRest(session).every(({ itemId, quantity }) =>
    selection.some((chosen) => chosen.itemId === itemId && chosen.quantity >= quantity),
  );

/** What the table owes, by what the server last said of it. */
export function figuresOf(
  session: TableSession,
  orders = chargedOrdersOf(tableBillStore.getState().bills, session),
  totals = currentTableTotals(session),
): BillFigures {
  return billFigures(session, totals, orders ?? null);
}

/** What is left to pay at a table for what its guests had: every screen that says so asks here. */
export const dueAt = (session: TableSession): number => Math.max(0, figuresOf(session).totals.remainingToPay);
tellDueAs(dueAt);

function refuseChanged(now: number, shown: number): PaymentOutcome {
  toast(
    tr("Le montant a changé : {{p0}} au lieu de {{p1}}. Rien n’a été encaissé.", {
      p0: formatMoney(now),
      p1: formatMoney(shown),
    }),
    "error",
  );
  return "refused";
}

/** Two tills that take money for one table would both ask for all of it. Null: it is served here, and may be paid. */
async function refusedElsewhere(tableId: string): Promise<PaymentOutcome | null> {
  const isHere = await isStillServedHere(tableId);
  if (isHere === true) return null;
  if (isHere === "passed on") return "part";

  toast(tr("Cette table continue sur l’autre caisse : rien n’a été encaissé ici."), "error");
  return "refused";
}

/** Sends the kitchen what it does not have yet. Nobody pays for a dish that it never heard of. */
function flush(
  { tableId, kitchenNote }: PaidTable,
  session: TableSession,
  paidItemIds: "all" | string[],
): Promise<boolean> {
  const restaurantId = signedInRestaurant() ?? "";

  return flushTableChanges({
    tableId,
    tableName: nameOf(tableId),
    restaurantId,
    customer: session.customer,
    kitchenNote,
    paidItemIds,
  });
}

const loyaltyOf = (share: TableLoyaltyShare): TablePaymentRecord["loyalty"] => ({
  shareKey: share.shareKey,
  phone: share.phone,
  ...(share.name ? { name: share.name } : {}),
  pointsRedeemed: share.pointsRedeemed,
  redeemValue: share.redeemValue,
  rewardName: share.rewardName ?? null,
});

/** Another window of the till has taken money for a guest: this payment would have it forgotten. */
function refuseOthers(legs: readonly PaymentLeg[]): PaymentOutcome {
  toast(
    tr("{{p0}} déjà reçus pour une part de cette table : termine-la d’abord. Rien n’a été encaissé.", {
      p0: formatMoney(sumOfLegs(legs)),
    }),
    "error",
  );
  return "refused";
}

/**
 * The money is in the guest's hands no more, and in no book yet: a page that is closed before the end leaves it to the
 * next one.
 */
function noteGiven(tableId: string, { selection, method, legs, loyalty, shown }: TablePayment): void {
  const given = legs ?? (shown > 0 ? [{ method, amount: shown }] : []);
  const units = Object.fromEntries(selection.map(({ itemId, quantity }) => [itemId, quantity]));
  const part = { units, legs: given, payer: loyalty?.payer ?? null, redeem: loyalty?.redeem ?? null };
  tableStore.getState().noteGuestPart(tableId, given.length > 0 ? part : null);
}

/** How this total was paid, tip included. Null, with a message, when the means do not make it up. */
function legsFor(
  session: TableSession,
  total: number,
  { method, legs }: TablePayment,
  isLast: boolean,
): PaymentLeg[] | null {
  const fitting = legs?.length ? fitLegsToAmount(legs, total) : [{ method, amount: total }];
  if (!fitting) toast(tr("Montants de ce paiement incohérents : rien n’a été encaissé."), "error");
  return fitting && withTip(fitting, tipToAsk(session, isLast));
}

/** Takes all that is left, by what the server says of it at this moment. */
async function takeRest(
  table: PaidTable,
  payment: TablePayment,
  loyalty: TablePaymentRecord["loyalty"],
): Promise<PaymentOutcome> {
  const { tableId } = table;
  const orders = await readTableBill(tableId, PATIENTLY);
  const known = sessionOf(tableId);
  for (const { order, deposit = 0 } of orders ?? [])
    if (known) tableStore.getState().changeDeposit(order.id, deposit - depositOn(known, order.id));

  if (!orders) {
    const problem = tableBillStore.getState().bills[tableId]?.problem ?? unreachableText(known);
    // The guests get their change and leave: until the server answers, somebody has to know that they have paid.
    if (known) openDrawerFor(known.guestPart?.legs ?? [], known);
    tableStore.getState().changeGuestPart(tableId, (part) => part && { ...part, isLast: true });
    const about = known && { about: toReturn(known), link: `/tables/${tableId}` };
    toast(`${labelOfTable(tableId)} : ${problem}`, "error", about);
    return "refused";
  }

  forgetTableCash(orders.map(({ order }) => order.id));
  const session = sessionOf(tableId);

  if (!session) {
    // Another till took it over at this moment, with what the guest has given. That was told.
    if (isPassedOn(tableId)) return "part";
    const [last] = tableStore.getState().history;
    // Freed by another till's payment, it has told already what this guest gets back.
    if (last?.tableId !== tableId || !last.isPaidElsewhere)
      toast(tr("Cette table a déjà été encaissée ailleurs : rien n’a été encaissé."), "info");
    return "closed";
  }

  const figures = figuresOf(session, orders);
  if (!isSameAmount(figures.left, payment.shown)) return refuseChanged(figures.left, payment.shown);

  // What was taken for dishes that were cancelled since goes back to the guests.
  const legs =
    figures.left < 0 ? returnedLegs(legsInHand(session), -figures.left) : legsFor(session, figures.left, payment, true);

  return legs ? settle({ table, payment, session, figures, legs, loyalty }, orders) : "refused";
}

async function pay(table: PaidTable, payment: TablePayment): Promise<PaymentOutcome> {
  const { tableId } = table;
  const { selection, loyalty: choice, shown } = payment;
  const before = sessionOf(tableId);
  if (!before || !signedInRestaurant() || trainingGuard()) return "refused";
  // The money is there since an earlier attempt: nobody is asked for it again.
  if (before.booking) return outcomeOf(tableId, await finishBooking(tableId));

  if (!payment.isNoted) noteGiven(tableId, payment);
  const elsewhere = await refusedElsewhere(tableId);
  if (elsewhere) return elsewhere;

  // Of an attempt that was refused while the server was away: the guest would use their points twice.
  const former = shareBeforePayment(before, payment.loyalty?.payer);
  if (former) await cancelShare(tableId, former);

  const isLast = amountForSelection(before, figuresOf(before).totals, selection).settles;
  if (!(await flush(table, before, isLast ? "all" : selection.map(({ itemId }) => itemId)))) return "refused";

  const session = sessionOf(tableId);
  if (!session) return "refused";

  const figures = figuresOf(session);
  const part = amountForSelection(session, figures.totals, selection);
  const redeemed = choice?.redeem?.value ?? 0;
  const asked = round2(Math.max(0, part.amount - redeemed));
  if (!isLast && !isSameAmount(asked, shown)) return refuseChanged(asked, shown);

  let share: TableLoyaltyShare | undefined;

  if (choice) {
    const maxValue = amountForPoints(session, part);
    const answer = await registerShare(tableId, choice, {
      orderIds: unpaidOrderIds(session),
      amountPaid: round2(maxValue - redeemed),
      maxValue,
      tableName: nameOf(tableId),
    });

    if (!answer.ok) return "refused";
    share = answer.share;
  }

  const loyalty = share && loyaltyOf(share);
  const charged = sessionOf(tableId);
  let outcome: PaymentOutcome = "refused";

  // If the other dishes were cancelled or paid elsewhere meanwhile, this part pays all that is left, and the table has
  // to be settled.
  if (charged && (isLast || isWholeRest(charged, selection)))
    outcome = await inTurn(tableId, () => takeRest(table, payment, loyalty));
  else if (charged) {
    const legs = legsFor(charged, asked, payment, part.settles);
    if (legs)
      outcome = takePart({ table, payment, session: charged, figures, legs, loyalty }, unpaidOrderIds(before)[0]);
  }

  // Whoever did not pay after all has used no points.
  if (outcome === "refused" && share && !sessionOf(tableId)?.booking) await cancelShare(tableId, share);
  return outcome;
}

/** Takes the money of one guest for what they had. Whoever pays the last of the table settles it. */
export async function payTableSelection(table: PaidTable, payment: TablePayment): Promise<PaymentOutcome> {
  const outcome = await oneAtATime(table.tableId, () => pay(table, payment));
  if (outcome && outcome !== "refused") notifStore.getState().settleNotif(leftOf(table.tableId));
  // A till that breaks now must not leave the guest to pay twice.
  void tellTables();
  return outcome ?? "refused";
}

/** Takes an amount for no dish in particular. One that covers what is due settles the table. */
export async function payTableAmount(table: PaidTable, amount: number, method: TableMethod): Promise<PaymentOutcome> {
  const { tableId } = table;
  const before = sessionOf(tableId);
  if (!before || trainingGuard()) return "refused";

  const shown = figuresOf(before).left;
  if (!isLess(amount, shown)) return payTableSelection(table, { selection: wholeRest(before), method, shown });

  const outcome = await oneAtATime(tableId, async (): Promise<PaymentOutcome> => {
    const given = round2(amount);
    if (given <= 0) return "refused";

    const elsewhere = await refusedElsewhere(tableId);
    if (elsewhere) return elsewhere;

    // The till that served the table before may just have told what it had taken there.
    const session = sessionOf(tableId);
    const figures = session && figuresOf(session);
    if (!figures || !isLess(given, figures.left)) return refuseChanged(figures?.left ?? 0, shown);
    if (session.guestPart) return refuseOthers(session.guestPart.legs);

    const legs = withTip([{ method, amount: given }], openTip(session));
    const part = { table, payment: { selection: [], method, shown }, session, figures, legs };
    const outcome = takePart(part, unpaidOrderIds(session)[0]);
    void tellTables();
    toast(
      tr("Acompte de {{p0}} encaissé — reste {{p1}}", {
        p0: formatMoney(given),
        p1: formatMoney(figures.left - given),
      }),
      "success",
      { topic: leftOf(tableId) },
    );
    return outcome;
  });

  return outcome ?? "refused";
}

/**
 * Nobody comes back to this bill. The last of it was paid at the counter, where a plain server asks for less by a cent,
 * or it was offered or cancelled; or a guest has handed it over here while the server was away.
 */
const isPaidUp = (session: TableSession): boolean =>
  !session.booking &&
  (session.guestPart !== undefined || session.payments.length > 0 || session.orders.some(({ paid }) => paid)) &&
  // What the kitchen is still to hear of keeps the table, even if it costs nothing.
  session.items.every((line) => line.sent && !line.isKeptBack && !isWaiting(line)) &&
  isSameAmount(figuresOf(session).left, sumOfLegs(session.guestPart?.legs));

/** All that is left, with what a guest has handed over for it. */
function lastPayment(session: TableSession): TablePayment {
  const { tableId, openedAt, loyaltyShares: shares, guestPart } = session;
  const legs = guestPart?.legs ?? [];
  const payer = guestPart?.payer;

  return {
    selection: wholeRest(session),
    method: legs[0]?.method === "COUNTER" ? "COUNTER" : "CASH",
    legs: legs.length > 1 ? legs : undefined,
    loyalty: payer
      ? {
          payer,
          redeem: guestPart?.redeem ?? null,
          shareKey: tableLoyaltyShareKey({ tableId, openedAt, phone: payer.phone, shares }),
        }
      : undefined,
    shown: sumOfLegs(legs),
    isNoted: guestPart !== undefined,
  };
}

/** As they stood when the server refused that. */
const refused = new WeakSet<TableSession>();
/** Whoever has a table open may be ordering more for its guests, unless these have paid and left. */
const isShown = ({ tableId, guestPart }: TableSession) => !guestPart?.isLast && isTableOpen(tableId);
const paidUpTables = (isKept = isShown) =>
  Object.values(tableStore.getState().sessions).filter(
    (session) => isPaidUp(session) && !refused.has(session) && !isKept(session),
  );

const maySettle = () => !trainingModeStore.getState().isTraining && getPermissions().can("process_payment");

async function settlePaidUp(isKept = isShown): Promise<void> {
  for (const { tableId } of paidUpTables(isKept)) {
    const orders = await readTableBill(tableId);
    const session = sessionOf(tableId);
    if (!orders || !session || !isPaidUp(session) || isKept(session)) continue;

    const table = { tableId, kitchenNote: "", vatRateOf };
    const outcome = await payTableSelection(table, lastPayment(session));
    const left = sessionOf(tableId);
    if (left) refused.add(left);
    else if (outcome === "closed")
      toast(tr("{{p0}} : paiement enregistré, table libérée", { p0: labelOfTable(tableId) }), "success");
  }
}

whileOpen(
  () => maySettle() && paidUpTables().length > 0,
  () => settlePaidUp(),
);
// The drawer's last orders belong in its Z, also when it is closed from the screen of their table.
settleBeforeClosing(async () => {
  if (maySettle()) await settlePaidUp(() => false);
});
