import type { Product } from "@/core/menu/menu";
import type { SelectedOption } from "@/core/orders/order";
import type { OptionSelectionMap } from "../pricing/options";

export interface OptionsSelectionReport {
  selected: OptionSelectionMap;
  activeGroupId: string | null;
  totalPrice: number;
}

export interface OptionsModalProps {
  /** At the price it is sold for now. */
  item: Product;
  /** The options of the line under edit. */
  initialSelectedOptions?: readonly SelectedOption[];
  onConfirm: (options: SelectedOption[], unitPrice: number) => void;
  onClose: () => void;
  /** Hears of every change, and of the end with nothing. */
  onSelectionChange?: (report?: OptionsSelectionReport) => void;
  confirmLabel?: string;
}

export function OptionsModal({ item }: OptionsModalProps) {
  return <div>{item.name}</div>;
}
