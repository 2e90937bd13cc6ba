import { useState } from "react";
import { bareTableName } from "@/core/orders/texts/tableNote";
import { deleteRoomConfirmText } from "@/floor/planTexts";
import { tr } from "@/i18n";
import type { GroupMove, NewDecor } from "@/tables/floor/editActions";
import { floorPlan } from "@/tables/floor/floorPlan";
import type { Point } from "@/tables/floor/geometry";
import { freeTableNames } from "@/tables/floor/roomLayouts";
import type { DecorType, FloorDecor, FloorRoom, FloorTable } from "@/tables/store/floorData";
import { tableStore } from "@/tables/store/tableStore";
import type { Confirm, Prompt } from "@/ui/dialogs";
import { nameOfDecor } from "./editorCatalogue";
import {
  decorOf,
  moveItem,
  moveItems,
  pushAdded,
  removalOf,
  removeSelection,
  removeTables,
  tableOf,
  updateDecor,
  updateTable,
} from "./history/edits";
import type { UndoToast } from "./history/useUndoToast";
import { afterTap, NOTHING, type Selection, useIsNewRoom } from "./useSelection";

export interface EditorTools extends Pick<UndoToast, "showUndo" | "showUndoWithHistory"> {
  room: FloorRoom | undefined;
  confirm: Confirm;
  prompt: Prompt;
  highlight: (id: string) => void;
}

const store = () => tableStore.getState();

/** What the editor does, each with its way back. */
export function useFloorPlanHandlers({ room, confirm, prompt, highlight, showUndo, showUndoWithHistory }: EditorTools) {
  const [chosen, setSelection] = useState<Selection>(NOTHING);
  const isNewRoom = useIsNewRoom(room?.id);
  // What nobody sees any more must not be deleted from here.
  if (isNewRoom && chosen !== NOTHING) setSelection(NOTHING);
  // An id changes when the server answers: what is selected stays selected.
  const selection: Selection = {
    tableIds: chosen.tableIds.map(floorPlan.currentFloorId),
    decorIds: chosen.decorIds.map(floorPlan.currentFloorId),
  };

  const selectNew = (kind: keyof Selection, id: string) => {
    setSelection({ ...NOTHING, [kind]: [id] });
    highlight(id);
  };

  const selectedItems = () => ({
    tables: selection.tableIds.flatMap((id) => tableOf(id) ?? []),
    decor: selection.decorIds.flatMap((id) => decorOf(id) ?? []),
  });

  const addDecor = (decor: NewDecor, label?: string) => {
    const id = floorPlan.addDecor(decor);
    const item = id === null ? undefined : decorOf(id);
    if (!item) return;

    pushAdded(label ?? tr("Ajouter {{p0}}", { p0: nameOfDecor(item) }), { tables: [], decor: [item] });
    selectNew("decorIds", item.id);
  };

  return {
    selection,
    clearSelection: () => setSelection(NOTHING),
    handleTableClick: (table: FloorTable, isAdditive: boolean) =>
      setSelection(afterTap(selection, "tableIds", table.id, isAdditive)),
    handleDecorClick: (item: FloorDecor, isAdditive: boolean) =>
      setSelection(afterTap(selection, "decorIds", item.id, isAdditive)),
    handleSelectionChange: (tableIds: readonly string[], decorIds: readonly string[]) =>
      setSelection({ tableIds, decorIds }),

    handleAddTable: async () => {
      if (!room) return;

      const { tables } = store();
      const count = tables.filter(({ roomId }) => roomId === room.id).length;
      const [free = ""] = freeTableNames(tables, 1, count + 1);
      const values = await prompt(tr("Nouvelle table"), [
        { key: "name", label: tr("Nom de la table"), defaultValue: free },
        { key: "seats", label: tr("Nombre de places"), type: "number", min: 1, defaultValue: "4" },
      ]);
      const name = values?.name?.trim();
      if (!name) return;

      const id = floorPlan.addTable({
        name,
        seats: Math.max(1, Math.trunc(Number(values?.seats)) || 4),
        roomId: room.id,
      });
      const table = id === null ? undefined : tableOf(id);
      if (!table) return;

      pushAdded(tr("Ajouter {{p0}}", { p0: name }), { tables: [table], decor: [] });
      selectNew("tableIds", table.id);
    },
    handleAddDecor: (type: DecorType) => room && addDecor({ type, roomId: room.id }),
    handleWallDrawn: (points: readonly Point[]) =>
      room && addDecor({ type: "polywall", roomId: room.id, points }, tr("Ajouter mur trace")),

    handleMoveTable: (id: string, x: number, y: number) => moveItem("table", id, x, y),
    handleMoveDecor: (id: string, x: number, y: number) => moveItem("decor", id, x, y),
    handleGroupMove: (moves: readonly GroupMove[]) => moveItems(moves),

    handleUpdateTable: updateTable,
    handleUpdateDecor: updateDecor,
    handleDuplicateSelection: () => {
      const { duplicateTable, duplicateDecor } = floorPlan;
      const tables = selection.tableIds.flatMap((id) => tableOf(duplicateTable(id) ?? "") ?? []);
      const decor = selection.decorIds.flatMap((id) => decorOf(duplicateDecor(id) ?? "") ?? []);
      if (tables.length + decor.length === 0) return;

      setSelection({ tableIds: tables.map(({ id }) => id), decorIds: decor.map(({ id }) => id) });
      pushAdded(tr("Dupliquer {{p0}} elements", { p0: tables.length + decor.length }), { tables, decor });
    },
    handleRemoveSelection: () => {
      if (removeSelection(selectedItems())) setSelection(NOTHING);
    },
    handleRemoveTable: async (table: FloorTable) => {
      if (
        !(await confirm(
          tr("Supprimer la table"),
          tr("Supprimer la table {{p0}} ?", { p0: bareTableName(table.name) }),
          "danger",
        ))
      )
        return;

      const entry = removalOf(tr("Suppression {{p0}}", { p0: table.name }), {
        tables: [tableOf(table.id) ?? table],
        decor: [],
      });

      if (!removeTables([table.id])) return;

      setSelection(NOTHING);
      showUndoWithHistory(tr("Table {{p0}} supprimee", { p0: bareTableName(table.name) }), entry);
    },
    handleRemoveDecor: (item: FloorDecor) => {
      floorPlan.removeDecor(item.id);
      setSelection(NOTHING);
      showUndoWithHistory(
        tr("Element supprime"),
        removalOf(tr("Suppression {{p0}}", { p0: nameOfDecor(item) }), { tables: [], decor: [item] }),
      );
    },

    handleRemoveRoom: async (removed: FloorRoom) => {
      const before = store();
      const ownTables = () => store().tables.filter(({ roomId }) => roomId === floorPlan.currentFloorId(removed.id));
      if (
        before.rooms.length <= 1 ||
        !(await confirm(tr("Supprimer la salle"), deleteRoomConfirmText(ownTables().length), "danger"))
      )
        return;

      const id = floorPlan.currentFloorId(removed.id);
      const { rooms, decor } = store();
      const index = rooms.findIndex((each) => each.id === id);
      const copy = rooms[index];
      if (!copy) return;

      const tables = ownTables();
      const ownDecor = decor.filter(({ roomId }) => roomId === id);
      floorPlan.removeRoom(id);
      setSelection(NOTHING);
      showUndo(tr('Salle "{{p0}}" supprimee', { p0: copy.name }), () =>
        floorPlan.restoreRoom(copy, index, tables, ownDecor),
      );
    },
    handleClearBackground: () => room && floorPlan.updateRoom(room.id, { backgroundUrl: undefined }),
  };
}
