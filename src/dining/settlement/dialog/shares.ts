import type { PaymentSelectionEntry } from "@/tables/store/tableData";
import type { PaymentOutcome, TableMethod, TablePayment } from "../service/charge";

export interface TakesMoney {
  /** `isShared`: the payment comes from the shares dialog, which goes on with the next guest itself. */
  onPay: (payment: TablePayment, isShared?: boolean) => Promise<PaymentOutcome>;
  onPayAmount: (amount: number, method: TableMethod) => Promise<PaymentOutcome>;
}

export const TABLE_PAYMENT_METHODS: readonly TableMethod[] = ["CASH", "COUNTER"];
/** Whatever is no cash is taken on a terminal of its own. */
export const toTableMethod = (method: string): TableMethod => (method === "CASH" ? "CASH" : "COUNTER");

/** So many units of each line. */
export const entriesOf = (units: Readonly<Record<string, number>>): PaymentSelectionEntry[] =>
  Object.entries(units).flatMap(([itemId, quantity]) => (quantity > 0 ? [{ itemId, quantity }] : []));
