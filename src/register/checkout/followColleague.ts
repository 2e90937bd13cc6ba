import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { failedAnswer } from "@/core/http/failures";
import { isRecord, isSameJson } from "@/core/lib/json";
import { toast } from "@/core/notify/notifStore";
import { normalizeOrder } from "@/core/orders/normalizeOrder";
import type { Order, OrderItem } from "@/core/orders/order";
import { stageOf } from "@/core/orders/orderActs";
import { unitsApart } from "@/core/orders/unitsApart";
import { tr } from "@/i18n";
import { type CartLine, dedupeCartIds } from "@/pricing/cartLine";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { orderLineToCartItem, resolveOrderLineOptions } from "@/register/editing/orderLineToCart";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { loadOrderIntoCart } from "../page/editedOrder";
import { checkoutStore, closeCheckoutDialogs } from "./checkoutStore";
import { hasEarlierPayment } from "./earlierPayment";
import { withReceivedParts } from "./receivedParts";
import type { Sale } from "./sale";
import { OrderChanged } from "./writeEdit";

const asLoaded = (line: OrderItem): CartLine =>
  orderLineToCartItem(line, resolveOrderLineOptions(line, catalogStore.getState().menuItemById.get(line.menuItemId)));

/** What can be changed of a line, with what changes along. */
const EDITS: ReadonlyArray<readonly [keyof CartLine, ...Array<keyof CartLine>]> = [
  ["note"],
  ["lineDiscount"],
  ["isHeld", "holdDelayMinutes", "courseNumber"],
  ["selectedOptions", "price", "tierDelta"],
];

/** The colleague's line with what was changed here, unless both changed the same. */
function withOwnEdits(now: CartLine, mine: CartLine | undefined, was: CartLine): CartLine {
  if (!mine) return now;
  const own = EDITS.filter(
    ([field]) => !isSameJson(mine[field], was[field]) && isSameJson(was[field], now[field]),
  ).flat();

  return own.reduce((line, field) => ({ ...line, [field]: mine[field] }), now);
}

/** What was keyed in since the last save, when that one is in the order although its answer was lost. */
function addedSince(sent: readonly CartLine[], mine: readonly CartLine[]): CartLine[] {
  const had = new Map(sent.map(({ cartId, quantity }) => [cartId, quantity]));

  return mine
    .map((line) => ({ ...line, quantity: line.quantity - (had.get(line.cartId) ?? 0) }))
    .filter(({ quantity }) => quantity > 0);
}

/** Lays what was keyed in here over the order as a colleague has left it: changes of its lines, and new ones. */
function carryOn(base: Order, now: Order): void {
  const { items: mine, discount, tip } = CartStore.getState();
  const { enterEditMode, sent } = editingOrderStore.getState();
  const before = new Map(base.items.map((line) => [line.id, asLoaded(line)]));
  const wanted = new Map(mine.map((line) => [line.cartId, line]));
  enterEditMode(now);
  loadOrderIntoCart(now);
  const { items, setItems, restoreDiscount, setTip } = CartStore.getState();
  // Laid over it once more, its dishes would come twice.
  if (sent && unitsApart(sent, now.items) < unitsApart(base.items, now.items))
    return setItems(dedupeCartIds([...items, ...addedSince(sent, mine)]));
  const kept = items.flatMap((line) => {
    const was = before.get(line.cartId);
    if (!was) return [line];
    const own = wanted.get(line.cartId);
    const quantity = line.quantity + (own?.quantity ?? 0) - was.quantity;
    return quantity > 0 ? [{ ...withOwnEdits(line, own, was), quantity }] : [];
  });

  setItems([...kept, ...mine.filter(({ cartId }) => !before.has(cartId))]);
  if (base.discountValue === now.discountValue) restoreDiscount(discount);
  if (base.tip === now.tip) setTip(tip);
}

/** The order as it is now, when the register was not allowed to write over it. */
function changedOrder(error: unknown): Order | undefined {
  if (error instanceof OrderChanged) return error.order;
  const { body } = failedAnswer(error);
  return body.code === "ORDER_CHANGED" && isRecord(body.order) ? normalizeOrder(body.order) : undefined;
}

/** Takes an order out of the register that is paid or cancelled, and says so. False when it is still to be paid. */
function leaveSettled(order: Order): boolean {
  const stage = stageOf(order);
  if (stage !== "paid" && stage !== "cancelled") return false;
  CartStore.getState().clear();
  editingOrderStore.getState().exitEditMode();
  const p0 = getDisplayOrderNumber(order);
  toast(
    stage === "paid" ? tr("Commande #{{p0}} déjà encaissée", { p0 }) : tr("Commande #{{p0}} annulée", { p0 }),
    "warning",
    { link: "/history" },
  );
  return true;
}

/**
 * A colleague changed the order under edit first: goes on from theirs, and says so. False when something else was
 * refused.
 */
export function followColleague(error: unknown, sale: Pick<Sale, "details"> = {}): boolean {
  const now = changedOrder(error);
  const { editingOrder } = editingOrderStore.getState();
  if (!now || !editingOrder) return false;
  if (leaveSettled(now)) return true;
  carryOn(editingOrder, now);
  toast(
    withReceivedParts(
      tr("Un collègue a modifié cette commande entre-temps. Reprenez à partir de ce qu'elle est maintenant."),
      sale,
    ),
    "error",
  );
  return true;
}

/** The event channel tells of an order. While this till takes its money, the answer to that says what became of it. */
export function onEditedOrderHeard(order: Order): void {
  const isOwnMoney =
    checkoutStore.getState().isProcessing || CartStore.getState().split !== null || hasEarlierPayment();

  if (editingOrderStore.getState().editingOrder?.id === order.id && !isOwnMoney && leaveSettled(order))
    closeCheckoutDialogs();
}
