import { tr } from "@/i18n";

export type PaymentMethod = "CARD" | "CASH" | "COUNTER" | "MEAL_VOUCHER";

/** Labels of what an order can have been paid with; a method without one is shown as its code. */
export const PAYMENT_METHOD_LABELS: Readonly<Record<string, string>> = {
  get CASH() {
    return tr("Especes");
  },
  get CARD() {
    return tr("Carte");
  },
  get COUNTER() {
    return tr("Terminal");
  },
  get MEAL_VOUCHER() {
    return tr("Ticket resto");
  },
  get MIXED() {
    return tr("Mixte");
  },
  get CREDIT_NOTE() {
    return tr("Avoir");
  },
  get OTHER() {
    return tr("Autre");
  },
};
