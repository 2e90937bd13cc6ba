import { z } from "zod";
import { round2 } from "@/core/lib/money";
import { moneyOfLines, pointsOfLines, type RefundableOrder } from "@/pricing/refundShare";
import { salesFigures } from "../../cash/figures";
import { receiptsOf } from "../../cash/receipts";
import { ApiError } from "../../kernel/errors";
import type { CreditNoteRecord, OrderLine, OrderRecord, PaymentRecord } from "../../model";
import { changeOrder, orderFor } from "../change";
import type { Desk } from "../rights/desk";
import { issueCreditNote, restoreCreditNote } from "./creditNotes";
import { bookLeg, countForCustomer, keptFor, legsOf } from "./legs";
import { returnPoints, shareOfKept, takeBackEarned, undoLoyalty, usedLoyalty } from "./loyalty";

export const refundRequest = z.object({
  reason: z.string().trim().max(500).nullish(),
  itemIds: z.array(z.string()).max(500).nullish(),
  deviceId: z.string().max(200).nullish(),
});

const refundable = ({ items, total, deliveryFee, refundedItemIds }: OrderRecord): RefundableOrder => ({
  lines: items.map((line) => ({ ...line, totalPrice: line.subtotal })),
  paidForLines: total - deliveryFee,
  refundedIds: refundedItemIds,
});

const sameSource = (a: PaymentRecord, b: PaymentRecord) =>
  a.method === b.method && a.creditNoteCode === b.creditNoteCode;

/** Nobody waits any more for a held dish that was refunded: it must not be sent to the kitchen later. */
const givenUp = ({ items }: OrderRecord, refundedIds: readonly string[]): OrderLine[] =>
  items.map((line) => {
    if (!line.isHeld || !refundedIds.includes(line.id)) return line;
    const { isHeld: _held, holdDelayMinutes: _delay, ...plain } = line;
    return plain;
  });

/** Goes with the money with which all of an order is given back. */
const takingAll = (desk: Desk, order: OrderRecord): Pick<PaymentRecord, "salesLeft"> => ({
  salesLeft: salesFigures(receiptsOf(legsOf(desk, order), () => order).flatMap(({ sold }) => sold)),
});

/** Gives money back the way it came. A line is refunded once, and never more than what was kept. */
export function refundOrder(desk: Desk, orderId: string, { reason, itemIds, deviceId }: z.infer<typeof refundRequest>) {
  const order = orderFor(desk, orderId, { act: "refund" });
  const refunded = new Set(order.refundedItemIds);
  const chosen = [...new Set(itemIds ?? [])];
  if (chosen.some((id) => !order.items.some((line) => line.id === id)))
    throw new ApiError(400, "ITEM_NOT_FOUND", "Un des articles choisis n'est plus dans cette commande.");
  if (chosen.some((id) => refunded.has(id)))
    throw new ApiError(400, "ALREADY_REFUNDED", "Un des articles choisis est déjà remboursé.");

  const legs = legsOf(desk, order);
  const kept = keptFor(legs);
  const isWhole = chosen.length === 0;
  const refundAmount = isWhole ? kept : Math.min(kept, moneyOfLines(refundable(order), chosen));
  const used = usedLoyalty(desk, order);
  const usedPoints = used?.points ?? 0;
  const points = used && !isWhole ? pointsOfLines(refundable(order), chosen, used) : usedPoints;
  if (refundAmount <= 0 && points <= 0 && !(isWhole && order.total === 0))
    throw new ApiError(400, "NOTHING_TO_REFUND", "Il n'y a plus rien à rembourser.");

  // What is left of an order of which some lines are settled already is the others.
  const rest = refunded.size > 0 ? order.items.filter(({ id }) => !refunded.has(id)).map(({ id }) => id) : [];
  const givenBack = isWhole ? rest : chosen;
  // A dish that points paid may be all that is left of it.
  const isOver = isWhole || (round2(kept - refundAmount) <= 0 && points === usedPoints);
  let left = refundAmount;
  const returned: Array<{ method: PaymentRecord["method"]; amount: number }> = [];
  const sources = legs
    .filter((leg, index) => legs.findIndex((other) => sameSource(leg, other)) === index)
    .map((leg) => ({ leg, kept: keptFor(legs.filter((other) => sameSource(leg, other))) }))
    // What paid the most gives back first: a part of an order seldom needs two ways back.
    .sort((a, b) => b.kept - a.kept || a.leg.method.localeCompare(b.leg.method));

  for (const { leg, kept: available } of sources) {
    const amount = round2(Math.min(left, available));
    if (amount <= 0) continue;

    left = round2(left - amount);
    returned.push({ method: leg.method, amount });
    bookLeg(desk, order, {
      kind: "REFUND",
      method: leg.method,
      amount: -amount,
      deviceId: deviceId ?? null,
      ...(givenBack.length > 0 ? { itemIds: givenBack } : {}),
      ...(leg.creditNoteCode ? { creditNoteCode: leg.creditNoteCode } : {}),
      ...(isOver && left === 0 ? takingAll(desk, order) : {}),
    });
    if (leg.method === "CREDIT_NOTE") restoreCreditNote(desk, leg.creditNoteCode, amount);
  }

  // Gifts, and dishes for points, come back without money.
  if (isOver && refundAmount === 0) {
    const method = legs.find(({ kind }) => kind === "SALE")?.method ?? "CASH";
    bookLeg(desk, order, { kind: "REFUND", method, amount: 0, deviceId: deviceId ?? null, ...takingAll(desk, order) });
  }

  const everyLine = [...refunded, ...(isWhole ? order.items.map(({ id }) => id) : chosen)];
  if (!isOver) returnPoints(desk, order, points);
  const trace = (after: OrderRecord) => ({
    action: "ORDER_REFUNDED",
    label: `#${after.displayOrderNumber}`,
    detail: { refundAmount, ...(reason ? { reason } : {}), ...(isOver ? {} : { itemIds: chosen }) },
  });
  const changed = changeOrder(desk, orderId, { act: "refund", trace, reason: reason ?? undefined }, (now) => ({
    ...now,
    items: givenUp(now, everyLine),
    refundedAmount: round2((order.refundedAmount ?? 0) + refundAmount),
    refundedItemIds: [...new Set(everyLine)],
    ...(isOver ? { status: "CANCELLED" as const, paymentStatus: "REFUNDED" as const } : {}),
  }));

  countForCustomer(desk, changed.customerId, isOver ? -1 : 0, -refundAmount);
  if (isOver) undoLoyalty(desk, changed);
  else takeBackEarned(desk, changed, shareOfKept(order, refundAmount));
  if (isOver) desk.emit("order:refunded", { orderId: changed.id, refundAmount });
  return { order: changed, refundAmount, returned, ...(!isOver && points > 0 ? { returnedPoints: points } : {}) };
}

/** Gives a credit note instead of money. It counts as refunded: the same lines cannot be given back twice. */
export function creditOrder(
  desk: Desk,
  orderId: string,
  { amount, reason, itemIds }: { amount: number; reason: string; itemIds: readonly string[] },
): CreditNoteRecord {
  const order = orderFor(desk, orderId, { act: "credit" });
  if (itemIds.some((id) => order.refundedItemIds?.includes(id)))
    throw new ApiError(400, "ALREADY_REFUNDED", "Un des articles choisis est déjà remboursé.");

  const kept = keptFor(legsOf(desk, order));
  if (amount > round2(kept + 0.01))
    throw new ApiError(400, "AMOUNT_TOO_HIGH", "L'avoir dépasse ce que le client a payé.");

  const note = issueCreditNote(desk, order, { amount: Math.min(amount, kept), reason, itemIds: [...itemIds] });
  const used = usedLoyalty(desk, order);
  const points = used && itemIds.length > 0 ? pointsOfLines(refundable(order), itemIds, used) : used?.points;
  const isOver = note.amount === kept && points === used?.points;
  bookLeg(desk, order, {
    kind: "REFUND",
    method: "CREDIT_NOTE",
    amount: -note.amount,
    ...(itemIds.length > 0 ? { itemIds } : {}),
    ...(isOver ? takingAll(desk, order) : {}),
  });
  const refundedItemIds = [...new Set([...(order.refundedItemIds ?? []), ...itemIds])];
  if (used && itemIds.length > 0) returnPoints(desk, order, points);
  else if (note.amount === kept) returnPoints(desk, order);
  changeOrder(desk, orderId, { act: "credit", reason }, (now) => ({
    ...now,
    items: givenUp(now, refundedItemIds),
    refundedAmount: round2((order.refundedAmount ?? 0) + note.amount),
    refundedItemIds,
  }));
  countForCustomer(desk, order.customerId, 0, -note.amount);
  takeBackEarned(desk, order, shareOfKept(order, note.amount));
  return note;
}
