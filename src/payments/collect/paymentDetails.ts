import { round2 } from "@/core/lib/money";
import type { CheckoutMethod, PaymentDetails, PaymentLine } from "@/core/payments/paymentDetails";

/** How much of a credit note an amount uses. */
export const creditNoteAppliedAmount = (available: number, total: number): number =>
  available > 0 && total > 0 ? round2(Math.min(available, total)) : 0;

/** The legs of a payment of this rest. */
export function paymentLinesFor(
  method: CheckoutMethod,
  details: PaymentDetails | undefined,
  rest: number,
): PaymentLine[] {
  if (method === "MIXED") {
    if (details?.payments?.length) return details.payments;
    const legs: Array<[PaymentLine["method"], number | undefined]> = [
      ["CASH", details?.cashAmount],
      ["CARD", details?.cardAmount],
      ["MEAL_VOUCHER", details?.voucherAmount],
    ];

    return legs.flatMap(([leg, amount]) => (amount ? [{ method: leg, amount }] : []));
  }

  if (method === "MEAL_VOUCHER") {
    const voucher = round2(Math.min(details?.voucherAmount ?? rest, rest));
    const complement = round2(rest - voucher);

    return [
      { method, amount: voucher },
      ...(complement > 0 ? [{ method: details?.complementMethod ?? "CASH", amount: complement } as const] : []),
    ];
  }

  return method === "CREDIT_NOTE" ? [] : [{ method, amount: round2(rest) }];
}

/** What vouchers pay of an amount, and how the rest is paid. */
export function mealVoucherDetails(
  rest: number,
  cap: number,
  complementMethod: "CASH" | "CARD" = "CASH",
): PaymentDetails {
  const voucherAmount = round2(Math.min(rest, cap));
  const complement = round2(rest - voucherAmount);
  if (complement <= 0) return { voucherAmount };

  return {
    voucherAmount,
    complementMethod,
    ...(complementMethod === "CASH" ? { cashAmount: complement } : { cardAmount: complement }),
  };
}

export interface CheckoutPayment {
  method: CheckoutMethod;
  details?: PaymentDetails;
}

export interface CheckoutPaymentInput extends CheckoutPayment {
  creditNote?: { code: string; applied: number } | null;
  restToPay: number;
}

/** Folds a credit note or the complement of a meal voucher into one payment of several legs. */
export function normalizeCheckoutPayment({
  method,
  details,
  creditNote,
  restToPay,
}: CheckoutPaymentInput): CheckoutPayment {
  const legs = paymentLinesFor(method, details, restToPay).filter((line) => line.amount > 0);

  if (!creditNote || creditNote.applied <= 0) {
    // Any complement counts, also when the cap leaves nothing to vouchers: cash must never be booked as vouchers.
    if (method === "MEAL_VOUCHER" && legs.some((leg) => leg.method !== method))
      return { method: "MIXED", details: { ...details, payments: legs } };
    return details ? { method, details } : { method };
  }

  const creditNoteCode = creditNote.code;
  if (restToPay <= 0) return { method: "CREDIT_NOTE", details: { creditNoteCode } };

  return {
    method: "MIXED",
    details: { ...details, creditNoteCode, payments: [{ method: "CREDIT_NOTE", amount: creditNote.applied }, ...legs] },
  };
}

/** Whether the drawer must open. */
export const isCashInvolved = (method: string, details?: PaymentDetails | null): boolean =>
  method === "CASH" || (details?.payments ?? []).some((line) => line.method === "CASH");
