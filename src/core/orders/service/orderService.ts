import { asServerKnows } from "@/core/adminQueue/beforeOrders";
import { knowsAdditions } from "@/core/http/additions";
import { getClient } from "@/core/http/client";
import { isNetworkError, readFailure } from "@/core/http/failures";
import { bookOnce, editOnce, endEntry, sendKeyed, unansweredPosts, type WritePlan } from "@/core/http/writeOnce";
import { uuid } from "@/core/lib/ids";
import { asList, asRecord, asText, toNumber, withNumbers } from "@/core/lib/json";
import { saveOrShareFile } from "@/core/platform/saveOrShareFile";
import { getDeviceId } from "@/core/session/device";
import { type SentDiscount, sentDiscount } from "../discount";
import { keepBalance } from "../keptBalances";
import { type LineDiscount, OFFLINE_ORDER_PREFIX, type Order, type OrderDiscount, type SelectedOption } from "../order";
import { isDeferredUnpaid } from "../orderCapabilities";
import { type SeenLine, seenLineHeader } from "../seenLine";
import { tableHeader } from "../texts/tableHeader";
import {
  cacheOrder,
  cachedOrder,
  cacheOrders,
  forgetOrder,
  type OrderListFilters,
  type OrderPage,
  queryCachedOrders,
  readActiveOrdersCache,
  refreshActiveOrdersCache,
} from "./orderCaches";
import { buildCreateOrderPayload, buildOrderEditPayload, type RegisterOrderInput } from "./orderRequest";
import { parseOrderListResponse, parseOrderResponse } from "./parseOrder";
import { orderFrom, type SentDish } from "./saidDishes";
import { type RefundsBefore, refundsBefore, refundSince } from "./tracedRefunds";

const ACTIVE_PAGE_SIZE = 100;
/** What the cache of open orders holds at most. */
const MAX_ACTIVE_PAGES = 3;
const MAX_READS_AGAIN = 3;
const READS_AT_ONCE = 4;

/** The order of an answer, checked, normalised and remembered for when the server is out of reach. */
const takeOrder = (answer: unknown, sent: readonly SentDish[] = []): Order =>
  cacheOrder(orderFrom(parseOrderResponse(asRecord(answer).order), sent));

const takeOrders = (answer: unknown): Order[] =>
  parseOrderListResponse(asRecord(answer).orders).map((order) => orderFrom(order));

const dishesOf = ({ items }: RegisterOrderInput): SentDish[] =>
  items.map(({ menuItemId: productId, quantity, selectedOptions, comboSelections }) => ({
    productId,
    quantity,
    selectedOptions,
    comboSelections,
  }));

async function patchOrder(path: string, body?: unknown, sent?: readonly SentDish[]): Promise<Order> {
  const { data } = await getClient().patch<unknown>(path, body);
  return takeOrder(data, sent);
}

/** The order as it is now, or as it was where the server does not show it. Nothing when it is there no more. */
async function readSeen(orderId: string): Promise<Order | undefined> {
  try {
    return await fetchOrder(orderId);
  } catch (error) {
    const { kind, status } = readFailure(error);
    if (kind !== "refused" && kind !== "broken") throw error;
    if (status === 404) forgetOrder(orderId);
    return cachedOrder(orderId);
  }
}

/**
 * What this till has seen unpaid, and a list of the server does not reach. Fails when no answer comes. Few are asked
 * for at once: a sale must not wait behind hundreds of them.
 */
export async function readAgain(seen: readonly string[], listed: readonly Order[]): Promise<Order[]> {
  const known = new Set(listed.map(({ id }) => id));
  const asked = seen.filter((id) => !known.has(id) && !id.startsWith(OFFLINE_ORDER_PREFIX)).values();
  const found: Order[] = [];

  const readInTurn = async () => {
    for (const id of asked) {
      const order = await readSeen(id);
      if (order) found.push(order);
    }
  };

  await Promise.all(Array.from({ length: READS_AT_ONCE }, readInTurn));
  return found;
}

/** Every open order that the server has, newest first. Fails when it cannot be asked. */
export async function readActiveOrders(): Promise<Order[]> {
  const readPage = async (page: number) => {
    const params = { status: "ACTIVE", limit: ACTIVE_PAGE_SIZE, ...(page > 1 ? { page } : {}) };
    const { data } = await getClient().get<unknown>("/api/admin/orders", { params });

    return {
      orders: takeOrders(data),
      total: toNumber(asRecord(data).total),
      totalPages: toNumber(asRecord(data).totalPages, 1),
    };
  };

  /** A busy evening has more open orders than one page holds: the rest must not vanish from the board. */
  const readAll = async () => {
    const { orders, total, totalPages } = await readPage(1);
    let isWhole = true;

    for (let page = 2; page <= Math.min(totalPages, MAX_ACTIVE_PAGES); page += 1) {
      const next = await readPage(page);
      orders.push(...next.orders);
      // An order that was closed meanwhile moved another one up, to a page that was read already.
      isWhole &&= next.total >= total;
    }

    // Guests who have sat there since stand behind all that was sold at the counter.
    if (totalPages > MAX_ACTIVE_PAGES) {
      const seen = readActiveOrdersCache().filter(isDeferredUnpaid);
      orders.push(
        ...(await readAgain(
          seen.map(({ id }) => id),
          orders,
        )),
      );
    }

    return { orders, isWhole };
  };

  let read = await readAll();
  for (let again = 0; again < MAX_READS_AGAIN && !read.isWhole; again += 1) read = await readAll();
  return read.orders;
}

/**
 * The same with the sales that wait in the offline queue; while the server is out of reach, as this till remembers
 * them.
 */
export async function fetchActiveOrders(): Promise<Order[]> {
  try {
    // Not read back from storage: when storage is full it still holds the former list.
    return await refreshActiveOrdersCache(readActiveOrders);
  } catch (error) {
    if (!isNetworkError(error)) throw error;
    return readActiveOrdersCache();
  }
}

/** One page of the order list; while the server is out of reach, the same page as this till remembers it. */
export async function fetchOrders(
  page = 1,
  limit = 30,
  search?: string,
  signal?: AbortSignal,
  filters: OrderListFilters = {},
): Promise<OrderPage> {
  const { status, origin, extra } = filters;
  const params = {
    page,
    limit,
    ...(search ? { search } : {}),
    ...(status && status !== "ALL" ? { status } : {}),
    ...(origin && origin !== "ALL" ? { origin } : {}),
    ...extra,
  };

  try {
    const { data } = await getClient().get<unknown>("/api/admin/orders", { params, ...(signal ? { signal } : {}) });
    const orders = takeOrders(data);
    // A page is never the whole list of open orders: it brings its copies up to date and removes none.
    cacheOrders(orders);
    const answer = asRecord(data);

    return {
      orders,
      total: toNumber(answer.total),
      page: toNumber(answer.page, 1),
      totalPages: toNumber(answer.totalPages, 1),
      isLastSeen: false,
    };
  } catch (error) {
    if (signal?.aborted || !isNetworkError(error)) throw error;
    return queryCachedOrders(page, limit, search, filters);
  }
}

export async function fetchOrder(orderId: string): Promise<Order> {
  const { data } = await getClient().get<unknown>(`/api/admin/orders/${orderId}`);
  return takeOrder(data);
}

/** Creates the order once, however often it is sent with the same key. */
export async function createOrder(input: RegisterOrderInput, signal?: AbortSignal): Promise<{ order: Order }> {
  const { data } = await getClient().post<unknown>(
    "/api/orders",
    await asServerKnows(buildCreateOrderPayload({ ...input, idempotencyKey: input.idempotencyKey || uuid() })),
    signal ? { signal } : {},
  );

  return { order: takeOrder(data, dishesOf(input)) };
}

/** Refused with `ORDER_CHANGED` when somebody else has changed the order since it was read. */
export const fullEditOrder = async (
  { id, edition }: Pick<Order, "id" | "edition">,
  input: RegisterOrderInput,
  editId?: string,
): Promise<{ order: Order }> => ({
  order: await patchOrder(
    `/api/orders/${id}/full-edit`,
    { ...(await asServerKnows(buildOrderEditPayload(input))), ours: { seen: edition, editId } },
    dishesOf(input),
  ),
});

export const fireItemPath = (orderId: string, itemId: string): string => `/api/orders/${orderId}/items/${itemId}/fire`;

/**
 * `printsItself`: our back end then writes no ticket. `isKitchenTold`: somebody else has called for the dish, and that
 * paper is out.
 */
export async function fireOrderItem(
  orderId: string,
  itemId: string,
  printsItself = false,
): Promise<{ order: Order; isKitchenTold: boolean }> {
  const { data } = await getClient().patch<unknown>(
    fireItemPath(orderId, itemId),
    printsItself ? { ours: { printsItself } } : undefined,
  );

  return { order: takeOrder(data), isKitchenTold: asRecord(data).isKitchenTold === true };
}

export const setOrderCustomer = (orderId: string, customerId: string): Promise<Order> =>
  patchOrder(`/api/admin/orders/${orderId}/customer`, { customerId });

export interface OrderItemsEdit {
  remove?: string[];
  add?: Array<{
    productId: string;
    quantity: number;
    selectedOptions?: SelectedOption[];
    lineDiscount?: SentDiscount;
    ours?: {
      /** Of one, before its discount. */
      shownPrice?: number | undefined;
      note?: string | undefined;
      isHeld?: boolean | undefined;
      holdDelayMinutes?: number | undefined;
    };
  }>;
  /** The `edition` of the order that the person saw. */
  ours?: { seen?: number | undefined };
}

const addedDishes = ({ add = [] }: OrderItemsEdit): SentDish[] =>
  add.map(({ ours, ...dish }) => ({ ...dish, note: ours?.note }));

/**
 * What a table says beside a change of one of its dishes. With another `seen`, the change is refused with
 * `ORDER_CHANGED`.
 */
export interface SaidByTable {
  name?: string | undefined;
  seen?: SeenLine | undefined;
}

const headersOf = ({ name, seen }: SaidByTable) => ({ ...tableHeader(name), ...seenLineHeader(seen) });

export const updateOrderItems = async (
  orderId: string,
  body: OrderItemsEdit,
  key: string,
  table: SaidByTable = {},
): Promise<Order> =>
  takeOrder(
    await sendKeyed("patch", `/api/orders/${orderId}/items`, await asServerKnows(body), key, headersOf(table)),
    addedDishes(body),
  );

export interface OrderAdjustment {
  order: Order;
  /** The amount to collect or to credit. */
  delta: number;
  deltaKind: "NONE" | "TO_COLLECT" | "CREDIT_NOTE_ISSUED";
  creditNoteCode?: string | null;
}

const balanceOf = (orderId: string): string => `balance:${orderId}`;

/** Changes a paid order; what the change costs is collected or credited afterwards. */
export async function adjustOrder(orderId: string, body: OrderItemsEdit, key: string): Promise<OrderAdjustment> {
  const answer = await sendKeyed("patch", `/api/orders/${orderId}/adjust`, await asServerKnows(body), key);
  // The next balance is a new payment, even when it is the same amount: under the old key the server would answer with
  // the earlier one.
  endEntry(balanceOf(orderId));
  const { delta, deltaKind, creditNoteCode } = withNumbers(asRecord(answer) as unknown as OrderAdjustment, "delta");
  const order = takeOrder(answer, addedDishes(body));
  keepBalance(order, deltaKind === "TO_COLLECT" ? delta : 0);
  return { order, delta, deltaKind, creditNoteCode };
}

export interface AdjustmentPayment {
  method: string;
  amount: number;
  paymentDetails?: { tpeTransactionId?: string; providerPaymentId?: string };
}

/** Collects what a changed order costs more; the device says whose drawer the money is in. */
export const collectOrderAdjustment = (orderId: string, body: AdjustmentPayment, attempts = 1): Promise<unknown> =>
  bookOnce(
    `/api/orders/${orderId}/adjust/collect`,
    { ...body, ours: { deviceId: getDeviceId() } },
    { about: balanceOf(orderId) },
    { attempts },
  );

/** Balances that this till has collected, and that no answer came for. */
export const unansweredBalances = () =>
  unansweredPosts(/^\/api\/orders\/([^/]+)\/adjust\/collect$/).map(({ about, body, forget }) => ({
    orderId: about,
    ...(body as AdjustmentPayment),
    forget,
  }));

/** What people have to hand back, and how. */
export interface GivenBack {
  method: string;
  amount: number;
}

/** Money and credit notes alike: after a lost answer of one, the other would be given on top. */
export const aboutGivenBack = (orderId: string): string => `given-back:${orderId}`;

const REFUND_ATTEMPTS = 3;

export interface Refund {
  refundAmount: number;
  /** A plain server does not say. */
  returned?: GivenBack[];
  /** The points or stamps that went back to the customer with a part of the order. */
  returnedPoints?: number;
}

/**
 * Gives back the whole order, or only the lines named. Asked again after a lost answer, it says the same: somebody has
 * to hand that money over.
 */
export async function refundOrder(orderId: string, reason?: string, itemIds?: string[]): Promise<Refund> {
  const body = { ...(reason ? { reason } : {}), ...(itemIds?.length ? { itemIds } : {}), deviceId: getDeviceId() };
  const about = aboutGivenBack(orderId);
  const plan: WritePlan<RefundsBefore> = {
    attempts: REFUND_ATTEMPTS,
    before: () => refundsBefore(orderId),
    read: (before) => refundSince(orderId, before),
  };
  const answer = asRecord(await bookOnce(`/api/admin/orders/${orderId}/refund`, body, { about }, plan));
  // An earlier try for other lines would take this refund for its own.
  for (const earlier of unansweredRefunds()) if (earlier.orderId === orderId && earlier.before) earlier.forget();
  const returned = asList(answer.returned)
    .map(asRecord)
    .map(({ method, amount }) => ({ method: String(method), amount: toNumber(amount) }));

  return {
    refundAmount: toNumber(answer.refundAmount),
    ...(answer.returned ? { returned } : {}),
    ...(answer.returnedPoints ? { returnedPoints: toNumber(answer.returnedPoints) } : {}),
  };
}

/** Refunds of this till that no answer came for. */
export const unansweredRefunds = () =>
  unansweredPosts(/^\/api\/admin\/orders\/([^/]+)\/refund$/).map(({ about, body, before, forget }) => ({
    orderId: about,
    itemIds: asList(asRecord(body).itemIds).map(String),
    before: before as RefundsBefore | undefined,
    forget,
  }));

export async function sendReceiptEmail(orderId: string, email: string): Promise<void> {
  await editOnce(`/api/admin/orders/${orderId}/send-receipt`, { email });
}

export interface OrdersExport {
  search?: string;
  /** Moments, as the history's filters give them. */
  from?: string;
  to?: string;
}

/**
 * The orders of a period as a file, and whether it keeps to the period: a plain server goes by the search alone. Years
 * of them take longer than other calls may.
 */
export async function exportOrdersCsv({ search, from, to }: OrdersExport, signal?: AbortSignal): Promise<boolean> {
  const params = { ...(search ? { search } : {}), ours: { from, to } };
  const { data } = await getClient().get<ArrayBuffer>("/api/admin/orders/export", {
    params,
    responseType: "arraybuffer",
    timeout: 0,
    ...(signal ? { signal } : {}),
  });

  await saveOrShareFile(`commandes-${new Date().toISOString().slice(0, 10)}.csv`, data);
  return knowsAdditions() || !(from || to);
}

export async function cancelOrderItem(
  orderId: string,
  itemId: string,
  quantity: number,
  reason: string,
  key: string,
  table: SaidByTable = {},
): Promise<{ orderCancelled: boolean }> {
  const answer = await sendKeyed(
    "post",
    `/api/orders/${orderId}/items/${itemId}/cancel`,
    { quantity, reason },
    key,
    headersOf(table),
  );

  return { orderCancelled: Boolean(asRecord(answer).orderCancelled) };
}

export interface SplitOrderItem {
  /** The order that holds the units now, and their line in it. */
  orderId: string;
  itemId?: string;
  sourceCancelled: boolean;
}

/** Moves units of a line to another table's order. */
export async function splitOrderItem(
  orderId: string,
  itemId: string,
  quantity: number,
  key: string,
  { toTable, toTableId, seen }: { toTable?: string; toTableId?: string; seen?: SeenLine },
): Promise<SplitOrderItem> {
  const body = { quantity, ...(toTable ? { toTable } : {}), ...(toTableId ? { toTableId } : {}) };
  const answer = asRecord(
    await sendKeyed("post", `/api/orders/${orderId}/items/${itemId}/split`, body, key, seenLineHeader(seen)),
  );
  const order = asRecord(answer.order);
  const items = asList(order.items);
  const movedId = items.length === 1 ? asText(asRecord(items[0]).id) : undefined;

  return {
    orderId: order.id as string,
    ...(movedId ? { itemId: movedId } : {}),
    sourceCancelled: Boolean(answer.sourceCancelled),
  };
}

/** In place of the discount that the order has; null takes it off. */
export async function setOrderDiscount(orderId: string, discount: OrderDiscount | null): Promise<void> {
  await getClient().patch(`/api/orders/${orderId}/discount`, { discount: discount && sentDiscount(discount) });
}

/** Discounts a line, or some of its units: the server then splits the line and names the discounted part. */
export async function setOrderItemDiscount(
  orderId: string,
  itemId: string,
  discount: LineDiscount | null,
  key: string,
  { quantity, seen }: { quantity?: number | undefined; seen?: SeenLine },
): Promise<string> {
  const answer = await sendKeyed(
    "patch",
    `/api/orders/${orderId}/items/${itemId}/discount`,
    { discount: discount && sentDiscount(discount), ...(quantity ? { quantity } : {}) },
    key,
    seenLineHeader(seen),
  );

  return (asRecord(answer).itemId as string | undefined) ?? itemId;
}

export async function deferOrder(orderId: string, reason: string, customerName?: string): Promise<void> {
  await getClient().post(`/api/orders/${orderId}/defer`, { reason, customerName });
}

export async function reapplyFormulas(orderIds: string[], orderLevelDiscount = false): Promise<void> {
  if (orderIds.length === 0) return;
  await getClient().post("/api/orders/formulas/reapply", { orderIds, orderLevelDiscount });
}

export async function setOrderTip(orderId: string, tip: number, tipUserId?: string): Promise<void> {
  await getClient().patch(`/api/orders/${orderId}/tip`, { tip, ...(tipUserId ? { tipUserId } : {}) });
}
