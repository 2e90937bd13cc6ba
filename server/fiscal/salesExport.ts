import { round2 } from "@/core/lib/money";
import { businessDayBounds, minutesToTime, wallClockOf } from "@/core/time";
import { salesFigures } from "../cash/figures";
import { type Receipt, receiptsOf } from "../cash/receipts";
import type { Cell } from "../files/spreadsheet";
import type { Store } from "../kernel/store";
import { kinds, type PaymentRecord } from "../model";
import { businessSettings } from "../settings/business";

/** Business days, written YYYY-MM-DD; a missing end is open. */
export interface Days {
  from?: string;
  to?: string;
}

/** The money of some business days, in the order in which it counts. */
export function paymentsOf(store: Store, restaurantId: string, { from, to }: Days): PaymentRecord[] {
  const { timeZone, dayStartMinutes } = businessSettings(store, restaurantId);
  const bounds = (day: string) => businessDayBounds(day, day, timeZone, dayStartMinutes);
  return kinds(store).payments.list(restaurantId, { ...(from ? { from: bounds(from).start.toISOString() } : {}), ...(to ? { to: bounds(to).end.toISOString() } : {}) });
}

const METHODS: Readonly<Record<string, string>> = {
  CASH: "Espèces",
  CARD: "Carte bancaire",
  COUNTER: "Comptoir / TPE externe",
  MEAL_VOUCHER: "Ticket restaurant",
  CREDIT_NOTE: "Avoir",
};
const SERVICES: Readonly<Record<string, string>> = { DINE_IN: "Sur place", TAKEAWAY: "À emporter", DELIVERY: "Livraison" };
const OPERATIONS: Readonly<Record<string, string>> = { SALE: "Vente", REFUND: "Remboursement", ADJUSTMENT: "Modification" };

const HEADER = ["Numéro fiscal", "Date", "Heure", "Opération", "Commande", "Service", "Paiement", "Total HT", "TVA", "Total TTC", "Pourboire", "Encaissé par"];

function row({ kind, at, order, legs, sold }: Receipt, timeZone: string): Cell[] {
  const { date, minutes } = wallClockOf(new Date(at), timeZone);
  const { totalHT, totalTVA } = salesFigures(sold);
  const methods = [...new Set(legs.map(({ method }) => METHODS[method] ?? method))];
  const total = (amount: (leg: PaymentRecord) => number) => round2(legs.reduce((sum, leg) => sum + amount(leg), 0));
  return [
    order.fiscalNumber ?? null,
    date,
    minutesToTime(minutes),
    OPERATIONS[kind] ?? kind,
    order.orderNumber,
    SERVICES[order.serviceMode] ?? order.serviceMode,
    methods.length === 1 ? (methods[0] ?? null) : "Paiement mixte",
    totalHT,
    totalTVA,
    total(({ amount, tip }) => amount - tip),
    total(({ tip }) => tip),
    order.user.name,
  ];
}

/**
 * One row for everything that was paid, given back or changed, on the day on which that happened: a file that the
 * accountant has never changes, and says the same as the accounting entries of its days.
 */
export function salesRows(store: Store, restaurantId: string, days: Days): Cell[][] {
  const { timeZone } = businessSettings(store, restaurantId);
  const { orders } = kinds(store);
  const receipts = receiptsOf(paymentsOf(store, restaurantId, days), (id) => orders.find(restaurantId, id));
  return [HEADER, ...receipts.map((receipt) => row(receipt, timeZone))];
}
