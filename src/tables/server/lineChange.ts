import { askAdditions } from "@/core/http/client";
import { doOnce } from "@/core/http/doOnce";
import { mayHaveBeenDone, readFailure } from "@/core/http/failures";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import type { Order, OrderItem } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/service/orderService";
import { visitOf } from "@/tables/rules/sessions";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import { sessionOf, sessionOfVisit } from "@/tables/store/tableStore";
import { type BackendLine, type FoundLine, resolveBackendLine } from "./backendLine";
import { seenLine } from "./colleagueChange";
import { renewTableDeals } from "./tableDeals";

/**
 * What is changed on a dish that the server knows: there first, then on the table, and not at all when the server
 * refuses. `cancelLine.ts`, `discountLine.ts`, `moveLine.ts` and `replaceLine.ts` do one such change each, by this.
 *
 * A plain server would do a repeat again. So how the order stood is written down before the change is sent: by it the
 * order tells, however much later, whether a change without an answer was done.
 */

export interface LineBefore extends BackendLine {
  quantity: number;
  /** All lines of the order, and when it had last changed by the server's clock. */
  lineIds: string[];
  updatedAt: string;
}

export interface LineChange<T> {
  /** The same for the same press on the same line. */
  key: string;
  write: (at: BackendLine) => Promise<T>;
  /** How often our back end is sent it. */
  attempts?: number;
  /** Its units leave the order, which ends with the last of them. */
  takesAway?: true;
  /** It takes all of the order's line, which must hold nothing else. */
  isWhole?: boolean;
  /** What the answer would have been, or `undefined` when it was not done. */
  read: (before: LineBefore, order: Order) => T | undefined | Promise<T | undefined>;
}

export interface ChangedLine<T> {
  at: BackendLine;
  answer: T;
}

type SentChange = LineBefore & { key: string; writtenAt: number };
const isSentChange = (value: unknown): value is SentChange =>
  isRecord(value) &&
  typeof value.key === "string" &&
  typeof value.orderId === "string" &&
  typeof value.writtenAt === "number";
const unanswered = storedRecords("caisse_open_line_changes", isSentChange, ({ key }) => key, { most: 100 });

/** For so long a server may still be at a write that it has not answered. */
const UNSURE_MS = 30_000;

/** Whether a change that is made again now could be done twice: the order does not tell yet that the first one was. */
export const isLineChangeUnsure = (): boolean =>
  unanswered.read().some(({ writtenAt }) => Math.abs(Date.now() - writtenAt) < UNSURE_MS);

let emptyOrder = <T>(_orderId: string, change: () => Promise<T>): Promise<T> => change();

/** What was paid in advance for an order that ends is dealt with further up. */
export const emptyOrdersBy = (empty: typeof emptyOrder): void => void (emptyOrder = empty);

const LOOKS = 2;

/** Makes the change once, at the line that `find` gives. Null when there is none. */
async function changeFoundLine<T>(
  find: () => Promise<FoundLine | null>,
  quantity: number,
  { key, write, read, takesAway }: LineChange<T>,
): Promise<ChangedLine<T> | null> {
  const look = async (before: LineBefore) => read(before, await fetchOrder(before.orderId));

  const end = (changed: ChangedLine<T> | null) => {
    unanswered.drop(key);
    return changed;
  };

  const earlier = unanswered.read().find((open) => open.key === key);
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

  unanswered.put({ ...at, writtenAt: Date.now() });
  const isLast = takesAway && order.items.length === 1 && item.quantity <= quantity;
  const send = () => (isLast ? emptyOrder(order.id, () => write(at)) : write(at));

  try {
    return end({ at, answer: await doOnce(send, { attempts: LOOKS, read: () => look(at) }) });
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

export const itemsAdded = ({ lineIds }: LineBefore, { items }: Order): OrderItem[] =>
  items.filter(({ id }) => !lineIds.includes(id));

/**
 * The same press on the same line, however late it is made again after a lost answer. Once it is done the line has
 * another quantity, or another id.
 */
export const changeKey = (change: string, line: TableLine, quantity: number) =>
  `table-${change}-${line.id}-${line.quantity}-${quantity}`;

/**
 * Writes to the line where it was last known, and looks for it when the server refuses that. Null when it is nowhere.
 */
export async function atBackendLine<T>(
  session: TableSession,
  line: TableLine,
  quantity: number,
  change: LineChange<T>,
  isLate = false,
): Promise<ChangedLine<T> | null> {
  const find = async (least = 0) => {
    const found = await resolveBackendLine(session, line, quantity);
    const held = found?.item.quantity ?? 0;
    return held < least || (change.isWhole && held > quantity) ? null : found;
  };

  if (!(await askAdditions()))
    return changeFoundLine(() => find(isLate ? seenLine(session, line)?.quantity : 0), quantity, change);

  const write = (at: BackendLine) =>
    doOnce(() => change.write(at), { attempts: change.attempts ?? 1, delayMs: () => 300 });
  const { backendOrderId: orderId, backendLineId: lineId } = line;
  let refusal: unknown;

  if (orderId && lineId) {
    const at = { orderId, lineId };

    try {
      return { at, answer: await write(at) };
    } catch (error) {
      const { kind, status, code } = readFailure(error);
      if (kind !== "refused" || status === 403 || code === "ORDER_CHANGED") throw error;
      refusal = error;
    }
  }

  const at = await find();
  if (at && refusal && at.lineId === lineId) throw refusal;
  return at && { at, answer: await write(at) };
}

const changing = new Map<string, number>();

/**
 * Whether a change of a dish is on its way to the server: until it has been answered, the table says less than the
 * order.
 */
export const isTableChanging = (tableId: string): boolean => (changing.get(tableId) ?? 0) > 0;

/** Every change of a table's sent dishes is made in here. After the last of them the table gets its deals anew. */
export async function whileChanging<T>(tableId: string, work: () => Promise<T>): Promise<T> {
  const before = sessionOf(tableId);
  const count = (more: number) => void changing.set(tableId, (changing.get(tableId) ?? 0) + more);
  count(1);

  try {
    return await work();
  } finally {
    count(-1);
    // The guests may have changed tables since, or have sat down with these dishes. Nobody waits for it.
    const guests = before ?? sessionOf(tableId);
    if (guests && !isTableChanging(tableId)) void renewTableDeals(sessionOfVisit(visitOf(guests)));
  }
}
