import { round2 } from "@/core/lib/money";
import { isChargedElsewhere, type OrderAct, rightsToAct, stageOf, waitsForCharge } from "@/core/orders/orderActs";
import { isAsSeen } from "@/core/orders/seenLine";
import { ApiError } from "../kernel/errors";
import type { OrderLine, OrderRecord, TraceRecord } from "../model";
import { withCookingResumed } from "./kitchen/kitchenStage";
import { tellKitchen } from "./kitchen/kitchenTickets";
import { releaseUnusedPoints } from "./money/loyalty";
import type { Desk } from "./rights/desk";
import { withGrantors } from "./rights/grantors";
import { requireRights, rightsForRest } from "./rights/rights";
import { keepSentMoments, voidedDishes } from "./rights/voids";
import { saveOrder } from "./saveOrder";
import { orderAnswer } from "./wire";

export interface Change {
  act: OrderAct;
  /** The `edition` that the person saw. */
  seen?: number | undefined;
  /** The id of the edit that a person has open. It stays the same however often they save. */
  editId?: string | undefined;
  /** What the kitchen reads beside the dishes that it must leave. */
  reason?: string | undefined;
  /** The till that asks for it prints the kitchen's paper. */
  isPrintedAtTill?: boolean;
  /** How the order's history tells it; the difference in money is added. Without it nothing is told. */
  trace?: (after: OrderRecord, before: OrderRecord) => Pick<TraceRecord, "action" | "label" | "detail">;
}

const CHANGED = "Un collègue a modifié cette commande entre-temps. Reprenez à partir de ce qu'elle est maintenant.";

function requireStage(act: OrderAct, order: OrderRecord): void {
  if (rightsToAct(act, order)) return;

  const stage = stageOf(order);
  if (stage === "cancelled" && order.paymentStatus !== "REFUNDED")
    throw new ApiError(400, "ORDER_CANCELLED", "Cette commande est annulée.");
  if (stage !== "paid")
    throw new ApiError(400, "ORDER_NOT_PAID", "Cette commande n'est pas payée ou est déjà remboursée.");
  if (act === "pay" || act === "book")
    throw new ApiError(400, "ORDER_ALREADY_CONFIRMED", "Cette commande est déjà encaissée.");
  if (act === "cancel")
    throw new ApiError(400, "ORDER_PAID", "Cette commande est déjà payée : remboursez-la pour l'annuler.");
  throw new ApiError(
    400,
    "ORDER_PAID",
    "Cette commande est déjà payée : passez par un remboursement ou une modification de commande payée.",
  );
}

/**
 * The order as it is now, when the act fits its stage, whoever acts may do it, and nobody else is in the middle of it.
 */
export function orderFor(desk: Desk, orderId: string | undefined, { act }: Pick<Change, "act">): OrderRecord {
  const order = desk.order(orderId);
  requireStage(act, order);
  const rights = rightsToAct(act, order) ?? [];
  if (rights[0] && desk.actor && !rights.some(desk.actor.can)) desk.require(rights[0]);

  if (waitsForCharge(act) && isChargedElsewhere(order, desk.deviceId, desk.now)) {
    throw new ApiError(
      409,
      "ORDER_CHARGING",
      "Un paiement par carte est en cours pour cette commande sur une autre caisse.",
    );
  }

  return order;
}

/**
 * What a person looks at before changing an order: if any of it has changed since, they decided on something outdated.
 * How far the kitchen is does not count.
 */
const contentsOf = ({
  items,
  total,
  tip,
  serviceMode,
  paymentStatus,
  refundedAmount,
  discountType,
  discountValue,
}: OrderRecord): string =>
  JSON.stringify([
    items.map(({ id, quantity, note, subtotal, selectedOptions }) => [id, quantity, note, subtotal, selectedOptions]),
    total,
    tip,
    serviceMode,
    paymentStatus,
    refundedAmount,
    discountType,
    discountValue,
  ]);

const changedMeanwhile = (desk: Desk, order: OrderRecord) =>
  new ApiError(409, "ORDER_CHANGED", CHANGED, { order: orderAnswer(desk, order) });

/** Two people who both take one coffee off mean the same coffee: the second of them has to look again. */
export function requireAsSeen(desk: Desk, order: OrderRecord, line: OrderLine): void {
  if (desk.seenLine !== undefined && !isAsSeen(desk.seenLine, line)) throw changedMeanwhile(desk, order);
}

/** A dish that goes to another table is not lost, and one that was paid back has its own entry among the controls. */
const TAKES_DISHES_OFF: readonly OrderAct[] = ["edit", "adjust", "voidItem", "cancel"];
/**
 * After these, less is on the bill while the discount of the whole order stays as large: it may now pay for all of it.
 */
const LEAVES_A_REST: readonly OrderAct[] = ["edit", "adjust", "voidItem", "moveItem"];

/**
 * A discounted line leaves a rest too. Whoever gives the whole order another discount is asked for the right to that
 * one.
 */
function leavesRest(act: OrderAct, before: OrderRecord, after: OrderRecord): boolean {
  if (act === "discount")
    return before.discountType === after.discountType && before.discountValue === after.discountValue;
  return LEAVES_A_REST.includes(act);
}

function editionAfter(
  { editedBy: _former, ...order }: OrderRecord,
  editId: string | undefined,
  from: number,
): OrderRecord {
  return {
    ...order,
    edition: (order.edition ?? 0) + 1,
    ...(editId === undefined ? {} : { editedBy: { editId, from } }),
  };
}

/**
 * The one way to write an order that exists. `work` makes the new record; what follows from the difference follows
 * here: the right to take a dish off that the kitchen has, or to leave a rest for which the discount pays whole, points
 * that are no longer used, who gave a discount, the history, the stock, the kitchen's ticket, the tills.
 */
export function changeOrder(
  desk: Desk,
  orderId: string | undefined,
  change: Change,
  work: (order: OrderRecord) => OrderRecord,
): OrderRecord {
  const before = orderFor(desk, orderId, change);
  const made = work(before);
  if (made === before) return before;

  const isChanged = contentsOf(before) !== contentsOf(made);
  const { edition = 0, editedBy } = before;
  const { seen = edition, editId } = change;
  // They save again because the answer was lost: the change that they have not seen is their own.
  const isOwn = editId !== undefined && editedBy?.editId === editId && seen >= editedBy.from;
  const isStale = seen !== edition && !isOwn;
  // A colleague who adds the same dish as somebody else wants another one. A till that does not name its edit may be
  // repeating its own.
  if (isStale && (isChanged || editId !== undefined)) throw changedMeanwhile(desk, before);

  const voided = TAKES_DISHES_OFF.includes(change.act) ? voidedDishes(before, made) : [];
  // To cancel a whole order is a right of its own.
  if (voided.length > 0 && change.act !== "cancel") desk.require("void_item");
  if (leavesRest(change.act, before, made)) requireRights(desk, rightsForRest(before, made), before);
  const after = releaseUnusedPoints(
    desk,
    before,
    withGrantors(desk, before, keepSentMoments(before, withCookingResumed(before, made))),
  );
  const seenBefore = isOwn && editedBy ? editedBy.from : edition;
  const isMoved = change.act === "moveItem";
  const saved = saveOrder(desk, before, isChanged ? editionAfter(after, editId, seenBefore) : after, isMoved);
  // A dish that goes to another table is still being made.
  if (!isMoved && !change.isPrintedAtTill) tellKitchen(desk, before, saved, change.reason);
  const told = change.trace?.(saved, before);

  if (told) {
    const delta = round2(saved.total - before.total);
    const detail = { ...(delta === 0 ? {} : { delta }), ...told.detail, ...(voided.length > 0 ? { voided } : {}) };
    desk.trace(told.action, saved, {
      ...(told.label === undefined ? {} : { label: told.label }),
      ...(Object.keys(detail).length > 0 ? { detail } : {}),
    });
  }

  return saved;
}
