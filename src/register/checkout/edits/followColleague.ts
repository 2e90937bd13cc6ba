import { failedAnswer } from "@/core/http/failures";
import { isRecord, isSameJson } from "@/core/lib/json";
import { toast } from "@/core/notify/notifStore";
import type { Order, OrderItem } from "@/core/orders/order";
import { stageOf } from "@/core/orders/orderActs";
import { orderFrom } from "@/core/orders/service/saidDishes";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { unitsApart } from "@/core/orders/unitsApart";
import { tr } from "@/i18n";
import { besideCard } from "@/payments/collect/inHand/besideCard";
import { endedText, giveBackParts } from "@/payments/collect/inHand/endMoneyInHand";
import { moneyInHandOf } from "@/payments/collect/inHand/moneyInHand";
import { type CartLine, dedupeCartIds } from "@/pricing/cartLine";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { orderLineToCartItem, resolveOrderLineOptions } from "@/register/editing/orderLineToCart";
import { EMPTY_CART } from "../../cart/cartDraft";
import { CartStore } from "../../cart/CartStore";
import { catalogStore } from "../../catalog/catalogStore";
import { loadOrderIntoCart } from "../../page/editedOrder";
import { checkoutStore, closeCheckoutDialogs } from "../checkoutStore";
import { hasEarlierPayment } from "../earlier/earlierPayment";
import type { Sale } from "../sale";
import { withReceivedParts } from "../unpaidOrder";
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

/** Whether the last save from here is in the order, although its answer was lost. */
const hasLastSave = ({ items }: Order, base: Order, sent: readonly CartLine[] | null): sent is readonly CartLine[] =>
  sent !== null && unitsApart(sent, items) < unitsApart(base.items, items);

/** Lays what was keyed in here over the order as a colleague has left it: changes of its lines, and new ones. */
function carryOn(base: Order, now: Order): void {
  const { items: mine, discount, tip, creditNote } = CartStore.getState();
  const { enterEditMode, sent } = editingOrderStore.getState();
  const before = new Map(base.items.map((line) => [line.id, asLoaded(line)]));
  const wanted = new Map(mine.map((line) => [line.cartId, line]));
  enterEditMode(now);
  loadOrderIntoCart(now);
  // It is still this customer's.
  CartStore.getState().setCreditNote(creditNote);
  const { items, setItems, restoreDiscount, setTip } = CartStore.getState();
  // Laid over it once more, its dishes would come twice.
  if (hasLastSave(now, base, sent)) return setItems(dedupeCartIds([...items, ...addedSince(sent, mine)]));

  const kept = items.flatMap((line) => {
    const was = before.get(line.cartId);
    if (!was) return [line];

    const own = wanted.get(line.cartId);
    const quantity = line.quantity + (own?.quantity ?? 0) - was.quantity;
    return quantity > 0 ? [{ ...withOwnEdits(line, own, was), quantity }] : [];
  });

  setItems([...kept, ...mine.filter(({ cartId }) => !before.has(cartId))]);
  if (base.discountValue === now.discountValue) restoreDiscount(discount);
  if ((base.tip ?? 0) === (now.tip ?? 0)) setTip(tip);
}

/** The order as it is now, when the register was not allowed to write over it. */
function changedOrder(error: unknown): Order | undefined {
  if (error instanceof OrderChanged) return error.order;
  const { body } = failedAnswer(error);
  return body.code === "ORDER_CHANGED" && isRecord(body.order) ? orderFrom(body.order) : undefined;
}

/** Something of the order's own lines was changed here and never saved. */
const hasUnsavedEdits = (lines: readonly CartLine[], before: readonly CartLine[]): boolean =>
  before.some((was) => {
    const mine = lines.find(({ cartId }) => cartId === was.cartId);
    return !mine || mine.quantity < was.quantity || EDITS.some(([field]) => !isSameJson(mine[field], was[field]));
  });

/**
 * Takes an order out of the register that is paid or cancelled, and says so. What is not in it stays, as a sale of its
 * own. False when it is still to be paid.
 */
function leaveSettled(order: Order, { details }: Pick<Sale, "details"> = {}): boolean {
  const stage = stageOf(order);
  if (stage !== "paid" && stage !== "cancelled") return false;

  const { editingOrder: base, sent, before: setAside, leaveEndedOrder } = editingOrderStore.getState();
  const cart = CartStore.getState();
  const isLoaded = base && cart.editedOrder?.id === order.id;
  const before = base && !hasLastSave(order, base, sent) ? base.items.map(asLoaded) : [...(sent ?? [])];
  const isEdited = isLoaded && hasUnsavedEdits(cart.items, before);
  const received = besideCard(details?.payments ?? moneyInHandOf(order.id).parts);

  // Whoever takes something besides is still the customer.
  if (isLoaded) {
    const { customer, customerGroup, guestName, delivery } = EMPTY_CART;
    cart.removeSold({ ...cart, items: before, customer, customerGroup, guestName, delivery });
  }

  const hasRest = isLoaded && CartStore.getState().items.length > 0;
  if (!hasRest) cart.clear();
  leaveEndedOrder();

  const more = [
    ...(hasRest ? [tr("Ce qui n'y est pas reste dans le panier, comme une nouvelle vente")] : []),
    ...(isEdited ? [tr("Les autres changements faits ici n'ont pas été enregistrés")] : []),
    ...(setAside && setAside.sale.items.length > 0
      ? [tr("La vente d'avant attend : reprenez-la quand le panier est vide")]
      : []),
  ];

  if (received.length > 0) giveBackParts(order, received, more);
  else {
    const { about, link } = aboutOrder(order.id);
    toast([endedText(order), ...more].join(". "), "warning", { link, ...(isEdited ? { about } : {}) });
  }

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
  if (leaveSettled(now, sale)) return true;

  carryOn(editingOrder, now);
  toast(
    withReceivedParts(
      tr("Un collègue a modifié cette commande entre-temps. Reprenez à partir de ce qu'elle est maintenant."),
      sale.details?.payments,
    ),
    "error",
  );
  return true;
}

/** The event channel tells of an order. While this till takes its money, the answer to that says what became of it. */
export function onEditedOrderHeard(order: Order): void {
  const isOwnMoney = checkoutStore.getState().isProcessing || hasEarlierPayment();

  if (editingOrderStore.getState().editingOrder?.id === order.id && !isOwnMoney && leaveSettled(order))
    closeCheckoutDialogs();
}
