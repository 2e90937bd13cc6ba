/*
 * Changes single lines of an order, or the discount on the whole of it. The line functions read
 * the order through `orderFor` and find the line by its id; cancelling, moving and discounting
 * then build a new item list and have `totalOrder` price it before anything is written. The item
 * lists are rebuilt rather than edited, so the order read at the start still describes the former
 * state when the history entry is put together.
 */
import { randomUUID } from "node:crypto";
import { round2 } from "@/core/lib/money";
import { noteForTable } from "@/core/orders/texts/tableNote";
import { ApiError, notFound } from "../kernel/errors";
import type { OrderLine, OrderRecord } from "../model";
import { movedOfOrder } from "../model/orderFields";
import { changeOrder, orderFor, requireAsSeen } from "./change";
import { withSent } from "./kitchen/kitchen";
import { KitchenTickets } from "./kitchen/kitchenTickets";
import { emptyOrder } from "./money/payments";
import { nextOrderNumber } from "./numbers";
import { requireOneDiscount, totalOrder } from "./prices/totals";
import type { RequestedLineDiscount, RequestedOrderDiscount } from "./requests";
import type { Desk } from "./rights/desk";
import { requireRights, rightsForLines, rightsForOrderDiscount } from "./rights/rights";
import { saveOrder } from "./saveOrder";
import { isOnBill } from "./tables/tableBills";
import { withOrderDiscount, withTableDiscount } from "./tables/tableDiscount";
import { ticketTableOf } from "./whereEaten";

function lineOf(order: OrderRecord, itemId: string | undefined): OrderLine {
  const line = order.items.find(({ id }) => id === itemId);
  if (!line) throw notFound("Article");
  return line;
}

/** A share of a line, with its share of the deals. */
const portion = (line: OrderLine, quantity: number): OrderLine => ({
  ...line,
  quantity,
  formulaAmount: round2((line.formulaAmount * quantity) / line.quantity),
});

/**
 * Puts `parts` in the position of the line, so the other lines keep their order. An empty `parts`
 * removes the line.
 */
const replaceLine = (order: OrderRecord, line: OrderLine, parts: readonly OrderLine[]): OrderLine[] =>
  order.items.flatMap((other) => (other.id === line.id ? parts : [other]));

/**
 * Takes a quantity off a line, and drops the line once nothing is left. Taking 1 from a line of 3
 * with a `formulaAmount` of 4.50 leaves 2 with 3.00.
 */
function without(order: OrderRecord, line: OrderLine, quantity: number): OrderLine[] {
  if (quantity > line.quantity)
    throw new ApiError(400, "QUANTITY_TOO_HIGH", "La commande ne contient pas autant de cet article.");
  // Quantities can be fractions: 0.3 - 0.1 gives 0.19999999999999998 in floating point, which must
  // not end up in the order.
  const rest = round2(line.quantity - quantity);
  return replaceLine(order, line, rest > 0 ? [portion(line, rest)] : []);
}

/** Delays count from when their order was taken: in another one, what has passed already would pass again. */
function delayFrom(now: Date, { createdAt }: OrderRecord, line: OrderLine): OrderLine {
  const { holdDelayMinutes } = line;
  // Nothing left would mean that the dish waits for its call.
  if (!holdDelayMinutes) return line;
  // Only full minutes count as passed. With a delay of 30 on an order taken at 12:00, a move at
  // 12:10:40 leaves 20; a move at 12:45 would give -15, which is raised to 1.
  const minutesSince = Math.floor((now.getTime() - Date.parse(createdAt)) / 60_000);
  return { ...line, holdDelayMinutes: Math.max(1, holdDelayMinutes - minutesSince) };
}

/**
 * Sends a held line to the kitchen. Doing it twice changes nothing: offline tills repeat it. `isKitchenTold`: by an
 * earlier call, whose paper some till has.
 */
export function fireLine(
  desk: Desk,
  orderId: string | undefined,
  itemId: string | undefined,
  isPrintedAtTill: boolean,
) {
  // `isHeld` is read before the change below: it is what tells a first call from a repeated one.
  const { id, isHeld } = lineOf(orderFor(desk, orderId, { act: "fire" }), itemId);
  const order = changeOrder(desk, orderId, { act: "fire", isPrintedAtTill }, (now) =>
    withSent(now, (line) => line.id === id, desk.now),
  );
  // Tried only for a repeated call from a till that prints by itself; the short circuit leaves the
  // tickets alone on a first call.
  const isWithdrawn =
    isPrintedAtTill && !isHeld && new KitchenTickets(desk.store).withdrawCall(desk.restaurantId, desk.now, id);

  // False for a line that was still held until now, and for a repeated call whose ticket could be
  // withdrawn. True only if an earlier call stands.
  return { order, isKitchenTold: !isHeld && !isWithdrawn };
}

export function cancelLine(
  desk: Desk,
  orderId: string | undefined,
  itemId: string | undefined,
  quantity: number,
  reason: string,
) {
  const order = orderFor(desk, orderId, { act: "voidItem" });
  const line = lineOf(order, itemId);
  requireAsSeen(desk, order, line);
  const items = without(order, line, quantity);
  // Worked out from the line as it was: cancelling 1 of 3 with a subtotal of 30.00 records 10.00.
  const detail = {
    productName: line.productName,
    quantity,
    amount: round2((line.subtotal * quantity) / line.quantity),
    cancelReason: reason,
  };

  // When the last line goes, the order is emptied as a whole. This branch writes its own history
  // entry, while the other one hands `trace` to `changeOrder`.
  if (items.length === 0) {
    desk.trace("ORDER_ITEM_CANCELLED", order, { label: line.productName, detail });
    return { order: emptyOrder(desk, order.id, "voidItem", reason), orderCancelled: true };
  }

  const trace = () => ({ action: "ORDER_ITEM_CANCELLED", label: line.productName, detail });

  // The new state comes from the order read at the top, not from one passed to the callback, so no
  // other write to this order may be put in between.
  return {
    order: changeOrder(desk, orderId, { act: "voidItem", trace, reason }, () => totalOrder(desk, { ...order, items })),
    orderCancelled: false,
  };
}

/** Moves some of a line to an order of its own, at another table. */
export function splitLine(
  desk: Desk,
  orderId: string | undefined,
  itemId: string | undefined,
  quantity: number,
  target: { name?: string; id?: string },
) {
  const source = orderFor(desk, orderId, { act: "moveItem" });
  const line = lineOf(source, itemId);
  requireAsSeen(desk, source, line);
  const items = without(source, line, quantity);
  const rest = totalOrder(desk, { ...source, items });
  const now = desk.now.toISOString();
  const kitchenNote = target.name ? noteForTable(source.kitchenNote, target.name) : source.kitchenNote;
  const ticketTable = ticketTableOf(desk, source);
  // Only the id is replaced; other fields of the source's table are carried along.
  const table = target.id ? { ...source.table, id: target.id } : source.table;
  // Saved before the source is changed, because the source records the new id in `movedTo`. The
  // zeros follow the spread of `movedOfOrder` and so override it: tip, delivery fee and these
  // discounts are not counted a second time. `pricedAt` passes on the source's own moment, even
  // over several moves, although `createdAt` starts anew.
  const moved = saveOrder(
    desk,
    null,
    totalOrder(desk, {
      // Its own discounts, its key and its payments stay with the source.
      ...movedOfOrder(source),
      id: randomUUID(),
      ...nextOrderNumber(desk, desk.now, source.posId),
      items: [{ ...delayFrom(desk.now, source, portion(line, quantity)), id: randomUUID() }],
      tip: 0,
      deliveryFee: 0,
      loyaltyDiscountAmount: 0,
      promoDiscountAmount: 0,
      ...(kitchenNote ? { kitchenNote } : {}),
      ...(target.name ? { tableName: target.name } : {}),
      ...(ticketTable ? { ticketTable } : {}),
      ...(table ? { table } : {}),
      createdAt: now,
      updatedAt: now,
      pricedAt: source.pricedAt ?? source.createdAt,
      receivedAt: now,
    }),
  );
  const sourceCancelled = items.length === 0;
  // Appended, so that earlier moves from the same order stay on record.
  const movedTo = [...(source.movedTo ?? []), moved.id];
  if (sourceCancelled)
    emptyOrder(desk, source.id, "moveItem", target.name ? `Déplacée vers ${target.name}` : "Déplacée", { movedTo });
  else changeOrder(desk, source.id, { act: "moveItem" }, () => ({ ...rest, movedTo }));

  // Both orders get the entry, so the move shows in either history.
  for (const order of [source, moved]) {
    desk.trace("ORDER_ITEM_MOVED", order, {
      label: line.productName,
      detail: { productName: line.productName, quantity, ...(target.name ? { toTable: target.name } : {}) },
    });
  }

  return { order: moved, sourceCancelled };
}

/** Discounts a line, or a part of it that becomes a line of its own. */
export function discountLine(
  desk: Desk,
  orderId: string | undefined,
  itemId: string | undefined,
  discount: RequestedLineDiscount | null,
  quantity: number | undefined,
) {
  const order = orderFor(desk, orderId, { act: "discount" });
  const line = lineOf(order, itemId);
  requireRights(
    desk,
    discount
      ? rightsForLines([{ productId: line.id, grossUnitPrice: line.grossUnitPrice, lineDiscount: discount }])
      : [{ right: "apply_discount" }],
    order,
  );
  // No quantity, zero, or one that reaches the line's own means the whole line: of 3, a quantity
  // of 2 is a part, 3 or 5 is not.
  const isPart = quantity !== undefined && quantity > 0 && quantity < line.quantity;
  // Removing a discount that is not there counts as done too, since both sides are undefined. A
  // part never does, because each request splits off another line.
  const isDone = !isPart && line.lineDiscount?.type === discount?.type && line.lineDiscount?.value === discount?.value;
  // Given again after a lost answer, or by two people: that takes nobody's discount away.
  if (!isDone) requireAsSeen(desk, order, line);
  const { lineDiscount: _old, formulaName: _deal, ...plain } = isPart ? portion(line, quantity) : line;
  // A discounted line takes no part in the deals, like in the register's cart.
  const target: OrderLine = {
    ...plain,
    ...(isPart ? { id: randomUUID() } : {}),
    formulaAmount: 0,
    ...(discount ? { lineDiscount: discount } : {}),
  };
  // For a part, the remainder keeps the id, its former discount and its share of the deals.
  // Discounting 1 of 3 gives a line of 2 under the old id, followed by a line of 1 under a new
  // one.
  const items = replaceLine(order, line, isPart ? [portion(line, round2(line.quantity - quantity)), target] : [target]);
  const changed = totalOrder(desk, { ...order, items });
  // Takes the order after the change, because the amount of the discount is known only once the
  // totals are computed.
  const trace = (after: OrderRecord) => ({
    action: "DISCOUNT_APPLIED",
    label: line.productName,
    detail: discount
      ? {
          scope: "line",
          productName: line.productName,
          discountType: discount.type,
          discountValue: discount.value,
          discountAmount: after.items.find(({ id }) => id === target.id)?.discountAmount ?? 0,
        }
      : { scope: "line", productName: line.productName, removed: true },
  });

  // `itemId` is the new id if a part was split off, otherwise the one that was asked for.
  return { order: changeOrder(desk, orderId, { act: "discount", trace }, () => changed), itemId: target.id };
}

/** `isOfTable`: what a till or a waiter gives the whole table, of which this order gets its share. */
export function discountOrder(
  desk: Desk,
  orderId: string | undefined,
  discount: RequestedOrderDiscount | null,
  isOfTable = false,
): OrderRecord {
  const trace = ({ discountAmount }: OrderRecord) => ({
    action: "DISCOUNT_APPLIED",
    detail: discount
      ? { discountType: discount.type, discountValue: discount.value, discountAmount }
      : { removed: true },
  });

  // Unlike the line functions, this works on the order that `changeOrder` passes in. The checks
  // throw before a changed order is returned.
  return changeOrder(desk, orderId, { act: "discount", trace }, (order) => {
    const changed = isOfTable ? withTableDiscount(desk, order, discount) : withOrderDiscount(desk, order, discount);
    // The same share is given again whenever somebody looks at the bill: that is no news for the order's history.
    if (isOfTable && isSameDiscount(order, changed)) return order;

    const grantedBy = discount?.grantedBy;
    const isTakenBack = isOfTable && !changed.discountType;
    // No rights are asked when a table's share ends up without a discount, or when `isOnBill`
    // accepts the given one. Removing a single order's discount does need them.
    if (!isTakenBack && (!discount || !isOnBill(desk, order, discount)))
      requireRights(desk, [{ right: "apply_discount", grantedBy }, ...rightsForOrderDiscount(changed)], changed);
    requireOneDiscount(desk, changed);
    return changed;
  });
}

/**
 * The total is compared as well: the same type and value can come to another amount once the
 * order's lines have changed.
 */
const isSameDiscount = (before: OrderRecord, after: OrderRecord): boolean =>
  before.discountType === after.discountType &&
  before.discountValue === after.discountValue &&
  before.isDiscountOfTable === after.isDiscountOfTable &&
  before.total === after.total;
