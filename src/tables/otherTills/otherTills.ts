import { createStore } from "zustand/vanilla";
import { askAdditions, getClient } from "@/core/http/client";
import { readFailure } from "@/core/http/failures";
import { asList, asRecord } from "@/core/lib/json";
import { getDeviceId } from "@/core/session/device";
import { createQuestions } from "@/core/session/questions";
import { onLogout } from "@/core/session/restaurantSession";
import { OPEN_TABLES_PATH, tellTables } from "./tellTables";

/** A table that another till has open. */
export interface OtherTillsTable {
  tableId: string;
  tableName: string;
  deviceId: string;
  deviceName: string;
  status: "OPEN" | "BILL";
  covers: number;
  openedAt: string;
  /** What is left to pay, and what was taken already. */
  left: number;
  taken: number;
  /** Those that are still to be paid. */
  orderIds: readonly string[];
}

/** The tables of the other tills, as last heard. */
export const otherTillsStore = createStore<{ tables: readonly OtherTillsTable[] }>()(() => ({ tables: [] }));
onLogout(() => otherTillsStore.setState({ tables: [] }));

const ask = createQuestions();

let watchers = 0;
let timer: ReturnType<typeof setInterval> | undefined;
const POLL_MS = 10_000;

/** Keeps the list up to date as long as a part of the screen shows it. Gives back how to stop. */
export function watchOtherTills(): () => void {
  watchers += 1;

  if (watchers === 1) {
    void readOtherTills();
    timer = setInterval(() => void readOtherTills(), POLL_MS);
  }

  return () => {
    watchers -= 1;
    if (watchers === 0) clearInterval(timer);
  };
}

/**
 * The server says that a table was opened, closed or taken over; the till that it concerns has something to hear. The
 * list is read also while no screen shows it: whoever touches a table as soon as the floor plan is there would be asked
 * to take it over from a till that has closed it long ago.
 */
export function onOpenTablesChanged(payload: unknown): void {
  if (asList(asRecord(payload).deviceIds).includes(getDeviceId())) void tellTables({ isAsked: true });
  void readOtherTills();
}

/** Reads them again. A read that fails leaves what was known. A plain server knows of none. */
export async function readOtherTills(): Promise<void> {
  const isNews = ask();

  try {
    if (!(await askAdditions())) return;

    const { data } = await getClient().get<unknown>(OPEN_TABLES_PATH);
    // A slow answer must not bring back a table that was closed meanwhile.
    if (!isNews()) return;

    const tables = (asList(asRecord(data).data) as OtherTillsTable[]).filter(
      ({ deviceId }) => deviceId !== getDeviceId(),
    );

    if (JSON.stringify(tables) !== JSON.stringify(otherTillsStore.getState().tables))
      otherTillsStore.setState({ tables });
  } catch (error) {
    console.warn("[otherTills]", readFailure(error).kind);
  }
}
