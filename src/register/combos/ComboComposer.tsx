import type { Combo } from "@/core/menu/menu";
import type { ComboChoice } from "@/core/orders/orderRequest";

export interface ComboComposerProps {
  combo: Combo;
  onConfirm: (selections: ComboChoice[], price: number) => void;
  onClose: () => void;
}

export function ComboComposer({ combo }: ComboComposerProps) {
  return <div>{combo.name}</div>;
}
