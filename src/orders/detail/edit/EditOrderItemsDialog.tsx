import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { updateOrderItems } from "@/core/orders/service/orderService";
import { tr } from "@/i18n";
import { OrderItemsEditor } from "./OrderItemsEditor";

export interface OrderEditDialogProps {
  order: Order;
  onSaved: (order: Order) => void;
  onClose: () => void;
}

/** Changes an order that is not paid yet and that the register cannot take back. */
export function EditOrderItemsDialog({ order, onSaved, onClose }: OrderEditDialogProps) {
  return (
    <OrderItemsEditor
      order={order}
      onClose={onClose}
      send={(edit, key) => updateOrderItems(order.id, edit, key)}
      recover={(_before, changed) => changed}
      onSaved={(changed) => {
        toast(tr("Commande modifiee"), "success");
        onSaved(changed);
      }}
    />
  );
}
