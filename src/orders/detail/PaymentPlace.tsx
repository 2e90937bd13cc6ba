import { useState } from "react";
import type { Order } from "@/core/orders/order";
import { isChargedElsewhere, type OrderDue, stageOf } from "@/core/orders/orderActs";
import { owedFor } from "@/core/orders/owedFor";
import { getDeviceId } from "@/core/session/device";
import { tr } from "@/i18n";
import { useIsBeingPaid } from "@/payments/collect/taking";
import { payPlace } from "@/tables/otherTills/payPlace";
import { sessionOfOrder } from "@/tables/store/tableStore";
import { tableNameOf } from "@/tables/tableName";
import { useNow } from "@/ui/date/useNow";
import { POSButton } from "@/ui/kit";

/** Its guests may have paid a part already: what is open at a table is paid there, and the way leads to it. */
export function PaymentPlace({ payAt, onClose }: { payAt: NonNullable<OrderDue["payAt"]>; onClose: () => void }) {
  const [isOpening, setOpening] = useState(false);
  const { label, hint, open } = payPlace(payAt);

  const go = async () => {
    setOpening(true);
    const address = await open();
    setOpening(false);
    if (!address) return;
    window.location.hash = `#${address}`;
    onClose();
  };

  return (
    <section className="flex flex-col gap-3 rounded-md bg-surface-2 p-3">
      <p className="font-semibold">{hint}</p>
      <POSButton variant="action" disabled={isOpening} onClick={() => void go()}>
        {label}
      </POSButton>
    </section>
  );
}

/** Somebody pays it at this moment: until that has ended, the order stays as it is. */
export const PaymentElsewhere = ({ isHere }: { isHere: boolean }) => (
  <p role="status" className="rounded-md bg-warning-solid/15 p-3 font-semibold text-warning">
    {isHere ? tr("Paiement en cours") : tr("Paiement en cours sur une autre caisse")}
  </p>
);

/** The table at which an order is open. The server may not have heard yet of one that was opened here a moment ago. */
export function payAtOf(order: Order): OrderDue["payAt"] {
  const { payAt } = owedFor(order);
  if (payAt || order.paymentStatus === "SUCCEEDED" || order.status === "CANCELLED") return payAt;
  const tableId = sessionOfOrder(order.id)?.tableId;
  return tableId ? { tableId, tableName: tableNameOf(tableId) ?? "", deviceId: getDeviceId() } : undefined;
}

/** A till that died in the middle lets its order go by itself. */
const CHARGE_REDRAW_MS = 15_000;

/** Who has the money of an order in hand at this moment: its table, another till, or another part of this screen. */
export function useTakenElsewhere(order: Order, isPaidHere: boolean) {
  const now = useNow("server", CHARGE_REDRAW_MS, order.charging !== undefined);
  const isOnThisTill = useIsBeingPaid(order.id) && !isPaidHere && stageOf(order) !== "paid";
  const isUnderWay = isOnThisTill || isChargedElsewhere(order, getDeviceId(), now);
  return { payAt: payAtOf(order), isOnThisTill, isUnderWay };
}
