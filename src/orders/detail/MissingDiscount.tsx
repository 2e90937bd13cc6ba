import { useEffect, useState } from "react";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { knowsAdditions } from "@/core/http/additions";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { savingOf } from "@/core/orders/discount";
import type { Order } from "@/core/orders/order";
import { heardOrders, readLatestOrders } from "@/core/orders/service/orderCaches";
import { fetchOrder, setOrderDiscount } from "@/core/orders/service/orderService";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { useLineDiscountRights } from "@/payments/discounts/useLineDiscountRights";
import { owedBefore } from "@/tables/otherTills/orderedElsewhere";
import { keepAim } from "@/ui/keyboard";
import { POSButton } from "@/ui/kit";
import { ordersStore } from "../ordersStore";

interface Missing {
  order: Order;
  percent: number;
}

/** The percentage that the guests of this order have off what they ordered before it, where it has none. */
function missingOn(order: Order): Missing[] {
  if (order.discountAmount || savingOf(order) > 0) return [];
  const before = owedBefore(order, readLatestOrders());
  const discounted = before.find(({ discountType, discountAmount }) => discountType === "percent" && discountAmount);
  return discounted?.discountValue ? [{ order, percent: discounted.discountValue }] : [];
}

function Offer({ missing }: { missing: readonly [Missing, ...Missing[]] }) {
  const { discount: mayGive } = useLineDiscountRights();
  const [isBusy, setBusy] = useState(false);
  // Once it is given, the ways to pay move up: whoever reaches for one of them books no other.
  useEffect(() => heardOrders.subscribe(() => keepAim(document.body)), []);

  const give = async () => {
    if (trainingGuard()) return;
    setBusy(true);

    try {
      for (const { order, percent } of missing) {
        await setOrderDiscount(order.id, { type: "percent", value: percent });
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
        {tr("La remise de {{p0}} % n’est pas encore sur {{p1}}.", { p0: missing[0].percent, p1: numbers })}{" "}
        {!mayGive && tr("Quelqu'un qui en a le droit peut continuer avec son code.")}
      </p>
      {mayGive && (
        <POSButton variant="secondary" disabled={isBusy} onClick={() => void give()}>
          {tr("Appliquer")}
        </POSButton>
      )}
    </div>
  );
}

/**
 * Where only managers may discount, a plain server does not put a table's 10 % on what a waiter sends after the manager
 * has left: its guests were told less than the orders cost. No server says whether the 10 % were meant for one order
 * alone, so whoever collects decides.
 */
export function MissingDiscount({ orders }: { orders: readonly Order[] }) {
  const [first, ...others] = knowsAdditions() ? [] : orders.flatMap(missingOn);
  return first && <Offer missing={[first, ...others]} />;
}
