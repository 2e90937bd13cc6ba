import { failedAnswer } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { isRecord } from "@/core/lib/json";
import { toast } from "@/core/notify/notifStore";
import { normalizeOrder } from "@/core/orders/normalizeOrder";
import type { Order } from "@/core/orders/order";
import { stageOf } from "@/core/orders/orderActs";
import { tr } from "@/i18n";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { CartStore } from "../cart/CartStore";
import { loadOrderIntoCart } from "../page/editedOrder";

/** Lays what was keyed in here over the order as a colleague has left it: more or less of its lines, and new ones. */
function carryOn(base: Order, now: Order): void {
  const { items: mine, discount, tip } = CartStore.getState();
  const { enterEditMode } = editingOrderStore.getState();
  const before = new Map(base.items.map(({ id, quantity }) => [id, quantity]));
  const wanted = new Map(mine.map(({ cartId, quantity }) => [cartId, quantity]));
  enterEditMode(now);
  loadOrderIntoCart(now);
  const { items, setItems, setDiscount, setTip } = CartStore.getState();
  const kept = items.flatMap((line) => {
    const had = before.get(line.cartId);
    const quantity = had === undefined ? line.quantity : line.quantity + (wanted.get(line.cartId) ?? 0) - had;
    return quantity > 0 ? [{ ...line, quantity }] : [];
  });
  setItems([...kept, ...mine.filter(({ cartId }) => !before.has(cartId))]);
  if (base.discountValue === now.discountValue) setDiscount(discount);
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
