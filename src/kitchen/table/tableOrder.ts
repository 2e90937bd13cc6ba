import { OFFLINE_TEMP_PREFIX } from "@/core/adminQueue/tempIds";
import { businessStore } from "@/core/business/businessStore";
import { numberOfDay } from "@/core/business/displayOrderNumber";
import { knowsAdditions } from "@/core/http/additions";
import { retry } from "@/core/lib/retry";
import { CUSTOM_ITEM_PREFIX, type Order, type OrderItem } from "@/core/orders/order";
import { readUnpaidOrders } from "@/core/orders/service/orderCaches";
import type { RegisterOrderInput } from "@/core/orders/service/orderRequest";
import { createOrder } from "@/core/orders/service/orderService";
import { tableNote } from "@/core/orders/texts/tableNote";
import { authStore } from "@/core/session/authStore";
import { getDeviceId } from "@/core/session/device";
import { customerOrderFields } from "@/tables/rules/customer";
import { joinOrderNotes } from "@/tables/rules/lines";
import { unpaidOrderIds } from "@/tables/rules/money";
import { isPreparedAlike } from "@/tables/rules/orderLines";
import { isSameDish, type SentQuantity } from "@/tables/rules/sentLines";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { isNoResponseError, KITCHEN_SEND_MAX_ATTEMPTS } from "./kitchenSendKey";
import { keyOf, type OpenSend, tableOf } from "./tableSends";

/** The shared floor plan's table, once the server knows it. */
function orderTable(tableId: string, session: TableSession | undefined): Pick<RegisterOrderInput, "table"> {
  const table = tableStore.getState().tables.find(({ id }) => id === tableId);
  if (!businessStore.getState().features.sharedFloorPlan || !table || table.pendingSync || !session) return {};
  return { table: { id: tableId, openedAt: session.openedAt, deviceId: getDeviceId(), covers: session.couverts } };
}

/**
 * What these guests owe already, by its numbers. Else no other till could tell them from who sat there before: no
 * server changes what an order says of its table, though its guests have left it for another.
 */
function formerOrders(session: TableSession | undefined): string[] {
  if (!session || knowsAdditions()) return [];
  const unpaid = unpaidOrderIds(session);
  return readUnpaidOrders().flatMap((order) => (unpaid.includes(order.id) ? [numberOfDay(order)] : []));
}

export function tableOrderInput(send: OpenSend): RegisterOrderInput {
  const { restaurantId, pressed: items, customer, kitchenNote, tableName } = send;
  const tableId = tableOf(send);
  const session = tableStore.getState().sessions[tableId];
  const billId = session?.externalBillIds?.at(-1);
  const { posId } = authStore.getState();
  const said = joinOrderNotes([kitchenNote, ...items.map(({ orderNote }) => orderNote)]);
  const note = tableName ? tableNote(tableName, said, formerOrders(session)) : said;

  return {
    restaurantId,
    items: items.map((line) => ({
      menuItemId: line.menuItemId,
      name: line.name,
      price: line.originalPrice ?? line.price,
      quantity: line.quantity,
      ...(line.selectedOptions ? { selectedOptions: line.selectedOptions } : {}),
      ...(line.lineDiscount ? { lineDiscount: line.lineDiscount } : {}),
      ...(line.note?.trim() ? { note: line.note.trim() } : {}),
      ...(line.wantedIn ? { isHeld: true, holdDelayMinutes: line.wantedIn } : {}),
    })),
    // The key names the table that the lines were sent from, so that a repeat is recognised although the guests changed
    // tables.
    idempotencyKey: keyOf(send),
    ...customerOrderFields(customer),
    ...(note ? { kitchenNote: note } : {}),
    ...(billId ? { externalTableBillId: billId } : {}),
    ...(tableName ? { tableName } : {}),
    // Else a till with a name would number its tables apart from its counter.
    ...(posId ? { posId } : {}),
    ...orderTable(tableId, session),
  };
}

/** `isQuiet`: the till sends it by itself, and will again in some seconds. */
export const postTableOrder = async (input: RegisterOrderInput, isQuiet: boolean): Promise<Order> =>
  (
    await retry(() => createOrder(input), {
      attempts: isQuiet ? 1 : KITCHEN_SEND_MAX_ATTEMPTS,
      delayMs: () => 0,
      isWorthIt: isNoResponseError,
    })
  ).order;

/**
 * The lines of a send as the table has them by now, in the quantities that it began with: those make its key. What is
 * said of a dish after a try without an answer is for the kitchen too.
 */
export function linesByNow(send: OpenSend): TableLine[] {
  const lines = tableStore.getState().sessions[tableOf(send)]?.items ?? [];

  return send.items.map((line) => {
    const now = lines.find(({ id, sent }) => id === line.id && !sent);
    // At another price a free-price dish is something else, and the server refuses that under the same key.
    const isOther = line.menuItemId.startsWith(CUSTOM_ITEM_PREFIX) && now?.price !== line.price;
    return now && !isOther ? { ...now, quantity: line.quantity } : line;
  });
}

/** A repeat may get the order of an earlier try for an answer, with the dish as it was then. */
function dishOrdered(line: TableLine, first: TableLine | undefined, answered: OrderItem | undefined): TableLine {
  if (!first || isSameDish(line, first)) return line;
  const { type, value } = answered?.lineDiscount ?? {};
  const isDiscountedAlike = type === line.lineDiscount?.type && value === line.lineDiscount?.value;
  return answered && isDiscountedAlike && isPreparedAlike(line, answered) ? line : first;
}

/**
 * What was sent, each line with its counterpart in the order: products first, as they were posted. `first`: the lines
 * of the first try.
 */
export function sentQuantities(
  items: readonly TableLine[],
  order: Order,
  first: readonly TableLine[] = items,
): SentQuantity[] {
  const isCustom = ({ menuItemId }: { menuItemId: string }) => menuItemId.startsWith(CUSTOM_ITEM_PREFIX);
  const isMadeHere = ({ menuItemId }: TableLine) => menuItemId.startsWith(OFFLINE_TEMP_PREFIX);
  const posted = [...items.filter((line) => !isCustom(line)), ...items.filter(isCustom)];
  const isLineByLine =
    posted.length === order.items.length &&
    posted.every((line, index) => {
      const answered = order.items[index];

      return (
        answered?.quantity === line.quantity &&
        (isCustom(line) ? isCustom(answered) : isMadeHere(line) || answered.menuItemId === line.menuItemId)
      );
    });
  const orderedAt = order.pricedAt ?? order.createdAt;

  return posted.map((line, index) => {
    const answered = isLineByLine ? order.items[index] : undefined;
    const asked = first.find(({ id }) => id === line.id);
    const ordered = { ...dishOrdered(line, asked, answered), isHeld: asked?.isHeld ?? false };

    if (!answered) return { id: line.id, quantity: line.quantity, ordered, orderedAt };

    const { id: backendLineId, unitPrice: price, lineDiscount } = answered;

    return {
      id: line.id,
      quantity: line.quantity,
      ordered,
      orderedAt,
      backendLineId,
      isKeptBack: answered.isHeld,
      ...(isMadeHere(line) ? { menuItemId: answered.menuItemId } : {}),
      charged: { price, originalPrice: lineDiscount?.originalUnitPrice ?? price },
    };
  });
}
