import { askAdditions } from "@/core/http/client";
import { readFailure } from "@/core/http/failures";
import type { Order, OrderItem, SelectedOption } from "@/core/orders/order";
import { updateOrderItems } from "@/core/orders/orderService";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { tableNameOf } from "@/tables/tableName";
import { type BackendLine, resolveBackendLine } from "./backendLine";
import { changeFoundLine, itemNow, itemsAdded, type LineBefore } from "./lineChange";

/**
 * Has the server replace its line by one with other options, and gives where that stands now. Null when it is not
 * found, or holds other units too.
 */
export async function replaceTableLine(
  tableId: string,
  line: TableLine,
  selectedOptions: SelectedOption[],
): Promise<{ orderId: string; lineId?: string; isHeld?: boolean } | null> {
  const session = tableStore.getState().sessions[tableId];
  if (!session) return null;
  const { quantity, lineDiscount } = line;
  const productId = line.productId ?? line.menuItemId;
  const note = line.note?.trim();
  const added = {
    productId,
    quantity,
    selectedOptions,
    ...(lineDiscount ? { lineDiscount } : {}),
    ...(note ? { note } : {}),
    ...(line.isKeptBack ? { isHeld: true } : {}),
  };
  const table = {
    name: tableNameOf(tableId),
    ...(line.backendLineId ? { seen: { quantity, lineDiscount: lineDiscount ?? null } } : {}),
  };

  const placeIn = (orderId: string, items: readonly OrderItem[]) => {
    const replaced = items.findLast((item) => item.menuItemId === productId && item.quantity === quantity);
    return { orderId, ...(replaced ? { lineId: replaced.id, isHeld: replaced.isHeld } : {}) };
  };

  // The server's line has another id once this is done: until then it is the same change, however late it is made
  // again.
  const replace = async ({ orderId, lineId }: BackendLine) =>
    placeIn(
      orderId,
      (
        await updateOrderItems(
          orderId,
          { remove: [lineId], add: [added] },
          `table-options-${lineId}-${optionKey(selectedOptions)}`,
          table,
        )
      ).items,
    );

  const find = async () => {
    const found = await resolveBackendLine(session, line, quantity);
    return found?.item.quantity === quantity ? found : null;
  };

  if (!(await askAdditions())) {
    const read = (before: LineBefore, order: Order) => {
      const place = placeIn(order.id, itemsAdded(before, order));
      return place.lineId && !itemNow(before, order) ? place : undefined;
    };

    return (
      (
        await changeFoundLine(find, {
          key: `table-options-${line.id}-${optionKey(selectedOptions)}`,
          write: replace,
          read,
        })
      )?.answer ?? null
    );
  }

  const { backendOrderId: orderId, backendLineId: lineId } = line;

  if (orderId && lineId) {
    // Where it is gone it may have been replaced already, and the answer lost: only the same request again tells.
    try {
      return await replace({ orderId, lineId });
    } catch (error) {
      const { kind, code } = readFailure(error);
      if (kind !== "refused" || code === "ORDER_CHANGED") throw error;
    }
  }

  const found = await find();
  return found && replace(found);
}

const optionKey = (options: readonly SelectedOption[]) =>
  options
    .map(({ id, removed }) => (removed ? `-${id}` : id))
    .sort()
    .join(",")
    .slice(0, 120);
