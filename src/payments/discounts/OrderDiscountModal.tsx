import type { LineDiscount, OrderDiscount } from "@/core/orders/order";
import type { DiscountItem, ItemSelection } from "./discountItems";

export interface OrderDiscountModalProps {
  current?: OrderDiscount | null;
  /** The most that an amount may take off. */
  total: number;
  onApply: (discount: OrderDiscount | null) => void;
  onClose: () => void;
  /** With `onApplyItems`: single items may be discounted instead of the whole. */
  items?: readonly DiscountItem[];
  itemsBusy?: boolean;
  onApplyItems?: (selection: ItemSelection, discount: LineDiscount | null) => void;
  title?: string;
  wholeLabel?: string;
}

export function OrderDiscountModal(_props: OrderDiscountModalProps) {
  return null;
}
