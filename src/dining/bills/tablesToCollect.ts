import { compareTexts } from "@/core/lib/compareTexts";
import { storage } from "@/core/lib/storage";
import type { OtherTillsTable } from "@/tables/otherTills/otherTills";
import { unpaidQuantity } from "@/tables/rules/lines";
import type { Sessions } from "@/tables/rules/sessions";
import type { TableBill } from "@/tables/store/billData";
import type { FloorTable } from "@/tables/store/floorData";
import { resolveBillTable } from "@/tables/sync/externalBills";
import type { Floor } from "@/tables/tableOfOrder";
import { dueAt } from "../settlement/service/payTable";

/** A table of this till on which something is left to pay. */
export interface TableToCollect {
  tableId: string;
  name: string;
  remaining: number;
  itemCount: number;
  covers: number;
  openedAt: string;
  billRequested: boolean;
}

/** Whoever asked for the bill comes first, then whoever sits longest. */
export function buildTablesToCollect(tables: readonly FloorTable[], sessions: Sessions): TableToCollect[] {
  return tables
    .flatMap(({ id, name }): TableToCollect[] => {
      const session = sessions[id];
      // With a `booking` the guests have paid: there is nothing left to collect, only the server does not know it yet.
      if (!session || session.booking) return [];

      const remaining = dueAt(session);
      const itemCount = session.items.reduce((sum, line) => sum + Math.max(0, unpaidQuantity(line)), 0);
      if (remaining <= 0 && itemCount === 0) return [];

      return [
        {
          tableId: id,
          name,
          remaining,
          itemCount,
          covers: session.couverts,
          openedAt: session.openedAt,
          billRequested: session.billRequestedAt !== undefined,
        },
      ];
    })
    .sort((a, b) => Number(b.billRequested) - Number(a.billRequested) || compareTexts(a.openedAt, b.openedAt));
}

/**
 * The tables that other tills have open, with something to pay. `bills` stand in the list already, also where another
 * till has taken them over.
 */
export function otherTillsToCollect(
  otherTills: ReadonlyMap<string, OtherTillsTable>,
  bills: readonly TableBill[],
  { tables, sessions }: Floor,
): OtherTillsTable[] {
  const listed = new Set(bills.map((bill) => resolveBillTable(bill, tables)?.id));

  return [...otherTills].flatMap(([id, table]) => (table.left > 0 && !sessions[id] && !listed.has(id) ? [table] : []));
}

export type CollectView = "list" | "grid";

const VIEW_KEY = "caisse_collect_view";

export const loadCollectView = (): CollectView => (storage.get(VIEW_KEY) === "grid" ? "grid" : "list");
export const saveCollectView = (view: CollectView): void => void storage.set(VIEW_KEY, view);
