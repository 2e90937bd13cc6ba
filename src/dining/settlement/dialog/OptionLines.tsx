import { isMoney } from "@/core/lib/money";
import { optionText } from "@/core/orders/texts/optionText";
import { formatMoney } from "@/i18n";

export interface ShownOption {
  name: string;
  price: number;
  removed?: boolean | null;
}

/** An option that makes a dish dearer. */
export const hasPricedOptions = (options: readonly ShownOption[] | undefined): boolean =>
  (options ?? []).some(({ price, removed }) => !removed && price > 0);

/** What was chosen with a dish, or left out of it. */
export const OptionLines = ({
  options,
  showPrices,
}: {
  options: readonly ShownOption[] | undefined;
  showPrices: boolean;
}) =>
  options && options.length > 0 ? (
    <span className="block text-xs text-muted">
      {options.map((option, index) => (
        <span key={index} className="block">
          {option.removed ? optionText(option) : `+ ${option.name}`}
          {showPrices && !option.removed && isMoney(option.price) && ` +${formatMoney(option.price)}`}
        </span>
      ))}
    </span>
  ) : null;
