import { tr } from "@/i18n";
import type { SelectedOption } from "../order";

/** What a chosen option is called. An ingredient left out may already carry its "Sans …", in either language. */
export function optionText({ name, removed }: Pick<SelectedOption, "name" | "removed">): string {
  const isWhole = ["Sans ", tr("Sans {{p0}}", { p0: "" })].some((beginning) => name.startsWith(beginning));
  return removed && !isWhole ? tr("Sans {{p0}}", { p0: name }) : name;
}

export const optionSummaryText = (
  options: ReadonlyArray<Pick<SelectedOption, "name" | "removed">> | undefined,
): string => (options ?? []).map(optionText).join(", ");
