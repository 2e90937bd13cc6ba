import { afterEach, beforeEach, expect, it } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { switchRestaurantSession } from "@/core/session/restaurantSession";
import { floorPlan } from "@/tables/floor/floorPlan";
import { freeTableNames } from "@/tables/floor/roomLayouts";
import { DEFAULT_ROOM, DEFAULT_TABLES } from "@/tables/store/defaultFloor";
import { tableStore } from "@/tables/store/tableStore";
import { adjustCropRect } from "./background/cropRect";
import { dropPlace, groupMoves } from "./canvas/drops";
import {
  decorOf,
  moveItem,
  moveItems,
  pushAdded,
  removalOf,
  removeSelection,
  tableOf,
  updateTable,
} from "./history/edits";
import { floorPlanUndoStore } from "./history/floorPlanUndoStore";
import { afterTap, NOTHING } from "./useSelection";

const store = () => tableStore.getState();
const history = () => floorPlanUndoStore.getState();

const place = (id: string) => {
  const item = tableOf(id) ?? decorOf(id);
  return item && [item.x, item.y];
};

beforeEach(() => {
  history().clear();
  tableStore.setState({
    rooms: [DEFAULT_ROOM],
    tables: [...DEFAULT_TABLES],
    decor: [],
    sessions: {},
    currentRoomId: DEFAULT_ROOM.id,
  });
});
afterEach(() => notifStore.setState({ notifs: [] }));

it("moves two neighbours one step right together, and brings both back at once", () => {
  const [first, second] = [tableOf("default-t9"), tableOf("default-t10")];
  if (!first || !second) throw new Error("The built-in floor has ten tables");

  const moves = groupMoves({ id: first.id, x: first.x + 22, y: first.y }, [first, second], true);
  expect(moves.map(({ x, y }) => [x, y])).toEqual([
    [480, 180],
    [620, 180],
  ]);
  moveItems(moves);
  expect([place("default-t9"), place("default-t10")]).toEqual([
    [480, 180],
    [620, 180],
  ]);
  history().undo();
  expect([place("default-t9"), place("default-t10"), history().canUndo()]).toEqual([[460, 180], [600, 180], false]);
  history().redo();
  expect(place("default-t10")).toEqual([620, 180]);

  // Onto another table: none of them moves, and there is nothing to undo.
  moveItems(
    groupMoves(
      { id: "default-t9", x: 200, y: 180 },
      [tableOf("default-t9") ?? first, tableOf("default-t10") ?? second],
      true,
    ),
  );
  expect([place("default-t9"), history().entries.length]).toEqual([[480, 180], 1]);
  // Over the edge: they stop at it, side by side.
  moveItems([
    { id: "default-t9", kind: "table", x: 1080, y: 690 },
    { id: "default-t10", kind: "table", x: 1220, y: 690 },
  ]);
  expect([place("default-t9"), place("default-t10")]).toEqual([
    [950, 690],
    [1090, 690],
  ]);
});

it("undoes and redoes each edit, and drops what an edit after an undo replaced", () => {
  moveItem("table", "default-t10", 700, 600);
  // Refused: another table stands there.
  moveItem("table", "default-t10", 40, 40);
  const table = tableOf("default-t10");
  if (table) updateTable(table, { name: "Fenêtre", rotation: 15 });
  // What somebody else changes meanwhile is not the undo's business.
  floorPlan.updateTable("default-t10", { seats: 9 });
  expect(history().entries).toHaveLength(2);
  history().undo();
  expect(tableOf("default-t10")).toMatchObject({ name: "T10", seats: 9, rotation: undefined, x: 700 });
  history().undo();
  history().undo();
  expect(place("default-t10")).toEqual([600, 180]);
  history().redo();
  expect(place("default-t10")).toEqual([700, 600]);

  const wall = decorOf(floorPlan.addDecor({ type: "wall" }) ?? "");
  if (!wall) throw new Error("No wall was added");

  pushAdded("Mur", { tables: [], decor: [wall] });
  expect(history().canRedo()).toBe(false);
  history().undo();
  expect(store().decor).toEqual([]);
  history().redo();
  expect(store().decor).toHaveLength(1);
});

it("leaves a table where guests have sat down since it was added", () => {
  moveItem("table", "default-t10", 700, 600);
  const id = floorPlan.addTable({ name: "Neuve", seats: 2, x: 40, y: 600 }) ?? "";
  const table = tableOf(id);
  if (table) pushAdded("Ajouter", { tables: [table], decor: [] });
  store().openSession(id, 2);
  history().undo();
  expect([tableOf(id)?.name, notifStore.getState().notifs.length]).toEqual(["Neuve", 1]);
  // The edits before it can be taken back all the same.
  history().undo();
  expect(place("default-t10")).toEqual([600, 180]);
  expect(removeSelection({ tables: [tableOf(id) ?? DEFAULT_TABLES[0]].flatMap((each) => each ?? []), decor: [] })).toBe(
    false,
  );
  store().closeSession(id);
  history().redo();
  history().redo();
  history().undo();
  expect(tableOf(id)).toBeUndefined();
});

it("takes a deletion back from the history or from the offer, once", () => {
  const table = tableOf("default-t1");
  if (!table) throw new Error("No table");

  const entry = removalOf("Suppression", { tables: [table], decor: [] });
  floorPlan.removeTable(table.id);
  const id = history().pushEntry(entry);
  history().undo();
  history().removeEntry(id);
  entry.undo();
  expect([
    store().tables.filter(({ name }) => name === "T1").length,
    history().entries.length,
    history().canRedo(),
  ]).toEqual([1, 0, false]);
});

it("remembers the last fifty edits, and none of another restaurant", () => {
  for (let step = 1; step <= 51; step += 1)
    history().pushEntry({ label: String(step), undo: () => undefined, redo: () => undefined });
  expect([history().entries.length, history().entries[0]?.label, history().pointer]).toEqual([50, "2", 50]);
  switchRestaurantSession("a", "b");
  expect(history()).toMatchObject({ entries: [], pointer: 0 });
});

it("snaps what is let go, and keeps the picture's frame inside the picture", () => {
  expect([dropPlace({ x: -15, y: 30 }, false), dropPlace({ x: 31, y: 29 }, true)]).toEqual([
    { x: 0, y: 30 },
    { x: 40, y: 20 },
  ]);
  const bounds = { width: 400, height: 300 };
  const frame = { x: 100, y: 100, width: 100, height: 100 };
  expect(adjustCropRect(frame, "move", 900, -900, bounds)).toEqual({ ...frame, x: 300, y: 0 });
  expect(adjustCropRect(frame, "nw", 90, -500, bounds)).toEqual({ x: 160, y: 0, width: 40, height: 200 });
  expect(adjustCropRect(frame, "se", 900, -90, bounds)).toEqual({ x: 100, y: 100, width: 300, height: 40 });
  expect(afterTap(afterTap(NOTHING, "tableIds", "a", false), "decorIds", "b", true)).toEqual({
    tableIds: ["a"],
    decorIds: ["b"],
  });
  expect(afterTap({ tableIds: ["a"], decorIds: ["b"] }, "tableIds", "a", true)).toEqual({
    tableIds: [],
    decorIds: ["b"],
  });
});

it("names no new table like one of another room, which the kitchen could not tell apart", () => {
  const terrace = floorPlan.addRoom("Terrasse");
  floorPlan.applyRoomLayout(terrace, "grid", 3);
  const names = store().tables.flatMap(({ roomId, name }) => (roomId === terrace ? [name] : []));
  expect(names).toEqual(["T11", "T12", "T13"]);
  expect(freeTableNames([{ name: "t3 " }, { name: "Banc" }], 2, 2)).toEqual(["T2", "T4"]);
});
