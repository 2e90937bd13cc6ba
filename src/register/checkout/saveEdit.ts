import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { fullEditOrder } from "@/core/orders/orderService";
import { trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { editingOrderStore } from "@/orders/editingOrderStore";
import { checkoutStore } from "./checkoutStore";
import { printEditModificationTicket } from "./editTicket";
import { buildRegisterOrderPayload } from "./sale";

/** Writes the edited order back and leaves its payment for later. True when the page may leave the edit. */
export async function saveEditWithoutPayment(): Promise<boolean> {
  const { editingOrder } = editingOrderStore.getState();
  const { isSavingEdit, isProcessing } = checkoutStore.getState();
  if (!editingOrder || isSavingEdit || isProcessing) return false;
  if (trainingModeStore.getState().isTraining) {
    toast(tr("[FORMATION] Commande simulee"), "info");
    return true;
  }
  const built = buildRegisterOrderPayload();
  if ("error" in built) {
    toast(built.error, "error");
    return false;
  }
  checkoutStore.setState({ isSavingEdit: true });
  try {
    const { order } = await fullEditOrder(editingOrder.id, built.orderPayload);
    printEditModificationTicket(editingOrder, order);
    toast(tr("Commande #{{p0}} modifiée", { p0: getDisplayOrderNumber(order) }), "success");
    return true;
  } catch (error) {
    reportError("manualOrder:saveEdit", error);
    toast(tr("Modification refusée par le serveur"), "error");
    return false;
  } finally {
    checkoutStore.setState({ isSavingEdit: false });
  }
}
