import { tr } from "@/i18n";
import type { SelectedOption } from "../order";
import { leftOutName } from "./leftOutName";

/** What a chosen option is called. */
export const optionText = ({ name, removed }: Pick<SelectedOption, "name" | "removed">): string =>
  removed ? tr("Sans {{p0}}", { p0: leftOutName(name) }) : name;

export const optionSummaryText = (
  options: ReadonlyArray<Pick<SelectedOption, "name" | "removed">> | undefined,
): string => (options ?? []).map(optionText).join(", ");
