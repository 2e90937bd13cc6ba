import { round2 } from "@/core/lib/money";
import { worthOf } from "@/pricing/vat";
import { type OrderLine, type OrderRecord, type PaymentRecord, soldAt, type SoldVersion } from "../model/orders";

/** Money for orders that are not paid yet: it is in the drawer, but does not count as turnover. */
export const isAdvance = (leg: PaymentRecord): boolean => leg.kind === "DEPOSIT" || leg.kind === "TABLE_PARTIAL";

/** What some money was for besides the tip, which belongs to the staff and is no turnover. */
export const withoutTip = ({ amount, tip }: Pick<PaymentRecord, "amount" | "tip">): number => amount - tip;

export type TaxedLine = Pick<OrderLine, "id" | "subtotal" | "taxRate" | "taxParts" | "rewardAmount">;

/** A credit note for less than the order, and for none of its dishes: the customer has eaten them all. */
export function isGesture(
  { kind, method, creditNoteCode, itemIds, amount }: PaymentRecord,
  { total }: Pick<OrderRecord, "total">,
): boolean {
  const isNewCreditNote = kind === "REFUND" && method === "CREDIT_NOTE" && creditNoteCode === undefined;
  return isNewCreditNote && itemIds === undefined && -amount < total;
}

/** Money that neither sells a dish nor takes one back: a gesture, and the balance of a change. */
export const movesNoDish = (leg: PaymentRecord, order: Pick<OrderRecord, "total">): boolean =>
  (leg.kind === "ADJUSTMENT" && leg.exchanged === undefined && leg.version !== undefined) || isGesture(leg, order);

/** What was paid for some lines before the order's own discounts. A dish that a reward paid costs nothing. */
export const worthOfLines = (lines: readonly Pick<TaxedLine, "subtotal" | "rewardAmount">[]): number =>
  lines.reduce((sum, line) => sum + worthOf({ ...line, totalPrice: line.subtotal }), 0);

/** What of an order says how much VAT is in its money. */
export interface TaxedOrder {
  items: readonly TaxedLine[];
  total: number;
  deliveryFee: number;
  soldBefore?: ReadonlyArray<
    Pick<SoldVersion, "total" | "deliveryFee" | "refundedItemIds"> & { items: readonly TaxedLine[] }
  >;
}

/** An order with the part of its total that was paid, or given back. */
export interface SoldOrder<O extends TaxedOrder = OrderRecord> {
  order: O;
  paid: number;
  /** The lines that were given back, where it was not a part of everything. */
  itemIds?: readonly string[] | undefined;
  /** The lines that had been given back before. */
  refundedItemIds?: readonly string[] | undefined;
  /** See `PaymentRecord`. */
  keptBefore?: number | undefined;
  salesLeft?: PaymentRecord["salesLeft"] | undefined;
  /** How often its dishes were sold, where that does not follow from the money: -1 takes them back. */
  times?: -1 | 0 | 1 | undefined;
}

/** A paid order as it was when this money was taken for it: what changed since has money of its own. */
export function orderAsOf<O extends TaxedOrder>(order: O, version = 0): O {
  const former = order.soldBefore?.[version];
  return former ? { ...order, ...former } : order;
}

/** What a change of a paid order took out of the turnover, and what it put in its place. */
export function exchangedWith<O extends TaxedOrder>(
  order: O,
  { version = 0, exchanged, refundedItemIds }: PaymentRecord,
): { before: SoldOrder<O>; after: SoldOrder<O> } | undefined {
  if (exchanged === undefined) return undefined;

  return {
    before: { order: orderAsOf(order, version - 1), paid: -exchanged, refundedItemIds, times: -1 },
    after: { order: orderAsOf(order, version), paid: exchanged, refundedItemIds, times: 1 },
  };
}

/** Everything that was paid, given back or changed of an order in one go. */
export interface Receipt<O extends TaxedOrder = OrderRecord> {
  kind: PaymentRecord["kind"];
  /** When it counts. */
  at: string;
  order: O;
  legs: readonly PaymentRecord[];
  sold: ReadonlyArray<SoldOrder<O>>;
}

/**
 * What the money was for, receipt by receipt. The VAT is rounded on each of them, so every report over the same
 * receipts comes to the same cent, however it groups them.
 */
export function receiptsOf<O extends TaxedOrder>(
  legs: readonly PaymentRecord[],
  orderOf: (id: string) => O | undefined,
): Array<Receipt<O>> {
  const groups = new Map<string, PaymentRecord[]>();

  for (const leg of legs) {
    if (isAdvance(leg)) continue;
    const key = [leg.orderId, leg.kind, leg.at, leg.refundedItemIds.length, ...(leg.itemIds ?? [])].join();
    const group = groups.get(key);
    if (group) group.push(leg);
    else groups.set(key, [leg]);
  }

  return [...groups.values()].flatMap((own) => {
    const [first] = own;
    const order = first && orderOf(first.orderId);
    if (!order) return [];

    const { kind, version, itemIds, refundedItemIds } = first;
    const changes = own.flatMap((leg) => exchangedWith(order, leg) ?? []);
    const money = own.filter((leg) => leg.exchanged === undefined);

    const paidBy = (part: readonly PaymentRecord[]): Array<SoldOrder<O>> => {
      const [one] = part;
      if (!one) return [];

      const { keptBefore, salesLeft } = one;
      const paid = round2(part.reduce((sum, leg) => sum + withoutTip(leg), 0));
      const sold = orderAsOf(order, version);

      return [
        {
          order: sold,
          paid,
          itemIds,
          refundedItemIds,
          keptBefore,
          salesLeft,
          times: movesNoDish(one, sold) ? 0 : undefined,
        },
      ];
    };

    return {
      kind,
      at: soldAt(first),
      order,
      legs: own,
      sold: [
        ...changes.flatMap(({ before, after }) => [before, after]),
        ...paidBy(money.filter((leg) => !leg.salesLeft)),
        ...paidBy(money.filter((leg) => leg.salesLeft)),
      ],
    };
  });
}
