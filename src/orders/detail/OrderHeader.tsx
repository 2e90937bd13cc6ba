import type { ReactNode } from "react";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { orderStatusBorderClass } from "@/core/business/orderStatus";
import type { Order } from "@/core/orders/order";
import { isDeferredUnpaid } from "@/core/orders/orderCapabilities";
import { formatTime, tr } from "@/i18n";
import { tableLabel } from "@/tables/tableName";
import { tableOfOrder } from "@/tables/tableOfOrder";
import { CloseButton, cn, ds } from "@/ui/kit";
import { paidWays } from "../money/paidWays";
import { OrderStatusBadge } from "./OrderStatusBadge";

interface PanelHeaderProps {
  title: string;
  about: string;
  className: string;
  badge: ReactNode;
  onClose: () => void;
}

export const PanelHeader = ({ title, about, className, badge, onClose }: PanelHeaderProps) => (
  <header className={cn("flex shrink-0 items-center gap-2 border-b py-2 ps-4 pe-2", className)}>
    <div className="min-w-0 flex-1">
      <h2 className={cn(ds.text.dialogTitle, "truncate")}>{title}</h2>
      <p className="truncate text-sm text-muted">{about}</p>
    </div>
    {badge}
    <CloseButton onClick={onClose} />
  </header>
);

export const OwedBadge = () => <span className={cn(ds.badge.base, ds.badge.warning)}>{tr("À régler")}</span>;

interface OrderHeaderProps {
  order: Order;
  /** Beside the caller's own content: says what is to be done with the order. */
  isCompact: boolean;
  onClose: () => void;
}

export function OrderHeader({ order, isCompact, onClose }: OrderHeaderProps) {
  const isOwed = isCompact && isDeferredUnpaid(order);
  const { tableName } = tableOfOrder(order);
  const number = [`#${getDisplayOrderNumber(order)}`, ...(tableName ? [tableLabel(tableName)] : [])].join(" · ");
  const task = isOwed ? tr("Régler la commande") : tr("Commande");
  const taken = [
    formatTime(order.createdAt),
    order.kioskName || tr("Manuel"),
    order.userName && (isCompact || !order.kioskName) ? tr("par {{p0}}", { p0: order.userName }) : "",
    ...paidWays(order).map(({ label }) => label),
  ];

  return (
    <PanelHeader
      title={isCompact ? `${task} ${number}` : number}
      about={taken.filter(Boolean).join(" · ")}
      className={isCompact ? "border-border" : cn("bg-surface-2", orderStatusBorderClass(order.status))}
      badge={isOwed ? <OwedBadge /> : <OrderStatusBadge {...order} />}
      onClose={onClose}
    />
  );
}
