import { useState } from "react";
import { toast } from "@/core/notify/notifStore";
import { adjustOrder, type OrderAdjustment } from "@/core/orders/orderService";
import { tr } from "@/i18n";
import type { OrderEditDialogProps } from "./EditOrderItemsDialog";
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
      onSave={async (edit, key) => {
        const saved = await adjustOrder(order.id, edit, key);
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
