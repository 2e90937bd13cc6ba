import { round2 } from "@/core/lib/money";
import { shiftDateKey } from "@/core/time";
import { vatFigures } from "../cash/figures";
import { type Receipt, receiptsOf, withoutTip } from "../cash/receipts";
import { type BriefOrder, SOLD_ORDERS } from "../cash/soldOrders";
import type { Cell } from "../files/spreadsheet";
import type { Store } from "../kernel/store";
import { kinds, type PaymentRecord, soldAt } from "../model";
import { METHODS, SERVICES } from "../orders/orderWords";
import { RestaurantClock } from "../stats/period";

/** Business days, written YYYY-MM-DD; a missing end is open. */
export interface Days {
  from?: string;
  to?: string;
}

interface DayOfPayments {
  day: string;
  legs: PaymentRecord[];
  orderOf: (id: string) => BriefOrder | undefined;
}

/** The money of some business days, day by day: years of it never stand in memory. */
export function* dailyPayments(store: Store, restaurantId: string, { from, to }: Days): Generator<DayOfPayments> {
  const clock = new RestaurantClock(store, restaurantId);
  const { payments, orders } = kinds(store);
  const dayOfThe = (order: "oldest" | "newest") =>
    payments.list(restaurantId, { order, limit: 1 }).map((leg) => clock.dateOf(Date.parse(soldAt(leg))))[0];
  const [first, last] = [dayOfThe("oldest"), dayOfThe("newest")];
  if (first === undefined || last === undefined) return;

  const end = to !== undefined && to < last ? to : last;

  for (let day = from !== undefined && from > first ? from : first; day <= end; day = shiftDateKey(day, -1)) {
    const { start, end } = clock.spanOf({ from: day, to: day });
    const span = { from: new Date(start).toISOString(), to: new Date(end).toISOString() };
    const legs = payments.list(restaurantId, span);
    if (legs.length === 0) continue;

    // Most were ordered on the day on which they were paid.
    const ofDay = SOLD_ORDERS.between(store, restaurantId, span.from, span.to);
    yield { day, legs, orderOf: (id) => ofDay.get(id) ?? orders.find(restaurantId, id) };
  }
}

const OPERATIONS: Readonly<Record<string, string>> = {
  SALE: "Vente",
  REFUND: "Remboursement",
  ADJUSTMENT: "Modification",
};

const HEADER = [
  "Numéro fiscal",
  "Date",
  "Heure",
  "Opération",
  "Commande",
  "Service",
  "Paiement",
  "Total HT",
  "TVA",
  "Total TTC",
  "Pourboire",
  "Encaissé par",
];

function row({ kind, at, order, legs, sold }: Receipt<BriefOrder>, clock: RestaurantClock): Cell[] {
  // 2026-03-29T12:30:00.000Z
  const wall = clock.wallAt(Date.parse(at)).toISOString();
  const { totalHT, totalTVA } = vatFigures(sold);
  // The exchange of dishes itself moves no money.
  const methods = [...new Set(legs.filter((leg) => leg.exchanged === undefined).map(({ method }) => METHODS[method]))];
  const total = (amount: (leg: PaymentRecord) => number) => round2(legs.reduce((sum, leg) => sum + amount(leg), 0));

  return [
    order.fiscalNumber ?? null,
    wall.slice(0, 10),
    wall.slice(11, 16),
    OPERATIONS[kind] ?? kind,
    order.orderNumber,
    SERVICES[order.serviceMode],
    methods.length > 1 ? METHODS.MIXED : (methods[0] ?? null),
    totalHT,
    totalTVA,
    total(withoutTip),
    total(({ tip }) => tip),
    // A colleague may have taken the order.
    legs[0]?.userName ?? order.user.name,
  ];
}

/**
 * One row for everything that was paid, given back or changed, on the day on which that happened: a file that the
 * accountant has never changes, and says the same as the accounting entries of its days.
 */
export function* salesRows(store: Store, restaurantId: string, days: Days): Generator<Cell[]> {
  const clock = new RestaurantClock(store, restaurantId);
  yield HEADER;

  for (const { legs, orderOf } of dailyPayments(store, restaurantId, days)) {
    for (const receipt of receiptsOf(legs, orderOf)) yield row(receipt, clock);
  }
}
