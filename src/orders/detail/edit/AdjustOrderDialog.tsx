import { useState } from "react";
import { mayHaveBeenDone } from "@/core/http/failures";
import { toast } from "@/core/notify/notifStore";
import { expectBalance, keepBalance } from "@/core/orders/keptBalances";
import { isOlder, type Order } from "@/core/orders/order";
import { isPaid } from "@/core/orders/orderActs";
import { balanceOf } from "@/core/orders/owedFor";
import { adjustOrder, type OrderAdjustment, type OrderItemsEdit } from "@/core/orders/service/orderService";
import { tr } from "@/i18n";
import type { OrderEditDialogProps } from "./EditOrderItemsDialog";
import { findAdjustment } from "./lostEdit";
import { OrderItemsEditor } from "./OrderItemsEditor";
import { SettleAdjustment } from "./SettleAdjustment";

/** Somebody may collect the balance, or change the order once more, while it is on this screen. */
function asOfNow(adjustment: OrderAdjustment, live: Order): OrderAdjustment {
  if (adjustment.deltaKind !== "TO_COLLECT") return adjustment;
  const order = isOlder(adjustment.order, live) ? live : adjustment.order;
  return { ...adjustment, order, delta: balanceOf(order) };
}

async function adjust(before: Order, edit: OrderItemsEdit, key: string): Promise<OrderAdjustment> {
  const left = balanceOf(before);
  if (isPaid(before)) expectBalance(before);

  return adjustOrder(before.id, edit, key).catch((error: unknown) => {
    if (!mayHaveBeenDone(error)) keepBalance(before, left);
    throw error;
  });
}

/** Changes a paid order, then settles what that costs more or less. */
export function AdjustOrderDialog({ order, onSaved, onClose }: OrderEditDialogProps) {
  const [adjustment, setAdjustment] = useState<OrderAdjustment>();
  if (adjustment)
    return <SettleAdjustment adjustment={asOfNow(adjustment, order)} onSettled={() => onSaved(adjustment.order)} />;

  return (
    <OrderItemsEditor
      order={order}
      onClose={onClose}
      send={(edit, key, before) => adjust(before, edit, key)}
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
