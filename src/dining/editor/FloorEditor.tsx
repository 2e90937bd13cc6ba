import { Pencil, Plus, Trash2 } from "lucide-react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import type { PlanBill, PlanReservation } from "@/floor/canvas/TableCard";
import { selectRoomView } from "@/floor/roomView";
import { tr } from "@/i18n";
import { floorPlan } from "@/tables/floor/floorPlan";
import type { FloorTable } from "@/tables/store/floorData";
import { tableStore } from "@/tables/store/tableStore";
import { useConfirm, usePrompt } from "@/ui/dialogs";
import { ds } from "@/ui/kit";
import { RoomBar } from "../plan/RoomBar";
import { ZoneBar } from "../plan/ZoneBar";
import { useBackgroundImage } from "./background/useBackgroundImage";
import { BackgroundBar } from "./bars/BackgroundBar";
import { BarButton } from "./bars/controls";
import { DecorBar } from "./bars/DecorBar";
import { SelectionBar } from "./bars/SelectionBar";
import { TableBar } from "./bars/TableBar";
import { EditorCanvas } from "./canvas/EditorCanvas";
import { DecorDrawer, DecorPanel } from "./DecorPanel";
import { floorPlanUndoStore } from "./history/floorPlanUndoStore";
import { useUndoToast } from "./history/useUndoToast";
import { RoomNameField } from "./RoomNameField";
import { useFloorEditorShortcuts } from "./useFloorEditorShortcuts";
import { useFloorPlanHandlers } from "./useFloorPlanHandlers";
import { useHighlight } from "./useSelection";
import { useWallDrawing } from "./useWallDrawing";
import { useZones } from "./useZones";

export interface FloorEditorProps {
  reservationByTableId: ReadonlyMap<string, PlanReservation>;
  billOf: (table: FloorTable) => PlanBill | null;
  activeZoneId: string | null;
  onZone: (zoneId: string | null) => void;
  onAddRoom: () => void;
  /** A table that was looked for. A new object for each search. */
  found: { table: FloorTable } | null;
}

const tool =
  "flex size-11 shrink-0 items-center justify-center rounded-md text-muted can-hover:text-main focus-visible:-outline-offset-2";

/** The plan of the dining room, to be changed. */
export function FloorEditor({
  reservationByTableId,
  billOf,
  activeZoneId,
  onZone,
  onAddRoom,
  found,
}: FloorEditorProps) {
  const { rooms, tables, decor, sessions, currentRoomId } = useStore(tableStore);
  const { setCurrentRoom, renameRoom } = floorPlan;
  const { pointer, entries, undo, redo } = useStore(floorPlanUndoStore);
  const { confirm, dialog: confirmDialog } = useConfirm();
  const { prompt, dialog: promptDialog } = usePrompt();
  const { showUndo, showUndoWithHistory, toast } = useUndoToast();
  const [focusedId, highlight] = useHighlight();
  const [snapEnabled, setSnapEnabled] = useState(true);
  const [isLibraryOpen, setLibraryOpen] = useState(false);
  const [isRenaming, setRenaming] = useState(false);

  const room = rooms.find(({ id }) => id === currentRoomId) ?? rooms[0];
  const handlers = useFloorPlanHandlers({ room, confirm, prompt, highlight, showUndo, showUndoWithHistory });
  const { selection, clearSelection } = handlers;
  const view = selectRoomView(rooms, currentRoomId, tables, decor, sessions, selection.tableIds, selection.decorIds);
  const count = view.selectedTables.length + view.selectedDecors.length;
  const background = useBackgroundImage(room);
  const zones = useZones(room, prompt, confirm);
  const zone = room?.zones?.find(({ id }) => id === activeZoneId) ?? null;
  const wall = useWallDrawing(room?.id, handlers.handleWallDrawn);
  useFloorEditorShortcuts({
    hasSelection: count > 0,
    isDrawingWall: wall.wallDrawingPoints !== null,
    onRemove: handlers.handleRemoveSelection,
    onDuplicate: handlers.handleDuplicateSelection,
    onUndo: undo,
    onRedo: redo,
  });

  useEffect(() => {
    if (!found) return;
    setCurrentRoom(found.table.roomId);
    // The canvas of another room must be there first.
    const timer = setTimeout(() => highlight(found.table.id), 50);
    return () => clearTimeout(timer);
  }, [found, setCurrentRoom, highlight]);

  const [table] = view.selectedTables;
  const [item] = view.selectedDecors;

  const selectionBar = () => {
    const common = { onDuplicate: handlers.handleDuplicateSelection, onClose: clearSelection };
    if (count > 1)
      return (
        <SelectionBar
          {...common}
          count={count}
          hasSession={view.selectedHasSession}
          onRemove={handlers.handleRemoveSelection}
        />
      );
    if (table)
      return (
        <TableBar
          {...common}
          table={table}
          hasSession={view.selectedHasSession}
          onChange={(changes) => handlers.handleUpdateTable(table, changes)}
          onRemove={() => void handlers.handleRemoveTable(table)}
        />
      );
    if (item)
      return (
        <DecorBar
          {...common}
          item={item}
          onChange={(changes) => handlers.handleUpdateDecor(item, changes)}
          onRemove={() => handlers.handleRemoveDecor(item)}
        />
      );
    return null;
  };

  /** What is added stands in a room: a restaurant without any makes one first. */
  const inRoom =
    <Args extends unknown[]>(add: (...args: Args) => void) =>
    (...args: Args) => {
      // In the drawer, whatever is chosen closes it.
      setLibraryOpen(false);
      if (room) add(...args);
      else onAddRoom();
    };

  const addTable = inRoom(() => void handlers.handleAddTable());

  const library = (
    <DecorPanel
      hasBackground={Boolean(room?.backgroundUrl)}
      onAddTable={addTable}
      onDrawWall={inRoom(() => {
        clearSelection();
        wall.handleStartWallDrawing();
      })}
      onAddDecor={inRoom(handlers.handleAddDecor)}
      onImport={inRoom(background.pickFile)}
      onClearBackground={handlers.handleClearBackground}
    />
  );

  return (
    <div className="flex min-h-0 flex-1 flex-col gap-2 px-4 py-2">
      <div className="flex shrink-0 flex-wrap items-center gap-2">
        <RoomBar
          rooms={rooms}
          tables={tables}
          currentRoomId={room?.id}
          onChoose={setCurrentRoom}
          onAdd={onAddRoom}
          nameField={
            isRenaming &&
            room && (
              <RoomNameField
                name={room.name}
                onDone={(name) => {
                  if (name && name !== room.name) renameRoom(room.id, name);
                  setRenaming(false);
                }}
              />
            )
          }
          tools={
            room && (
              <>
                <button
                  type="button"
                  title={tr("Renommer la salle")}
                  aria-label={tr("Renommer la salle")}
                  onClick={() => setRenaming(true)}
                  className={tool}
                >
                  <Pencil aria-hidden size={16} />
                </button>
                {rooms.length > 1 && (
                  <button
                    type="button"
                    title={tr("Supprimer la salle")}
                    aria-label={tr("Supprimer la salle")}
                    onClick={() => void handlers.handleRemoveRoom(room)}
                    className={tool}
                  >
                    <Trash2 aria-hidden size={16} />
                  </button>
                )}
              </>
            )
          }
        />
        {room && (
          <ZoneBar
            zones={room.zones ?? []}
            activeZoneId={zone?.id ?? null}
            onChoose={onZone}
            toolsOf={(each) => (
              <>
                <button
                  type="button"
                  title={tr("Renommer la zone")}
                  aria-label={`${tr("Renommer la zone")} ${each.name}`}
                  onClick={() => void zones.renameZone(each)}
                  className={tool}
                >
                  <Pencil aria-hidden size={16} />
                </button>
                <button
                  type="button"
                  title={tr("Supprimer la zone")}
                  aria-label={`${tr("Supprimer la zone")} ${each.name}`}
                  onClick={() => void zones.removeZone(each)}
                  className={tool}
                >
                  <Trash2 aria-hidden size={16} />
                </button>
              </>
            )}
          >
            <BarButton label={tr("Zone")} icon={<Plus aria-hidden size={16} />} onClick={() => void zones.addZone()} />
          </ZoneBar>
        )}
        {room && (
          <BackgroundBar
            room={room}
            tables={view.tablesInRoom}
            onImport={background.pickFile}
            onCrop={background.cropCurrent}
            onClear={handlers.handleClearBackground}
          />
        )}
      </div>
      {/* The row is always there: the plan must not jump when something is selected. */}
      <div className="flex min-h-15 shrink-0 flex-col justify-center">
        {selectionBar() ?? (
          <p className="text-sm text-muted">
            {tr("Fond du plan : importe le plan de la salle puis place les tables dessus.")}
            {room &&
              !zone &&
              (room.zones?.length ?? 0) > 0 &&
              ` ${tr("Déplace une zone par son nom, redimensionne-la par ses coins.")}`}
          </p>
        )}
      </div>
      <div className="flex min-h-0 flex-1 gap-3">
        <aside aria-label={tr("Decor et tables")} className="w-56 shrink-0 overflow-y-auto max-lg:hidden">
          <div className={`${ds.surface.panel} p-3`}>{library}</div>
        </aside>
        <div className="min-w-0 flex-1">
          <EditorCanvas
            currentRoom={room}
            tablesInRoom={view.tablesInRoom}
            decorInRoom={view.decorInRoom}
            zones={room?.zones ?? NO_ZONES}
            focusRect={zone}
            sessions={sessions}
            reservationByTableId={reservationByTableId}
            billOf={billOf}
            selectedTableIds={selection.tableIds}
            selectedDecorIds={selection.decorIds}
            focusedId={focusedId}
            isFocusFound={found !== null && found.table.id === focusedId}
            snapEnabled={snapEnabled}
            canUndo={pointer > 0}
            canRedo={pointer < entries.length}
            wallDrawingPoints={wall.wallDrawingPoints}
            onTableClick={handlers.handleTableClick}
            onDecorClick={handlers.handleDecorClick}
            onCanvasClick={clearSelection}
            onSelectionChange={handlers.handleSelectionChange}
            onMoveTable={handlers.handleMoveTable}
            onMoveDecor={handlers.handleMoveDecor}
            onGroupMove={handlers.handleGroupMove}
            onZoneChange={zones.changeZone}
            onAddTable={addTable}
            onOpenDecorLibrary={() => setLibraryOpen(true)}
            onToggleSnap={() => setSnapEnabled(!snapEnabled)}
            onUndo={undo}
            onRedo={redo}
            onWallDrawingPointAdd={wall.handleWallDrawingPointAdd}
            onWallDrawingFinish={wall.handleFinishWallDrawing}
          />
        </div>
      </div>
      {isLibraryOpen && <DecorDrawer onClose={() => setLibraryOpen(false)}>{library}</DecorDrawer>}
      {background.parts}
      {confirmDialog}
      {promptDialog}
      {toast}
    </div>
  );
}

const NO_ZONES: readonly never[] = [];
