import { optionSummaryText } from "@/core/orders/texts/optionText";
import type { TableLine } from "@/tables/store/tableData";

/** What tells a line from another of the same name. */
export function LineDetails({ line: { selectedOptions, note } }: { line: TableLine }) {
  const details = [optionSummaryText(selectedOptions), note].filter(Boolean).join(" · ");
  return details ? <span className="block text-sm break-words">{details}</span> : null;
}
