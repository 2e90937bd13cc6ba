import { Banknote, CreditCard, type LucideIcon, TicketCheck } from "lucide-react";
import type { PaymentLine } from "@/core/payments/paymentDetails";

/** What one person may pay their part with. */
export type SplitMethod = Exclude<PaymentLine["method"], "CREDIT_NOTE">;

export const SPLIT_METHODS: readonly SplitMethod[] = ["CASH", "CARD", "COUNTER", "MEAL_VOUCHER"];

/** Through `tr` when they are shown. */
export const SPLIT_PAYMENT_METHOD_LABELS: Readonly<Record<SplitMethod, string>> = {
  CASH: "Espèces",
  CARD: "Carte",
  COUNTER: "TPE externe",
  MEAL_VOUCHER: "Ticket-restaurant",
};

export const SPLIT_METHOD_ICONS: Readonly<Record<SplitMethod, LucideIcon>> = {
  CASH: Banknote,
  CARD: CreditCard,
  COUNTER: CreditCard,
  MEAL_VOUCHER: TicketCheck,
};
