import type { SelectedOption } from "@/core/orders/order";

export interface CartPanelProps {
  onPay: () => void;
  /** A payment is running. */
  isProcessing: boolean;
  /** Reopens the options picker on a line. */
  onEditItem: (cartId: string, menuItemId: string, selectedOptions: SelectedOption[]) => void;
  canEditItemOptions: (menuItemId: string, cartId: string) => boolean;
  onShowItemInfo: (menuItemId: string) => void;
  onOpenDeliveryModal: () => void;
}

export function CartPanel(_props: CartPanelProps) {
  return null;
}
