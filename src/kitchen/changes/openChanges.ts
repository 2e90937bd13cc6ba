import type { CookedOrder } from "@/core/kitchen/changePaper";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import type { Order } from "@/core/orders/order";
import { signedInRestaurant } from "@/core/session/authStore";

export interface ChangedDish {
  productId: string;
  name: string;
  reason?: string | undefined;
}

/** A dish that waits, and when it is wanted now, as its ticket says it. */
export type ChangedWait = Pick<ChangedDish, "productId" | "name"> & { wanted: string; wantedIn?: number };

/** What only the person who changes an order knows of it. */
export interface ChangeSaid {
  table?: {
    name: string;
    covers?: number | undefined;
    /** The tables on the kitchen's tickets of orders that came from elsewhere. */
    ticketTables?: Readonly<Record<string, string>>;
  };
  /** Why dishes go. */
  reason?: string;
  /** Only these are meant. Another one that leaves the order meanwhile may just have moved to another table. */
  dishes?: readonly ChangedDish[];
  waits?: readonly ChangedWait[];
}

/** An order as the kitchen has it, while this till changes it and owes the paper for that. */
export interface OpenChange {
  before: CookedOrder & Pick<Order, "id" | "updatedAt">;
  said: ChangeSaid;
  restaurantId: string | undefined;
  startedAt: number;
  /** The device had lost it, and its copy may be a moment old: its ticket may be out. */
  isDoubted?: boolean;
}

const isOpenChange = (value: unknown): value is OpenChange =>
  isRecord(value) &&
  isRecord(value.before) &&
  Array.isArray(value.before.items) &&
  isRecord(value.said) &&
  typeof value.startedAt === "number";
const changes = storedRecords("caisse_open_kitchen_changes", isOpenChange, ({ before }) => before.id, {
  doubted: (change) => ({ ...change, isDoubted: true }),
});

export const readOpenChanges = (): OpenChange[] =>
  changes.read().filter((change) => change.restaurantId === signedInRestaurant());

/** Written down before the server is asked: the paper comes although the answer is lost, or the page. */
export function keepOpenChange(
  { id, status, items, serviceMode, refundedItemIds, updatedAt }: OpenChange["before"],
  said: ChangeSaid,
  startedAt = Date.now(),
): void {
  changes.put({
    before: { id, status, items, serviceMode, refundedItemIds, updatedAt },
    said,
    restaurantId: signedInRestaurant(),
    startedAt,
  });
}

export const dropOpenChange = changes.drop;
