/** How an order is paid. "COUNTER" is a terminal of its own or other means taken at the counter. */
export type CheckoutMethod = "CASH" | "CARD" | "COUNTER" | "MEAL_VOUCHER" | "MIXED" | "CREDIT_NOTE";

/** One leg of a payment. */
export interface PaymentLine {
  method: Exclude<CheckoutMethod, "MIXED">;
  amount: number;
}

export interface PaymentDetails {
  /** The legs of a mixed payment. */
  payments?: PaymentLine[];
  /** Cash handed over, or the cash complement of a meal voucher. */
  cashAmount?: number;
  /** The card complement of a meal voucher; after a terminal payment, what it charged. */
  cardAmount?: number;
  voucherAmount?: number;
  /** How the part above the meal voucher is paid. */
  complementMethod?: "CASH" | "CARD";
  creditNoteCode?: string;
  tpeTransactionId?: string;
  providerPaymentId?: string;
  cardBrand?: string;
  cardLast4?: string;
}
