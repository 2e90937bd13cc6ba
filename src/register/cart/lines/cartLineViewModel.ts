import type { SelectedOption } from "@/core/orders/order";
import { optionSummaryText } from "@/core/orders/texts/optionText";
import { isComboLine, isFreeTextLine } from "@/pricing/cartLine";

/** What the label of a cart or table line is made from. */
export interface LabelledLine {
  menuItemId: string;
  name: string;
  comboMenuId?: string | null;
  selectedOptions?: ReadonlyArray<Pick<SelectedOption, "name" | "removed">>;
}

export interface CartLineView {
  isCombo: boolean;
  /** A free item typed at the till. */
  isCustom: boolean;
  canEditOptions: boolean;
  fallbackInitial: string;
  optionsLabel: string | null;
}

export function cartLineViewModel(
  line: LabelledLine,
  { hasEditHandler, hasEditableOptions }: { hasEditHandler: boolean; hasEditableOptions: boolean },
): CartLineView {
  const isCombo = isComboLine(line);
  const isCustom = isFreeTextLine(line);
  const [initial] = line.name;

  return {
    isCombo,
    isCustom,
    canEditOptions: hasEditHandler && hasEditableOptions && !isCombo && !isCustom,
    fallbackInitial: initial?.toUpperCase() ?? "?",
    optionsLabel: optionSummaryText(line.selectedOptions) || null,
  };
}
