/*
 * Builds two read-only reports for one restaurant, both computed afresh from the desk's store and
 * clock. cashControls gathers offline remarks, voided dishes, refunds and discounts since the
 * start of a business day, gives them one common entry shape, sorts them together and then derives
 * the totals from that same list. deferredSummary takes the orders to be paid later, drops the
 * cancelled ones and works out settlement figures and a capped list of settled orders. Both take
 * their window from startOfDay, so it follows the restaurant's time zone and day start rather than
 * calendar midnight.
 */
import type { CashControlEntry, CashControlKind, CashControls, DeferredOrdersSummary } from "@/core/cash/cashRecords";
import { compareTexts } from "@/core/lib/compareTexts";
import { round2 } from "@/core/lib/money";
import { isPaid } from "@/core/orders/orderActs";
import { businessDateOf, businessDayBounds, shiftDateKey } from "@/core/time";
import type { OrderRecord } from "../model";
import { deferredOrders } from "../orders/money/unpaid";
import type { OfflineRemark } from "../orders/offline";
import type { Desk } from "../orders/rights/desk";
import type { VoidedDish } from "../orders/rights/voids";
import { businessSettings } from "../settings/business";
import { type DiscountedLine, type DiscountedOrder, DISCOUNTED_ORDERS } from "./discountedOrders";
import { isOffered } from "./figures";
import { offlineReviews, refundsSince, voidTraces } from "./givenAway";

/** The start of the business day that lies so many days back. */
function startOfDay(desk: Desk, daysBack: number): string {
  const { timeZone, dayStartMinutes } = businessSettings(desk.store, desk.restaurantId);
  const day = shiftDateKey(businessDateOf(desk.now, timeZone, dayStartMinutes), daysBack);
  return businessDayBounds(day, day, timeZone, dayStartMinutes).start.toISOString();
}

/** Who gave it away and, when that was somebody else, who rang it up. */
function byWhom(
  desk: Desk,
  { user }: DiscountedOrder,
  grantedBy: string | undefined,
): Pick<CashControlEntry, "operator" | "rungUpBy"> {
  // A grantor equal to the order's own user, or one for whom no name is found, leaves that user as
  // sole operator, so rungUpBy appears only when a different person is known.
  const grantor = grantedBy === user.id ? undefined : desk.nameOf(grantedBy);
  return grantor ? { operator: grantor, rungUpBy: user.name } : { operator: user.name };
}

function lineEntry(desk: Desk, order: DiscountedOrder, line: DiscountedLine): CashControlEntry[] {
  const { lineDiscount } = line;
  // Value given away on the whole line: a gross price of 12.50 sold at 10.00, three times, gives
  // 7.50.
  const amount = round2((line.grossUnitPrice - line.unitPrice) * line.quantity);
  // A lower price alone is not enough: without a recorded lineDiscount the line yields nothing,
  // and neither does a discount that rounds to zero or raises the price.
  if (!lineDiscount || amount <= 0) return [];

  return [
    {
      id: `${order.id}:${line.id}`,
      createdAt: order.createdAt,
      kind: isOffered(line) ? "Offert" : "Remise",
      orderNumber: order.displayOrderNumber,
      detail: line.quantity > 1 ? `${line.productName} × ${line.quantity}` : line.productName,
      ...byWhom(desk, order, lineDiscount.grantedBy),
      amount,
    },
  ];
}

/**
 * One order can yield several entries, one for each discounted line plus one for the discount on
 * the whole bill. The ":discount" suffix sets that last id apart from the line ids.
 */
const orderEntries = (desk: Desk, order: DiscountedOrder): CashControlEntry[] => [
  ...order.items.flatMap((line) => lineEntry(desk, order, line)),
  ...(order.discountAmount > 0
    ? [
        {
          id: `${order.id}:discount`,
          createdAt: order.createdAt,
          kind: "Remise" as const,
          orderNumber: order.displayOrderNumber,
          ...byWhom(desk, order, order.discountGrantedBy),
          amount: order.discountAmount,
        },
      ]
    : []),
];

/** A refund goes back the way the money came, so it may have several legs: people made one. */
function refundEntries(desk: Desk, from: string): CashControlEntry[] {
  // Keyed by order and moment, so legs of one order that share the same timestamp merge into one
  // entry.
  const refunds = new Map<string, CashControlEntry>();

  for (const { leg, number, trace } of refundsSince(desk.store, desk.restaurantId, from)) {
    // Credit note legs are left out of both the list and the refund total.
    if (leg.method === "CREDIT_NOTE" || leg.amount === 0) continue;
    const id = `${leg.orderId}:${leg.at}`;
    const reason = trace?.detail?.reason;
    // Each further leg replaces the entry but carries its amount on, while reason and operator
    // come from the latest leg. Subtracting turns negative legs into a positive sum: -10 and then
    // -5.50 give 10, then 15.50.
    refunds.set(id, {
      id,
      createdAt: leg.at,
      kind: "Remboursement",
      orderNumber: number,
      ...(typeof reason === "string" ? { reason } : {}),
      ...(trace?.by ? { operator: trace.by } : {}),
      amount: round2((refunds.get(id)?.amount ?? 0) - leg.amount),
    });
  }

  return [...refunds.values()];
}

/** What a till did while it was away that somebody should look at, when it arrived. */
const offlineEntries = (desk: Desk, from: string): CashControlEntry[] =>
  [...offlineReviews(desk.store, desk.restaurantId, from)].flatMap(({ id, at, by, orderId, detail }) =>
    ((detail?.remarks ?? []) as OfflineRemark[]).map(({ text, about, amount }, index) => {
      const orderNumber = orderId && desk.kinds.orders.find(desk.restaurantId, orderId)?.displayOrderNumber;

      // One review may hold several remarks, so the index keeps their ids apart.
      return {
        id: `${id}:${index}`,
        createdAt: at,
        kind: "À vérifier",
        ...(orderNumber ? { orderNumber } : {}),
        ...(about ? { detail: about } : {}),
        reason: text,
        ...(by ? { operator: by } : {}),
        amount,
      };
    }),
  );

/** Dishes that somebody took off a bill although the kitchen had them. */
const voidEntries = (desk: Desk, from: string): CashControlEntry[] =>
  [...voidTraces(desk.store, desk.restaurantId, from)].map(({ id, at, by, orderId, detail }) => {
    // A trace without a voided list still produces an entry, with empty detail and amount 0, and
    // it counts among the cancellations.
    const dishes = (detail?.voided ?? []) as VoidedDish[];
    const orderNumber = orderId && desk.kinds.orders.find(desk.restaurantId, orderId)?.displayOrderNumber;

    // Quantity only affects the text; each dish's amount is added as it stands, not multiplied.
    return {
      id,
      createdAt: at,
      kind: "Annulation",
      ...(orderNumber ? { orderNumber } : {}),
      detail: dishes.map(({ name, quantity }) => (quantity > 1 ? `${name} × ${quantity}` : name)).join(", "),
      ...(typeof detail?.cancelReason === "string" && detail.cancelReason ? { reason: detail.cancelReason } : {}),
      ...(by ? { operator: by } : {}),
      amount: round2(dishes.reduce((sum, { amount }) => sum + amount, 0)),
    };
  });

/** What was given away in the last days: refunds, discounts, offered and cancelled items, newest first. */
export function cashControls(desk: Desk, days: number): CashControls {
  // Today counts as one of the days, so days = 1 shifts by 0 and starts with the current business
  // day.
  const from = startOfDay(desk, days - 1);
  const entries = [
    ...offlineEntries(desk, from),
    ...voidEntries(desk, from),
    ...refundEntries(desk, from),
    ...[...DISCOUNTED_ORDERS.between(desk.store, desk.restaurantId, from).values()].flatMap((order) =>
      orderEntries(desk, order),
    ),
  ].sort((a, b) => compareTexts(b.createdAt, a.createdAt));

  // Sums the entries already built, so the totals always agree with the list returned beside them.
  const totalOf = (kind: CashControlKind) => {
    const own = entries.filter((entry) => entry.kind === kind);
    return { count: own.length, amount: round2(own.reduce((total, entry) => total + entry.amount, 0)) };
  };

  const toCheck = totalOf("À vérifier");
  const cancelled = totalOf("Annulation");

  // Refunds, discounts and offered items are reported even at zero; the other two kinds appear
  // only when they have entries.
  return {
    entries,
    totals: {
      Remboursement: totalOf("Remboursement"),
      Remise: totalOf("Remise"),
      Offert: totalOf("Offert"),
      ...(cancelled.count > 0 ? { Annulation: cancelled } : {}),
      ...(toCheck.count > 0 ? { "À vérifier": toCheck } : {}),
    },
  };
}

const RECOVERY_DAYS = 90;
/**
 * Limits only the returned list; the statistics are computed from all settled orders before the
 * cut.
 */
const SHOWN_SETTLED = 100;

/** Orders taken to be paid later, and what became of them. */
export function deferredSummary(desk: Desk): DeferredOrdersSummary {
  const { timeZone, dayStartMinutes } = businessSettings(desk.store, desk.restaurantId);
  const monthOf = (at: Date) => businessDateOf(at, timeZone, dayStartMinutes).slice(0, 7);
  const from = startOfDay(desk, RECOVERY_DAYS);
  const deferred = deferredOrders(desk.store, desk.restaurantId, from).filter((order) => order.status !== "CANCELLED");
  // Needs both a paid order and a payment time; copying paidAt to settledAt gives the later steps
  // a value that is never missing.
  const settled = deferred
    .flatMap((order) => (isPaid(order) && order.paidAt ? [{ ...order, settledAt: order.paidAt }] : []))
    .sort((a, b) => b.settledAt.localeCompare(a.settledAt));
  const thisMonth = settled.filter((order) => monthOf(new Date(order.settledAt)) === monthOf(desk.now));
  // The recovery rate compares like with like: this filter applies to both settled and taken
  // orders. Ten taken and seven of them settled give 70. An older order that deferredOrders
  // returns can still count for this month's settlements.
  const isRecent = (order: OrderRecord) => order.createdAt >= from;
  const taken = deferred.filter(isRecent);

  // With no recent deferred orders the rate is null rather than 0, which also avoids dividing by
  // zero.
  return {
    stats: {
      settledThisMonth: {
        count: thisMonth.length,
        amount: round2(thisMonth.reduce((total, order) => total + order.total, 0)),
      },
      recoveryRate: taken.length > 0 ? Math.round((settled.filter(isRecent).length / taken.length) * 100) : null,
    },
    settled: settled
      .slice(0, SHOWN_SETTLED)
      .map(({ id, orderNumber, displayOrderNumber, customerName, customerPhone, settledAt, total }) => ({
        id,
        orderNumber,
        displayOrderNumber,
        customerName: customerName ?? null,
        customerPhone: customerPhone ?? null,
        settledAt,
        total,
      })),
  };
}
