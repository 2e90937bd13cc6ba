import { z } from "zod";
import { isMoney, isSameAmount, round2 } from "@/core/lib/money";
import { isPaid } from "@/core/orders/orderActs";
import { definedOnly } from "../kernel/definedOnly";
import { ApiError } from "../kernel/errors";
import { type OrderLine, type OrderRecord, optionNames } from "../model";
import { changeOrder, orderFor, requireAsSeen } from "./change";
import { deliveryFeeOf, deliveryFields, priceRequest } from "./create";
import { issueCreditNote } from "./money/creditNotes";
import { balanceOf, dueOf } from "./money/due";
import { bookLeg, countForCustomer, keptFor, legsOf } from "./money/legs";
import { earnOnTop, shareOfKept, takeBackEarned } from "./money/loyalty";
import { withDiscount } from "./prices/orderDiscount";
import { LinePricer } from "./prices/priceLines";
import { applyCartFormulas, formulasAt, requireOneDiscount, totalOrder } from "./prices/totals";
import type { ItemsEditRequest, OrderEditRequest } from "./requests";
import type { Desk } from "./rights/desk";
import { requireRights, rightsForEdit, rightsForLines } from "./rights/rights";
import { requireStock } from "./stock";

const sameDish = (a: OrderLine, b: OrderLine) =>
  a.productId === b.productId &&
  a.productName === b.productName &&
  JSON.stringify(optionNames(a)) === JSON.stringify(optionNames(b));

/**
 * What the line was sold for beyond what the menu asks now. A happy hour that ended, or an option that left the
 * menu, must not change what somebody ordered before; a new quantity or service mode still counts.
 */
function priceDrift(
  desk: Desk,
  { serviceMode }: Pick<OrderRecord, "serviceMode">,
  { productId, comboMenuId, quantity, grossUnitPrice, selectedOptions }: OrderLine,
): number {
  if (!productId || comboMenuId || !desk.catalogue.product(productId)) return 0;
  const options = (selectedOptions ?? [])
    .filter((option) => "name" in option)
    .map((option) => ({ ...option, id: option.id ?? option.name }));
  const now = new LinePricer(desk, { at: desk.now, serviceMode }).product({
    productId,
    quantity,
    selectedOptions: options,
  });

  return round2(grossUnitPrice - now.grossUnitPrice);
}

/**
 * A dish that is changed costs what its till has shown: another size of a drink is its difference dearer, though happy
 * hour has ended since. `former`: what it may have been.
 */
function asShown(
  desk: Desk,
  order: OrderRecord,
  line: OrderLine,
  shownPrice: number | null | undefined,
  former: readonly OrderLine[],
): OrderLine {
  const isShown = (price: number) => typeof shownPrice !== "number" || isSameAmount(price, shownPrice);
  if (isShown(line.grossUnitPrice) || line.comboMenuId) return line;

  for (const old of former) {
    if (old.productId !== line.productId) continue;

    const grossUnitPrice = round2(line.grossUnitPrice + priceDrift(desk, order, old));
    if (!isShown(grossUnitPrice)) continue;

    const { offerUnitAmount, offerId, offerName } = old;
    const { offerUnitAmount: _amount, offerId: _id, offerName: _name, ...rest } = line;
    return { ...rest, ...definedOnly({ offerUnitAmount, offerId, offerName }), grossUnitPrice };
  }

  return line;
}

/**
 * Delays count from when the order was taken. The register gives a new one from now on, and does not know those that
 * run.
 */
function withDelay(desk: Desk, order: OrderRecord, line: OrderLine, old: OrderLine | undefined): OrderLine {
  if (!line.isHeld || line.holdDelayMinutes === 0) return line;
  const minutesSince = Math.ceil((desk.now.getTime() - Date.parse(order.createdAt)) / 60_000);
  const holdDelayMinutes =
    line.holdDelayMinutes === undefined ? old?.holdDelayMinutes : line.holdDelayMinutes + minutesSince;

  return { ...line, ...definedOnly({ holdDelayMinutes }) };
}

/**
 * A line that was there before keeps its price, its id and its moment in the kitchen: tables and tickets point to it.
 */
function keepIdentities(
  desk: Desk,
  order: OrderRecord,
  after: readonly OrderLine[],
  { items }: OrderEditRequest,
): OrderLine[] {
  const free = [...order.items];

  return after.map((sent, place) => {
    const same = free.findIndex((old) => sameDish(old, sent) && old.note === sent.note);
    const index = same < 0 ? free.findIndex((old) => sameDish(old, sent)) : same;
    const [old] = index < 0 ? [] : free.splice(index, 1);
    const line = withDelay(desk, order, sent, old);
    if (!old) return asShown(desk, order, line, items[place]?.shownPrice, order.items);

    // A dish keeps the ingredients it was made with, even when one of them has run out since.
    const { offerUnitAmount: _now, ingredients: _left, ...plain } = line;
    const priced = {
      ...plain,
      ...definedOnly({ offerUnitAmount: old.offerUnitAmount, ingredients: old.ingredients }),
      grossUnitPrice: Math.max(0, round2(line.grossUnitPrice + priceDrift(desk, order, old))),
    };

    // Another note is news to the kitchen.
    if (old.note !== line.note) return priced;

    const { firedAt: _new, ...rest } = priced;
    const known = { ...rest, id: old.id } as OrderLine;
    if (line.isHeld) return known;

    const firedBefore = old.isHeld ? undefined : old.firedAt;
    return { ...known, firedAt: firedBefore ?? line.firedAt } as OrderLine;
  });
}

type Offers = Omit<Parameters<typeof applyCartFormulas>[2], "formulas">;

const price = (desk: Desk, order: OrderRecord, offers: Offers = {}): OrderRecord =>
  totalOrder(
    desk,
    order.applyFormulas ? applyCartFormulas(desk, order, { formulas: formulasAt(desk), ...offers }) : order,
  );

/** What the history says of an order whose lines were changed. */
const adjustment = (action: string) => (after: OrderRecord) => ({
  action,
  label: `#${after.displayOrderNumber}`,
  detail: { lines: describe(after.items) },
});

const describe = (lines: readonly OrderLine[]) =>
  lines.map((line) => ({ name: line.productName, quantity: line.quantity, options: optionNames(line) }));

/** The order as the register sends it back. What the register does not edit (customer, note, loyalty) stays. */
export const rewriteOrder = (desk: Desk, orderId: string | undefined, request: OrderEditRequest): OrderRecord =>
  changeOrder(
    desk,
    orderId,
    { act: "edit", seen: request.seen, editId: request.editId, trace: adjustment("ORDER_ADJUSTMENT") },
    (order) => rewritten(desk, order, request),
  );

function rewritten(desk: Desk, order: OrderRecord, request: OrderEditRequest): OrderRecord {
  const serviceMode = request.serviceMode ?? order.serviceMode;
  // An address comes whole: its zone, door code and instructions are not those of the former one.
  const delivery = request.deliveryAddress ? deliveryFields(request) : deliveryFields(order);
  const isSamePlace =
    serviceMode === order.serviceMode &&
    delivery.deliveryZoneId === order.deliveryZoneId &&
    delivery.deliveryAddress === order.deliveryAddress;
  const {
    deliveryZoneId: _zone,
    deliveryAddress: _address,
    deliveryAddressComplement: _complement,
    deliveryPostalCode: _code,
    deliveryCity: _city,
    deliveryInstructions: _instructions,
    ...rest
  } = withDiscount(order, request.discount);
  // Priced with the menu of this moment, because the register did the same when it showed the new total.
  const edited = price(
    desk,
    {
      ...rest,
      serviceMode,
      items: keepIdentities(desk, order, priceRequest(desk, request, desk.now, serviceMode), request),
      tip: request.tip ?? 0,
      applyFormulas: request.applyFormulas === true,
      // The customer was told this fee, whatever the zone costs by now.
      deliveryFee: isSamePlace ? order.deliveryFee : deliveryFeeOf(desk, serviceMode, delivery.deliveryZoneId),
      ...delivery,
    },
    // What costs more than it would now was sold before its product was on offer.
    { offersAt: desk.now, isBeforeOffer: (line) => isMoney(priceDrift(desk, { serviceMode }, line)) },
  );
  // A discount that somebody has changed here is this order's own from now on.
  const isStillOfTable =
    order.isDiscountOfTable &&
    edited.discountType === order.discountType &&
    edited.discountValue === order.discountValue;
  const changed: OrderRecord = isStillOfTable ? { ...edited, isDiscountOfTable: true } : edited;
  requireRights(desk, rightsForEdit(order, changed), order);
  requireOneDiscount(desk, changed);
  requireStock(desk, order, changed);
  return changed;
}

function withItems(desk: Desk, order: OrderRecord, { remove, add }: ItemsEditRequest): OrderRecord {
  if (remove.some((id) => !order.items.some((line) => line.id === id)))
    throw new ApiError(400, "ITEM_NOT_FOUND", "Un des articles n'est plus dans cette commande.");

  for (const line of order.items) if (remove.includes(line.id)) requireAsSeen(desk, order, line);
  const pricer = new LinePricer(desk, { at: desk.now, serviceMode: order.serviceMode });
  const removed = order.items.filter((line) => remove.includes(line.id));
  const added = add.map((line) => asShown(desk, order, pricer.product(line), line.shownPrice, removed));
  requireRights(desk, rightsForLines(added), order);
  const items = [...order.items.filter((line) => !remove.includes(line.id)), ...added];
  if (items.length === 0)
    throw new ApiError(400, "ORDER_EMPTY", "Une commande garde au moins un article : annulez-la ou remboursez-la.");

  const changed = price(desk, { ...order, items });
  requireStock(desk, order, changed);
  return changed;
}

export const editItems = (desk: Desk, orderId: string | undefined, request: ItemsEditRequest): OrderRecord =>
  changeOrder(
    desk,
    orderId,
    {
      act: "edit",
      seen: request.seen,
      trace: (after) => ({ action: "ITEM_MODIFIED", detail: { lines: describe(after.items) } }),
    },
    (order) => withItems(desk, order, request),
  );

export type DeltaKind = "NONE" | "TO_COLLECT" | "CREDIT_NOTE_ISSUED";

/** Changes a paid order. What it now costs less becomes a credit note; what it costs more is still to be collected. */
export function adjustOrder(desk: Desk, orderId: string | undefined, request: ItemsEditRequest) {
  const change = { act: "adjust" as const, seen: request.seen };
  const order = orderFor(desk, orderId, change);
  if (request.remove.some((id) => order.refundedItemIds?.includes(id)))
    throw new ApiError(400, "ALREADY_REFUNDED", "Un des articles choisis est déjà remboursé.");

  const changed = changeOrder(desk, orderId, { ...change, trace: adjustment("ORDER_ADJUSTMENT") }, () =>
    withItems(desk, order, request),
  );
  const kept = keptFor(legsOf(desk, order));
  // A credit note may have given back already what the dishes cost that go now.
  const delta = isPaid(order) ? Math.max(balanceOf(changed, kept), -kept) : 0;
  if (delta > 0) return { order: changed, delta, deltaKind: "TO_COLLECT" as DeltaKind, creditNoteCode: null };
  if (delta === 0) return { order: changed, delta, deltaKind: "NONE" as DeltaKind, creditNoteCode: null };

  const note = issueCreditNote(desk, changed, { amount: -delta, reason: "Modification de commande" });
  bookLeg(desk, changed, { kind: "ADJUSTMENT", method: "CREDIT_NOTE", amount: delta });
  countForCustomer(desk, changed.customerId, 0, delta);
  takeBackEarned(desk, changed, shareOfKept(order, -delta));
  return { order: changed, delta, deltaKind: "CREDIT_NOTE_ISSUED" as DeltaKind, creditNoteCode: note.code };
}

export const adjustmentPayment = z.object({
  method: z.enum(["CASH", "CARD", "COUNTER"]),
  amount: z.number().positive(),
  deviceId: z.string().max(200).nullish(),
  paymentDetails: z
    .object({ tpeTransactionId: z.string().max(500).nullish(), providerPaymentId: z.string().max(500).nullish() })
    .nullish(),
});

export function collectAdjustment(desk: Desk, orderId: string | undefined, payment: z.infer<typeof adjustmentPayment>) {
  const order = desk.order(orderId);
  const transactionId = payment.paymentDetails?.tpeTransactionId ?? payment.paymentDetails?.providerPaymentId;
  // A till that lost the answer books its card payment again, maybe long after.
  const known = transactionId ? legsOf(desk, order).find((leg) => leg.transactionId === transactionId) : undefined;
  if (known) return { order, collected: known.amount };

  const due = isPaid(order) ? dueOf(desk, order).left : 0;
  if (due <= 0) throw new ApiError(400, "NOTHING_DUE", "Il ne reste rien à encaisser sur cette commande.");
  if (Math.abs(due - payment.amount) > 0.01)
    throw new ApiError(400, "PAYMENT_MISMATCH", "Le montant ne correspond pas au solde de la commande.");

  const isOtherWay = order.paymentMethod !== payment.method && keptFor(legsOf(desk, order)) > 0;
  bookLeg(desk, order, {
    kind: "ADJUSTMENT",
    method: payment.method,
    amount: due,
    deviceId: payment.deviceId ?? null,
    ...definedOnly({ transactionId: transactionId ?? undefined }),
  });
  countForCustomer(desk, order.customerId, 0, due);
  earnOnTop(desk, order, due);
  const trace = () => ({
    action: "PAYMENT_COUNTER_CONFIRM",
    label: `#${order.displayOrderNumber}`,
    detail: { amount: due },
  });

  return {
    order: changeOrder(desk, order.id, { act: "payBalance", trace }, ({ charging: _charging, ...now }) => ({
      ...now,
      paymentMethod: isOtherWay ? "MIXED" : payment.method,
    })),
    collected: due,
  };
}
