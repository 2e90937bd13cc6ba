import { isMoney, readDecimal, round2 } from "@/core/lib/money";
import { applyDiscount } from "@/core/orders/discount";
import type { LineDiscount } from "@/core/orders/order";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import { type SavingsAlone, type SharedDeal, shareOf, worthOfParts } from "@/pricing/billParts";
import type { SplitMethod } from "./splitMethods";

/** A line of the bill that people share. A cart line is one. */
export interface SplitItem {
  cartId: string;
  name: string;
  /** The unit price before the line's discount. */
  price: number;
  quantity: number;
  image?: string | null;
  selectedOptions?: ReadonlyArray<{ name: string; removed?: boolean | null }>;
  note?: string;
  lineDiscount?: LineDiscount | null;
  /** What a customer group or a reward takes off all its units. */
  reduction?: number;
}

/** How many units of each line the person being served takes over, by `cartId`. */
export type SplitSelection = Readonly<Record<string, number>>;

/** A payment taken. The legs of one person's part share a group, and its last leg keeps what that person paid for. */
export interface RecordedPayment extends PaymentLine {
  group: number;
  selection?: SplitSelection;
  /** A card that was charged before: only the terminal gives that back. */
  isCharged?: true;
}

/** What guests have paid or begun to pay before any of it is booked. */
export interface SplitNotes {
  payments: readonly RecordedPayment[];
  /** The payments of the person who is paying now, and the dishes they pay for. */
  legs: readonly PaymentLine[];
  selection: SplitSelection;
}

export const sumOf = (payments: ReadonlyArray<{ amount: number }>): number =>
  round2(payments.reduce((sum, { amount }) => sum + amount, 0));

/** What was typed as an amount; nothing readable is 0. */
export const readAmount = (text: string): number => readDecimal(text) || 0;

/** An offered line costs nobody anything. */
const costOf = (item: SplitItem): number => applyDiscount(item.price, item.lineDiscount) * item.quantity;

export const rawSumOf = (items: readonly SplitItem[]): number => items.reduce((sum, item) => sum + costOf(item), 0);

export const paidUnits = (payments: readonly RecordedPayment[], cartId: string): number =>
  payments.reduce((units, { selection }) => units + (selection?.[cartId] ?? 0), 0);

export const selectedUnits = (selection: SplitSelection): number =>
  Object.values(selection).reduce((sum, units) => sum + units, 0);

interface SharedBill {
  items: readonly SplitItem[];
  /** What formulas take off some of them. */
  deals?: readonly SharedDeal[] | undefined;
  savingsAlone?: SavingsAlone | undefined;
  total: number;
  remaining: number;
  /** What others have paid for, in their order. */
  paid?: readonly SplitSelection[];
  selection: SplitSelection;
}

/** So much may rounding leave of a bill once all have paid. */
const CENTS_OVER = 0.05;

/**
 * What the selected units cost this person. What is taken off some dishes counts for these alone, what is taken off the
 * whole bill for all. Who leaves nothing that costs money pays exactly what is left.
 */
export function personSubtotal({
  items,
  deals = [],
  savingsAlone,
  total,
  remaining,
  paid = [],
  selection,
}: SharedBill): number {
  if (selectedUnits(selection) === 0) return 0;

  const lines = items.map((item) => ({ ...item, id: item.cartId, amount: costOf(item) }));
  const all = Object.fromEntries(items.map(({ cartId, quantity }) => [cartId, quantity]));
  // What is left when everybody has taken theirs is the last part.
  const worths = worthOfParts(lines, deals, [...paid, selection, all]);
  if (!isMoney(worths.at(-1) ?? 0)) return remaining;

  // The order in which guests pay must not decide which way half a cent falls.
  const worth = round2(worths.reduce((sum, part) => sum + part, 0));
  const ratio = total / worth;
  const share = shareOf({ lines, deals, savingsAlone, paid, left: remaining, ratio }, selection);
  const [over, others] = [remaining - share, (worths.at(-1) ?? 0) * ratio];
  // Of money that was given by amount, or at a table, nobody knows for which dishes. Where the sum says that all others
  // are paid, this one pays the cents that rounding has left: nobody would come for them.
  return over < CENTS_OVER && others > over + CENTS_OVER ? remaining : share;
}

/** One of several equal parts. Rounded down: the last person pays the cents that are over. */
export const equalPart = (remaining: number, people: number): number =>
  Math.floor(Math.round(remaining * 100) / people) / 100;

/** A tap adds one unit, and starts again at none after the last one. */
export function cycleUnit(selection: SplitSelection, cartId: string, left: number): SplitSelection {
  const units = selection[cartId] ?? 0;
  return { ...selection, [cartId]: units >= left ? 0 : units + 1 };
}

export const withoutUnit = (selection: SplitSelection, cartId: string): SplitSelection => ({
  ...selection,
  [cartId]: Math.max(0, (selection[cartId] ?? 0) - 1),
});

/**
 * How much more is taken of a method: one card leg for a whole order, because the terminal is asked once, and meal
 * vouchers up to the cap for each guest.
 */
export function roomFor(
  method: SplitMethod,
  { order, guest }: Readonly<Record<"order" | "guest", readonly PaymentLine[]>>,
  mealVoucherCap: number,
): number {
  if (method === "CARD") return order.some((payment) => payment.method === "CARD") ? 0 : Number.POSITIVE_INFINITY;
  if (method === "MEAL_VOUCHER")
    return Math.max(0, round2(mealVoucherCap - sumOf(guest.filter((payment) => payment.method === "MEAL_VOUCHER"))));
  return Number.POSITIVE_INFINITY;
}
