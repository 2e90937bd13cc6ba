import type { ReactNode } from "react";
import type { OrderColumns } from "@/core/orders/classifyOrders";
import type { Order } from "@/core/orders/order";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { boardDropAction } from "./boardColumns";
import { OrderCard } from "./OrderCard";
import type { DragPreview } from "./useOrderBoardDrag";

interface DropHint {
  dropPreview: ReactNode;
  /** The order that it stands before; at the end without one. */
  overOrderId: string | undefined;
}

const nothing = () => undefined;

/** What the column under a dragged card shows: where the card would go, or that it cannot go there. */
export function dropHintOf(
  order: Order,
  { orderId, sourceColumn, targetColumn, overOrderId }: DragPreview,
  columns: OrderColumns,
): DropHint | undefined {
  const target = columns[targetColumn];

  if (sourceColumn === targetColumn) {
    const [from, to] = [target.findIndex(({ id }) => id === orderId), target.findIndex(({ id }) => id === overOrderId)];
    if (from < 0 || to < 0) return undefined;

    return {
      dropPreview: <div aria-hidden className="-my-2 h-1 shrink-0 rounded-full bg-action" />,
      overOrderId: target[from < to ? to + 1 : to]?.id,
    };
  }

  const isPossible = boardDropAction(order.status, targetColumn) !== undefined || target.includes(order);
  const dropPreview = (
    <div className="pointer-events-none shrink-0 rounded-lg border-2 border-dashed border-border p-2">
      <p className={cn("mb-2 text-center text-sm font-semibold", !isPossible && "text-error")}>
        {isPossible ? tr("Position cible") : tr("Déplacement impossible")}
      </p>
      <div className="opacity-50">
        <OrderCard order={order} onTap={nothing} />
      </div>
    </div>
  );

  return { dropPreview, overOrderId };
}
