import { type Node, type NodeProps, NodeResizer } from "@xyflow/react";
import { memo } from "react";
import { DecorItem } from "@/floor/canvas/DecorItem";
import { type TableFaceProps, useTableFace } from "@/floor/canvas/TableCard";
import type { Rect, Size } from "@/floor/geometry";
import type { FloorDecor, FloorTable, FloorZone } from "@/tables/store/floorData";
import { cn } from "@/ui/kit";

export const FRAME_ID = "__room-frame__";
const ZONE_PREFIX = "zone:";
const ZONE_TAB = "floor-zone-tab";

type FrameNode = Node<{ backgroundUrl?: string }, "roomFrame">;
type TableNode = Node<{ face: TableFaceProps }, "table">;
type DecorNode = Node<{ item: FloorDecor; isFocused: boolean }, "decor">;
type ZoneNode = Node<{ zone: FloorZone; onChange: (zone: FloorZone) => void }, "zone">;
export type FloorNode = FrameNode | TableNode | DecorNode | ZoneNode;

const selectedRing = "ring-6 ring-action";

const RoomFrame = memo(function RoomFrame({ data: { backgroundUrl } }: NodeProps<FrameNode>) {
  return backgroundUrl ? (
    <img src={backgroundUrl} alt="" draggable={false} className="size-full" />
  ) : (
    <div className="size-full rounded-lg border-2 border-border bg-surface/40" />
  );
});

const Table = memo(function Table({ data: { face }, selected }: NodeProps<TableNode>) {
  const { className, content } = useTableFace(face);

  return (
    <div
      id={`table-${face.table.id}`}
      style={face.table.rotation ? { rotate: `${face.table.rotation}deg` } : undefined}
      className={cn(className, "cursor-grab", selected && selectedRing)}
    >
      {content}
    </div>
  );
});

const Decor = memo(function Decor({ data: { item, isFocused }, selected }: NodeProps<DecorNode>) {
  return (
    <div
      style={item.rotation ? { rotate: `${item.rotation}deg` } : undefined}
      className={cn("size-full cursor-grab rounded-xs", (selected || isFocused) && selectedRing)}
    >
      <DecorItem item={item} />
    </div>
  );
});

const MIN_ZONE = 60;

const Zone = memo(function Zone({ data: { zone, onChange }, selected }: NodeProps<ZoneNode>) {
  const resized = ({ x, y, width, height }: Rect) =>
    onChange({ ...zone, x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) });

  return (
    <>
      <NodeResizer
        minWidth={MIN_ZONE}
        minHeight={MIN_ZONE}
        handleStyle={{ width: 14, height: 14, pointerEvents: "all", background: "var(--color-action)" }}
        lineStyle={{ pointerEvents: "all", borderColor: "transparent" }}
        onResizeEnd={(_event, place) => resized(place)}
      />
      <div className="pointer-events-none size-full rounded-md border-3 border-dashed border-action bg-action/10">
        <span
          className={cn(
            ZONE_TAB,
            "pointer-events-auto absolute start-0 top-0 cursor-move rounded-ee-md bg-action px-4 py-2 text-xl font-semibold text-action-foreground",
            selected && "ring-4 ring-action-text",
          )}
        >
          {zone.name}
        </span>
      </div>
    </>
  );
});

export const FLOOR_NODE_TYPES = { roomFrame: RoomFrame, table: Table, decor: Decor, zone: Zone };

export interface FloorNodesInput {
  plan: Size;
  backgroundUrl?: string;
  tables: readonly FloorTable[];
  decor: readonly FloorDecor[];
  /** None while a part of the plan fills the view. */
  zones: readonly FloorZone[];
  faceOf: (table: FloorTable) => Omit<TableFaceProps, "table" | "isFocused">;
  selectedIds: ReadonlySet<string>;
  focusedId: string | null;
  isLocked: boolean;
  onZoneChange: (zone: FloorZone) => void;
}

const placed = ({ x, y, width, height }: Rect) => ({ position: { x, y }, width, height, measured: { width, height } });

/** Everything on the plan, from the ground up. */
export function buildFloorNodes({
  plan,
  backgroundUrl,
  tables,
  decor,
  zones,
  faceOf,
  selectedIds,
  focusedId,
  isLocked,
  onZoneChange,
}: FloorNodesInput): FloorNode[] {
  const item = (id: string) => ({ id, draggable: !isLocked, selectable: true, selected: selectedIds.has(id) });

  return [
    {
      id: FRAME_ID,
      type: "roomFrame",
      ...placed({ x: 0, y: 0, ...plan }),
      zIndex: 0,
      draggable: false,
      selectable: false,
      style: { pointerEvents: "none" },
      data: backgroundUrl ? { backgroundUrl } : {},
    },
    ...decor.map((each): DecorNode => ({
      ...item(each.id),
      type: "decor",
      ...placed(each),
      zIndex: 1,
      data: { item: each, isFocused: each.id === focusedId },
    })),
    ...tables.map((table): TableNode => ({
      ...item(table.id),
      type: "table",
      ...placed(table),
      zIndex: 2,
      data: { face: { ...faceOf(table), table, isFocused: table.id === focusedId } },
    })),
    ...zones.map((zone): ZoneNode => ({
      id: ZONE_PREFIX + zone.id,
      type: "zone",
      ...placed(zone),
      zIndex: 3,
      draggable: !isLocked,
      selectable: false,
      dragHandle: `.${ZONE_TAB}`,
      style: { pointerEvents: "none" },
      data: { zone, onChange: onZoneChange },
    })),
  ];
}
