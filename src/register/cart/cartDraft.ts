import { CART_KEY } from "@/core/http/client";
import { uuid } from "@/core/lib/ids";
import { asList, asRecord, asText, isRecord, storedJson } from "@/core/lib/json";
import { isAmount } from "@/core/lib/money";
import { keptKey, storage, windowStorage } from "@/core/lib/storage";
import { windowRole } from "@/core/lib/windowRole";
import type { OrderDiscount, ServiceMode } from "@/core/orders/order";
import type { CustomerGroup, CustomerRef } from "@/customers/records";
import type { SplitNotes } from "@/payments/split/splitPayment";
import { type CartLine, dedupeCartIds } from "@/pricing/cartLine";
import { isValidRedemption, type LoyaltyRedemption } from "@/pricing/loyalty";
import type { TableLines } from "@/pricing/orderTotals";
import { type DeliveryDraft, NO_DELIVERY } from "../delivery/deliveryDraft";

/** "manual" when it was chosen by hand, "customer" when it came with the customer. */
export type CartCustomerGroup = CustomerGroup & { source: "manual" | "customer" };

/** The order whose lines are in the cart while it is rewritten. */
export interface EditedOrder {
  id: string;
  /** When the order was taken: the deals of that hour are its own, whenever it is changed. */
  takenAt?: string;
  /** The lines with options that the menu no longer has: their quantity changes, their options do not. */
  unresolvedLines: string[];
  /** How many of a line the kitchen has. */
  inKitchen?: Record<string, number>;
  /** What the options of such a line cost. */
  sentOptionsPrice?: Record<string, number>;
  /** What its guests have on other orders: deals hold over all of it. */
  ofTable?: TableLines;
  /** The lines with a share of a deal whose other dishes are paid: one more of them has none. */
  kept?: readonly string[];
}

/** The part of the cart that survives a restart. */
export interface CartDraft {
  items: CartLine[];
  /**
   * Names this customer's cart wherever it goes: over a reload, into another window, set aside. Empty while it has no
   * lines.
   */
  id: string;
  kitchenNote: string;
  discount: OrderDiscount | null;
  tip: number;
  loyalty: LoyaltyRedemption | null;
  customer: CustomerRef | null;
  customerGroup: CartCustomerGroup | null;
  delivery: DeliveryDraft;
  /** Kept with the lines: without it they would be sold as a second order. */
  editedOrder: EditedOrder | null;
  /** What guests have paid of this cart, while others have not. */
  split: SplitNotes | null;
  beforeTraining?: unknown;
  /** Kept only while guests have paid: the others would be asked for its money too. */
  creditNote?: CartCreditNote | null;
}

/** The credit note that the cashier attached. */
export interface CartCreditNote {
  code: string;
  available: number;
}

export interface CartState extends CartDraft {
  guestName: string;
  creditNote: CartCreditNote | null;
  /** The loyalty discount that the order under edit was already given. */
  lockedLoyaltyDiscount: number;
}

/** All that the register holds of a sale: the cart, with the address of a delivery, and how it is served. */
export interface WholeSale {
  sale: CartState;
  mode: ServiceMode;
}

const DRAFT_KEY = keptKey("caisse_cart_draft");
/** The lines alone: read where there is no draft. */
const ITEMS_KEY = CART_KEY;

const EMPTY_DRAFT: Readonly<CartDraft> = {
  items: [],
  id: "",
  kitchenNote: "",
  discount: null,
  tip: 0,
  loyalty: null,
  customer: null,
  customerGroup: null,
  delivery: NO_DELIVERY,
  editedOrder: null,
  split: null,
};

export const EMPTY_CART: Readonly<CartState> = {
  ...EMPTY_DRAFT,
  guestName: "",
  creditNote: null,
  lockedLoyaltyDiscount: 0,
};

const isCartLine = (value: unknown): value is CartLine =>
  isRecord(value) &&
  typeof value.cartId === "string" &&
  typeof value.menuItemId === "string" &&
  typeof value.name === "string" &&
  isAmount(value.price) &&
  isAmount(value.quantity) &&
  value.quantity > 0;

const parseItems = (value: unknown): CartLine[] => dedupeCartIds(asList(value).filter(isCartLine));

const isDiscount = (value: unknown): value is OrderDiscount =>
  isRecord(value) && (value.type === "percent" || value.type === "amount") && isAmount(value.value);

const isCustomer = (value: unknown): value is CustomerRef => isRecord(value) && typeof value.id === "string";

const isGroup = (value: unknown): value is CartCustomerGroup =>
  isRecord(value) &&
  typeof value.id === "string" &&
  isAmount(value.discountPercent) &&
  Array.isArray(value.categoryIds) &&
  Array.isArray(value.productIds);

const isDelivery = (value: unknown): value is DeliveryDraft => isRecord(value) && typeof value.address === "string";

const isEditedOrder = (value: unknown): value is EditedOrder =>
  isRecord(value) && typeof value.id === "string" && Array.isArray(value.unresolvedLines);

const isPayment = (value: unknown): boolean =>
  isRecord(value) && typeof value.method === "string" && isAmount(value.amount);

const isCreditNote = (value: unknown): value is CartCreditNote =>
  isRecord(value) && typeof value.code === "string" && isAmount(value.available);

const isSplit = (value: unknown): value is SplitNotes =>
  isRecord(value) &&
  [value.payments, value.legs].every((list) => Array.isArray(list) && list.every(isPayment)) &&
  isRecord(value.selection);

/** Announces this window's cart to the others: when it was taken, then the same text as the draft. Removed at once. */
const TAKEN_KEY = "caisse_cart_taken_at";
/** A browser brings its windows back together, and each of them takes the cart of the device. */
const TOGETHER_MS = 60_000;

/** When this window took its cart from the device: among all windows, and since its page was opened. */
let taken = { turn: "", at: -TOGETHER_MS };

/** What this window's cart was last saved as. */
let latest: CartDraft | null = null;

/** What this window's register held when training began. It goes wherever the cart goes. */
let beforeTraining: unknown = null;

export const heldBeforeTraining = (): unknown => beforeTraining;

/** Written with the next change of the cart. */
export const holdForTraining = (held: unknown): void => {
  beforeTraining = held;
};

const withHeld = (draft: CartDraft): CartDraft => (beforeTraining === null ? draft : { ...draft, beforeTraining });

// Each window goes on with its own cart after a reload, whichever of them wrote to the device last.
globalThis.addEventListener?.("pagehide", () => latest && windowStorage.put(DRAFT_KEY, storedJson(latest)));
// Shown again out of the browser's memory, the page still has its cart.
globalThis.addEventListener?.("pageshow", ({ persisted }) => persisted && windowStorage.take(DRAFT_KEY));

/** The cart that another window has taken from this one. */
let takenId = "";

/** Whether the cart goes on in another window: nobody has left it. */
export const isCartTaken = (cartId: string): boolean => cartId === takenId;

const takenCallbacks: Array<() => void> = [];

/** Calls back when another window has opened with this window's cart: in both of them it would be sold twice. */
export const onCartTaken = (callback: () => void): void => void takenCallbacks.push(callback);

globalThis.addEventListener?.("storage", ({ key, newValue }) => {
  const isEmpty = !latest || (latest.items.length === 0 && beforeTraining === null);
  if (key !== TAKEN_KEY || newValue === null || isEmpty) return;

  const [turn = ""] = newValue.split(" ", 1);
  // Of two that took it together the later one has it: each would empty itself for the other.
  const isLaterHere = performance.now() - taken.at < TOGETHER_MS && taken.turn > turn;
  if (isLaterHere || newValue.slice(turn.length + 1) !== storedJson(latest)) return;

  takenId = latest?.id ?? "";
  latest = EMPTY_DRAFT;
  beforeTraining = null;
  for (const callback of takenCallbacks) callback();
});

/** The draft on the device may be the cart of another window, which hears that it is here now. */
function takeDeviceDraft(): string | null {
  const text = storage.get(DRAFT_KEY);

  if (text !== null && windowRole === "till") {
    taken = { turn: `${Date.now()}-${uuid()}`, at: performance.now() };
    storage.set(TAKEN_KEY, `${taken.turn} ${text}`);
    storage.remove(TAKEN_KEY);
  }

  return text;
}

export function loadCartDraft(): CartDraft {
  let draft: Record<string, unknown> = {};

  try {
    draft = asRecord(JSON.parse(windowStorage.take(DRAFT_KEY) ?? takeDeviceDraft() ?? "{}"));
  } catch (error) {
    console.error("[CartStore] Unreadable draft", error);
  }

  const items = parseItems(draft.items ?? storage.getJson(ITEMS_KEY));
  beforeTraining = draft.beforeTraining ?? null;
  const loaded: CartDraft = {
    items,
    // The lines alone have no name.
    id: asText(draft.id) ?? (items.length > 0 ? uuid() : ""),
    kitchenNote: typeof draft.kitchenNote === "string" ? draft.kitchenNote : "",
    discount: isDiscount(draft.discount) ? draft.discount : null,
    tip: isAmount(draft.tip) ? draft.tip : 0,
    loyalty: isValidRedemption(draft.loyalty) ? draft.loyalty : null,
    customer: isCustomer(draft.customer) ? draft.customer : null,
    customerGroup: isGroup(draft.customerGroup) ? draft.customerGroup : null,
    delivery: isDelivery(draft.delivery) ? draft.delivery : NO_DELIVERY,
    editedOrder: isEditedOrder(draft.editedOrder) ? draft.editedOrder : null,
    split: isSplit(draft.split) ? draft.split : null,
    ...(isCreditNote(draft.creditNote) ? { creditNote: draft.creditNote } : {}),
  };

  latest = withHeld(loaded);
  return loaded;
}

/**
 * Guests have paid for the cart that the device keeps, and it is another window's: after a power cut nothing else would
 * tell of their money. This window's own cart, for which nobody has paid, stays in its memory meanwhile.
 */
function isPaidElsewhere(own: readonly string[]): boolean {
  const text = storage.get(DRAFT_KEY);
  // Read at every tap: most carts are not shared by guests.
  if (!text?.includes('"split":{')) return false;

  const { id, split, beforeTraining: practice } = asRecord(storage.getJson(DRAFT_KEY));
  const hasMoney = isSplit(split) && split.payments.length + split.legs.length > 0;
  return hasMoney && !practice && typeof id === "string" && !own.includes(id);
}

/** A changed line is a new record: the others of a long cart are not written out again at each tap. */
const lineTexts = new WeakMap<CartLine, string>();

function lineText(line: CartLine): string {
  const text = lineTexts.get(line) ?? storedJson(line);
  lineTexts.set(line, text);
  return text;
}

export const draftOf = ({
  items,
  id,
  kitchenNote,
  discount,
  tip,
  loyalty,
  customer,
  customerGroup,
  delivery,
  editedOrder,
  split,
  creditNote,
}: CartDraft): CartDraft => ({
  items,
  id,
  kitchenNote,
  discount,
  tip,
  loyalty,
  customer,
  customerGroup,
  delivery,
  editedOrder,
  split,
  ...(split && creditNote ? { creditNote } : {}),
});

/** All of the cart, for when it is set aside: its customer is at the till, and was told what it costs. */
export const wholeCartOf = (cart: CartState): CartState => {
  const { guestName, creditNote, lockedLoyaltyDiscount } = cart;
  return { ...draftOf(cart), guestName, creditNote, lockedLoyaltyDiscount };
};

export function saveCartDraft(cart: CartDraft): void {
  const draft = withHeld(draftOf(cart));
  const own = [draft.id, latest?.id ?? ""];
  latest = draft;
  if (!draft.split && isPaidElsewhere(own)) return;

  const lines = `[${cart.items.map(lineText).join(",")}]`;
  const { items: _lines, ...order } = draft;
  // As `storedJson(draft)` writes it: the other windows compare the two.
  const saved = [
    storage.set(DRAFT_KEY, `{"items":${lines},${storedJson(order).slice(1)}`),
    storage.set(ITEMS_KEY, lines),
  ];

  if (saved.includes(false)) console.error("[CartStore] The cart could not be saved on this device");
}

export function removeCartDraft(): void {
  if (beforeTraining !== null) return saveCartDraft(EMPTY_DRAFT);

  const own = [latest?.id ?? ""];
  latest = EMPTY_DRAFT;
  if (isPaidElsewhere(own)) return;

  storage.remove(DRAFT_KEY);
  if (!storage.setJson(ITEMS_KEY, [])) console.error("[CartStore] The saved cart could not be emptied");
}
