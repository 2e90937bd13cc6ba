/*
 * Turns a table's lines into one server order and then brings the till in step with it. The
 * request is shaped from the lines and the table's session and posted under an idempotency key
 * that repeats share; the id in the answer is then written to the table store. After that come the
 * formulas, the ticket and the kitchen status. Until the server has answered, a failure ends the
 * send with null; from then on the order stands and is returned even when its status could not be
 * changed.
 */
import { updateKdsStatus } from "@/core/adminQueue/adminMutations";
import { businessStore } from "@/core/business/businessStore";
import { reportError } from "@/core/errors/reportError";
import { failedAnswer } from "@/core/http/failedAnswer";
import { asText } from "@/core/lib/json";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import type { RegisterOrderInput } from "@/core/orders/orderRequest";
import { createOrder, reapplyFormulas } from "@/core/orders/orderService";
import { getDeviceId } from "@/core/session/device";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { keepKitchenPrint } from "@/printing/service/interruptedPrints";
import { printTableKitchenTicket } from "@/printing/service/tableKitchenPrints";
import { formulasStore } from "@/register/formulas/formulasStore";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { buildKitchenIdempotencyKey, isNoResponseError, KITCHEN_SEND_MAX_ATTEMPTS } from "./kitchenSendKey";

export interface TableSendRequest {
  tableId: string;
  tableName: string;
  restaurantId: string;
  items: readonly TableLine[];
  customer?: TableSession["customer"];
  kitchenNote?: string | null;
}

/** The shared floor plan's table, once the server knows it. */
function orderTable(tableId: string, session: TableSession | undefined): Pick<RegisterOrderInput, "table"> {
  // With the feature off, or while the table or its session is missing or not yet synced, the
  // order goes out without a table field.
  const table = tableStore.getState().tables.find(({ id }) => id === tableId);
  if (!businessStore.getState().features.sharedFloorPlan || !table || table.pendingSync || !session) return {};
  return { table: { id: tableId, openedAt: session.openedAt, deviceId: getDeviceId(), covers: session.couverts } };
}

function orderInput({ tableId, restaurantId, items, customer, kitchenNote }: TableSendRequest): RegisterOrderInput {
  const session = tableStore.getState().sessions[tableId];
  // The last bill in the list takes the order: of two bills it is the second, and without bills
  // the field is left out.
  const billId = session?.externalBillIds?.at(-1);
  const note = kitchenNote?.trim();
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
    })),
    idempotencyKey: buildKitchenIdempotencyKey(tableId, items),
    ...(customer?.id ? { customerId: customer.id } : {}),
    ...(customer?.name ? { customerName: customer.name } : {}),
    ...(customer?.phone ? { customerPhone: customer.phone } : {}),
    ...(note ? { kitchenNote: note } : {}),
    ...(billId ? { externalTableBillId: billId } : {}),
    ...orderTable(tableId, session),
  };
}

/**
 * Repeats at once and without a pause, but only when no answer came: a refusal is thrown straight
 * away, and so is whatever error the last attempt ends with. The input is not rebuilt in between,
 * so each repeat carries the same idempotency key.
 */
async function postOrder(input: RegisterOrderInput): Promise<Order> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return (await createOrder(input)).order;
    } catch (error) {
      if (attempt >= KITCHEN_SEND_MAX_ATTEMPTS || !isNoResponseError(error)) throw error;
    }
  }
}

/** The deals of a table hold over everything that it ordered. */
function reapplyTableFormulas(tableId: string, orderId: string): void {
  if (formulasStore.getState().formulas.length === 0) return;
  const session = tableStore.getState().sessions[tableId];
  // Read afresh from the store, after the lines were marked as sent. When the session lists no
  // orders, the new one stands alone.
  const orderIds = session?.backendOrderIds?.length ? session.backendOrderIds : [orderId];
  reapplyFormulas(orderIds, Boolean(session?.discount)).catch((error: unknown) => console.error("[tableKitchen] formulas", error));
}

/**
 * Sends a table's lines to the kitchen as one order of the server. Never fails: the outcome is told on the screen,
 * and lines that were not sent stay to be sent again.
 */
export async function sendTableItemsToKitchen(request: TableSendRequest): Promise<Order | null> {
  const { tableId, tableName, items } = request;
  if (items.length === 0 || trainingGuard()) return null;
  const { addNotif } = notifStore.getState();

  let order: Order;
  try {
    order = await postOrder(orderInput(request));
  } catch (error) {
    console.error("[tableKitchen] send error", error);
    // A refusal is shown in the server's own words; without a text in the answer the general
    // message takes its place.
    const reason = asText(failedAnswer(error).body.message);
    addNotif(reason ? tr("Envoi en cuisine refusé : {{p0}}", { p0: reason }) : tr("Erreur lors de l'envoi en cuisine"), "error");
    return null;
  }

  // sessions is the state from before the marking, and the covers on the ticket are read from it.
  const { markSentToKitchen, sessions } = tableStore.getState();
  markSentToKitchen(
    tableId,
    order.id,
    items.map(({ id, quantity }) => ({ id, quantity })),
  );
  reapplyTableFormulas(tableId, order.id);
  // Not awaited, so that a slow printer holds up neither the kitchen status nor the caller.
  void keepKitchenPrint(order, () => printTableKitchenTicket({ ...order, covers: sessions[tableId]?.couverts }, tableName));
  try {
    await updateKdsStatus(order.id, "PREPARING");
    addNotif(tr("{{p0}} : envoyé en cuisine", { p0: tableName }), "success", { link: `/tables/${tableId}` });
  } catch (error) {
    // The order exists by now. Giving null here would make a sent order look unsent.
    reportError("tableKitchen:status", error);
    addNotif(tr("Commande creee mais pas encore affichee en cuisine : verifiez l'ecran cuisine"), "error");
  }
  return order;
}
