import { formatDiscountLabel } from "@/core/orders/discount";
import type { LineDiscount, SelectedOption } from "@/core/orders/order";
import { optionText } from "@/core/orders/texts/optionText";
import { currencySymbol, tr } from "@/i18n";
import { DishNote } from "./DishNote";

interface DishDetailsProps {
  /** For a control that is named after the dish alone. */
  id?: string;
  options: ReadonlyArray<Pick<SelectedOption, "name" | "removed">> | undefined;
  note?: string | undefined;
  /** Where no price beside it tells of it. */
  discount?: LineDiscount | null | undefined;
}

/** What tells a dish from another of the same name, wherever somebody chooses among them. */
export function DishDetails({ id, options = [], note, discount }: DishDetailsProps) {
  const details = options.map(optionText);
  if (discount) details.push(tr(formatDiscountLabel(discount, { currency: currencySymbol() })));

  return (
    <span id={id} className="block text-sm font-normal wrap-anywhere empty:hidden">
      {details.join(" · ")}
      {note && <DishNote note={note} />}
    </span>
  );
}
