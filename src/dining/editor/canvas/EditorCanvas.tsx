import "@xyflow/react/dist/base.css";
import {
  Background,
  BackgroundVariant,
  type NodeChangeset,
  ReactFlow,
  ReactFlowProvider,
  SelectionMode,
  useReactFlow,
  useViewportStore,
} from "@xyflow/react";
import { Armchair, Grid3x3, ListChecks, Redo2, Undo2 } from "lucide-react";
import { type CSSProperties, type MouseEvent, type ReactNode, useEffect, useMemo, useRef, useState } from "react";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import { FAR_ZOOM, type FloorCanvasProps, useRoomHeight } from "@/floor/canvas/FloorCanvas";
import { coveredByNavigation } from "@/floor/canvas/useFittedView";
import { useImageAspect } from "@/floor/canvas/useImageAspect";
import { fitToViewport, planSize, type Rect, roomRect } from "@/floor/geometry";
import { snapToggleLabel } from "@/floor/planTexts";
import { tr } from "@/i18n";
import type { GroupMove } from "@/tables/floor/editActions";
import { collidesWithOthers, type Point } from "@/tables/floor/geometry";
import type { FloorDecor, FloorTable, FloorZone } from "@/tables/store/floorData";
import { cn, ds, EmptyState, POSButton } from "@/ui/kit";
import { dropPlace, groupMoves, snapped } from "./drops";
import { buildFloorNodes, FLOOR_NODE_TYPES, type FloorNode } from "./floorNodes";
import { WallDrawingOverlay } from "./WallDrawingOverlay";

const MIN_PLAN_ZOOM = 0.1;
const MAX_PLAN_ZOOM = 3;
const DRAG_THRESHOLD_PX = 4;
const FOCUS_MS = 400;
const MIDDLE_AND_RIGHT = [1, 2];

export interface EditorCanvasProps extends Omit<FloorCanvasProps, "onTableClick" | "focusedTableId"> {
  zones: readonly FloorZone[];
  selectedTableIds: readonly string[];
  selectedDecorIds: readonly string[];
  /** A table or decor item to look at. */
  focusedId: string | null;
  /** It was searched for: the plan goes to it. What was just added only has to be in view. */
  isFocusFound: boolean;
  snapEnabled: boolean;
  canUndo: boolean;
  canRedo: boolean;
  wallDrawingPoints: readonly Point[] | null;
  onTableClick: (table: FloorTable, isAdditive: boolean) => void;
  onDecorClick: (item: FloorDecor, isAdditive: boolean) => void;
  onCanvasClick: () => void;
  onSelectionChange: (tableIds: readonly string[], decorIds: readonly string[]) => void;
  onMoveTable: (id: string, x: number, y: number) => void;
  onMoveDecor: (id: string, x: number, y: number) => void;
  onGroupMove: (moves: readonly GroupMove[]) => void;
  onZoneChange: (zone: FloorZone) => void;
  onAddTable: () => void;
  onOpenDecorLibrary: () => void;
  onToggleSnap: () => void;
  onUndo: () => void;
  onRedo: () => void;
  onWallDrawingPointAdd: (point: Point) => void;
  onWallDrawingFinish: () => void;
}

/** Keeps a part of the plan in view, whatever size the canvas takes, and goes to whatever is pointed out. */
function useEditorView(
  { x, y, width, height }: Rect,
  focused: Rect | undefined,
  { focusedId, isFocusFound, currentRoom }: Pick<EditorCanvasProps, "focusedId" | "isFocusFound" | "currentRoom">,
) {
  const box = useRef<HTMLDivElement>(null);
  const { setViewport, setCenter, getViewport } = useReactFlow();
  useEffect(() => {
    const element = box.current;
    if (!element) return;

    let frame = 0;

    const fit = () => {
      const view = fitToViewport(
        { width: element.clientWidth, height: element.clientHeight - coveredByNavigation(element) },
        { width, height },
      );

      void setViewport({ zoom: view.zoom, x: view.x - x * view.zoom, y: view.y - y * view.zoom });
    };

    const observer = new ResizeObserver(() => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(fit);
    });

    observer.observe(element);

    return () => {
      observer.disconnect();
      cancelAnimationFrame(frame);
    };
    // Another room is shown whole, though its plan may have the size of the last one.
  }, [x, y, width, height, currentRoom?.id, setViewport]);

  const latest = useRef(focused);
  useEffect(() => {
    latest.current = focused;
  });
  useEffect(() => {
    const item = latest.current;
    const element = box.current;
    if (!focusedId || !item || !element) return;

    const { zoom, ...offset } = getViewport();
    const [left, top] = [item.x * zoom + offset.x, item.y * zoom + offset.y];
    const isInView =
      left >= 0 &&
      top >= 0 &&
      left + item.width * zoom <= element.clientWidth &&
      top + item.height * zoom <= element.clientHeight - coveredByNavigation(element);

    // Its ring is enough then: whoever adds ten tables wants to go on seeing the room.
    if (isFocusFound || !isInView)
      void setCenter(item.x + item.width / 2, item.y + item.height / 2, { zoom: 1, duration: FOCUS_MS });
  }, [focusedId, isFocusFound, setCenter, getViewport]);
  return box;
}

const ToolButton = ({
  title,
  disabled,
  isOn,
  onClick,
  children,
}: {
  title: string;
  disabled?: boolean;
  isOn?: boolean;
  onClick: () => void;
  children: ReactNode;
}) => (
  <button
    type="button"
    title={title}
    aria-label={title}
    aria-pressed={isOn}
    disabled={disabled}
    onClick={onClick}
    className={cn(
      ds.iconButton,
      "border border-border bg-surface shadow-raised",
      isOn && "border-action-text bg-action/15 text-action-text",
    )}
  >
    {children}
  </button>
);

function Canvas(props: EditorCanvasProps) {
  const {
    currentRoom,
    tablesInRoom,
    decorInRoom,
    zones,
    focusRect,
    sessions,
    reservationByTableId,
    billOf,
    selectedTableIds,
    selectedDecorIds,
    focusedId,
    snapEnabled,
    wallDrawingPoints,
    onZoneChange,
  } = props;
  const backgroundUrl = resolveApiImageUrl(currentRoom?.backgroundUrl) ?? undefined;
  const { aspect, onLoad } = useImageAspect(backgroundUrl);
  const plan = planSize(currentRoom, aspect);
  useRoomHeight(currentRoom, plan.height, aspect !== null);
  const items = useMemo(() => [...tablesInRoom, ...decorInRoom], [tablesInRoom, decorInRoom]);
  const box = useEditorView(
    focusRect ?? roomRect(plan, items),
    items.find(({ id }) => id === focusedId),
    props,
  );
  const { screenToFlowPosition } = useReactFlow();
  // In steps: a pinch would otherwise draw everything anew at each of its frames.
  const zoom = useViewportStore(({ transform }) => Math.max(MIN_PLAN_ZOOM, Math.round(transform[2] * 10) / 10));
  const isDrawing = wallDrawingPoints !== null;

  const built = useMemo(
    () =>
      buildFloorNodes({
        plan: { width: plan.width, height: plan.height },
        ...(backgroundUrl ? { backgroundUrl } : {}),
        tables: tablesInRoom,
        decor: decorInRoom,
        zones: focusRect ? [] : zones,
        faceOf: (table) => ({
          session: sessions[table.id],
          reservation: reservationByTableId.get(table.id),
          bill: billOf?.(table) ?? null,
        }),
        selectedIds: new Set([...selectedTableIds, ...selectedDecorIds]),
        focusedId,
        isLocked: isDrawing,
        onZoneChange,
      }),
    [
      plan.width,
      plan.height,
      backgroundUrl,
      tablesInRoom,
      decorInRoom,
      zones,
      focusRect,
      sessions,
      reservationByTableId,
      billOf,
      selectedTableIds,
      selectedDecorIds,
      focusedId,
      isDrawing,
      onZoneChange,
    ],
  );
  // What the hand is doing stands over the plan until it lets go.
  const [shown, setShown] = useState({ built, nodes: built });
  if (shown.built !== built) setShown({ built, nodes: built });
  const putBack = () => setShown({ built, nodes: built });
  const onNodesChange = (changes: NodeChangeset<FloorNode>) =>
    setShown((current) => ({ ...current, nodes: changes.applyTo(current.nodes) }));

  const [collidingIds, setCollidingIds] = useState<ReadonlySet<string>>(new Set());
  const selected = items.filter(({ id }) => selectedTableIds.includes(id) || selectedDecorIds.includes(id));
  const isGroup = (id: string) => selected.length > 1 && selected.some((item) => item.id === id);

  const previewDragCollision = (node: FloorNode) => {
    const item = items.find(({ id }) => id === node.id);
    if (!item || isGroup(node.id)) return;

    const place = { ...item, ...node.position };
    const next = items
      .filter((other) => other.id !== item.id && collidesWithOthers(place, item.id, [other]))
      .map(({ id }) => id);

    if (next.length !== collidingIds.size || next.some((id) => !collidingIds.has(id))) setCollidingIds(new Set(next));
  };

  const commitNodeDrag = (node: FloorNode) => {
    setCollidingIds(new Set());

    if (node.type === "zone")
      onZoneChange({ ...node.data.zone, x: Math.round(node.position.x), y: Math.round(node.position.y) });
    else if (isGroup(node.id)) props.onGroupMove(groupMoves({ id: node.id, ...node.position }, selected, snapEnabled));
    else if (node.type === "table" || node.type === "decor") {
      const { x, y } = dropPlace(node.position, snapEnabled);
      (node.type === "table" ? props.onMoveTable : props.onMoveDecor)(node.id, x, y);
    }

    // Where it was refused, the thing goes back to its place.
    putBack();
  };

  const onBoxDrawn = () => {
    const caught = shown.nodes.filter((node) => node.selected);
    const idsOf = (type: string) => caught.filter((node) => node.type === type).map(({ id }) => id);
    const [tableIds, decorIds] = [idsOf("table"), idsOf("decor")];
    if (tableIds.length + decorIds.length > 1) props.onSelectionChange(tableIds, decorIds);
    else putBack();
  };

  const [isSelectingSeveral, setSelectingSeveral] = useState(false);
  const [wallEnd, setWallEnd] = useState<Point | null>(null);
  const pointAt = (event: { clientX: number; clientY: number }) =>
    snapped(screenToFlowPosition({ x: event.clientX, y: event.clientY }), snapEnabled);

  const onPaneClick = (event: MouseEvent) => {
    if (!isDrawing) props.onCanvasClick();
    else if (event.detail > 1) props.onWallDrawingFinish();
    else props.onWallDrawingPointAdd(pointAt(event));
  };

  const nodes =
    collidingIds.size === 0
      ? shown.nodes
      : shown.nodes.map((node) =>
          collidingIds.has(node.id) ? { ...node, className: "ring-6 ring-error rounded-lg" } : node,
        );

  return (
    // The plan is a map: its left stays left in every language.
    <div
      ref={box}
      dir="ltr"
      data-far={zoom < FAR_ZOOM || undefined}
      style={{ "--plan-zoom": zoom } as CSSProperties}
      className="relative size-full touch-none overflow-hidden rounded-lg border border-border bg-background"
    >
      {/* The picture of the frame tells nobody its size. */}
      {backgroundUrl && <img src={backgroundUrl} alt="" onLoad={onLoad} className="hidden" />}
      <ReactFlow<FloorNode>
        nodes={nodes}
        // Left to itself it goes by the theme of the device, not by that of the till.
        style={{ colorScheme: "inherit", "--xy-background-color": "transparent" } as CSSProperties}
        nodeTypes={FLOOR_NODE_TYPES}
        onNodesChange={onNodesChange}
        onNodeClick={(event, node) => {
          if (node.type === "table") props.onTableClick(node.data.face.table, event.shiftKey || isSelectingSeveral);
          if (node.type === "decor") props.onDecorClick(node.data.item, event.shiftKey || isSelectingSeveral);
        }}
        onNodeDrag={(_event, node) => previewDragCollision(node)}
        onNodeDragStop={(_event, node) => commitNodeDrag(node)}
        onSelectionDragStop={(_event, dragged) => dragged[0] && commitNodeDrag(dragged[0])}
        onSelectionEnd={onBoxDrawn}
        onPaneClick={onPaneClick}
        onPaneMouseMove={(event) => isDrawing && setWallEnd(pointAt(event))}
        minZoom={MIN_PLAN_ZOOM}
        maxZoom={MAX_PLAN_ZOOM}
        nodeDragThreshold={DRAG_THRESHOLD_PX}
        selectionOnDrag={!isDrawing}
        selectionMode={SelectionMode.Partial}
        panOnDrag={MIDDLE_AND_RIGHT}
        panOnScroll
        zoomOnDoubleClick={!isDrawing}
        elevateNodesOnSelect={false}
        nodesConnectable={false}
        nodesFocusable={false}
        deleteKeyCode={null}
        selectionKeyCode={null}
        multiSelectionKeyCode={null}
        disableKeyboardA11y
        autoPanOnNodeDrag={false}
        autoPanOnSelection={false}
        proOptions={{ hideAttribution: true }}
      >
        <Background variant={BackgroundVariant.Dots} gap={20} size={1} color="var(--color-border)" />
        {wallDrawingPoints && <WallDrawingOverlay points={wallDrawingPoints} end={wallEnd} />}
      </ReactFlow>

      <div className="absolute start-2 top-2 z-10 flex gap-1.5">
        <ToolButton title={tr("Annuler (Ctrl+Z)")} disabled={!props.canUndo} onClick={props.onUndo}>
          <Undo2 aria-hidden size={20} />
        </ToolButton>
        <ToolButton title={tr("Refaire (Ctrl+Y)")} disabled={!props.canRedo} onClick={props.onRedo}>
          <Redo2 aria-hidden size={20} />
        </ToolButton>
      </div>
      <div className="absolute end-2 top-2 z-10 flex gap-1.5">
        {/* A finger has no Shift, and moves the plan where the mouse draws a box. */}
        <span className="pointer-fine:hidden">
          <ToolButton
            title={tr("Sélectionner plusieurs éléments")}
            isOn={isSelectingSeveral}
            onClick={() => setSelectingSeveral(!isSelectingSeveral)}
          >
            <ListChecks aria-hidden size={20} />
          </ToolButton>
        </span>
        <ToolButton title={snapToggleLabel(snapEnabled)} isOn={snapEnabled} onClick={props.onToggleSnap}>
          <Grid3x3 aria-hidden size={20} />
        </ToolButton>
      </div>
      <POSButton
        variant="secondary"
        size="sm"
        title={tr("Decor et tables")}
        onClick={props.onOpenDecorLibrary}
        className="gap-2.5 absolute end-2 bottom-[calc(var(--caisse-bottom-nav-clearance,0px)+var(--floating-row)+8px)] z-10 px-4 shadow-raised lg:hidden"
      >
        <Armchair aria-hidden size={18} />
        {tr("Decor")}
      </POSButton>
      {isDrawing && (
        <p className="pointer-events-none absolute inset-x-16 top-2 z-10 mx-auto w-fit rounded-md bg-varno-green-900 px-4 py-2 text-center text-sm text-white">
          {tr("Clic pour poser un point — Entree/double-clic pour terminer, Echap pour annuler")}
        </p>
      )}
      {items.length === 0 && !isDrawing && (
        <div className="pointer-events-none absolute inset-0 flex items-center justify-center">
          <EmptyState
            title={tr("Cette salle est vide")}
            description={tr("Ajoute une table pour commencer a organiser cette salle.")}
            className={cn(ds.card, "pointer-events-auto")}
          >
            <POSButton variant="action" onClick={props.onAddTable} className="mt-4">
              {tr("Ajouter une table")}
            </POSButton>
          </EmptyState>
        </div>
      )}
    </div>
  );
}

/** The plan under the editor's hands. */
export const EditorCanvas = (props: EditorCanvasProps) => (
  <ReactFlowProvider>
    <Canvas {...props} />
  </ReactFlowProvider>
);
