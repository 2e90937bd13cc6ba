import { uuid } from "@/core/lib/ids";
import { findFreeTableSlot } from "@/tables/floor/geometry";
import { currentHolderName } from "@/tables/rules/events";
import { visitOf, withoutSession } from "@/tables/rules/sessions";
import { type TableRest, withoutJoined, withRest, withTakenTable } from "@/tables/rules/takeOver";
import { DEFAULT_TABLE_SIZE } from "./defaultFloor";
import { currentStaff, takenOver } from "./staff";
import type { TableData, TableSession } from "./tableData";
import { tableAccess } from "./tableStore";

/** How a table changes from one till to another: apart from the store, like what comes from the waiters' app. */
export interface TakeOverActions {
  /**
   * Opens a table of another till here, as it stands there, and says where that is. Null while it cannot come: the one
   * here is being settled.
   */
  takeSession: (tableName: string, session: TableSession) => string | null;
  /** Another till goes on with the table: it is not closed, and its guests have not paid here. */
  leaveSession: (tableId: string) => void;
  /** The same for a table that had joined another one here. */
  leaveJoined: (tableId: string, joined: TableSession) => void;
  /** Adds what a former till of this visit did after it had lost the table. "later": the table is being settled. */
  joinRest: (visit: string, restId: string, rest: TableRest) => "joined" | "later" | "over";
}

const isOfVisit = (visit: string) => (session: TableSession) =>
  visitOf(session) === visit || Boolean(session.joinedVisits?.includes(visit));

/** Where the table stands on this till's plan. One that is on no plan here gets a place until its guests have left. */
function placeOf(
  { tables, rooms, sessions }: TableData,
  tableName: string,
  tableId: string,
): { id: string; tables: TableData["tables"] } {
  const known =
    tables.find(({ id }) => id === tableId) ??
    tables.find(({ name }) => name.trim().toLowerCase() === tableName.trim().toLowerCase());

  if (known) return { id: known.id, tables };

  const roomId = rooms[0]?.id ?? "";
  const size = { width: DEFAULT_TABLE_SIZE, height: DEFAULT_TABLE_SIZE };
  const slot = findFreeTableSlot(
    tables.filter((table) => table.roomId === roomId),
    size,
  );
  const id = sessions[tableId] ? uuid() : tableId;

  return {
    id,
    tables: [
      ...tables,
      { id, name: tableName, seats: 0, roomId, ...size, shape: "rect", ...slot, isGone: true, pendingSync: true },
    ],
  };
}

const { latest, change, changeSession } = tableAccess;

export const takeOverActions: TakeOverActions = {
  takeSession: (tableName, taken) => {
    const data = latest();
    const visit = visitOf(taken);
    const known = Object.values(data.sessions).find(isOfVisit(visit));
    if (known) return known.tableId;

    const { id, tables } = placeOf(data, tableName, taken.tableId);
    const here = data.sessions[id];
    if (here?.booking) return null;

    const session = here
      ? withTakenTable(here, { ...taken, visitId: visit })
      : { ...taken, visitId: visit, tableId: id };
    const staff = currentStaff();
    change({
      tables,
      sessions: {
        ...data.sessions,
        [id]: staff
          ? takenOver(session, staff, { type: "TABLE_TAKEN_OVER", fromName: currentHolderName(taken) })
          : session,
      },
    });
    return id;
  },
  leaveSession: (tableId) => change({ sessions: withoutSession(latest().sessions, tableId) }),
  leaveJoined: (tableId, joined) => changeSession(tableId, (session) => withoutJoined(session, joined)),
  joinRest: (visit, restId, rest) => {
    const session = Object.values(latest().sessions).find(isOfVisit(visit));
    if (!session) return "over";
    if (session.booking) return "later";

    if (!session.receivedRests?.includes(restId))
      changeSession(session.tableId, () => withRest(session, restId, rest, uuid));
    return "joined";
  },
};
