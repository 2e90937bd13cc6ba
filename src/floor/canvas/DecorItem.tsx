import { DoorOpen, Leaf } from "lucide-react";
import { tr } from "@/i18n";
import type { FloorDecor } from "@/tables/store/floorData";

const DECOR_FALLBACK_LABELS: Readonly<Record<string, string>> = { bar: "Bar", door: "Porte" };

/** One thing of the room that is not a table. */
export function DecorItem({ item }: { item: FloorDecor }) {
  const { type, label, points = [] } = item;
  const text = label || tr(DECOR_FALLBACK_LABELS[type] ?? "");

  switch (type) {
    case "wall":
      return <div className="size-full rounded-xs bg-muted" />;

    case "polywall":
      return (
        <svg className="size-full overflow-visible">
          <polyline
            points={points.map(({ x, y }) => `${x},${y}`).join(" ")}
            fill="none"
            strokeWidth={4}
            strokeLinecap="round"
            strokeLinejoin="round"
            className="stroke-main"
          />
        </svg>
      );
    case "window":
      return <div className="size-full border-y-2 border-muted bg-surface-2" />;
    case "bar":
      return (
        <div className="flex size-full items-center justify-center rounded-md border-2 border-muted bg-surface-2 text-lg font-semibold text-muted">
          {text}
        </div>
      );
    case "door":
      return (
        <div className="flex size-full items-center justify-center gap-1 rounded-xs border border-muted bg-surface text-sm text-muted">
          <DoorOpen aria-hidden size={16} className="shrink-0" />
          {item.width > 80 && text}
        </div>
      );
    case "plant":
      return (
        <div className="flex size-full items-center justify-center rounded-full border border-border bg-surface-2 text-success">
          <Leaf aria-hidden size={20} />
        </div>
      );
    default:
      return (
        <div className="flex size-full items-center justify-center rounded-md border-2 border-dashed border-border text-lg text-muted">
          {text}
        </div>
      );
  }
}
