import { useState } from "react";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { knowsAdditions } from "@/core/http/additions";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { savingOf } from "@/core/orders/discount";
import type { Order } from "@/core/orders/order";
import { readLatestOrders } from "@/core/orders/service/orderCaches";
import { fetchOrder, setOrderDiscount } from "@/core/orders/service/orderService";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { useLineDiscountRights } from "@/payments/discounts/useLineDiscountRights";
import { owedBefore } from "@/tables/otherTills/orderedElsewhere";
import { POSButton } from "@/ui/kit";
import { ordersStore } from "../ordersStore";

/** The percentage that the guests of this order have off what they ordered before it, where it has none. */
function missingOn(order: Order): number {
  if (order.discountAmount || savingOf(order) > 0) return 0;
  const before = owedBefore(order, readLatestOrders());
  const discounted = before.find(({ discountType, discountAmount }) => discountType === "percent" && discountAmount);
  return discounted?.discountValue ?? 0;
}

/**
 * Where only managers may discount, a plain server does not put a table's 10 % on what a waiter sends after the manager
 * has left: its guests were told less than the orders cost. No server says whether the 10 % were meant for one order
 * alone, so whoever collects decides.
 */
export function MissingDiscount({ orders }: { orders: readonly Order[] }) {
  const rights = useLineDiscountRights();
  const [isBusy, setBusy] = useState(false);
  const missing = orders.map((order) => ({ order, value: missingOn(order) })).filter(({ value }) => value > 0);
  if (!missing[0] || knowsAdditions()) return null;

  const apply = async () => {
    if (trainingGuard()) return;
    setBusy(true);

    try {
      for (const { order, value } of missing) {
        await setOrderDiscount(order.id, { type: "percent", value });
        ordersStore.getState().onOrderUpdated(await fetchOrder(order.id));
      }
    } catch (error) {
      toast(apiErrorMessage(error, tr("Erreur lors de la mise à jour")), "error");
    }

    setBusy(false);
  };

  const numbers = missing.map(({ order }) => `#${getDisplayOrderNumber(order)}`).join(", ");

  return (
    <div className="flex items-center justify-between gap-3 rounded-md bg-warning-solid/15 p-3 text-sm text-warning">
      <p>
        {tr("La remise de {{p0}} % n’est pas encore sur {{p1}}.", { p0: missing[0].value, p1: numbers })}{" "}
        {!rights.discount && tr("Quelqu'un qui en a le droit peut continuer avec son code.")}
      </p>
      {rights.discount && (
        <POSButton variant="secondary" disabled={isBusy} onClick={() => void apply()}>
          {tr("Appliquer")}
        </POSButton>
      )}
    </div>
  );
}
