import type { LineDiscount } from "@/core/orders/order";

export interface LineDiscountModalProps {
  itemName: string;
  /** The unit price that the discount applies to. */
  unitPrice: number;
  quantity: number;
  current?: LineDiscount | null;
  /** The caller is applying: no second answer. */
  busy?: boolean;
  /** Offers the choice of how many units the discount covers. */
  partial?: boolean;
  /** `null` takes the present discount away. The quantity comes only when it is below the line's. */
  onApply: (discount: LineDiscount | null, quantity?: number) => void;
  onClose: () => void;
}

export function LineDiscountModal(_props: LineDiscountModalProps) {
  return null;
}
