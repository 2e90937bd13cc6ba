import { useState } from "react";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { adjustOrder, type OrderAdjustment } from "@/core/orders/orderService";
import { balanceOf } from "@/core/orders/owedFor";
import { tr } from "@/i18n";
import { isOlder } from "../../liveOrders";
import type { OrderEditDialogProps } from "./EditOrderItemsDialog";
import { findAdjustment } from "./lostEdit";
import { OrderItemsEditor } from "./OrderItemsEditor";
import { SettleAdjustment } from "./SettleAdjustment";

/** A colleague may collect the balance, or change the order once more, while it is on this screen. */
const asOfNow = (adjustment: OrderAdjustment, order: Order): OrderAdjustment =>
  adjustment.deltaKind === "TO_COLLECT" && order.due && isOlder(adjustment.order, order)
    ? { ...adjustment, order, delta: balanceOf(order) }
    : adjustment;

/** Changes a paid order, then settles what that costs more or less. */
export function AdjustOrderDialog({ order, onSaved, onClose }: OrderEditDialogProps) {
  const [adjustment, setAdjustment] = useState<OrderAdjustment>();
  if (adjustment)
    return <SettleAdjustment adjustment={asOfNow(adjustment, order)} onSettled={() => onSaved(adjustment.order)} />;

  return (
    <OrderItemsEditor
      order={order}
      onClose={onClose}
      send={(edit, key) => adjustOrder(order.id, edit, key)}
      recover={findAdjustment}
      onSaved={(saved) => {
        if (saved.deltaKind !== "NONE") {
          setAdjustment(saved);
          return;
        }

        toast(tr("Commande modifiee"), "success");
        onSaved(saved.order);
      }}
    />
  );
}
