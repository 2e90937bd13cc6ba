import { useDraggable, useDroppable } from "@dnd-kit/core";
import { memo, type SyntheticEvent } from "react";
import type { Order } from "@/core/orders/order";
import { cn } from "@/ui/kit";
import type { Placed } from "@/ui/page/useGaps";
import type { ColumnKey } from "./boardColumns";
import { OrderCard, type OrderCardProps } from "./OrderCard";
import type { CardPlace } from "./useOrderBoardDrag";

interface SortableOrderCardProps extends OrderCardProps {
  column: ColumnKey;
  order: Placed<Order>;
}

/** What is pressed in a dialog that the card has opened is heard here too: a slow finger would carry the card away. */
const isFixed = ({ target, currentTarget }: SyntheticEvent) =>
  target instanceof Element && (!currentTarget.contains(target) || target.closest("[data-no-drag]") !== null);

/** A card that can be dragged, and that others can be dropped on. Its place in the column is drawn by the column. */
export const SortableOrderCard = memo(function SortableOrderCard({ column, ...card }: SortableOrderCardProps) {
  const data: CardPlace = { orderId: card.order.id, column };
  // An order of which a dish is held back has a card in two columns.
  const id = `${column}:${card.order.id}`;
  const { setNodeRef: setDraggable, listeners, isDragging } = useDraggable({ id, data });
  const { setNodeRef: setDroppable } = useDroppable({ id, data });
  const heard = Object.entries(listeners ?? {}).map(([name, listen]) => [
    name,
    (event: SyntheticEvent) => !isFixed(event) && (listen as (event: SyntheticEvent) => void)(event),
  ]);

  return (
    <div
      ref={(element) => {
        setDraggable(element);
        setDroppable(element);
      }}
      {...Object.fromEntries(heard)}
      style={card.order.isGone ? { visibility: "hidden" } : undefined}
      className={cn("touch-manipulation select-none contain-layout", isDragging && "opacity-40")}
    >
      <OrderCard {...card} />
    </div>
  );
});
