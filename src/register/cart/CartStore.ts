import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { clearDisplayCart, pushCartToDisplay } from "@/core/display/cartDisplay";
import { setCartProbe } from "@/core/http/client";
import { uuid } from "@/core/lib/ids";
import { isLess, isSameAmount, round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import { applyDiscount, isSameDiscount } from "@/core/orders/discount";
import { CUSTOM_ITEM_PREFIX, type LineDiscount, type OrderDiscount, type SelectedOption } from "@/core/orders/order";
import type { ComboChoice } from "@/core/orders/service/orderRequest";
import { getPermissions } from "@/core/permissions/usePermissions";
import { authStore } from "@/core/session/authStore";
import { onLogout } from "@/core/session/restaurantSession";
import type { CustomerRef } from "@/customers/records";
import { tr } from "@/i18n";
import type { SplitNotes } from "@/payments/split/splitPayment";
import {
  type CartLine,
  cartKey,
  dedupeCartIds,
  isComboLine,
  isMergeableLine,
  type NewCartItem,
  optionsPrice,
  uniqueCartId,
} from "@/pricing/cartLine";
import { catalogIndexes } from "@/pricing/catalogIndexes";
import { formulasStore } from "@/pricing/formulasStore";
import { type LoyaltyRedemption, revalidateLoyalty } from "@/pricing/loyalty";
import type { OrderTotals } from "@/pricing/orderTotals";
import { withPartsJoined } from "@/pricing/partsJoined";
import { readUnsoldTipFrom } from "@/printing/model/unsoldTip";
import type { DeliveryDraft } from "../delivery/deliveryDraft";
import {
  type CartCreditNote,
  type CartCustomerGroup,
  type CartState,
  type EditedOrder,
  EMPTY_CART,
  loadCartDraft,
  onCartTaken,
  removeCartDraft,
  saveCartDraft,
} from "./cartDraft";
import { totalsOf } from "./cartTotals";
import { promisedPricesStore } from "./promisedPrices";
import { endPayment, endServing, isLineBeingPaid, isNextServed, openLines, servedCart, servingStore } from "./serving";
import { chosen, originOf, withNextNote, withoutSold } from "./soldCart";

/** What a line's price changes by; null leaves the line alone. */
export type LineDelta = (line: CartLine) => number | null;

export interface CartActions {
  addItem: (item: NewCartItem) => void;
  addComboItem: (
    combo: { id: string; name: string; image?: string | null },
    selections: ComboChoice[],
    price: number,
  ) => void;
  addCustomItem: (name: string, price: number) => void;
  removeItem: (cartId: string) => void;
  updateQuantity: (cartId: string, quantity: number) => void;
  /** Brings each line to the price of its quantity. */
  applyTierDeltas: (deltaOf: LineDelta) => void;
  /** Shifts line prices, when the way of serving changes. */
  repriceItems: (shiftOf: LineDelta) => void;
  updateItemOptions: (cartId: string, selectedOptions: SelectedOption[], price: number) => void;
  setItemNote: (cartId: string, note: string) => void;
  setItemHold: (cartId: string, held: boolean, delayMinutes?: number | null) => void;
  setItemCourse: (cartId: string, course: number | null) => void;
  /** With a quantity below the line's, splits off the discounted part. */
  setLineDiscount: (cartId: string, discount: LineDiscount | null, quantity?: number) => void;
  setKitchenNote: (kitchenNote: string) => void;
  setDiscount: (discount: OrderDiscount | null) => void;
  /** Puts back a discount that was granted before, not by whoever is at the till now. */
  restoreDiscount: (discount: OrderDiscount | null) => void;
  setTip: (tip: number) => void;
  setLoyalty: (loyalty: LoyaltyRedemption | null) => void;
  setCustomer: (customer: CustomerRef | null) => void;
  setCustomerGroup: (group: CartCustomerGroup | null) => void;
  setDelivery: (delivery: DeliveryDraft) => void;
  setCreditNote: (creditNote: CartCreditNote | null) => void;
  setGuestName: (guestName: string) => void;
  setLockedLoyaltyDiscount: (amount: number) => void;
  setEditedOrder: (editedOrder: EditedOrder | null) => void;
  setSplit: (split: SplitNotes | null) => void;
  setItems: (items: CartLine[]) => void;
  clear: () => void;
  /** Puts this in place of all that the cart holds. */
  replace: (cart: CartState) => void;
  /** A sale that was set aside goes on. What was tapped meanwhile belongs to it. */
  bringBack: (sale: CartState) => void;
  /**
   * Takes a sold cart out and keeps what was added since. `sold` is the state at the moment of the sale:
   * `const sold = CartStore.getState()` before the first request.
   */
  removeSold: (sold: CartState) => void;
}

const MAX_CUSTOM_PRICE = 9999;
const MAX_COURSE = 9;

/** The cart outlives a change of member: the cashier collects what the owner has discounted. */
function granted<T extends LineDiscount | OrderDiscount | null>(discount: T): T {
  const { user } = authStore.getState();
  return discount && user ? { ...discount, grantedBy: user.id } : discount;
}

const isCheaperThanSent = (
  { editedOrder }: CartState,
  { cartId, selectedOptions }: Pick<CartLine, "cartId" | "selectedOptions">,
): boolean => optionsPrice(selectedOptions) < (editedOrder?.sentOptionsPrice?.[originOf(cartId)] ?? 0);

/**
 * What the kitchen has is taken off, made cheaper or put on hold by who may cancel it. The server refuses the rest,
 * after everything was keyed in. `quantity` is how many of the line stay as they were sent.
 */
function mayTakeOff(cart: CartState, cartId: string, quantity: number): boolean {
  const sent = cart.editedOrder?.inKitchen?.[originOf(cartId)] ?? 0;
  const parts = cart.items
    .filter(
      (line) => line.cartId !== cartId && originOf(line.cartId) === originOf(cartId) && !isCheaperThanSent(cart, line),
    )
    .reduce((sum, line) => sum + line.quantity, 0);

  if (quantity + parts >= sent || getPermissions().can("void_item")) return true;

  toast(tr("La cuisine a déjà cet article : il faut le droit d’annuler un article envoyé."), "error");
  return false;
}

const isShift = (value: number | null): value is number => value !== null && Number.isFinite(value);

function withTierDelta(line: CartLine, delta: number | null): CartLine {
  const previous = line.tierDelta ?? 0;
  if (isComboLine(line) || !isShift(delta) || isSameAmount(delta, previous)) return line;
  return { ...line, price: Math.max(0, round2(line.price + delta - previous)), tierDelta: delta };
}

function withPriceShift(line: CartLine, shift: number | null): CartLine {
  if (isComboLine(line) || !isShift(shift) || isSameAmount(shift, 0)) return line;

  const price = round2(line.price + shift);
  if (price >= 0 || !line.tierDelta) return { ...line, price: Math.max(0, price) };

  // A cheap tier on top of a cheaper mode passes below zero. Cut off there, the price could never find its way
  // back, so the tier is taken out; the register puts the one that holds now back in.
  const { tierDelta, ...untiered } = line;
  return { ...untiered, price: Math.max(0, round2(price - tierDelta)) };
}

/** What is the same of two parts of one line. */
function sameOfParts({
  cartId,
  lineDiscount,
  quantity: _quantity,
  price: _price,
  tierDelta: _tier,
  ...line
}: CartLine) {
  return { ...line, lineDiscount, origin: originOf(cartId) };
}

const joinParts = (items: readonly CartLine[]): CartLine[] =>
  withPartsJoined(items, ({ tierDelta }) => tierDelta !== undefined, sameOfParts);

/** The order being taken at the counter. What it costs is in `cartTotals`. */
export const CartStore = createStore<CartState & CartActions>()((set, get) => {
  const change = (changes: Partial<CartState>) => {
    const { id, items } = { ...get(), ...changes };
    set({ ...changes, id: items.length > 0 ? id || uuid() : "" });
    saveCartDraft(get());
  };

  const changeAndShow = (changes: Partial<CartState>) => {
    change(changes);
    pushCartToDisplay();
  };

  /** Only the changed line gets a new record, so that only its row is drawn again. */
  const mapLine = (cartId: string, update: (line: CartLine) => CartLine) =>
    get().items.map((line) => (line.cartId === cartId ? update(line) : line));

  const mapPrices = (update: (line: CartLine) => CartLine) => {
    const { items } = get();
    const priced = items.map(update);
    if (priced.some((line, index) => line !== items[index])) changeAndShow({ items: priced });
  };

  const append = (line: CartLine) => changeAndShow({ items: [...get().items, line] });

  return {
    ...EMPTY_CART,
    ...loadCartDraft(),

    addItem: (item) => {
      const { items } = get();
      const known = openLines(items).find((line) => isMergeableLine(line, item));

      if (known) {
        changeAndShow({ items: mapLine(known.cartId, (line) => ({ ...line, quantity: line.quantity + 1 })) });
        return;
      }

      const { menuItemId, name, price, image = null, selectedOptions, addedBy } = item;
      append({
        cartId: uniqueCartId(cartKey(menuItemId, selectedOptions), items),
        menuItemId,
        name,
        price,
        quantity: 1,
        image,
        ...(selectedOptions ? { selectedOptions } : {}),
        ...(addedBy ? { addedBy } : {}),
      });
    },

    addComboItem: (combo, comboSelections, price) =>
      append({
        // Two combos may be confirmed within one millisecond.
        cartId: uniqueCartId(`combo-${combo.id}-${Date.now()}`, get().items),
        menuItemId: combo.id,
        name: combo.name,
        price,
        quantity: 1,
        image: combo.image ?? null,
        comboMenuId: combo.id,
        comboSelections,
        comboName: combo.name,
      }),

    addCustomItem: (name, price) => {
      if (name === "" || !Number.isFinite(price) || price <= 0 || price > MAX_CUSTOM_PRICE) return;
      const cartId = `${CUSTOM_ITEM_PREFIX}${uuid()}`;
      append({ cartId, menuItemId: cartId, name, price, quantity: 1, image: null });
    },

    removeItem: (cartId) => {
      if (isLineBeingPaid(cartId)) return;
      if (mayTakeOff(get(), cartId, 0)) changeAndShow({ items: get().items.filter((line) => line.cartId !== cartId) });
    },

    updateQuantity: (cartId, quantity) => {
      if (isLineBeingPaid(cartId) || !mayTakeOff(get(), cartId, quantity)) return;
      const { items, editedOrder, removeItem, addItem } = get();
      const line = items.find((known) => known.cartId === cartId);
      if (quantity <= 0) removeItem(cartId);
      else if (line && quantity > line.quantity && editedOrder?.kept?.includes(cartId)) addItem(line);
      else changeAndShow({ items: mapLine(cartId, (own) => ({ ...own, quantity })) });
    },

    applyTierDeltas: (deltaOf) => mapPrices((line) => withTierDelta(line, deltaOf(line))),
    repriceItems: (shiftOf) => mapPrices((line) => withPriceShift(line, shiftOf(line))),

    // The new price comes from the options picker and holds no tier yet: the old one must not be taken off it later.
    updateItemOptions: (cartId, selectedOptions, price) => {
      if (isCheaperThanSent(get(), { cartId, selectedOptions }) && !mayTakeOff(get(), cartId, 0)) return;
      changeAndShow({
        items: mapLine(cartId, ({ tierDelta: _tier, ...line }) => ({ ...line, selectedOptions, price })),
      });
    },

    setItemNote: (cartId, note) =>
      change({ items: mapLine(cartId, ({ note: _note, ...line }) => (note === "" ? line : { ...line, note })) }),

    setItemHold: (cartId, isHeld, delayMinutes = null) => {
      // Not every server remembers that a held dish was sent: at the next edit anybody could take it off.
      if (isHeld && !mayTakeOff(get(), cartId, 0)) return;
      changeAndShow({
        items: mapLine(cartId, (line) => ({
          ...line,
          isHeld,
          holdDelayMinutes: isHeld ? delayMinutes : null,
          courseNumber: null,
        })),
      });
    },

    setItemCourse: (cartId, course) =>
      change({
        items: mapLine(cartId, (line) => ({
          ...line,
          courseNumber: course !== null && course >= 1 && course <= MAX_COURSE ? course : null,
        })),
      }),

    setLineDiscount: (cartId, discount, quantity) => {
      const { items } = get();
      const line = items.find((candidate) => candidate.cartId === cartId);
      if (!line) return;

      const discounted = (part: CartLine): CartLine => {
        const { lineDiscount: _discount, ...plain } = part;
        return discount ? { ...plain, lineDiscount: granted(discount) } : plain;
      };

      if (!quantity || quantity >= line.quantity) {
        changeAndShow({ items: joinParts(mapLine(cartId, discounted)) });
        return;
      }

      const part = discounted({ ...line, quantity, cartId: uniqueCartId(`${cartId}-part`, items) });
      const { lineDiscount, ...plain } = line;
      // Whoever gives the same discount to fewer takes it off the others.
      const others = discount && isSameDiscount(lineDiscount, discount) ? plain : line;
      const isTakenBack =
        others !== line || isLess(applyDiscount(line.price, lineDiscount), applyDiscount(line.price, discount));
      const withLine = (...parts: CartLine[]) =>
        joinParts(items.flatMap((other) => (other === line ? parts : [other])));

      // Fewer of a dish at once may each cost more, by more than the discount of some of them: then the line stays as
      // it was, or has no discount at all where one is taken back. Both are tried in the cart itself, for the prices by
      // quantity follow each of its changes (`followPrices.ts`).
      const whole = withLine(isTakenBack ? plain : line);
      changeAndShow({ items: whole });
      const { total } = totalsOf(get());
      changeAndShow({ items: withLine({ ...others, quantity: line.quantity - quantity }, part) });
      if (!isLess(total, totalsOf(get()).total)) return;

      toast(tr("Remise non appliquée : au prix par quantité, le client paie moins."), "info");
      changeAndShow({ items: whole });
    },

    setKitchenNote: (kitchenNote) => {
      const before = isNextServed(get()) ? (servingStore.getState().beingPaid?.sale.kitchenNote ?? "") : "";
      change({ kitchenNote: withNextNote(before, get().kitchenNote, kitchenNote) });
    },
    setDiscount: (discount) => changeAndShow({ discount: chosen(granted(discount)) }),
    restoreDiscount: (discount) => changeAndShow({ discount }),
    setTip: (tip) => changeAndShow({ tip: Math.max(0, tip) }),
    setLoyalty: (loyalty) => changeAndShow({ loyalty }),

    setCustomer: (customer) => {
      const { customerGroup } = get();
      const isGone = customerGroup?.source === "customer" && customerGroup.id !== customer?.customerGroupId;
      // A group that came with the former customer must not discount the next one.
      if (isGone) changeAndShow({ customer, customerGroup: null });
      else change({ customer });
    },

    setCustomerGroup: (customerGroup) => changeAndShow({ customerGroup }),
    setDelivery: (delivery) => change({ delivery: isNextServed(get()) ? chosen(delivery) : delivery }),
    setCreditNote: (creditNote) => set({ creditNote }),
    setGuestName: (guestName) => set({ guestName }),
    setLockedLoyaltyDiscount: (amount) => set({ lockedLoyaltyDiscount: Math.max(0, amount) }),
    setEditedOrder: (editedOrder) => change({ editedOrder }),
    setSplit: (split) => void (get().split !== split && change({ split })),
    setItems: (items) => changeAndShow({ items: dedupeCartIds(items) }),

    clear: () => {
      removeCartDraft();
      clearDisplayCart();
      endServing(() => set(EMPTY_CART));
    },

    replace: changeAndShow,
    bringBack: (sale) => changeAndShow({ ...sale, items: dedupeCartIds([...sale.items, ...get().items]) }),

    removeSold: (sold) => {
      const left = withoutSold(get(), sold, EMPTY_CART);

      if (left === EMPTY_CART) get().clear();
      else endServing(() => changeAndShow(left));
    },
  };
});

/** Calls back when the cart becomes another customer's. */
export const onOtherCart = (callback: () => void): void =>
  void CartStore.subscribe(({ id }, previous) => id !== previous.id && callback());

/** What the cart of whoever is served costs now. */
export const cartTotals = (): OrderTotals<CartLine> => totalsOf(servedCart(CartStore.getState()));

export const useCartTotals = (): OrderTotals<CartLine> => useStore(CartStore, (cart) => totalsOf(servedCart(cart)));

onLogout(() => CartStore.getState().clear());
// The stored cart belongs to the other window from now on.
onCartTaken(() => {
  clearDisplayCart();
  CartStore.setState(EMPTY_CART);
});
setCartProbe(() => CartStore.getState().items.length > 0);
readUnsoldTipFrom(() => CartStore.getState().tip);

CartStore.subscribe(({ items, split, setSplit, tip, setTip, editedOrder }, previous) => {
  // Nobody has paid anything of the next customer's order.
  if (items.length === 0 && split) setSplit(null);
  // Nor do they give the tip of a guest who took nothing in the end: the cart would only show it in its total. An order
  // that is changed stays the same guest's.
  if (items.length === 0 && tip > 0 && !editedOrder) setTip(0);
  if (items.length === 0 && previous.items.length > 0) endPayment();
});

CartStore.subscribe((state) => {
  if (!state.loyalty) return;
  const loyalty = revalidateLoyalty(state.loyalty, totalsOf(state).loyaltyCartContext);
  if (loyalty !== state.loyalty) state.setLoyalty(loyalty);
});

// New formulas or a new menu change what the same lines cost, and a payment leaves the cart to the next customer:
// whoever shows it must hear of that.
const tellListeners = () => CartStore.setState({});
formulasStore.subscribe(tellListeners);
catalogIndexes.subscribe(tellListeners);
promisedPricesStore.subscribe(tellListeners);
servingStore.subscribe(tellListeners);
