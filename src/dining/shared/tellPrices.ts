import { ConnectionStore } from "@/core/connection/connectionStore";
import { whileOpen } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import { runsSessionTasks } from "@/core/lib/windowRole";
import { authStore } from "@/core/session/authStore";
import { trainingModeStore } from "@/core/training/trainingMode";
import { formulasStore } from "@/pricing/formulasStore";
import { unpaidOrderIds } from "@/tables/rules/money";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";

/** While dishes are keyed in and sent, one question after the last of them is enough. */
const QUIET_MS = 1000;

/**
 * What the server has heard: of each table its discount, and the dishes that it is taken off. Where it refused that to
 * a waiter, the next member at the till may have the right.
 */
const told = new Map<string, string>();

const discountedDishes = (session: TableSession): string =>
  session.discount
    ? JSON.stringify([
        authStore.getState().user?.id,
        session.discount,
        unpaidOrderIds(session),
        session.items.flatMap(({ id, sent, quantity, price }) => (sent ? [[id, quantity, price]] : [])),
      ])
    : "none";

/** A discount that was taken back is `null`, and undefined where there never was one. */
const isUntold = (session: TableSession): boolean =>
  session.discount !== undefined && told.get(session.tableId) !== discountedDishes(session);

/** What other tills may be asked for. */
const owedTables = (): TableSession[] =>
  trainingModeStore.getState().isTraining
    ? []
    : Object.values(tableStore.getState().sessions).filter(
        (session) => !session.booking && unpaidOrderIds(session).length > 0,
      );

const hasDeals = (): boolean => formulasStore.getState().formulas.length > 0;
const mayBeUntold = (): boolean => owedTables().some((session) => hasDeals() || isUntold(session));

async function tellUntold(): Promise<void> {
  const [{ priceTable }, { renewWrongDeals }] = await Promise.all([
    import("../settlement/service/priceTable"),
    import("../settlement/service/wrongDeals"),
  ]);

  for (const session of owedTables().filter(isUntold)) {
    const dishes = discountedDishes(session);
    if (await priceTable(session.tableId)) told.set(session.tableId, dishes);
  }

  if (hasDeals()) await renewWrongDeals(owedTables());
}

let telling = Promise.resolve();

/** One after the other: what changes meanwhile is told after that. */
export const tellPrices = (): Promise<void> => {
  telling = telling.then(tellUntold).catch((error: unknown) => reportError("tables:prices", error));
  return telling;
};

// What another till does to an order need not change the table.
whileOpen(mayBeUntold, tellPrices);

/**
 * Guests who go to the counter pay what their table owes: another till that finds one of its orders in a list knows of
 * the table's discount and deals only what stands on the order.
 */
export function startTellingPrices(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const unsubscribe = tableStore.subscribe(({ sessions }, before) => {
    if (sessions === before.sessions || !runsSessionTasks()) return;
    clearTimeout(timer);
    if (!ConnectionStore.getState().isServerReachable || !mayBeUntold()) return;
    timer = setTimeout(() => void tellPrices(), QUIET_MS);
  });

  return () => {
    clearTimeout(timer);
    unsubscribe();
  };
}
