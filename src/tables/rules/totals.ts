import { isLess, round2, ROUNDING } from "@/core/lib/money";
import {
  type BillPart,
  type SavingsAlone,
  type SharedDeal,
  type SharedLine,
  shareOf,
  worthOfLines,
  worthOfParts,
} from "@/pricing/billParts";
import type { PaymentLeg, PaymentSelectionEntry, TableLine, TableSession } from "@/tables/store/tableData";
import { unpaidQuantity } from "./lines";
import {
  bookedLegs,
  cardCountedElsewhere,
  discountElsewhere,
  isOrderPaid,
  legsInHand,
  moneyInHand,
  paidAhead,
  reductionOf,
  returnedLegs,
  savedByDeals,
  sumOfLegs,
  worthPaid,
} from "./money";
import { recordPaidValue } from "./paymentRecords";
import { tableDiscountAmount } from "./sessionDiscounts";
import { givenTip, tipIn, tipToAsk } from "./tips";

/**
 * What a table comes to. Discount and credit note count on the whole bill and are spread over every line. What a
 * formula deal takes off belongs to its dishes.
 */
export interface SessionTotals {
  /** All lines, paid ones included. */
  full: number;
  remainingFull: number;
  /** The unpaid units after their deals. */
  remainingWorth: number;
  deals: readonly SharedDeal[];
  savingsAlone: SavingsAlone | undefined;
  formulaDiscount: number;
  discountAmount: number;
  creditApplied: number;
  /** What is asked of each euro of a line after its deals. */
  ratio: number;
  /** The same for what is left, where others have paid more or less than is now asked for theirs. */
  ratioLeft: number;
  amountPaid: number;
  /** Without the tip. */
  remainingToPay: number;
  /** What the house gives, for deals that guests have paid by and that are gone since. */
  keptSaving: number;
}

const worth = (lines: readonly TableLine[], quantityOf: (line: TableLine) => number) =>
  round2(lines.reduce((sum, line) => sum + line.price * quantityOf(line), 0));

const toPart = (selection: readonly PaymentSelectionEntry[]): BillPart =>
  Object.fromEntries(selection.map(({ itemId, quantity }) => [itemId, quantity]));

interface PaidPart {
  units: BillPart;
  /** What was paid for them without the tip, as long as they are all on the bill. */
  amount: number | null;
}

/**
 * What guests have paid for, one after the other. What no record names comes first. Of an order that is settled no
 * amount counts: what a guest had left to pay there, another till has taken with it.
 */
function paidParts(session: Pick<TableSession, "items" | "payments" | "orders">): PaidPart[] {
  const { items, payments } = session;
  const left = new Map(items.map(({ id, paidQuantity }) => [id, paidQuantity]));
  const settled = new Set(items.flatMap(({ id, backendOrderId }) => (isOrderPaid(session, backendOrderId) ? id : [])));

  const take = (entries: readonly PaymentSelectionEntry[], amount: number | null): PaidPart => {
    let isWhole = true;
    const units = Object.fromEntries(
      entries.map(({ itemId, quantity }) => {
        const count = Math.min(quantity, left.get(itemId) ?? 0);
        left.set(itemId, (left.get(itemId) ?? 0) - count);
        isWhole &&= count === quantity;
        return [itemId, count];
      }),
    );

    return { units, amount: isWhole ? amount : null };
  };

  const paid = payments.flatMap((record): PaidPart[] => {
    const { selection, legs } = record;
    if (!selection) return [];

    const open = selection.filter(({ itemId }) => !settled.has(itemId));
    const share = worthPaid(session, open) / (worthPaid(session, selection) || 1);

    return [
      take(
        selection.filter((entry) => !open.includes(entry)),
        null,
      ),
      take(open, (recordPaidValue(record) - tipIn(legs)) * share),
    ];
  });

  return [{ units: Object.fromEntries(left), amount: null }, ...paid];
}

/** What another till has taken off an order belongs to its dishes, and to no others. */
const sharedLines = (session: Pick<TableSession, "items" | "orders" | "discount">): SharedLine[] =>
  session.items.map(({ id, price, quantity, backendOrderId }) => {
    const amount = price * quantity;
    const ofEachEuro = isOrderPaid(session, backendOrderId) ? 0 : reductionOf(session, backendOrderId);
    return { id, quantity, amount, ...(ofEachEuro > 0 ? { reduction: amount * ofEachEuro } : {}) };
  });

/** A large table is worked out at every tap: as long as nobody has paid, there are no shares to be told apart. */
const isAllLeft = ({ items }: Pick<TableSession, "items">): boolean =>
  items.every(({ paidQuantity }) => paidQuantity === 0);

const unpaidUnits = ({ items }: Pick<TableSession, "items">): BillPart =>
  Object.fromEntries(items.map((line) => [line.id, unpaidQuantity(line)]));

/** The totals with what is really left: whoever pays for a dish pays their share of that. */
export function withRemaining(totals: SessionTotals, remainingToPay: number): SessionTotals {
  const { remainingWorth, ratio, amountPaid } = totals;
  const isUsual = Math.abs(remainingToPay - (remainingWorth * ratio - amountPaid)) <= ROUNDING || remainingWorth <= 0;
  const ratioLeft = isUsual ? ratio : Math.max(0, (remainingToPay + amountPaid) / remainingWorth);
  return { ...totals, remainingToPay, ratioLeft };
}

type Bill = Pick<TableSession, "items" | "orders" | "payments" | "discount" | "creditNote" | "tip">;

/**
 * What the unpaid orders cost, before a credit note. What a deal takes off is left out once an order is paid: it may
 * belong to that one.
 */
function costOfRest(
  session: Bill,
  { full, formulaDiscount, discountAmount }: Pick<SessionTotals, "full" | "formulaDiscount" | "discountAmount">,
): number {
  const { items, discount } = session;
  const open = items.filter(({ backendOrderId }) => !isOrderPaid(session, backendOrderId));
  const cost = worth(open, ({ quantity }) => quantity) - (open.length === items.length ? formulaDiscount : 0);
  if (!discount) return cost - discountElsewhere(session);
  return cost * (1 - discountAmount / (full - formulaDiscount || 1));
}

/** What the paid orders have left of the table's credit note. */
export const creditAvailable = (session: Pick<Bill, "orders" | "creditNote">): number =>
  (session.creditNote?.available ?? 0) -
  sumOfLegs(bookedLegs(session).filter(({ method }) => method === "CREDIT_NOTE"));

/**
 * What a credit note pays of what the unpaid orders cost: at most what no guest has paid. It would be given out in cash
 * otherwise.
 */
export function creditFor(session: Bill, cost: number): number {
  const { creditNote, tip = 0 } = session;
  if (!creditNote) return 0;

  const paid = moneyInHand(session) - Math.min(tip, givenTip(session));
  return round2(Math.max(0, Math.min(creditAvailable(session), cost - paid)));
}

/** `deals`: those that make the saving. What none of them explains is spread over every line. */
export function computeSessionTotals(
  known: Pick<Bill, "items" | "discount" | "creditNote" | "tip"> & Partial<Pick<Bill, "orders" | "payments">>,
  formulaSaving = 0,
  deals: readonly SharedDeal[] = [],
  savingsAlone?: SavingsAlone,
): SessionTotals {
  const session = { orders: [], payments: [], ...known };
  const full = worth(session.items, ({ quantity }) => quantity);
  const remainingFull = worth(session.items, unpaidQuantity);
  const formulaDiscount = round2(Math.min(full, Math.max(0, formulaSaving)));
  const base = full - formulaDiscount;
  const ofOrders = discountElsewhere(session);
  const discountAmount = ofOrders || tableDiscountAmount(base, session.discount);
  const creditApplied = creditFor(session, costOfRest(session, { full, formulaDiscount, discountAmount }));
  const worthOfAll = full - ofOrders - deals.reduce((sum, { saving }) => sum + saving, 0);
  const ratio = worthOfAll <= 0 ? 1 : Math.max(0, (base - discountAmount - creditApplied) / worthOfAll);
  const paid = ofOrders === 0 && isAllLeft(session) ? [] : paidParts(session);
  const worths =
    paid.length > 0
      ? worthOfParts(sharedLines(session), deals, [...paid.map(({ units }) => units), unpaidUnits(session)])
      : [];
  const remainingWorth = deals.length > 0 || ofOrders > 0 ? (worths.at(-1) ?? worthOfAll) : remainingFull;
  const amountPaid = paidAhead(session);
  // What is paid is paid, whatever the same dishes would cost by now.
  const paidLess = paid.reduce(
    (sum, { amount }, index) => (amount === null ? sum : sum + (worths[index] ?? 0) * ratio - amount),
    0,
  );
  // What no record names was paid at another till, which does not see the credit note: all of it is for the rest.
  const creditElsewhere = ((worths[0] ?? 0) * creditApplied) / (worthOfAll || 1);
  const owed = remainingWorth * ratio + paidLess - creditElsewhere;
  // Nobody owes more than the prices of their dishes because somebody else has paid by a deal that is gone. An order
  // has one discount: where there is any, it leaves no room for this.
  const keptSaving =
    discountAmount > 0 ? 0 : Math.max(0, round2(Math.min(owed - remainingFull * ratio, savedByDeals(session))));

  return withRemaining(
    {
      full,
      remainingFull,
      remainingWorth,
      deals,
      savingsAlone,
      formulaDiscount,
      discountAmount,
      creditApplied,
      ratio,
      ratioLeft: ratio,
      amountPaid,
      remainingToPay: 0,
      keptSaving,
    },
    Math.max(0, round2(owed - amountPaid - keptSaving)),
  );
}

/** What each deal takes off the dishes that are left: what is paid has had its part. */
export function savingsLeft(session: TableSession, { deals }: Pick<SessionTotals, "deals">): number[] {
  if (isAllLeft(session)) return deals.map(({ saving }) => saving);

  const lines = sharedLines({ ...session, orders: [] });
  const parts = [...paidParts(session).map(({ units }) => units), unpaidUnits(session)];
  const worthLeft = (some: readonly SharedDeal[]) => worthOfParts(lines, some, parts).at(-1) ?? 0;
  const left = worthLeft(deals);

  const withoutSaving = ({ allocations, ...deal }: SharedDeal): SharedDeal => ({
    ...deal,
    saving: 0,
    allocations: allocations.map((part) => ({ ...part, discount: 0 })),
  });

  return deals.map((deal) =>
    round2(worthLeft(deals.map((each) => (each === deal ? withoutSaving(each) : each))) - left),
  );
}

/** What somebody pays for these units, with the tip. Whoever pays the last of the table pays exactly what is left. */
export function amountForSelection(
  session: TableSession,
  totals: SessionTotals,
  selection: readonly PaymentSelectionEntry[],
): { amount: number; settles: boolean } {
  const { remainingToPay } = totals;
  const part = toPart(selection);
  const bill = {
    ...totals,
    lines: sharedLines(session),
    paid: paidParts(session).map(({ units }) => units),
    left: remainingToPay,
  };
  const amount = shareOf(bill, part);
  const isAllChosen = session.items.every((line) => unpaidQuantity(line) <= (part[line.id] ?? 0));

  const settles = isAllChosen || !isLess(amount, remainingToPay);
  return { amount: round2((settles ? remainingToPay : amount) + tipToAsk(session, settles)), settles };
}

/**
 * These dishes with what each costs after its deals: so much of what a guest pays for them is for its order. Where
 * others have paid more or less than is now asked for theirs, a part of that is in it.
 */
export function withWorth(
  session: TableSession,
  { deals, ratio = 1, ratioLeft = ratio }: Pick<SessionTotals, "deals"> & Partial<SessionTotals>,
  selection: readonly PaymentSelectionEntry[],
): PaymentSelectionEntry[] {
  const paid = paidParts(session).map(({ units }) => units);
  const worths = worthOfLines(sharedLines(session), deals, [...paid, toPart(selection)]).at(-1);
  const share = ratio > 0 ? ratioLeft / ratio : 1;
  return selection.map((entry) => ({ ...entry, worth: round2((worths?.get(entry.itemId) ?? 0) * share) }));
}

/** The part of it that points count on: they neither pay a tip nor are earned on one. */
export const amountForPoints = (
  session: TableSession,
  { amount, settles }: ReturnType<typeof amountForSelection>,
): number => round2(Math.max(0, amount - tipToAsk(session, settles)));

/**
 * What the unpaid orders of a table cost with its tip, less what is in hand: below zero, the guests get that back.
 * Points may have been used for the orders that are paid.
 */
export function restByMoney(session: TableSession, totals: SessionTotals = computeSessionTotals(session)): number {
  const { items, loyaltyShares = [], tip = 0 } = session;
  const isAnyPaid = items.some(({ backendOrderId }) => isOrderPaid(session, backendOrderId));
  const isAllPaid = items.every(({ backendOrderId }) => isOrderPaid(session, backendOrderId));
  const redeemed = isAnyPaid ? 0 : loyaltyShares.reduce((sum, { redeemValue }) => sum + redeemValue, 0);
  const cost = costOfRest(session, totals) - redeemed;
  // What nobody has given yet is no tip once there is nothing more to pay.
  const keptTip = isAllPaid ? Math.min(tip, givenTip(session)) : tip;
  return round2(cost - creditFor(session, cost) + keptTip - moneyInHand(session));
}

/**
 * What goes back to the guests: what is in hand beyond all that they owe, and a card that another till may have
 * counted. No bill of the table counts either.
 */
export const toGiveBack = (session: TableSession): PaymentLeg[] => [
  ...returnedLegs(legsInHand(session), Math.max(0, -restByMoney(session))).map((leg) => ({
    ...leg,
    amount: -leg.amount,
  })),
  ...cardCountedElsewhere(session),
];
