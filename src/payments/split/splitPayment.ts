import { readDecimal, round2 } from "@/core/lib/money";
import { applyDiscount } from "@/core/orders/discount";
import type { LineDiscount } from "@/core/orders/order";
import type { PaymentLine } from "@/core/payments/paymentDetails";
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
  lineDiscount?: LineDiscount | null;
}

/** How many units of each line the person being served takes over, by `cartId`. */
export type SplitSelection = Readonly<Record<string, number>>;

/** A payment taken. The legs of one person's part share a group, and its last leg keeps what that person paid for. */
export interface RecordedPayment extends PaymentLine {
  group: number;
  selection?: SplitSelection;
}

/** What guests have paid or begun to pay before any of it is booked. */
export interface SplitNotes {
  payments: readonly RecordedPayment[];
  /** The payments of the person who is paying now, and the dishes they pay for. */
  legs: readonly PaymentLine[];
  selection: SplitSelection;
}

const CENT_TOLERANCE = 0.005;

export const isMoney = (amount: number): boolean => amount > CENT_TOLERANCE;

export const sumOf = (payments: ReadonlyArray<{ amount: number }>): number =>
  round2(payments.reduce((sum, { amount }) => sum + amount, 0));

/** What was typed as an amount; nothing readable is 0. */
export const readAmount = (text: string): number => readDecimal(text) || 0;

/** An offered line costs nobody anything: the discounts of the lines count before the bill's total is shared out. */
const costOf = (item: SplitItem, units: number): number => applyDiscount(item.price, item.lineDiscount) * units;

export const rawSumOf = (items: readonly SplitItem[]): number =>
  items.reduce((sum, item) => sum + costOf(item, item.quantity), 0);

export const paidUnits = (payments: readonly RecordedPayment[], cartId: string): number =>
  payments.reduce((units, { selection }) => units + (selection?.[cartId] ?? 0), 0);

export const selectedUnits = (selection: SplitSelection): number =>
  Object.values(selection).reduce((sum, units) => sum + units, 0);

interface SharedBill {
  items: readonly SplitItem[];
  total: number;
  remaining: number;
  selection: SplitSelection;
  leftOf: (item: SplitItem) => number;
}

/**
 * What the selected units cost this person: their share of the bill with all its discounts. Who takes all that is left
 * pays exactly what is left.
 */
export function personSubtotal({ items, total, remaining, selection, leftOf }: SharedBill): number {
  if (selectedUnits(selection) === 0) return 0;
  if (items.every((item) => (selection[item.cartId] ?? 0) === leftOf(item))) return remaining;
  const rawSum = rawSumOf(items);
  const ratio = rawSum > 0 ? total / rawSum : 1;

  return Math.min(
    remaining,
    round2(items.reduce((sum, item) => sum + costOf(item, selection[item.cartId] ?? 0), 0) * ratio),
  );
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
 * How much more one order takes of a method: one card leg, because the terminal is asked once, and meal vouchers up to
 * the cap.
 */
export function roomFor(method: SplitMethod, taken: readonly PaymentLine[], mealVoucherCap: number): number {
  if (method === "CARD") return taken.some((payment) => payment.method === "CARD") ? 0 : Number.POSITIVE_INFINITY;
  if (method === "MEAL_VOUCHER")
    return Math.max(0, round2(mealVoucherCap - sumOf(taken.filter((payment) => payment.method === "MEAL_VOUCHER"))));
  return Number.POSITIVE_INFINITY;
}
