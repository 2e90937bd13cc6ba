import { useDroppable } from "@dnd-kit/core";
import { SortableContext, useSortable, verticalListSortingStrategy } from "@dnd-kit/sortable";
import { CSS } from "@dnd-kit/utilities";
import { GripVertical } from "lucide-react";
import type { ReactNode } from "react";
import { dragGrip } from "@/back_office/shared/SortableList";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { dragId, type TreeItem } from "./treeDrag";

interface DraggableProps {
  item: TreeItem;
  name: string;
  /** Handles exist only while people put things in order. */
  isActive: boolean;
  className?: string;
  /** Given the handle, for its place in the row. */
  children: (grip: ReactNode) => ReactNode;
}

/** A thousand rows that cannot be dragged must not pay for those that can. */
export function TreeDraggable(props: DraggableProps) {
  return props.isActive ? <Draggable {...props} /> : <div className={props.className}>{props.children(null)}</div>;
}

function Draggable({ item, name, className, children }: DraggableProps) {
  const { listeners, setNodeRef, setActivatorNodeRef, transform, transition, isDragging } = useSortable({
    id: dragId(item),
    data: item,
  });
  const grip = (
    <button
      ref={setActivatorNodeRef}
      type="button"
      tabIndex={-1}
      aria-label={tr("Deplacer {{p0}}", { p0: name })}
      className={dragGrip}
      {...listeners}
    >
      <GripVertical aria-hidden size={16} />
    </button>
  );

  return (
    <div
      ref={setNodeRef}
      style={{ transform: CSS.Translate.toString(transform), transition }}
      className={cn(className, isDragging && "opacity-40")}
    >
      {children(grip)}
    </div>
  );
}

/** The rows that make room for each other. */
export function TreeSortables({
  items,
  isActive,
  children,
}: {
  items: readonly TreeItem[];
  isActive: boolean;
  children: ReactNode;
}) {
  if (!isActive) return children;

  return (
    <SortableContext items={items.map(dragId)} strategy={verticalListSortingStrategy}>
      {children}
    </SortableContext>
  );
}

/** Where a product can be let go that comes from another category. */
export function CategoryDropZone({ categoryId, isCompact = false }: { categoryId: string; isCompact?: boolean }) {
  const item: TreeItem = { kind: "zone", id: categoryId };
  const { setNodeRef, isOver } = useDroppable({ id: dragId(item), data: item });

  return (
    <div
      ref={setNodeRef}
      className={cn(
        "m-2 flex items-center justify-center rounded-md border border-dashed text-sm font-semibold",
        isCompact ? "h-10" : "h-16",
        isOver ? "border-action-text bg-action/12 text-action-text" : "border-light text-muted",
      )}
    >
      {isOver ? tr("Relacher pour deplacer ici") : tr("Deposer un article ici")}
    </div>
  );
}
