import { closestCenter, DndContext, type DragEndEvent, PointerSensor, useSensor, useSensors } from "@dnd-kit/core";
import { arrayMove, SortableContext, useSortable, verticalListSortingStrategy } from "@dnd-kit/sortable";
import { CSS } from "@dnd-kit/utilities";
import { GripVertical } from "lucide-react";
import { Fragment, type ReactNode } from "react";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { dragWords } from "@/ui/page/dragWords";

/** The list with one record in the place of another; nothing when that is no move. */
export function movedTo<T extends { id: string }>(items: readonly T[], id: string, targetId: string): T[] | undefined {
  const from = items.findIndex((item) => item.id === id);
  const to = items.findIndex((item) => item.id === targetId);
  return from < 0 || to < 0 || from === to ? undefined : arrayMove([...items], from, to);
}

/**
 * The new order of a whole list of which only a part was shown and reordered: what was shown exchanges its own places,
 * everything else stays where it is.
 */
export function mergeShownOrder<T extends { id: string }>(all: readonly T[], shown: readonly T[]): T[] {
  const moved = new Set(shown.map(({ id }) => id));
  const next = shown.values();
  return all.map((item) => (moved.has(item.id) ? (next.next().value ?? item) : item));
}

interface SortableListProps<T> {
  items: readonly T[];
  onReorder: (items: T[]) => void;
  /** One row, in a `SortableItem` with the record's id. */
  renderItem: (item: T, index: number) => ReactNode;
  className?: string;
}

/** Rows that people put in order by their grips. Whoever shows it saves the order. */
export function SortableList<T extends { id: string; name: string }>({
  items,
  onReorder,
  renderItem,
  className,
}: SortableListProps<T>) {
  const sensors = useSensors(useSensor(PointerSensor, { activationConstraint: { distance: 5 } }));

  const drop = ({ active, over }: DragEndEvent) => {
    const moved = over && movedTo(items, String(active.id), String(over.id));
    if (moved) onReorder(moved);
  };

  return (
    <DndContext
      accessibility={dragWords(({ id }) => items.find((item) => item.id === id)?.name)}
      sensors={sensors}
      collisionDetection={closestCenter}
      onDragEnd={drop}
    >
      <SortableContext items={items.map(({ id }) => id)} strategy={verticalListSortingStrategy}>
        <div className={className}>
          {items.map((item, index) => (
            <Fragment key={item.id}>{renderItem(item, index)}</Fragment>
          ))}
        </div>
      </SortableContext>
    </DndContext>
  );
}

/** The handle of a row. A finger on it drags the row and does not scroll the page. */
export const dragGrip =
  "flex w-11 shrink-0 cursor-grab touch-none items-center justify-center self-stretch text-muted can-hover:text-main active:cursor-grabbing";

export function SortableItem({ id, children, className }: { id: string; children: ReactNode; className?: string }) {
  const {
    attributes: _attributes,
    listeners,
    setNodeRef,
    setActivatorNodeRef,
    transform,
    transition,
    isDragging,
  } = useSortable({ id });

  return (
    <div
      ref={setNodeRef}
      style={{ transform: CSS.Translate.toString(transform), transition }}
      className={cn("flex items-stretch", isDragging && "relative z-10 opacity-50", className)}
    >
      <button
        ref={setActivatorNodeRef}
        type="button"
        tabIndex={-1}
        aria-label={tr("Deplacer")}
        className={dragGrip}
        {...listeners}
      >
        <GripVertical aria-hidden size={16} />
      </button>
      <div className="min-w-0 flex-1">{children}</div>
    </div>
  );
}
