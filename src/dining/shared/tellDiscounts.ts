import { ConnectionStore } from "@/core/connection/connectionStore";
import { whileOpen } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import { runsSessionTasks } from "@/core/lib/windowRole";
import { trainingModeStore } from "@/core/training/trainingMode";
import { unpaidOrderIds } from "@/tables/rules/money";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";

/** While dishes are keyed in and sent, one question after the last of them is enough. */
const QUIET_MS = 1000;

/** What the server has heard: of each table its discount, and the dishes that it is taken off. */
const told = new Map<string, string>();

const discountedDishes = (session: TableSession): string =>
  session.discount
    ? JSON.stringify([
        session.discount,
        unpaidOrderIds(session),
        session.items.flatMap(({ id, sent, quantity, price }) => (sent ? [[id, quantity, price]] : [])),
      ])
    : "none";

/** A discount that was taken back is `null`, and undefined where there never was one. */
const isUntold = (session: TableSession): boolean =>
  session.discount !== undefined &&
  !session.booking &&
  unpaidOrderIds(session).length > 0 &&
  told.get(session.tableId) !== discountedDishes(session);

const untoldTables = (): TableSession[] =>
  trainingModeStore.getState().isTraining ? [] : Object.values(tableStore.getState().sessions).filter(isUntold);

async function tellUntold(): Promise<void> {
  const { priceDiscounted } = await import("../settlement/service/priceDiscounted");

  for (const session of untoldTables()) {
    const dishes = discountedDishes(session);
    if (await priceDiscounted(session.tableId)) told.set(session.tableId, dishes);
  }
}

let telling = Promise.resolve();

/** One after the other: what changes meanwhile is told after that. */
export const tellDiscounts = (): Promise<void> => {
  telling = telling.then(tellUntold).catch((error: unknown) => reportError("tables:discounts", error));
  return telling;
};

whileOpen(() => untoldTables().length > 0, tellDiscounts);

/**
 * Guests who go to the counter pay what their table owes: another till that finds one of its orders in a list knows of
 * the table's discount only what stands on the order.
 */
export function startTellingDiscounts(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const unsubscribe = tableStore.subscribe(({ sessions }, before) => {
    if (sessions === before.sessions || !runsSessionTasks()) return;
    clearTimeout(timer);
    if (untoldTables().length === 0 || !ConnectionStore.getState().isServerReachable) return;
    timer = setTimeout(() => void tellDiscounts(), QUIET_MS);
  });

  return () => {
    clearTimeout(timer);
    unsubscribe();
  };
}
