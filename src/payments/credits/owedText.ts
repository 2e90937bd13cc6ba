import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { formatMoney, orUnknown, tr } from "@/i18n";
import type { OwedElsewhere } from "./useOwedElsewhere";

/** "#1, #2, Karim": what was ordered, and by whom. */
export const orderedText = ({ orders }: Pick<OwedElsewhere, "orders">): string =>
  [
    ...orders.map((order) => `#${getDisplayOrderNumber(order)}`),
    ...new Set(orders.flatMap(({ userName }) => userName ?? [])),
  ].join(", ");

/** For whoever opens the table all the same: its guests would have a second bill that nobody gives them. */
export const owedText = (table: OwedElsewhere): string =>
  tr("Aussi à régler : {{p0}} ({{p1}})", { p0: orUnknown(table.left, formatMoney), p1: orderedText(table) });
