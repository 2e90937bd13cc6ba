import { shortHash } from "@/core/lib/shortHash";
import { sentDiscount } from "@/core/orders/discount";
import { optionsKey } from "@/core/orders/optionKey";
import type { OrderItem, SelectedOption } from "@/core/orders/order";
import { updateOrderItems } from "@/core/orders/service/orderService";
import { noteSent } from "@/core/orders/service/saidDishes";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { tableNameOf } from "@/tables/tableName";
import { atBackendLine, itemNow, itemsAdded } from "./lineChange";

interface ReplacedLine {
  orderId: string;
  lineId?: string;
  isHeld?: boolean;
  /** What the server charges for one of them, before the line's discount. */
  price?: number;
}

/**
 * Has the server replace its line by one with other options, and gives where that stands now. Null when it is not
 * found, or holds other units too.
 */
export async function replaceTableLine(
  tableId: string,
  line: TableLine,
  selectedOptions: SelectedOption[],
): Promise<ReplacedLine | null> {
  const session = tableStore.getState().sessions[tableId];
  if (!session) return null;

  const { quantity, lineDiscount, pendingOptions } = line;
  const change = shortHash(optionsKey(selectedOptions));
  const productId = line.productId ?? line.menuItemId;
  const note = line.note?.trim();
  const added = {
    productId,
    quantity,
    selectedOptions,
    ...(lineDiscount ? { lineDiscount: sentDiscount(lineDiscount) } : {}),
    ours: {
      shownPrice: pendingOptions?.basePrice,
      ...(note ? { note } : {}),
      ...(line.isKeptBack ? { isHeld: true, holdDelayMinutes: line.wantedIn } : {}),
    },
  };
  const table = {
    name: tableNameOf(tableId),
    ...(line.backendLineId ? { seen: { quantity, lineDiscount: lineDiscount ?? null } } : {}),
  };

  const placeIn = (orderId: string, items: readonly OrderItem[]): ReplacedLine => {
    const replaced = items.findLast((item) => item.menuItemId === productId && item.quantity === quantity);
    if (!replaced) return { orderId };
    const { id: lineId, isHeld, unitPrice, lineDiscount } = replaced;
    return { orderId, lineId, isHeld, price: lineDiscount?.originalUnitPrice ?? unitPrice };
  };

  const done = await atBackendLine(session, line, quantity, {
    key: `table-options-${line.id}-${change}`,
    isWhole: true,
    write: async ({ orderId, lineId }) => {
      // The server's line has another id once this is done: until then it is the same change, however late it is made
      // again.
      const key = `table-options-${lineId}-${change}`;
      return placeIn(orderId, (await updateOrderItems(orderId, { remove: [lineId], add: [added] }, key, table)).items);
    },
    read: (before, order) => {
      const items = itemsAdded(before, order);
      const place = placeIn(order.id, items);
      if (!place.lineId || itemNow(before, order)) return undefined;

      noteSent({ items }, [{ productId, quantity, selectedOptions, note }]);
      return place;
    },
  });

  return done?.answer ?? null;
}
