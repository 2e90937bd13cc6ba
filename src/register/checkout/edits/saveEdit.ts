import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import { checkServerTotal, totalMismatchMessage } from "@/core/payments/paymentRules";
import { trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { checkoutStore } from "../checkoutStore";
import { clearSoldCart } from "../earlier/endedSales";
import { buildRegisterOrderPayload, takeSale } from "../sale";
import { withToldPrice } from "../toldPrice";
import { followColleague } from "./followColleague";
import { withTableDeals } from "./tableDealsOf";
import { writeEdit } from "./writeEdit";

/**
 * Writes the edited order back, takes it out of the register and leaves its payment for later. True when that is done.
 * What is tapped meanwhile belongs to the next order.
 */
export async function saveEditWithoutPayment(): Promise<boolean> {
  const { editingOrder } = editingOrderStore.getState();
  const { isSavingEdit, isProcessing } = checkoutStore.getState();
  if (!editingOrder || isSavingEdit || isProcessing) return false;

  const sale = takeSale("COUNTER");

  if (trainingModeStore.getState().isTraining) {
    clearSoldCart(sale);
    toast(tr("[FORMATION] Commande simulee"), "info");
    return true;
  }

  const built = buildRegisterOrderPayload(sale);

  if ("error" in built) {
    toast(built.error, "error");
    return false;
  }

  // Neither payment nor a second order may start from these lines before the answer.
  checkoutStore.setState({ isSavingEdit: true, isProcessing: true });

  try {
    const written = await withTableDeals(editingOrder, () => writeEdit(sale.cart, editingOrder, built.orderPayload));
    const order = await withToldPrice(written, sale, built.orderPayload);
    clearSoldCart(sale);
    const number = getDisplayOrderNumber(order);
    toast(tr("Commande #{{p0}} modifiée", { p0: number }), "success");
    // The customer was told the till's total, and would hear of another one only as they pay.
    const check = checkServerTotal({
      localTotal: sale.amounts.grandTotal,
      serverTotal: round2(order.totalAmount + sale.cart.tip),
    });

    if (!check.ok) toast(totalMismatchMessage(number, check), "warning");
    return true;
  } catch (error) {
    if (followColleague(error)) return false;
    reportError("manualOrder:saveEdit", error);
    toast(apiErrorMessage(error, tr("Modification refusée par le serveur")), "error");
    return false;
  } finally {
    checkoutStore.setState({ isSavingEdit: false, isProcessing: false });
  }
}
