import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import type { DecorChanges, GroupMove, TableChanges } from "@/tables/floor/editActions";
import { floorPlan } from "@/tables/floor/floorPlan";
import type { FloorDecor, FloorTable } from "@/tables/store/floorData";
import { tableStore } from "@/tables/store/tableStore";
import { nameOfDecor } from "../editorCatalogue";
import { floorPlanUndoStore, type UndoEntry } from "./floorPlanUndoStore";

/**
 * Edits of the plan that can be undone. An entry names things by the ids that they had when it was made: the store
 * finds them under those that the server has given them since.
 */

const store = () => tableStore.getState();
const push = (label: string, undo: UndoEntry["undo"], redo: UndoEntry["redo"]) =>
  void floorPlanUndoStore.getState().pushEntry({ label, undo, redo });

export const tableOf = (id: string): FloorTable | undefined =>
  store().tables.find((table) => table.id === floorPlan.currentFloorId(id));
export const decorOf = (id: string): FloorDecor | undefined =>
  store().decor.find((item) => item.id === floorPlan.currentFloorId(id));

/** Guests who sit there have ordered: their table does not go. */
export function removeTables(ids: readonly string[]): boolean {
  const { sessions } = store();
  const { currentFloorId, removeTable } = floorPlan;

  if (ids.some((id) => sessions[currentFloorId(id)])) {
    toast(tr("Des clients sont installés à cette table : elle reste sur le plan."), "warning");
    return false;
  }

  for (const id of ids) removeTable(id);
  return true;
}

interface Items {
  tables: readonly FloorTable[];
  decor: readonly FloorDecor[];
}

const remove = ({ tables, decor }: Items) => {
  if (!removeTables(tables.map(({ id }) => id))) return false;
  for (const { id } of decor) floorPlan.removeDecor(id);
  return true;
};

const restore = ({ tables, decor }: Items) => {
  for (const table of tables) floorPlan.restoreTable(table);
  for (const item of decor) floorPlan.restoreDecor(item);
};

/** Things that were just put on the plan. */
export const pushAdded = (label: string, items: Items): void =>
  push(
    label,
    () => remove(items),
    () => restore(items),
  );

/** Things that are about to go. Gives back the entry, for whoever offers to take it back at once. */
export const removalOf = (label: string, items: Items): Omit<UndoEntry, "id"> => ({
  label,
  undo: () => restore(items),
  redo: () => remove(items),
});

export function removeSelection(items: Items): boolean {
  const count = items.tables.length + items.decor.length;
  if (count === 0 || !remove(items)) return false;

  const { label, undo, redo } = removalOf(tr("Supprimer {{p0}} elements", { p0: count }), items);
  push(label, undo, redo);
  return true;
}

export function moveItem(kind: "table" | "decor", id: string, x: number, y: number): void {
  const isTable = kind === "table";
  const find = isTable ? tableOf : decorOf;
  const move = isTable ? floorPlan.moveTable : floorPlan.moveDecor;
  const before = find(id);
  move(id, x, y);
  const after = find(id);
  if (!before || !after) return;
  if (before.x === after.x && before.y === after.y) return;

  const name = "name" in before ? before.name : nameOfDecor(before);
  push(
    `Deplacer ${name}`,
    () => move(id, before.x, before.y),
    () => move(id, after.x, after.y),
  );
}

export function moveItems(moves: readonly GroupMove[]): void {
  const placesNow = (): GroupMove[] =>
    moves.flatMap(({ id, kind }) => {
      const item = kind === "table" ? tableOf(id) : decorOf(id);
      return item ? [{ id, kind, x: item.x, y: item.y }] : [];
    });
  const before = placesNow();
  if (!floorPlan.moveGroup(moves)) return;

  const after = placesNow();
  push(
    `Deplacer ${moves.length} elements`,
    () => floorPlan.moveGroup(before),
    () => floorPlan.moveGroup(after),
  );
}

/** The same fields as they were: the others may have been changed by somebody else since. */
const valuesBefore = <T extends object>(item: object, changes: T): T =>
  Object.fromEntries(Object.keys(changes).map((key) => [key, (item as Record<string, unknown>)[key]])) as T;

export function updateTable(table: FloorTable, changes: TableChanges): void {
  const { updateTable: update } = floorPlan;
  update(table.id, changes);
  const before = valuesBefore(table, changes);
  push(
    tr("Modifier {{p0}}", { p0: table.name }),
    () => update(table.id, before),
    () => update(table.id, changes),
  );
}

export function updateDecor(item: FloorDecor, changes: DecorChanges): void {
  const { updateDecor: update } = floorPlan;
  update(item.id, changes);
  const before = valuesBefore(item, changes);
  push(
    tr("Modifier {{p0}}", { p0: nameOfDecor(item) }),
    () => update(item.id, before),
    () => update(item.id, changes),
  );
}
