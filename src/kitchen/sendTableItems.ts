import { updateKdsStatus } from "@/core/adminQueue/adminMutations";
import { businessStore } from "@/core/business/businessStore";
import { reportError } from "@/core/errors/reportError";
import { failedAnswer } from "@/core/http/failures";
import { asText } from "@/core/lib/json";
import { withWindowLock } from "@/core/lib/windowLock";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import type { RegisterOrderInput } from "@/core/orders/orderRequest";
import { createOrder, reapplyFormulas } from "@/core/orders/orderService";
import { authStore } from "@/core/session/authStore";
import { getDeviceId } from "@/core/session/device";
import { trainingGuard, trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { keepKitchenPrint } from "@/printing/service/interruptedPrints";
import { printTableKitchenTicket } from "./tableKitchenPrints";
import { formulasStore } from "@/pricing/formulasStore";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { buildKitchenIdempotencyKey, isNoResponseError, KITCHEN_SEND_MAX_ATTEMPTS } from "./kitchenSendKey";
import { abandonedTableSends, endTableSend, keepTableSend, leaveTableSend, LONGEST_SEND_MS, type TableSendRequest } from "./openTableSends";

/** The shared floor plan's table, once the server knows it. */
function orderTable(tableId: string, session: TableSession | undefined): Pick<RegisterOrderInput, "table"> {
  const table = tableStore.getState().tables.find(({ id }) => id === tableId);
  if (!businessStore.getState().features.sharedFloorPlan || !table || table.pendingSync || !session) return {};
  return { table: { id: tableId, openedAt: session.openedAt, deviceId: getDeviceId(), covers: session.couverts } };
}

function orderInput({ tableId, restaurantId, items, customer, kitchenNote }: TableSendRequest): RegisterOrderInput {
  const session = tableStore.getState().sessions[tableId];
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
async function reapplyTableFormulas(tableId: string, orderId: string): Promise<void> {
  if (formulasStore.getState().formulas.length === 0) return;
  const session = tableStore.getState().sessions[tableId];
  const orderIds = session?.backendOrderIds?.length ? session.backendOrderIds : [orderId];
  await reapplyFormulas(orderIds, Boolean(session?.discount)).catch((error: unknown) => console.error("[tableKitchen] formulas", error));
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
  keepTableSend(request);
  try {
    order = await postOrder(orderInput(request));
  } catch (error) {
    const isUnanswered = isNoResponseError(error);
    if (isUnanswered) leaveTableSend(request);
    else endTableSend(request);
    console.error("[tableKitchen] send error", error);
    const reason = asText(failedAnswer(error).body.message);
    addNotif(reason ? tr("Envoi en cuisine refusé : {{p0}}", { p0: reason }) : tr("Erreur lors de l'envoi en cuisine"), "error");
    if (isUnanswered) addNotif(tr("{{p0}} : les articles partiront en cuisine dès que le serveur répondra", { p0: tableName }), "info");
    return null;
  }

  const { markSentToKitchen, sessions } = tableStore.getState();
  markSentToKitchen(
    tableId,
    order.id,
    items.map(({ id, quantity }) => ({ id, quantity })),
  );
  void keepKitchenPrint(order, () => printTableKitchenTicket({ ...order, covers: sessions[tableId]?.couverts }, tableName));
  await startInKitchen({ ...request, orderId: order.id });
  return order;
}

/** What follows once the order is there. It stays written down until then: a page may go away in between. */
async function startInKitchen(request: TableSendRequest & { orderId: string }): Promise<void> {
  const { tableId, tableName, orderId } = request;
  const { addNotif } = notifStore.getState();
  keepTableSend(request);
  const deals = reapplyTableFormulas(tableId, orderId);
  try {
    await updateKdsStatus(orderId, "PREPARING");
    addNotif(tr("{{p0}} : envoyé en cuisine", { p0: tableName }), "success", { link: `/tables/${tableId}` });
  } catch (error) {
    reportError("tableKitchen:status", error);
    addNotif(tr("Commande creee mais pas encore affichee en cuisine : verifiez l'ecran cuisine"), "error");
  }
  void deals.then(() => endTableSend(request));
}

let nextLook: ReturnType<typeof setTimeout> | undefined;

/** Sends what no answer came for, or what a page left behind. Lines that went to the kitchen since stay out of it. */
export async function resumeTableSends(): Promise<void> {
  clearTimeout(nextLook);
  if (trainingModeStore.getState().isTraining) return;
  const restaurantId = authStore.getState().user?.restaurantId;
  // Two windows would each print the ticket.
  await withWindowLock("table_sends", async () => {
    for (const request of abandonedTableSends(restaurantId).free) {
      const { orderId } = request;
      if (orderId) {
        await startInKitchen({ ...request, orderId });
        continue;
      }
      const lines = tableStore.getState().sessions[request.tableId]?.items ?? [];
      const items = request.items.filter(({ id }) => lines.some((line) => line.id === id && !line.sent));
      endTableSend(request);
      await sendTableItemsToKitchen({ ...request, items });
    }
  });
  if (abandonedTableSends(restaurantId).isSomeBusy) nextLook = setTimeout(() => void resumeTableSends(), LONGEST_SEND_MS);
}
