import { doOnce } from "@/core/http/doOnce";
import { mayHaveBeenDone } from "@/core/http/failures";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import type { Order, OrderItem } from "@/core/orders/order";
import { fetchOrder, readActiveOrders } from "@/core/orders/orderService";
import { isExternalLine } from "@/tables/rules/lines";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import type { BackendLine, FoundLine } from "./backendLine";

/**
 * A change of a sent dish at a plain server, which would do a repeat again. How the order stood is written down before
 * the change is sent: by it the order tells, however much later, whether a change without an answer was done.
 */

export interface LineBefore extends BackendLine {
  quantity: number;
  /** All lines of the order, and when it had last changed by the server's clock. */
  lineIds?: string[];
  updatedAt?: string;
}

export interface LineChange<T> {
  /** The same for the same press on the same line. */
  key: string;
  write: (at: BackendLine) => Promise<T>;
  /** How often our back end is sent it. */
  attempts?: number;
  /** What the answer would have been, or `undefined` when it was not done. */
  read: (before: LineBefore, order: Order) => T | undefined | Promise<T | undefined>;
  /** For one that an earlier version left open: it wrote nothing down, so the order was as the table shows it. */
  shown?: LineBefore | undefined;
}

export interface ChangedLine<T> {
  at: BackendLine;
  answer: T;
}

type OpenChange = LineBefore & { key: string; writtenAt?: number };
const isOpenChange = (value: unknown): value is OpenChange =>
  isRecord(value) &&
  typeof value.key === "string" &&
  typeof value.orderId === "string" &&
  typeof value.quantity === "number";
const openChanges = storedRecords("caisse_open_line_changes", isOpenChange, ({ key }) => key, { most: 100 });

/** For so long a server may still be at a write that it has not answered. */
const UNSURE_MS = 30_000;

/** Whether a change that is made again now could be done twice: the order does not tell yet that the first one was. */
export const isLineChangeUnsure = (now = Date.now()): boolean =>
  openChanges.read().some(({ writtenAt = 0 }) => Math.abs(now - writtenAt) < UNSURE_MS);

const LOOKS = 2;

/** Makes the change once, at the line that `find` gives. Null when there is none. */
export async function changeFoundLine<T>(
  find: () => Promise<FoundLine | null>,
  { key, write, read, shown }: LineChange<T>,
): Promise<ChangedLine<T> | null> {
  const look = async (before: LineBefore) => read(before, await fetchOrder(before.orderId));

  const end = (changed: ChangedLine<T> | null) => {
    openChanges.drop(key);
    return changed;
  };

  const earlier = openChanges.read().find((open) => open.key === key) ?? shown;
  const done = earlier && (await look(earlier));
  if (earlier && done !== undefined) return end({ at: earlier, answer: done });

  const found = await find();
  if (!found) return end(null);
  const { order, item, ...place } = found;
  const at = {
    ...place,
    key,
    quantity: item.quantity,
    lineIds: order.items.map(({ id }) => id),
    updatedAt: order.updatedAt,
  };

  openChanges.put({ ...at, writtenAt: Date.now() });

  try {
    return end({ at, answer: await doOnce(() => write(at), { attempts: LOOKS, read: () => look(at) }) });
  } catch (error) {
    if (!mayHaveBeenDone(error)) end(null);
    throw error;
  }
}

export const itemNow = ({ lineId }: BackendLine, { items }: Order): OrderItem | undefined =>
  items.find(({ id }) => id === lineId);

/** Whether so many units have left the line. */
export const hasLost = (before: LineBefore, order: Order, quantity: number): boolean =>
  order.status === "CANCELLED" || (itemNow(before, order)?.quantity ?? 0) <= before.quantity - quantity;

export const itemsAdded = ({ lineIds = [] }: LineBefore, { items }: Order): OrderItem[] =>
  items.filter(({ id }) => !lineIds.includes(id));

/** The server writes both orders of a move within this time. */
const SAME_MOMENT_MS = 2000;

/** The order that the server has made of units that left `source`. None when it cannot be told from another table's. */
export async function findMovedOrder(
  before: LineBefore,
  source: Order,
  line: TableLine,
  quantity: number,
): Promise<Order | undefined> {
  // What the waiters' bill of the other table has brought there meanwhile may be this very order.
  const ordered = Object.values(tableStore.getState().sessions).flatMap(({ items }) =>
    items.flatMap((other) => (isExternalLine(other) ? [] : [other.backendOrderId])),
  );
  const isDish = (item: OrderItem) =>
    item.quantity === quantity && (item.menuItemId === (line.productId ?? line.menuItemId) || item.name === line.name);
  const isNew = ({ id, createdAt }: Order) =>
    id !== source.id && !ordered.includes(id) && createdAt >= (before.updatedAt ?? "");
  const isUnpaid = ({ status, paymentStatus }: Order) => status !== "CANCELLED" && paymentStatus !== "SUCCEEDED";
  const hasOnlyDish = ({ items }: Order) => items.length === 1 && items.every(isDish);
  const alike = (await readActiveOrders()).filter((order) => isNew(order) && isUnpaid(order) && hasOnlyDish(order));
  const fitting =
    alike.length > 1
      ? alike.filter(
          ({ createdAt }) => Math.abs(Date.parse(createdAt) - Date.parse(source.updatedAt)) <= SAME_MOMENT_MS,
        )
      : alike;

  return fitting.length === 1 ? fitting[0] : undefined;
}
