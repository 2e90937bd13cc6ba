import type { OrderRecord, OrderStatus, PaymentMethod } from "../model";

type Words<Code extends string> = Readonly<Record<Code, string>>;

/** The codes of an order in the words of the till, for files and statistics. */
export const SERVICES: Words<OrderRecord["serviceMode"]> = {
  DINE_IN: "Sur place",
  TAKEAWAY: "À emporter",
  DELIVERY: "Livraison",
};

/** Where it came from, as far as that has a name. */
export const CHANNELS: Words<string> = {
  POS: "Caisse",
  KIOSK: "Borne",
  TABLE_QR: "QR table",
  CLICK_COLLECT: "Click & Collect",
  DELIVERY: "Livraison",
  WAITER_APP: "App serveurs",
};

export const METHODS: Words<PaymentMethod> = {
  CASH: "Espèces",
  CARD: "Carte bancaire",
  COUNTER: "Comptoir / TPE externe",
  MEAL_VOUCHER: "Ticket restaurant",
  CREDIT_NOTE: "Avoir",
  MIXED: "Paiement mixte",
};

export const STATUSES: Words<OrderStatus> = {
  PENDING: "À préparer",
  AWAITING_PAYMENT: "À encaisser",
  PAID: "Payée",
  PREPARING: "En préparation",
  READY: "Prête",
  COMPLETED: "Terminée",
  CANCELLED: "Annulée",
};
