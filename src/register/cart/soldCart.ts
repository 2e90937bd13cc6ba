import type { Order } from "@/core/orders/order";
import type { CartLine } from "@/pricing/cartLine";
import type { CartState } from "./cartDraft";

/** The line that a part was split off from, for a discount: it is still that line. */
export const originOf = (cartId: string): string => cartId.replace(/(?:-part(?:#[0-9a-f]{8})?)+$/, "");

/** Whether the order had this line before the register took it up. */
export const isLineOf = (order: Pick<Order, "items"> | null, cartId: string): boolean =>
  order?.items.some(({ id }) => id === originOf(cartId)) === true;

/** What was rung up besides these lines. */
export function unsoldLines(items: readonly CartLine[], sold: readonly CartLine[]): CartLine[] {
  const soldUnits = new Map(sold.map((line) => [line.cartId, line.quantity]));

  return items.flatMap((line) => {
    const id = soldUnits.has(line.cartId) ? line.cartId : originOf(line.cartId);
    const units = soldUnits.get(id) ?? 0;
    const taken = Math.min(units, line.quantity);
    soldUnits.set(id, units - taken);
    if (taken === 0) return [line];
    return taken < line.quantity ? [{ ...line, quantity: line.quantity - taken }] : [];
  });
}

/**
 * How each field is recognised as the one that was sold. A loyalty use is re-valued when a line is added, and
 * the customer's group is renewed with the list of groups: they are then other records of the same thing.
 */
const IDENTITY: { [K in keyof CartState]?: (value: CartState[K]) => unknown } = {
  loyalty: (loyalty) => loyalty && `${loyalty.accountId}|${loyalty.mode ?? "POINTS"}`,
  customer: (customer) => customer?.id,
  customerGroup: (group) => group?.id,
  // After a reload these are copies.
  discount: (discount) => JSON.stringify(discount),
  // What it costs to go there may be heard of only now.
  delivery: (delivery) => JSON.stringify({ ...delivery, zoneId: null, zoneFee: 0 }),
  creditNote: (creditNote) => creditNote?.code,
  editedOrder: (order) => order?.id,
  // The guests' shares end with the sale, also when a reloaded page finished it.
  split: () => true,
};

const chosenHere = new WeakSet<object>();

/** What the cashier chooses for the next customer is the next one's, even if it is the same as the one before had. */
export function chosen<T extends object | null>(record: T): T {
  if (record) chosenHere.add(record);
  return record;
}

/** Both were chosen on this page: the records tell them apart. After a reload, or when renewed, only the values do. */
const isChosenAnew = (now: unknown, sold: unknown): boolean =>
  now !== sold && [now, sold].every((record) => record instanceof Object && chosenHere.has(record));

const NEXT_NOTE = " / ";

/** What the note says besides that of the sale under way. */
function noteAfter(soldNote: string, note: string): string {
  if (note === soldNote) return "";
  return soldNote !== "" && note.startsWith(soldNote + NEXT_NOTE) ? note.slice((soldNote + NEXT_NOTE).length) : note;
}

/** The next customer's note stands behind that of the sale under way, which needs its own if it is refused. */
export const withNextNote = (soldNote: string, note: string, next: string): string =>
  soldNote !== "" && (note === soldNote || note.startsWith(soldNote + NEXT_NOTE))
    ? soldNote + (next === "" ? "" : NEXT_NOTE + next)
    : next;

/** Whether the cart has this from the sale: what was chosen since is the next customer's. */
export function isOfSale(field: keyof CartState, cart: CartState, sold: CartState): boolean {
  const identify = (IDENTITY[field] ?? ((value: unknown) => value)) as (value: unknown) => unknown;
  return !isChosenAnew(cart[field], sold[field]) && identify(cart[field]) === identify(sold[field]);
}

/**
 * The cart without what was sold. A field that changed since the sale belongs to the next order and stays.
 * Gives back `empty` itself when nothing is left.
 */
export function withoutSold(cart: CartState, sold: CartState, empty: Readonly<CartState>): Readonly<CartState> {
  const kept = <K extends keyof CartState>(field: K): CartState[K] =>
    isOfSale(field, cart, sold) ? empty[field] : cart[field];
  const left: CartState = {
    id: "",
    items: unsoldLines(cart.items, sold.items),
    kitchenNote: noteAfter(sold.kitchenNote, cart.kitchenNote),
    discount: kept("discount"),
    tip: kept("tip"),
    loyalty: kept("loyalty"),
    customer: kept("customer"),
    customerGroup: kept("customerGroup"),
    delivery: kept("delivery"),
    editedOrder: kept("editedOrder"),
    split: kept("split"),
    guestName: kept("guestName"),
    creditNote: kept("creditNote"),
    lockedLoyaltyDiscount: kept("lockedLoyaltyDiscount"),
  };
  const hasDraft = (Object.keys(left) as Array<keyof CartState>).some(
    (field) => field !== "items" && left[field] !== empty[field],
  );

  return left.items.length > 0 || hasDraft ? left : empty;
}
