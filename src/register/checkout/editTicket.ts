import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import type { Order } from "@/core/orders/order";
import { isUnpaidKitchenOrder } from "@/core/orders/classifyOrders";
import { buildKitchenModificationLines } from "@/kitchen/tickets/modificationLines";
import { readTableNote } from "@/tables/tableNote";
import { loadKitchenChanges } from "../lazyParts";

/** Tells the kitchen what has changed in an order that it is already preparing. */
export function printEditModificationTicket(previous: Order, updated: Order): void {
  if (!isUnpaidKitchenOrder(previous)) return;
  const lines = buildKitchenModificationLines(previous.items, updated.items);
  if (lines.length === 0) return;
  const { tableName } = readTableNote(previous.kitchenNote);
  const label = `${tableName ? `Table ${tableName} · ` : ""}#${getDisplayOrderNumber(updated)}`;
  loadKitchenChanges()
    .then(({ printKitchenModification }) => printKitchenModification(updated, lines, label))
    .catch((error: unknown) => reportError("ManualOrderPage:printEditTicket", error));
}
