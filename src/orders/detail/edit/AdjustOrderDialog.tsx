import { useState } from "react";
import { toast } from "@/core/notify/notifStore";
import { adjustOrder, type OrderAdjustment } from "@/core/orders/orderService";
import { tr } from "@/i18n";
import type { OrderEditDialogProps } from "./EditOrderItemsDialog";
import { findAdjustment } from "./lostEdit";
import { OrderItemsEditor } from "./OrderItemsEditor";
import { SettleAdjustment } from "./SettleAdjustment";

/** Changes a paid order, then settles what that costs more or less. */
export function AdjustOrderDialog({ order, onSaved, onClose }: OrderEditDialogProps) {
  const [adjustment, setAdjustment] = useState<OrderAdjustment>();
  if (adjustment) return <SettleAdjustment adjustment={adjustment} onSettled={() => onSaved(adjustment.order)} />;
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
