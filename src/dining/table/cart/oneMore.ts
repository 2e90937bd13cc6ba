import { isSameJson } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { isOfColleague } from "@/payments/discounts/useLineDiscountRights";
import { type NewTableLine, unpaidQuantity } from "@/tables/rules/lines";
import type { TableLine } from "@/tables/store/tableData";
import { sessionOf, tableStore } from "@/tables/store/tableStore";

const isOffered = ({ lineDiscount, originalPrice, price }: TableLine): boolean =>
  isOfColleague(lineDiscount, originalPrice ?? price);

/** One of the same at its price. */
const soldAlike = (line: TableLine): NewTableLine => ({
  menuItemId: line.menuItemId,
  name: line.name,
  price: round2((line.originalPrice ?? line.price) - (line.tierDelta ?? 0)),
  quantity: 1,
  ...(line.selectedOptions ? { selectedOptions: line.selectedOptions } : {}),
  ...(line.note ? { note: line.note } : {}),
  ...(line.isHeld ? { isHeld: true } : {}),
  ...(line.wantedIn ? { wantedIn: line.wantedIn, wanted: line.wanted } : {}),
});

/** What was added of an offered dish since, at its price. */
function soldSince(tableId: string, line: TableLine): TableLine | undefined {
  const items = sessionOf(tableId)?.items ?? [];

  return items
    .slice(items.findIndex(({ id }) => id === line.id))
    .find((other) => !other.sent && !other.lineDiscount && isSameJson(soldAlike(other), soldAlike(line)));
}

/** Nobody gives another one away in the name of the colleague who has offered this one: it is sold, on its own line. */
export function addOneMore(tableId: string, line: TableLine): void {
  const { updateItemQty, addLinesToTable } = tableStore.getState();
  const more = isOffered(line) ? soldSince(tableId, line) : line;
  if (more) updateItemQty(tableId, more.id, 1);
  else addLinesToTable(tableId, [soldAlike(line)]);
}

/** Whoever pressed once too often takes that one back, and not the one that was offered. */
export function takeOneLess(tableId: string, line: TableLine): void {
  const { updateItemQty, removeItem } = tableStore.getState();
  const less = (isOffered(line) && soldSince(tableId, line)) || line;
  if (unpaidQuantity(less) > 1) updateItemQty(tableId, less.id, -1);
  else removeItem(tableId, less.id);
}
