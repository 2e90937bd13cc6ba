import { useEffect } from "react";
import { useStore } from "zustand";
import { isLess, round2 } from "@/core/lib/money";
import { notifStore } from "@/core/notify/notifStore";
import { isUnpaidKitchenOrder } from "@/core/orders/classifyOrders";
import { savingOf } from "@/core/orders/discount";
import type { Order, OrderDiscount, OrderItem } from "@/core/orders/order";
import { lacksDue } from "@/core/orders/owedFor";
import { customerApiAdapter } from "@/customers/client/customerApiAdapter";
import { listCustomerGroups } from "@/customers/customerService";
import type { CustomerRef } from "@/customers/records";
import { tr } from "@/i18n";
import { withDueAndPlace } from "@/payments/credits/withDue";
import { mayGive } from "@/payments/discounts/useLineDiscountRights";
import { type CartLine, optionsPrice } from "@/pricing/cartLine";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { orderLineToCartItem, resolveOrderLineOptions } from "@/register/editing/orderLineToCart";
import { tableOfOrder } from "@/tables/tableOfOrder";
import type { CartCustomerGroup, EditedOrder } from "../cart/cartDraft";
import { CartStore, cartTotals } from "../cart/CartStore";
import { withOffersOfSale, withTiersInPrice } from "../catalog/cartPrices";
import { catalogStore } from "../catalog/catalogStore";
import { dealtWith, keepsDeal } from "../checkout/edits/tableDealsOf";

/** Until the restaurant's groups are there, and without a network, the order knows this much of its own. */
function groupOf(order: Order): CartCustomerGroup | null {
  // A plain server only names it.
  const id = order.customerGroupId ?? order.customerGroupName;
  if (!id) return null;

  return {
    id,
    name: order.customerGroupName ?? "",
    discountPercent: order.groupDiscountPercent ?? 0,
    scope: "ALL",
    categoryIds: [],
    productIds: [],
    stackable: true,
    active: true,
    source: "manual",
  };
}

/** Which products a group covers is not in the order. The percentage stays the one that it was taken with. */
async function completeGroup({ id, customerGroupId, customerGroupName, groupDiscountPercent }: Order): Promise<void> {
  const groups = await listCustomerGroups(customerApiAdapter).catch(() => []);
  const group = groups.find((candidate) =>
    customerGroupId ? candidate.id === customerGroupId : candidate.name === customerGroupName,
  );
  const { customerGroup, editedOrder, setCustomerGroup } = CartStore.getState();
  if (!group || customerGroup?.id !== (customerGroupId ?? customerGroupName) || editedOrder?.id !== id) return;

  setCustomerGroup({ ...group, discountPercent: groupDiscountPercent ?? group.discountPercent, source: "manual" });
}

function discountOf({ discountType: type, discountValue: value }: Order): OrderDiscount | null {
  return (type === "percent" || type === "amount") && value ? { type, value } : null;
}

function customerOf({ customerId, customerName, customerPhone, customerEmail }: Order): CustomerRef | null {
  if (!customerId) return null;

  return {
    id: customerId,
    name: customerName ?? "",
    ...(customerPhone ? { phone: customerPhone } : {}),
    ...(customerEmail ? { email: customerEmail } : {}),
  };
}

/** What the kitchen has had of the order, also what was put on hold afterwards. */
function sentOf(order: Order): Pick<EditedOrder, "inKitchen" | "sentOptionsPrice"> {
  if (!isUnpaidKitchenOrder(order) && !order.paymentDeferred) return {};
  const sent = order.items.filter(({ isHeld, firedAt }) => !isHeld || firedAt !== null);

  return {
    inKitchen: Object.fromEntries(sent.map(({ id, quantity }) => [id, quantity])),
    sentOptionsPrice: Object.fromEntries(sent.map(({ id, options }) => [id, optionsPrice(options)])),
  };
}

const asSold = (lines: readonly CartLine[]): CartLine[] => withOffersOfSale(withTiersInPrice(lines));

/** What deals take off a dish, as a discount of its own, where the cashier may give one. */
function withDealAsDiscount(line: CartLine, { formula, quantity }: OrderItem): CartLine {
  if (!formula || line.lineDiscount) return line;
  const lineDiscount = { type: "amount", value: round2(formula.amount / quantity) } as const;
  return mayGive(lineDiscount, line.price) ? { ...line, lineDiscount } : line;
}

/** The cashier names a sum before the server has worked out the deals of the whole table. */
function tableOf(order: Order): Pick<EditedOrder, "ofTable"> {
  const orders = dealtWith(order);
  if (orders.length < 2) return {};

  const at = orders.findIndex(({ id }) => id === order.id);

  const linesOf = (some: readonly Order[]) =>
    asSold(some.flatMap(({ items }) => items.map((line) => orderLineToCartItem(line, { unresolved: false }))));

  return { ofTable: { before: linesOf(orders.slice(0, at)), after: linesOf(orders.slice(at + 1)) } };
}

/** Puts the order in place of whatever the cart held: a tip or customer of the sale before must not end up in it. */
export function loadOrderIntoCart(order: Order): void {
  const { menuItemById } = catalogStore.getState();
  const unresolvedLines: string[] = [];
  const lines = order.items.map((line): CartLine => {
    const product = menuItemById.get(line.menuItemId);
    const resolution = resolveOrderLineOptions(line, product);
    if (resolution.unresolved) unresolvedLines.push(line.id);
    return { ...orderLineToCartItem(line, resolution), image: product?.image ?? null };
  });
  const cart = CartStore.getState();
  cart.setLoyalty(null);
  cart.setCreditNote(null);
  cart.setItems(asSold(lines));
  cart.setEditedOrder({
    id: order.id,
    takenAt: order.pricedAt ?? order.createdAt,
    unresolvedLines,
    ...sentOf(order),
    ...tableOf(order),
  });
  cart.setKitchenNote(tableOfOrder(order).said);
  cart.restoreDiscount(discountOf(order));
  cart.setTip(order.tip ?? 0);
  cart.setCustomer(customerOf(order));
  cart.setCustomerGroup(groupOf(order));
  if (groupOf(order)) void completeGroup(order);

  // It has a deal with dishes that are paid: once it is written anew, no server finds that again.
  if (keepsDeal(order) && isLess(cartTotals().formulaDiscountAmount, savingOf(order))) {
    const { editedOrder, setEditedOrder } = CartStore.getState();
    const kept = order.items.flatMap(({ id, formula }) => (formula ? [id] : []));
    cart.setItems(asSold(lines.map((line, index) => withDealAsDiscount(line, order.items[index]!))));
    setEditedOrder(editedOrder && { ...editedOrder, kept });
  }

  if (unresolvedLines.length > 0) {
    notifStore
      .getState()
      .addNotif(
        tr(
          "Options de certains articles non retrouvees dans le catalogue actuel — quantite/suppression uniquement pour ces articles",
        ),
        "info",
      );
  }
}

/** Without an answer the register asks for the whole price, and the payment stops at the sum that it finds then. */
async function completeDue(order: Order): Promise<void> {
  const owed = await withDueAndPlace(order).catch(() => order);
  editingOrderStore.setState(({ editingOrder }) => ({ editingOrder: editingOrder === order ? owed : editingOrder }));
}

/**
 * Brings the order under edit into the cart, once the menu is there to recognise its options. Whoever looks something
 * up elsewhere, or reloads the page, comes back to the changes already made, not to the order as it was.
 */
export function useEditedOrder(): Order | null {
  const editingOrder = useStore(editingOrderStore, (state) => state.editingOrder);
  const isMenuLoading = useStore(catalogStore, (state) => state.isLoading);
  const loadedOrderId = useStore(CartStore, (state) => state.editedOrder?.id);
  useEffect(() => {
    if (editingOrder && !isMenuLoading && editingOrder.id !== loadedOrderId) loadOrderIntoCart(editingOrder);
  }, [editingOrder, isMenuLoading, loadedOrderId]);
  useEffect(() => {
    if (editingOrder && lacksDue(editingOrder)) void completeDue(editingOrder);
  }, [editingOrder]);
  return editingOrder;
}
