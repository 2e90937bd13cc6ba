import { isSameJson } from "@/core/lib/json";
import { isSameAmount, round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import { formatMoney, tr } from "@/i18n";
import { isOfColleague } from "@/payments/discounts/useLineDiscountRights";
import { type CartLine, cartKey, uniqueCartId } from "@/pricing/cartLine";
import { serviceModeStore } from "@/register/serviceModeStore";
import { sellableProduct } from "../../catalog/cartPrices";
import { catalogStore } from "../../catalog/catalogStore";
import { aboutCartPrices } from "../../catalog/followPrices";
import { editingOrderStore } from "../../editing/editingOrderStore";
import { priceNow } from "../../options/soldPrice";
import { CartStore } from "../CartStore";
import { isLineBeingPaid } from "../serving";
import { isLineOf, originOf } from "../soldCart";

/** What two lines of a dish have in common, however many they are and whatever they cost. */
const preparation = ({
  menuItemId,
  selectedOptions,
  comboSelections,
  note,
  isHeld,
  holdDelayMinutes,
  courseNumber,
}: CartLine) => ({
  menuItemId,
  selectedOptions,
  comboSelections,
  note,
  isHeld,
  holdDelayMinutes,
  courseNumber,
});

/** Whether fewer of the line are in the cart than its order had: one that was taken off by mistake comes back. */
function comesBack(items: readonly CartLine[], cartId: string): boolean {
  const origin = originOf(cartId);
  const ordered = editingOrderStore.getState().editingOrder?.items.find(({ id }) => id === origin);
  const parts = items.filter((line) => originOf(line.cartId) === origin);
  return ordered !== undefined && parts.reduce((sum, { quantity }) => sum + quantity, 0) < ordered.quantity;
}

/** What was added of a line since, at another price. Where one of three beers is offered, the others stand above it. */
const addedSince = (items: readonly CartLine[], line: CartLine): CartLine | undefined => {
  const { editingOrder } = editingOrderStore.getState();

  return items
    .slice(items.indexOf(line))
    .find(
      (other) =>
        !other.lineDiscount &&
        !isLineOf(editingOrder, other.cartId) &&
        isSameJson(preparation(other), preparation(line)),
    );
};

/**
 * One more of a dish that was ordered before happy hour, or in it, costs what its tile says now. What was ordered keeps
 * its price, so the new ones are a line of their own, and the person is told why. So is one more of a drink that a
 * colleague has offered: nobody gives another one away in their name.
 */
export function addOneMore(cartId: string): void {
  const cart = CartStore.getState();
  const { items, setItems, updateQuantity, editedOrder } = cart;
  const line = items.find((known) => known.cartId === cartId);
  if (!line) return;

  // The menu does not say what options cost that it has no more.
  const isOfMenu = !editedOrder?.unresolvedLines.includes(originOf(cartId));
  const product = isOfMenu ? catalogStore.getState().menuItemById.get(line.menuItemId) : undefined;
  const former = round2(line.price - (line.tierDelta ?? 0));
  const isOrdered = isLineOf(editingOrderStore.getState().editingOrder, cartId);
  const price =
    product && isOrdered
      ? priceNow(sellableProduct(product), { ...line, quantity: 1 }, serviceModeStore.getState().mode)
      : former;
  const isSamePrice = isSameAmount(price, former);
  const isApart = !isSamePrice || isOfColleague(line.lineDiscount, line.price);

  if (!isApart || comesBack(items, cartId) || isLineBeingPaid(cartId)) return updateQuantity(cartId, line.quantity + 1);

  const more = addedSince(items, line);
  if (more) return updateQuantity(more.cartId, more.quantity + 1);

  const { lineDiscount: _discount, tierDelta: _tier, isBeforeOffer: _offer, ...dish } = line;
  const ownId = uniqueCartId(cartKey(line.menuItemId, line.selectedOptions), items);
  setItems([...items, { ...dish, cartId: ownId, price, quantity: 1 }]);
  if (isSamePrice) return;

  toast(
    tr("Le prix a changé depuis la commande : {{p0}} au lieu de {{p1}}.", {
      p0: formatMoney(price),
      p1: formatMoney(former),
    }),
    "info",
    { topic: aboutCartPrices(cart) },
  );
}

/**
 * One less of such a dish takes back what was added of it since: whoever pressed once too often would else take off the
 * offered one, or one at the price of before, and the customer would pay the new price for all that were added.
 */
export function takeOneLess(cartId: string): void {
  const { items, updateQuantity } = CartStore.getState();
  const line = items.find((known) => known.cartId === cartId);
  if (!line) return;

  const isOrdered = isLineOf(editingOrderStore.getState().editingOrder, cartId);
  const isAddedApart = isOrdered || isOfColleague(line.lineDiscount, line.price);
  const less = (isAddedApart && addedSince(items, line)) || line;
  updateQuantity(less.cartId, less.quantity - 1);
}
