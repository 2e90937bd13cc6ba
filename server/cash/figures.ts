/*
 * Turns payments and cash movements into the figures of a cash report, and adds up reports that
 * are already made. `cashFigures` separates sales from advances, works out what the drawer should
 * hold, and passes the legs through `receiptsOf` to `salesFigures`. That one splits the turnover
 * into discounts, fees and net sales, and takes the VAT from `vatFigures`. Both walk the same sold
 * orders and subtract the stored figures when an entry carries `salesLeft`. `addFigures` only sums
 * finished figures and goes back to no order.
 */
import type { ReportSalesFigures } from "@/core/cash/reports";
import { round2, ROUNDING } from "@/core/lib/money";
import { isGivenAway } from "@/core/orders/discount";
import { type TaxedLine as VatLine, vatShares } from "@/pricing/vat";
import type { OrderLine, OrderRecord, PaymentRecord } from "../model";
import {
  isAdvance,
  receiptsOf,
  type SoldOrder,
  type TaxedLine,
  type TaxedOrder,
  withoutTip,
  worthOfLines,
} from "./receipts";
import type { CashFigures, ReportMovement } from "./records";
import { reducedPart, soldPart } from "./soldPart";

/**
 * Rounds once, after the last addition, so that fractions of a cent in single entries still count.
 * An empty list gives 0.
 */
const sum = <T>(list: readonly T[], amount: (entry: T) => number): number =>
  round2(list.reduce((total, entry) => total + amount(entry), 0));

/**
 * `applied` is asked first: an advance set against an order is worded so whatever its sign. Only
 * the others are told apart as received or given back.
 */
function advanceReason({ applied, amount, orderNumber }: PaymentRecord): string {
  if (applied) return `Acompte imputé commande ${orderNumber}`;
  return amount < 0 ? `Acompte rendu commande ${orderNumber}` : `Acompte commande ${orderNumber}`;
}

/**
 * The sign moves into `type` and the amount becomes positive: a leg of -20 is an OUT of 20. A leg
 * of 0 is an IN.
 */
const asMovement = (leg: PaymentRecord): ReportMovement => ({
  id: leg.id,
  type: leg.amount < 0 ? "OUT" : "IN",
  amount: Math.abs(leg.amount),
  reason: advanceReason(leg),
  createdAt: leg.at,
});

/**
 * Newest first. The moments are compared as text, which follows time only while they are all
 * written in the same format.
 */
export const withAdvances = (movements: readonly ReportMovement[], legs: readonly PaymentRecord[]): ReportMovement[] =>
  [...movements, ...legs.filter(isAdvance).map(asMovement)].sort((a, b) => b.createdAt.localeCompare(a.createdAt));

export const isOffered = ({
  grossUnitPrice,
  lineDiscount,
}: Pick<OrderLine, "grossUnitPrice" | "lineDiscount">): boolean => isGivenAway(grossUnitPrice, lineDiscount);

/**
 * The keys that make up `discounts.total`. The total itself is not among them, as `salesFigures`
 * would else count it into itself.
 */
const DISCOUNTS = ["free", "line", "formula", "offers", "group", "manual", "promo", "loyalty"] as const;

/** Lines that share some money as these do. */
const sharing = (lines: readonly TaxedLine[], money: number): VatLine[] => {
  // Each line gets the part of the money that it has of the worth: 15 of 20 gets 7.50 of 10.
  // Without any worth there is nothing to divide by, and no line is returned.
  const worth = worthOfLines(lines);
  if (worth <= 0) return [];
  return lines.map((line) => ({ ...line, rewardAmount: 0, totalPrice: (worthOfLines([line]) / worth) * money }));
};

/** What the VAT in some money goes by. A delivery fee has that of all that was delivered. */
function taxedAs(sold: SoldOrder<TaxedOrder>): VatLine[] {
  // When only some lines are sold and a fee is in the money, the two are shared out apart: the
  // goods over those lines, the fee over all items of the order. Otherwise the lines keep their
  // own subtotals, and lines worth nothing give way to the whole order, so that the money still
  // finds a rate.
  const { order, paid } = sold;
  const { lines, deliveryFee } = soldPart(sold);
  if (deliveryFee !== 0 && lines.length < order.items.length)
    return [...sharing(lines, Math.abs(paid - deliveryFee)), ...sharing(order.items, Math.abs(deliveryFee))];
  return (worthOfLines(lines) > 0 ? lines : order.items).map((line) => ({ ...line, totalPrice: line.subtotal }));
}

/** The VAT in the turnover. Each order counts with the very figures of its receipt. */
export function vatFigures(
  orders: ReadonlyArray<SoldOrder<TaxedOrder>>,
): Pick<ReportSalesFigures, "totalHT" | "vat" | "totalTVA"> {
  const vat = new Map<number, { rate: number; ht: number; tva: number }>();

  // Adds unrounded to what the rate has so far. A sign of -1 takes shares out again, and a rate
  // that comes down to 0 stays in the list.
  const add = (shares: ReportSalesFigures["vat"], sign: 1 | -1) => {
    for (const { rate, ht, tva } of shares) {
      const known = vat.get(rate) ?? { rate, ht: 0, tva: 0 };
      known.ht += sign * ht;
      known.tva += sign * tva;
      vat.set(rate, known);
    }
  };

  for (const sold of orders) {
    const { paid, keptBefore = 0, salesLeft } = sold;

    if (salesLeft) {
      add(salesLeft.vat, -1);
      continue;
    }

    // What is paid now is booked as a difference: with 20 kept before and 10 paid, the shares of
    // 30 less those of 20. Sharing the 10 alone could round to a cent more or less than the shares
    // of the whole.
    const sharesOf = (money: number) => vatShares(taxedAs({ ...sold, paid: money }), round2(money));
    add(sharesOf(paid + keptBefore), 1);
    if (keptBefore !== 0) add(sharesOf(keptBefore), -1);
  }

  const rates = [...vat.values()]
    .map(({ rate, ht, tva }) => ({ rate, ht: round2(ht), tva: round2(tva) }))
    .sort((a, b) => b.rate - a.rate);

  // The totals add the rounded rates, so they agree with the rows that are shown.
  return { totalHT: sum(rates, ({ ht }) => ht), vat: rates, totalTVA: sum(rates, ({ tva }) => tva) };
}

/** How the turnover came about. */
export function salesFigures(orders: readonly SoldOrder[]): ReportSalesFigures {
  const discounts = { free: 0, line: 0, formula: 0, offers: 0, group: 0, manual: 0, promo: 0, loyalty: 0, total: 0 };
  let deliveryFees = 0;
  let total = 0;

  for (const sold of orders) {
    const { order, paid, salesLeft } = sold;
    // Comes before the branch below, since an entry with `salesLeft` changes the turnover too.
    total += paid;

    if (salesLeft) {
      for (const kind of DISCOUNTS) discounts[kind] -= salesLeft.discounts[kind];
      deliveryFees -= salesLeft.deliveryFees;
      continue;
    }

    // `rewards` is the part of the discounts that already stands on single lines. It is taken out
    // of `ofOrder` here and out of the loyalty amount below, because the loop over the lines
    // counts it by itself.
    const { lines, share: paidShare, weight, deliveryFee } = reducedPart(sold);
    const rewards = order.items.reduce((sum, { rewardAmount = 0 }) => sum + rewardAmount, 0);
    const ofOrder = order.discountAmount + order.promoDiscountAmount + order.loyaltyDiscountAmount - rewards;
    // A dish comes back for whole cents: what it costs beyond them is its part of what was taken off the order.
    const worth = worthOfLines(lines);
    const isRefund = sold.itemIds !== undefined && sold.times === undefined;
    // A refund whose share is -1 but for a rounding counts as exactly -1. The order's discounts
    // then take up the difference: lines worth 20, given back for 18 without a fee, with 4 off the
    // order, make (0 + 18 - 20) / 4 = -0.5, so 2 of the discount are undone.
    const isBack = isRefund && worth > 0 && Math.abs(worth * (paidShare + 1)) < ROUNDING;
    const share = isBack ? -1 : paidShare;
    const shareOfOrder = isBack && ofOrder > 0 ? (deliveryFee - paid - worth) / ofOrder : share * weight;

    // `share` is negative for dishes that come back, which takes their discounts out again.
    for (const line of lines) {
      discounts[isOffered(line) ? "free" : "line"] += share * (line.grossUnitPrice - line.unitPrice) * line.quantity;
      discounts.offers += share * (line.offerUnitAmount ?? 0) * line.quantity;
      discounts.formula += share * line.formulaAmount;
      discounts.group += share * line.groupAmount;
      discounts.loyalty += share * (line.rewardAmount ?? 0);
    }

    discounts.manual += shareOfOrder * order.discountAmount;
    discounts.promo += shareOfOrder * order.promoDiscountAmount;
    discounts.loyalty += shareOfOrder * (order.loyaltyDiscountAmount - rewards);
    deliveryFees += deliveryFee;
  }

  for (const kind of DISCOUNTS) discounts[kind] = round2(discounts[kind]);
  // Adds the kinds after each was rounded, so the total is the sum of the rows.
  discounts.total = sum(DISCOUNTS, (kind) => discounts[kind]);
  const netSales = round2(total - round2(deliveryFees));

  // Gross sales are worked out backwards: net sales of 15.90 and discounts of 5.50 make 21.40.
  return {
    grossSales: round2(netSales + discounts.total),
    discounts,
    deliveryFees: round2(deliveryFees),
    netSales,
    ...vatFigures(orders),
  };
}

export interface Takings {
  legs: readonly PaymentRecord[];
  movements: readonly ReportMovement[];
  openingFloat: number;
  /** Payments whose cash is in the opening float already. */
  late?: ReadonlySet<PaymentRecord>;
  /**
   * Passed on to `receiptsOf`, which needs the orders behind the legs. It may find none.
   */
  orderOf: (id: string) => OrderRecord | undefined;
}

/**
 * Advances are no sales, but they do move money: they are left out of revenue and payment totals,
 * and appear among the movements instead.
 */
export function cashFigures({ legs, movements, openingFloat, late, orderOf }: Takings): CashFigures {
  const sales = legs.filter((leg) => !isAdvance(leg));
  const all = withAdvances(movements, legs);
  const byMethod = (...methods: Array<PaymentRecord["method"]>) => sales.filter((leg) => methods.includes(leg.method));
  const put = sum(
    all.filter((movement) => movement.type === "IN"),
    (movement) => movement.amount,
  );
  const taken = sum(
    all.filter((movement) => movement.type === "OUT"),
    (movement) => movement.amount,
  );
  // An advance counts as in the drawer whatever its method. `late` is looked up by object, so it
  // must hold the very records that are in `legs`.
  const isInDrawer = (leg: PaymentRecord) => !late?.has(leg) && (leg.method === "CASH" || isAdvance(leg));
  const inDrawer = sum(legs.filter(isInDrawer), (leg) => leg.amount);
  // Goes by `movements` and not by `all`: the advances in `all` are in `inDrawer` already and
  // would count twice. Late movements stay out of the expected cash, though the totals in and out
  // include them.
  const moved = sum(
    movements.filter((movement) => !movement.late),
    ({ type, amount }) => (type === "IN" ? amount : -amount),
  );

  return {
    totalRevenue: sum(sales, withoutTip),
    totalOrders: new Set(sales.filter((leg) => leg.kind === "SALE").map((leg) => leg.orderId)).size,
    totalCash: sum(byMethod("CASH"), (leg) => leg.amount),
    totalCard: sum(byMethod("CARD", "COUNTER"), (leg) => leg.amount),
    totalTips: sum(sales, (leg) => leg.tip),
    totalRefunds: sum(
      sales.filter((leg) => leg.kind === "REFUND"),
      (leg) => -leg.amount,
    ),
    totalMovementsIn: put,
    totalMovementsOut: taken,
    expectedCash: round2(openingFloat + inDrawer + moved),
    movements: all,
    sales: salesFigures(receiptsOf(legs, orderOf).flatMap(({ sold }) => sold)),
  };
}

const addSales = (a: ReportSalesFigures, b: ReportSalesFigures): ReportSalesFigures => {
  // Starts from the rates of `a`; one that only `b` has is added to 0.
  const rates = new Map(a.vat.map((entry) => [entry.rate, entry] as const));
  for (const { rate, ht, tva } of b.vat)
    rates.set(rate, {
      rate,
      ht: round2((rates.get(rate)?.ht ?? 0) + ht),
      tva: round2((rates.get(rate)?.tva ?? 0) + tva),
    });
  // A copy, so that adding changes neither of the two reports.
  const discounts = { ...a.discounts };
  for (const kind of [...DISCOUNTS, "total"] as const) discounts[kind] = round2(a.discounts[kind] + b.discounts[kind]);

  return {
    grossSales: round2(a.grossSales + b.grossSales),
    discounts,
    deliveryFees: round2(a.deliveryFees + b.deliveryFees),
    netSales: round2(a.netSales + b.netSales),
    totalHT: round2(a.totalHT + b.totalHT),
    vat: [...rates.values()].sort((x, y) => y.rate - x.rate),
    totalTVA: round2(a.totalTVA + b.totalTVA),
  };
};

/** Several closings as one: a period says exactly what its sessions said. */
export function addFigures(reports: readonly CashFigures[]): CashFigures {
  const total = (amount: (report: CashFigures) => number) => sum(reports, amount);

  // The sales start from those of an empty list, so no reports at all give zeros instead of an
  // error from `reduce`.
  return {
    totalRevenue: total((report) => report.totalRevenue),
    totalOrders: total((report) => report.totalOrders),
    totalCash: total((report) => report.totalCash),
    totalCard: total((report) => report.totalCard),
    totalTips: total((report) => report.totalTips),
    totalRefunds: total((report) => report.totalRefunds),
    totalMovementsIn: total((report) => report.totalMovementsIn),
    totalMovementsOut: total((report) => report.totalMovementsOut),
    expectedCash: total((report) => report.expectedCash),
    movements: reports.flatMap((report) => report.movements).sort((a, b) => b.createdAt.localeCompare(a.createdAt)),
    sales: reports.map((report) => report.sales).reduce(addSales, salesFigures([])),
  };
}
