import type { LineDiscount, SelectedOption } from "@/core/orders/order";

/** A line of a cart or table that may be discounted with others. */
export interface DiscountItem {
  id: string;
  name: string;
  quantity: number;
  paidQuantity: number;
  price: number;
  /** The unit price before the line's own discount. */
  originalPrice?: number;
  lineDiscount?: LineDiscount | null;
  selectedOptions?: readonly SelectedOption[];
  note?: string;
}

/** How many units of each chosen item. */
export type ItemSelection = Array<{ id: string; quantity: number }>;
