import {
  type Active,
  type CollisionDetection,
  type DragEndEvent,
  type DragOverEvent,
  type DragStartEvent,
  MouseSensor,
  type Over,
  pointerWithin,
  rectIntersection,
  TouchSensor,
  useSensor,
  useSensors,
} from "@dnd-kit/core";
import { arrayMove } from "@dnd-kit/sortable";
import { type Dispatch, type SetStateAction, useState } from "react";
import { toast } from "@/core/notify/notifStore";
import type { OrderColumns } from "@/core/orders/classifyOrders";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { ordersStore } from "../ordersStore";
import { boardDropAction, type ColumnKey, type ColumnOrder, parseBoardColumnId, placedBefore } from "./boardColumns";

/** What a card tells the board about itself. An order may have a card in two columns. */
export interface CardPlace {
  orderId: string;
  column: ColumnKey;
}

export interface DragPreview {
  orderId: string;
  sourceColumn: ColumnKey;
  targetColumn: ColumnKey;
  overOrderId?: string | undefined;
}

const isCardPlace = (data: unknown): data is CardPlace =>
  typeof data === "object" && data !== null && "orderId" in data;

/** The card under the finger wins over the column that it stands in. */
export const findDropTarget: CollisionDetection = (args) => {
  const under = pointerWithin(args);
  const found = under.length > 0 ? under : rectIntersection(args);

  return found.toSorted(
    (a, b) =>
      Number(parseBoardColumnId(String(a.id)) !== undefined) - Number(parseBoardColumnId(String(b.id)) !== undefined),
  );
};

function previewOf(active: Active, over: Over | null): DragPreview | undefined {
  const card = active.data.current;
  const hovered = over?.data.current;
  const columnUnder = over ? parseBoardColumnId(String(over.id)) : undefined;
  const targetColumn = isCardPlace(hovered) ? hovered.column : columnUnder;
  if (!isCardPlace(card) || !targetColumn) return undefined;

  const overOrderId = isCardPlace(hovered) && hovered.orderId !== card.orderId ? hovered.orderId : undefined;
  return { orderId: card.orderId, sourceColumn: card.column, targetColumn, overOrderId };
}

const isSamePreview = (a: DragPreview | undefined, b: DragPreview | undefined) =>
  a?.targetColumn === b?.targetColumn && a?.overOrderId === b?.overOrderId && a?.orderId === b?.orderId;

/** Cards are dragged to another place of their column, or to another stage. */
export function useOrderBoardDrag(columns: OrderColumns, setColumnOrder: Dispatch<SetStateAction<ColumnOrder>>) {
  const [preview, setPreview] = useState<DragPreview>();
  const [dragged, setDragged] = useState<CardPlace>();
  const [moving] = useState(() => new Set<string>());
  const sensors = useSensors(
    useSensor(MouseSensor, { activationConstraint: { distance: 8 } }),
    useSensor(TouchSensor, { activationConstraint: { delay: 180, tolerance: 6 } }),
  );

  const place = (column: ColumnKey, orderId: string, beforeId: string | undefined) =>
    setColumnOrder((order) => ({ ...order, [column]: placedBefore(order[column], orderId, beforeId) }));

  const moveInColumn = ({ orderId, targetColumn, overOrderId }: DragPreview) =>
    setColumnOrder((order) => {
      const ids = order[targetColumn];
      const [from, to] = [ids.indexOf(orderId), ids.indexOf(overOrderId ?? "")];
      return from < 0 || to < 0 ? order : { ...order, [targetColumn]: arrayMove([...ids], from, to) };
    });

  const moveToColumn = async ({ orderId, targetColumn, overOrderId }: DragPreview) => {
    if (moving.has(orderId)) return;

    const { orders, advanceStatus, revertStatus } = ordersStore.getState();
    const order = orders.find(({ id }) => id === orderId);
    if (!order) return;

    const action = boardDropAction(order.status, targetColumn);

    if (!action) {
      // With a dish held back it has a card there already: that one is moved.
      if (columns[targetColumn].some(({ id }) => id === orderId)) place(targetColumn, orderId, overOrderId);
      else toast(tr("Déplacement impossible pour ce statut"), "info");
      return;
    }

    if (trainingGuard()) return;

    moving.add(orderId);

    try {
      // The card leaves its column when the order has: after a refusal it stands where it stood.
      await (action.type === "advanceStatus" ? advanceStatus(orderId, action.status) : revertStatus(orderId));
      place(targetColumn, orderId, overOrderId);
    } catch {
      // The store has said why.
    } finally {
      moving.delete(orderId);
    }
  };

  const stop = () => {
    setPreview(undefined);
    setDragged(undefined);
  };

  const show = (next: DragPreview | undefined) =>
    setPreview((current) => (isSamePreview(current, next) ? current : next));

  return {
    preview,
    dragged,
    handlers: {
      sensors,
      collisionDetection: findDropTarget,
      onDragStart: ({ active }: DragStartEvent) => {
        const card = active.data.current;
        if (!isCardPlace(card)) return;
        setDragged({ orderId: card.orderId, column: card.column });
        setPreview({ orderId: card.orderId, sourceColumn: card.column, targetColumn: card.column });
      },
      onDragOver: ({ active, over }: DragOverEvent) => show(previewOf(active, over)),
      onDragEnd: ({ active, over }: DragEndEvent) => {
        stop();
        const drop = previewOf(active, over);
        if (!drop) return;
        if (drop.targetColumn === drop.sourceColumn) moveInColumn(drop);
        else void moveToColumn(drop);
      },
      onDragCancel: stop,
    },
  };
}
