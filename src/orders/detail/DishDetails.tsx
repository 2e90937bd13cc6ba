import type { SelectedOption } from "@/core/orders/order";
import { optionText } from "@/core/orders/texts/optionText";
import { DishNote } from "./DishNote";

interface DishDetailsProps {
  options: ReadonlyArray<Pick<SelectedOption, "name" | "removed">> | undefined;
  note?: string | undefined;
}

/** What tells a dish from another of the same name: its options, and what the customer has said of it. */
export const DishDetails = ({ options = [], note }: DishDetailsProps) => (
  <>
    {options.length > 0 && <span className="block text-xs text-muted">{options.map(optionText).join(" · ")}</span>}
    {note && <DishNote note={note} />}
  </>
);
