import { uuid } from "@/core/lib/ids";
import { isSameAmount, round2 } from "@/core/lib/money";
import { applyDiscount } from "@/core/orders/discount";
import { optionsKey } from "@/core/orders/optionKey";
import { CUSTOM_ITEM_PREFIX, type LineDiscount, type SelectedOption } from "@/core/orders/order";
import type { ComboChoice } from "@/core/orders/service/orderRequest";

/** One line of the register's cart. */
export interface CartLine {
  /** Unique within the cart. */
  cartId: string;
  /** The product, the combo, or for a free-text line the line's own id. */
  menuItemId: string;
  name: string;
  /** The unit price before the line's discount: options, quantity tier and service mode are in it. */
  price: number;
  quantity: number;
  image: string | null;
  selectedOptions?: SelectedOption[];
  /** "customer" for a line that the customer added on the customer display. */
  addedBy?: string;
  comboMenuId?: string;
  comboSelections?: ComboChoice[];
  comboName?: string;
  note?: string;
  isHeld?: boolean;
  holdDelayMinutes?: number | null;
  courseNumber?: number | null;
  lineDiscount?: LineDiscount;
  /** The part of `price` that the quantity tier added; negative for a cheaper tier. */
  tierDelta?: number;
  /** Sold while its product was not on offer: formulas take it, whatever is on offer by now. */
  isBeforeOffer?: boolean;
}

/** What a new product line is made of. */
export type NewCartItem = Pick<CartLine, "menuItemId" | "name" | "price" | "selectedOptions" | "addedBy"> & {
  image?: string | null;
};

/** What a line costs after its own discount, before formulas and discounts on the order. */
export const cartLineTotal = (line: { price: number; quantity: number; lineDiscount?: LineDiscount | null }): number =>
  round2(applyDiscount(line.price, line.lineDiscount) * line.quantity);

/** What the options of a line add to one unit. */
export const optionsPrice = (options: readonly { price: number }[] = []): number =>
  round2(options.reduce((sum, { price }) => sum + price, 0));

export const isFreeTextLine = (line: { menuItemId?: string | null }): boolean =>
  line.menuItemId?.startsWith(CUSTOM_ITEM_PREFIX) ?? false;

export const isComboLine = (line: { comboMenuId?: string | null }): boolean => Boolean(line.comboMenuId);

/** Two taps with the same key are the same thing to sell, whatever the order in which its options were chosen. */
export const cartKey = (menuItemId: string, options?: readonly SelectedOption[]): string =>
  options?.length ? `${menuItemId}:${optionsKey(options)}` : menuItemId;

export function uniqueCartId(id: string, lines: readonly { cartId: string }[]): string {
  const taken = new Set(lines.map((line) => line.cartId));
  let candidate = id;
  while (taken.has(candidate)) candidate = `${id}#${uuid().slice(0, 8)}`;
  return candidate;
}

/** Gives every line whose id was already seen an id of its own. */
export function dedupeCartIds(lines: readonly CartLine[]): CartLine[] {
  const kept: CartLine[] = [];

  for (const line of lines) {
    const cartId = uniqueCartId(line.cartId, kept);
    kept.push(cartId === line.cartId ? line : { ...line, cartId });
  }

  return kept;
}

/** Whether one more of this item may simply raise the line's quantity. */
export const isMergeableLine = (line: CartLine, item: NewCartItem): boolean =>
  !isComboLine(line) &&
  line.addedBy === item.addedBy &&
  cartKey(line.menuItemId, line.selectedOptions) === cartKey(item.menuItemId, item.selectedOptions) &&
  !line.note &&
  !line.lineDiscount &&
  !line.isHeld &&
  !line.courseNumber &&
  isSameAmount(line.price - (line.tierDelta ?? 0), item.price);
