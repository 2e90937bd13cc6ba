import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { isLess, isMoney, round2 } from "@/core/lib/money";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import { withoutSurplus } from "@/core/payments/withoutSurplus";
import { tr, formatMoney } from "@/i18n";
import type { SavingsAlone, SharedDeal } from "@/pricing/billParts";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { SPLIT_PAYMENT_METHOD_LABELS, type SplitMethod } from "./splitMethods";
import {
  cycleUnit,
  paidUnits,
  personSubtotal,
  rawSumOf,
  readAmount,
  type RecordedPayment,
  roomFor,
  selectedUnits,
  type SplitItem,
  type SplitSelection,
  type SplitNotes,
  sumOf,
  withoutUnit,
} from "./splitPayment";

export interface SplitPaymentInput {
  cartItems: readonly SplitItem[];
  /** What formulas take off them: it belongs to whoever had these dishes. */
  deals?: readonly SharedDeal[];
  savingsAlone?: SavingsAlone;
  /** What is due for these items, after all discounts; with `onPayNow`, what was paid before is in it. */
  cartTotal: number;
  /** The part of the total that is a tip. Whoever pays first gives it. */
  tip?: number;
  /** What of the total was paid before, nobody knows for which of the items. */
  paidBefore?: number;
  integratedCardReady?: boolean;
  integratedCardLabel?: string;
  mealVoucherReady?: boolean;
  mealVoucherLabel?: string;
  /** A line that starts with one unit selected. */
  initialSelectedId?: string | null;
  initialTab?: SplitTab;
  /**
   * Charges each payment at once, with what the person pays for (null for a payment by amount). Without it the
   * payments are only collected. A failure records nothing; the caller says what went wrong.
   */
  onPayNow?: (payments: PaymentLine[], selection: SplitSelection | null) => Promise<unknown>;
  /** What was noted before, and who keeps it: the page may be left or reloaded with the guests' money in the drawer. */
  notes?: SplitNotes | null;
  onNote?: (notes: SplitNotes | null) => void;
  /** Hears what the person who is paying is asked for; null once the dialog is closed. */
  onAsked?: (amount: number | null) => void;
  /** With `onPayNow`: what is still due on the caller's side, and what a selection costs. */
  amountRemaining?: number;
  selectionAmount?: (selection: SplitSelection) => number;
}

export type SplitTab = "items" | "amount";

/** What is shared out, what was paid, and the part of the person being served. */
export function useSplitPayment(input: SplitPaymentInput) {
  const {
    cartItems,
    deals,
    savingsAlone,
    cartTotal,
    tip = 0,
    paidBefore = 0,
    onPayNow,
    onNote,
    onAsked,
    notes,
    amountRemaining,
    selectionAmount,
    integratedCardReady = true,
    mealVoucherReady = true,
  } = input;
  const isPayNow = onPayNow !== undefined;
  const mealVoucherCap = useStore(salesRulesStore, (state) => state.rules.mealVoucherDailyCap);

  const [tab, setTab] = useState<SplitTab>(input.initialTab ?? "items");
  const [payments, setPayments] = useState<readonly RecordedPayment[]>(notes?.payments ?? []);
  const [legs, setLegs] = useState<readonly PaymentLine[]>(notes?.legs ?? []);
  /** Null while untouched: the field then follows what the person still owes. */
  const [partText, setPartText] = useState<string | null>(null);
  const [amountText, setAmountText] = useState("");
  const [isCharging, setIsCharging] = useState(false);
  const [selection, setSelection] = useState<SplitSelection>(() => {
    if (notes) return notes.selection;
    const first = isPayNow ? undefined : cartItems.find(({ cartId }) => cartId === input.initialSelectedId);
    return first ? { [first.cartId]: 1 } : {};
  });

  useEffect(() => {
    const hasBegun = payments.length + legs.length > 0;
    onNote?.(hasBegun ? { payments, legs, selection: legs.length > 0 ? selection : {} } : null);
  }, [onNote, payments, legs, selection]);

  // The caller takes away what was paid: what was selected may be gone.
  const itemsKey = cartItems.map(({ cartId, quantity }) => `${cartId}x${quantity}`).join("|");
  const [shownItems, setShownItems] = useState(itemsKey);

  if (shownItems !== itemsKey) {
    setShownItems(itemsKey);
    if (isPayNow) setSelection({});
  }

  const noted = round2(sumOf(payments) + paidBefore);
  const remaining = round2(isPayNow ? (amountRemaining ?? rawSumOf(cartItems)) : Math.max(0, cartTotal - noted));
  // The caller has a payment in its sums before this dialog hears that it succeeded.
  const paid = isPayNow ? round2(cartTotal - remaining) : noted;
  // No card is charged before the end.
  const takenOf = (some: readonly PaymentLine[]) => sumOf(some.filter(({ method }) => method !== "CARD"));
  const booked = isPayNow ? payments : withoutSurplus(payments, round2(cartTotal - paidBefore));
  const paidQty = (cartId: string) => (isPayNow ? 0 : paidUnits(payments, cartId));
  // One that was paid for may have been taken off the order since.
  const leftOf = (item: SplitItem) => Math.max(0, item.quantity - paidQty(item.cartId));
  const hasSelection = selectedUnits(selection) > 0;

  const subtotalOf = () => {
    if (!hasSelection) return 0;
    if (isPayNow && selectionAmount) return selectionAmount(selection);

    const openTip = paid > 0 ? 0 : tip;
    const ofDishes = personSubtotal({
      items: cartItems,
      deals,
      savingsAlone,
      total: cartTotal - tip,
      remaining: remaining - openTip,
      paid: payments.flatMap((payment) => (payment.selection ? [payment.selection] : [])),
      selection,
    });

    return round2(ofDishes + openTip);
  };

  const subtotal = subtotalOf();
  const personLeft = round2(subtotal - sumOf(legs));
  const partAmount = partText === null ? personLeft : readAmount(partText);
  const isPartValid = partAmount > 0 && !isLess(personLeft, partAmount);
  const byAmount = round2(readAmount(amountText));
  const isAmountValid = byAmount > 0 && byAmount <= remaining;

  // The integrated terminal is only asked at the end.
  const atTerminal = isPayNow ? 0 : sumOf(payments.filter(({ method }) => method === "CARD"));
  const ofPerson = tab === "items" && hasSelection ? personLeft : byAmount;
  const asked = ofPerson > 0 ? Math.min(ofPerson, remaining) : remaining || atTerminal;
  useEffect(() => {
    onAsked?.(asked);
    return () => onAsked?.(null);
  }, [onAsked, asked]);

  // What is charged at once is a payment of its own each time; what is collected becomes one payment of the order.
  const taken = { order: isPayNow ? legs : [...payments, ...legs], guest: legs };
  const room = (method: SplitMethod) => roomFor(method, taken, mealVoucherCap);

  const isReady = (method: SplitMethod) => {
    if (method === "CARD") return integratedCardReady;
    return method !== "MEAL_VOUCHER" || mealVoucherReady;
  };

  const isTooMuch = (method: SplitMethod) => !isMoney(room(method)) || (tab === "amount" && byAmount > room(method));
  const isBlocked = (method: SplitMethod) => !isReady(method) || isTooMuch(method);

  const labelOf = (method: SplitMethod) => {
    if (!isReady(method))
      return method === "CARD"
        ? (input.integratedCardLabel ?? tr("TPE intégré"))
        : (input.mealVoucherLabel ?? tr("Indisponible ici"));
    if (isTooMuch(method))
      return method === "CARD"
        ? tr("Une seule part carte")
        : tr("Ticket-restaurant : max {{p0}}", { p0: formatMoney(mealVoucherCap) });
    return tr(SPLIT_PAYMENT_METHOD_LABELS[method]);
  };

  /** What the button of a method takes of the part. */
  const legAmount = (method: SplitMethod) => round2(Math.min(partAmount, personLeft, room(method)));

  const select = (next: SplitSelection) => {
    setSelection(next);
    setPartText(null);
  };

  const record = async (taken: readonly PaymentLine[], paidFor: SplitSelection | null) => {
    if (onPayNow) {
      setIsCharging(true);

      try {
        await onPayNow([...taken], paidFor);
      } catch {
        // Whoever charges says what went wrong; here everything stays as it was.
        return;
      } finally {
        setIsCharging(false);
      }
    }

    setPayments((known) => {
      const group = (known.at(-1)?.group ?? -1) + 1;
      const last = taken.length - 1;

      return [
        ...known,
        ...taken.map((leg, index) => ({
          ...leg,
          group,
          ...(paidFor && !isPayNow && index === last ? { selection: paidFor } : {}),
        })),
      ];
    });
    if (paidFor) {
      setLegs([]);
      setPartText(null);
      setSelection({});
    } else setAmountText("");
  };

  return {
    isPayNow,
    tab,
    setTab,
    payments,
    legs,
    paid,
    remaining,
    /** What the bill costs of it by now; the rest is given back. */
    booked,
    toReturn: round2(takenOf(payments) - takenOf(booked)),
    selection,
    hasSelection,
    subtotal,
    personLeft,
    partText,
    setPartText,
    amountText,
    setAmountText,
    isCharging,
    isAmountValid,
    canPayPart: !isCharging && subtotal > 0 && isPartValid,
    hasUnitsLeft: cartItems.some((item) => leftOf(item) > 0),
    isSettled: payments.length > 0 && remaining === 0,
    paidQty,
    isBlocked,
    labelOf,
    legAmount,

    selectUnit: (cartId: string) => {
      const item = cartItems.find((candidate) => candidate.cartId === cartId);
      if (!item || isCharging) return;
      // Somebody who has begun to pay by amount has no items: a tap on one starts a part by items.
      setTab("items");
      select(cycleUnit(selection, cartId, leftOf(item)));
    },
    unselectUnit: (cartId: string) => select(withoutUnit(selection, cartId)),
    selectRest: () => {
      setTab("items");
      select(Object.fromEntries(cartItems.map((item) => [item.cartId, leftOf(item)])));
    },
    clearSelection: () => select({}),

    payPart: (method: SplitMethod) => {
      if (isCharging || isBlocked(method) || subtotal <= 0 || !isPartValid) return;

      const taken = [...legs, { method, amount: legAmount(method) }];

      if (!isMoney(subtotal - sumOf(taken))) {
        void record(taken, selection);
        return;
      }

      setLegs(taken);
      setPartText(null);
    },
    completePart: () => {
      if (!isCharging && legs.length > 0) void record(legs, selection);
    },
    abandonPart: () => {
      setLegs([]);
      setPartText(null);
    },
    payAmount: (method: SplitMethod) => {
      if (!isCharging && isAmountValid && !isBlocked(method)) void record([{ method, amount: byAmount }], null);
    },
    /** Takes a person's whole part back: their items are unpaid again. */
    removePayment: (part: number) => setPayments((known) => known.filter(({ group }) => group !== part)),
  };
}
