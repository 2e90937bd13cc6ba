import { failedAnswer } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { isRecord, isSameJson } from "@/core/lib/json";
import { toast } from "@/core/notify/notifStore";
import { normalizeOrder } from "@/core/orders/normalizeOrder";
import type { Order, OrderItem } from "@/core/orders/order";
import { stageOf } from "@/core/orders/orderActs";
import { tr } from "@/i18n";
import type { CartLine } from "@/pricing/cartLine";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { orderLineToCartItem, resolveOrderLineOptions } from "@/register/editing/orderLineToCart";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { loadOrderIntoCart } from "../page/editedOrder";

const asLoaded = (line: OrderItem): CartLine => orderLineToCartItem(line, resolveOrderLineOptions(line, catalogStore.getState().menuItemById.get(line.menuItemId)));

/** What can be changed of a line, with what changes along. */
const EDITS: ReadonlyArray<readonly [keyof CartLine, ...Array<keyof CartLine>]> = [["note"], ["lineDiscount"], ["isHeld", "holdDelayMinutes", "courseNumber"], ["selectedOptions", "price", "tierDelta"]];

/** The colleague's line with what was changed here, unless both changed the same. */
function withOwnEdits(now: CartLine, mine: CartLine | undefined, was: CartLine): CartLine {
  if (!mine) return now;
  const own = EDITS.filter(([field]) => !isSameJson(mine[field], was[field]) && isSameJson(was[field], now[field])).flat();
  return own.reduce((line, field) => ({ ...line, [field]: mine[field] }), now);
}

/** Lays what was keyed in here over the order as a colleague has left it: changes of its lines, and new ones. */
function carryOn(base: Order, now: Order): void {
  const { items: mine, discount, tip } = CartStore.getState();
  const { enterEditMode } = editingOrderStore.getState();
  const before = new Map(base.items.map((line) => [line.id, asLoaded(line)]));
  const wanted = new Map(mine.map((line) => [line.cartId, line]));
  enterEditMode(now);
  loadOrderIntoCart(now);
  const { items, setItems, restoreDiscount, setTip } = CartStore.getState();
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

/** A colleague changed the order under edit first: goes on from theirs, and says so. False when something else was refused. */
export function followColleague(error: unknown): boolean {
  const { body } = failedAnswer(error);
  const { editingOrder, exitEditMode } = editingOrderStore.getState();
  if (body.code !== "ORDER_CHANGED" || !isRecord(body.order) || !editingOrder) return false;
  const now = normalizeOrder(body.order);
  const stage = stageOf(now);
  if (stage === "paid" || stage === "cancelled") {
    CartStore.getState().clear();
    exitEditMode();
  } else carryOn(editingOrder, now);
  toast(apiErrorMessage(error, tr("Modification refusée par le serveur")), "error");
  return true;
}
