import { asList, asRecord, isRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import type { CustomerGroup, CustomerRef } from "@/customers/records";
import type { OrderDiscount } from "@/core/orders/order";
import { isValidRedemption, type LoyaltyRedemption } from "../pricing/loyalty";
import { type CartLine, dedupeCartIds } from "./cartLine";

/** "manual" when it was chosen by hand, "customer" when it came with the customer. */
export type CartCustomerGroup = CustomerGroup & { source: "manual" | "customer" };

/** The order whose lines are in the cart while it is rewritten. */
export interface EditedOrder {
  id: string;
  /** The lines with options that the menu no longer has: their quantity changes, their options do not. */
  unresolvedLines: string[];
}

/** The part of the cart that survives a restart. */
export interface CartDraft {
  items: CartLine[];
  kitchenNote: string;
  discount: OrderDiscount | null;
  tip: number;
  loyalty: LoyaltyRedemption | null;
  customer: CustomerRef | null;
  customerGroup: CartCustomerGroup | null;
  /** Kept with the lines: without it they would be sold as a second order. */
  editedOrder: EditedOrder | null;
}

const DRAFT_KEY = "caisse_cart_draft";
/** The lines alone, as earlier versions kept them. */
const ITEMS_KEY = "caisse_cart";

export const EMPTY_DRAFT: Readonly<CartDraft> = { items: [], kitchenNote: "", discount: null, tip: 0, loyalty: null, customer: null, customerGroup: null, editedOrder: null };

const isAmount = (value: unknown): value is number => typeof value === "number" && Number.isFinite(value) && value >= 0;

const isCartLine = (value: unknown): value is CartLine =>
  isRecord(value) && typeof value.cartId === "string" && typeof value.menuItemId === "string" && typeof value.name === "string" && isAmount(value.price) && isAmount(value.quantity) && value.quantity > 0;

const parseItems = (value: unknown): CartLine[] => dedupeCartIds(asList(value).filter(isCartLine));

const isDiscount = (value: unknown): value is OrderDiscount => isRecord(value) && (value.type === "percent" || value.type === "amount") && isAmount(value.value);

const isCustomer = (value: unknown): value is CustomerRef => isRecord(value) && typeof value.id === "string";

const isGroup = (value: unknown): value is CartCustomerGroup =>
  isRecord(value) && typeof value.id === "string" && isAmount(value.discountPercent) && Array.isArray(value.categoryIds) && Array.isArray(value.productIds);

const isEditedOrder = (value: unknown): value is EditedOrder => isRecord(value) && typeof value.id === "string" && Array.isArray(value.unresolvedLines);

export function loadCartDraft(): CartDraft {
  let draft: Record<string, unknown> = {};
  try {
    draft = asRecord(JSON.parse(storage.get(DRAFT_KEY) ?? "{}"));
  } catch (error) {
    console.error("[CartStore] Unreadable draft", error);
  }
  return {
    items: parseItems(draft.items ?? storage.getJson(ITEMS_KEY)),
    kitchenNote: typeof draft.kitchenNote === "string" ? draft.kitchenNote : "",
    discount: isDiscount(draft.discount) ? draft.discount : null,
    tip: isAmount(draft.tip) ? draft.tip : 0,
    loyalty: isValidRedemption(draft.loyalty) ? draft.loyalty : null,
    customer: isCustomer(draft.customer) ? draft.customer : null,
    customerGroup: isGroup(draft.customerGroup) ? draft.customerGroup : null,
    editedOrder: isEditedOrder(draft.editedOrder) ? draft.editedOrder : null,
  };
}

export function saveCartDraft({ items, kitchenNote, discount, tip, loyalty, customer, customerGroup, editedOrder }: CartDraft): void {
  const draft: CartDraft = { items, kitchenNote, discount, tip, loyalty, customer, customerGroup, editedOrder };
  const saved = [storage.setJson(DRAFT_KEY, draft), storage.setJson(ITEMS_KEY, items)];
  if (saved.includes(false)) console.error("[CartStore] The cart could not be saved on this device");
}

export function removeCartDraft(): void {
  storage.remove(DRAFT_KEY);
  if (!storage.setJson(ITEMS_KEY, [])) console.error("[CartStore] The saved cart could not be emptied");
}
