import { getOrderStatusMeta } from "@/core/business/orderStatus";
import type { Order } from "@/core/orders/order";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

export function OrderStatusBadge({
  status,
  autoClosedAt,
  paymentStatus,
}: Pick<Order, "status" | "autoClosedAt" | "paymentStatus">) {
  if (status === "PENDING" && paymentStatus && paymentStatus !== "SUCCEEDED")
    return <span className={cn(ds.badge.base, ds.badge.warning)}>{tr("À régler")}</span>;
  if (status === "COMPLETED" && autoClosedAt)
    return (
      <span className={cn(ds.badge.base, getOrderStatusMeta("AWAITING_PAYMENT")?.className)}>
        {tr("Cloturee automatiquement")}
      </span>
    );
  const meta = getOrderStatusMeta(status);
  return <span className={cn(ds.badge.base, meta?.className ?? ds.badge.neutral)}>{meta?.label ?? status}</span>;
}
