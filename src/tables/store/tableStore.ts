import { createStore } from "zustand/vanilla";
import { onRestaurantReload } from "@/core/session/restaurantSession";
import { withoutLeftTables, withServedTables } from "@/tables/floor/itemIds";
import { isOrderOf, withPaidUnits } from "@/tables/rules/money";
import { visitOf } from "@/tables/rules/sessions";
import type { FloorTable } from "./floorData";
import { type LineActions, lineActions } from "./lineActions";
import { type PaymentActions, paymentActions } from "./paymentActions";
import { type SessionActions, sessionActions } from "./sessionActions";
import type { StateAccess } from "./stateAccess";
import type { TableData, TableSession } from "./tableData";
import {
  DATA_KEY,
  isDataFromElsewhere,
  loadOverview,
  loadTableData,
  type OverviewState,
  PHOTOS_KEY,
  persistTableData,
} from "./tableStorage";
import { withTierPrices } from "./tierPrices";

export interface TableStoreState extends TableData, OverviewState, SessionActions, LineActions, PaymentActions {}

/**
 * Tables that were taken off the plan since this page was opened: at that moment somebody may be seating guests there,
 * or moving some to it.
 */
const leftPlan = new Map<string, FloorTable>();

/** What follows from the lists of each table, whatever has changed them. */
const workedOut = (sessions: TableData["sessions"]): TableData["sessions"] =>
  Object.fromEntries(
    Object.entries(sessions).map(([tableId, session]) => [tableId, withTierPrices(withPaidUnits(session))]),
  );

/** Each window looks at a room of its own. */
const reload = () => tableStore.setState({ ...loadTableData(), currentRoomId: tableStore.getState().currentRoomId });

const latest = (): TableStoreState => {
  if (isDataFromElsewhere()) reload();
  return tableStore.getState();
};

globalThis.addEventListener?.("storage", ({ key }) => {
  if (key === DATA_KEY) latest();
  else if (key === PHOTOS_KEY) reload();
});

function write(known: TableData, wanted: Partial<TableData>): void {
  const { sessions } = wanted;
  const changes = sessions ? { ...wanted, sessions: workedOut(sessions) } : wanted;
  const data = { ...known, ...changes };
  const next = withoutLeftTables({ ...data, ...withServedTables({ ...data, tables: [...leftPlan.values()] }, data) });
  persistTableData(next);
  tableStore.setState({ ...changes, rooms: next.rooms, tables: next.tables, currentRoomId: next.currentRoomId });
}

const change: StateAccess["change"] = (wanted) => write(latest(), wanted);

const changeSession: StateAccess["changeSession"] = (tableId, update) => {
  const data = latest();
  const session = data.sessions[tableId];
  if (session) write(data, { sessions: { ...data.sessions, [tableId]: update(session) } });
};

export const tableAccess: StateAccess = { latest, change, changeSession };

/** The floor of the restaurant and the tables open on this till: one state, shared by its windows. */
export const tableStore = createStore<TableStoreState>()(() => ({
  ...loadTableData(),
  ...loadOverview(),
  ...sessionActions(tableAccess),
  ...lineActions(tableAccess),
  ...paymentActions(tableAccess),
}));

tableStore.subscribe(({ tables }, before) => {
  if (tables === before.tables) return;
  const ids = new Set(tables.map(({ id }) => id));
  for (const table of before.tables) if (!ids.has(table.id)) leftPlan.set(table.id, table);
});
onRestaurantReload(() => {
  tableStore.setState(loadTableData());
  leftPlan.clear();
});

export const sessionOf = (tableId: string): TableSession | undefined => tableStore.getState().sessions[tableId];

/** The table that has ordered it. */
export const sessionOfOrder = (
  orderId: string,
  { sessions }: Pick<TableData, "sessions"> = tableStore.getState(),
): TableSession | undefined => Object.values(sessions).find((session) => isOrderOf(session, orderId));

/** Where these guests are now: they may have changed tables, or have joined others. */
export const sessionOfVisit = (visit: string): TableSession | undefined =>
  Object.values(tableStore.getState().sessions).find(
    (session) => visitOf(session) === visit || session.joinedVisits?.includes(visit),
  );
