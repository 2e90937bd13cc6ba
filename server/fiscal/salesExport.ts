import { round2 } from "@/core/lib/money";
import { businessDayBounds, minutesToTime, wallClockOf } from "@/core/time";
import { salesFigures } from "../cash/figures";
import type { Cell } from "../files/spreadsheet";
import type { OrderRecord } from "../model";
import type { Desk } from "../orders/desk";
import { businessSettings } from "../settings/business";

/** Business days, written YYYY-MM-DD; a missing end is open. */
export interface Days {
  from?: string;
  to?: string;
}

export function daysAsTimes(desk: Desk, { from, to }: Days): { from?: string; to?: string } {
  const { timeZone, dayStartMinutes } = businessSettings(desk.store, desk.restaurantId);
  const bounds = (day: string) => businessDayBounds(day, day, timeZone, dayStartMinutes);
  return { ...(from ? { from: bounds(from).start.toISOString() } : {}), ...(to ? { to: bounds(to).end.toISOString() } : {}) };
}

const METHODS: Readonly<Record<string, string>> = {
  CASH: "Espèces",
  CARD: "Carte bancaire",
  COUNTER: "Comptoir / TPE externe",
  MEAL_VOUCHER: "Ticket restaurant",
  CREDIT_NOTE: "Avoir",
  MIXED: "Paiement mixte",
};
const SERVICES: Readonly<Record<string, string>> = { DINE_IN: "Sur place", TAKEAWAY: "À emporter", DELIVERY: "Livraison" };

const HEADER = ["Numéro fiscal", "Date", "Heure", "Commande", "Service", "Paiement", "Total HT", "TVA", "Total TTC", "Pourboire", "Remboursé", "Encaissé par"];

function saleRow(order: OrderRecord, timeZone: string): Cell[] {
  const { date, minutes } = wallClockOf(new Date(order.createdAt), timeZone);
  const { totalTVA } = salesFigures([{ order, paid: order.total }]);
  return [
    order.fiscalNumber ?? null,
    date,
    minutesToTime(minutes),
    order.orderNumber,
    SERVICES[order.serviceMode] ?? order.serviceMode,
    METHODS[order.paymentMethod ?? ""] ?? order.paymentMethod ?? null,
    round2(order.total - totalTVA),
    totalTVA,
    order.total,
    order.tip,
    order.refundedAmount ?? 0,
    order.user.name,
  ];
}

/** One row a sale, refunded ones included: a sale that was made never leaves the books. */
export function salesRows(desk: Desk, days: Days): Cell[][] {
  const { timeZone } = businessSettings(desk.store, desk.restaurantId);
  const sales = desk.kinds.orders.list(desk.restaurantId, daysAsTimes(desk, days)).filter((order) => order.isFinalized);
  return [HEADER, ...sales.map((order) => saleRow(order, timeZone))];
}
