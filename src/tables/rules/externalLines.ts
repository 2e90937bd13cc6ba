import { isSameJson } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import type { LineDiscount, SelectedOption } from "@/core/orders/order";
import { isPaid } from "@/core/orders/orderActs";
import type { TableBill, TableBillItem, TableBillOrder } from "@/tables/store/billData";
import type { TableDiscount, TableEvent, TableLine, TableOrder, TableSession } from "@/tables/store/tableData";
import { mergeHandoffs } from "./events";
import { EXTERNAL_ITEM_PREFIX, isExternalLine, isWaiting } from "./lines";
import { isOrderOf } from "./money";
import { isDiscountOfBill } from "./sessions";

/** How a table takes over what the waiters' app ordered for it, and follows what is changed there. Pure. */

const DISCOUNT_TYPES: readonly string[] = ["percent", "amount", "free"] satisfies Array<LineDiscount["type"]>;

function optionsOf({ selectedOptions, options = [] }: TableBillItem): SelectedOption[] {
  if (!selectedOptions?.length) return options.map((text) => ({ id: text, name: text, price: 0 }));

  return selectedOptions.map(({ id, name, price, groupName, removed, isDefault, productId, subOptions }) => ({
    id,
    name,
    price,
    ...(groupName ? { groupName } : {}),
    ...(removed ? { removed: true } : {}),
    ...(isDefault ? { isDefault: true } : {}),
    ...(productId ? { productId } : {}),
    ...(subOptions ? { subOptions } : {}),
  }));
}

/** What an order's line is on a table. Undefined stands for a field that the table's line then lacks. */
export function tableLineFromBackend(
  item: TableBillItem,
): Pick<TableLine, "name" | "price" | "selectedOptions"> & Partial<TableLine> {
  const { id, name, unitPrice, lineDiscount, productId, note, quantity } = item;
  const isKnown = lineDiscount && DISCOUNT_TYPES.includes(lineDiscount.type);
  const type = lineDiscount?.type as LineDiscount["type"];
  const value = type === "free" ? 0 : (lineDiscount?.value ?? 0);

  return {
    ...(id ? { backendLineId: id } : {}),
    ...(productId ? { productId } : {}),
    name,
    price: unitPrice,
    lineDiscount: isKnown ? { type, value } : null,
    originalPrice: isKnown ? round2(unitPrice + lineDiscount.amount / Math.max(1, quantity)) : undefined,
    note: note || undefined,
    selectedOptions: optionsOf(item),
  };
}

const changes = (line: TableLine, fields: Partial<TableLine>): boolean =>
  Object.entries(fields).some(([key, value]) => !isSameJson(line[key as keyof TableLine], value));

const externalLine = (order: Pick<TableBillOrder, "id" | "orderedAt">, item: TableBillItem, id: string): TableLine => ({
  id,
  menuItemId: EXTERNAL_ITEM_PREFIX + order.id,
  backendOrderId: order.id,
  quantity: item.quantity,
  paidQuantity: 0,
  sent: true,
  ...(order.orderedAt ? { orderedAt: order.orderedAt } : {}),
  ...tableLineFromBackend(item),
});

/** What was ordered on a bill, as a table's lines. */
export const externalLines = (orders: readonly TableBillOrder[], newId: () => string): TableLine[] =>
  orders.flatMap((order) => (order.items ?? []).map((item) => externalLine(order, item, newId())));

export interface ReconciledLines {
  items: TableLine[];
  /** The lines that the waiters' app no longer has. */
  removed: TableLine[];
  isChanged: boolean;
}

/** Brings the lines of one order up to date. What was paid, or waits for the kitchen, stays as it is. */
function reconcileOrder(
  lines: readonly TableLine[],
  order: TableBillOrder & { items: TableBillItem[] },
  newId: () => string,
): ReconciledLines {
  const pool = lines.filter((line) => line.backendOrderId === order.id && isExternalLine(line));
  if (pool.length === 0) return { items: [...lines], removed: [], isChanged: false };

  const take = (isMatch: (line: TableLine) => boolean): TableLine | undefined => {
    const index = pool.findIndex(isMatch);
    return index < 0 ? undefined : pool.splice(index, 1)[0];
  };

  const updated = new Map<string, TableLine>();
  const unmatched: TableBillItem[] = [];

  for (const item of order.items) {
    const line =
      take(({ backendLineId }) => backendLineId === item.id) ??
      take(({ backendLineId, name }) => !backendLineId && name === item.name);

    if (!line) unmatched.push(item);
    else if (!isWaiting(line)) {
      const fields = { ...tableLineFromBackend(item), quantity: Math.max(item.quantity, line.paidQuantity) };
      if (changes(line, fields)) updated.set(line.id, { ...line, ...fields });
    }
  }

  const added: TableLine[] = [];

  for (const item of unmatched) {
    const line = take(({ name, paidQuantity }) => name === item.name && paidQuantity === 0);
    if (line) updated.set(line.id, { ...line, ...tableLineFromBackend(item), quantity: item.quantity });
    else added.push(externalLine(order, item, newId()));
  }

  const removed = pool.filter((line) => line.paidQuantity === 0 && !isWaiting(line));

  return {
    items: [...lines.filter((line) => !removed.includes(line)).map((line) => updated.get(line.id) ?? line), ...added],
    removed,
    isChanged: updated.size + added.length + removed.length > 0,
  };
}

export function reconcileExternalLines(
  lines: readonly TableLine[],
  { orders }: Pick<TableBill, "orders">,
  newId: () => string,
): ReconciledLines {
  return orders.reduce<ReconciledLines>(
    (result, order) => {
      const { items = [] } = order;
      if (order.status === "CANCELLED" || items.length === 0 || items.some(({ id }) => !id)) return result;
      const next = reconcileOrder(result.items, { ...order, items }, newId);

      return {
        items: next.items,
        removed: [...result.removed, ...next.removed],
        isChanged: result.isChanged || next.isChanged,
      };
    },
    { items: [...lines], removed: [], isChanged: false },
  );
}

/** The table's discount once the waiters' app has spoken, or undefined when it has said nothing new. */
export function discountFromBill(
  session: TableSession,
  bill: Pick<TableBill, "id" | "discount">,
): TableDiscount | null | undefined {
  const said = bill.discount ?? null;
  const before = session.externalBillTerms?.[bill.id]?.discount ?? null;
  if (isSameJson(said, before) || isSameJson(said, session.discount)) return undefined;
  return said || isDiscountOfBill(session) ? said : undefined;
}

/** The table's tip once the waiters' app has said another one, or undefined. A tip given at the till is the till's. */
function tipFromBill(
  { tip, tipFromApp, externalBillTerms = {} }: TableSession,
  bill: Pick<TableBill, "id" | "tip">,
): number | undefined {
  const [before, said] = [externalBillTerms[bill.id]?.tip ?? 0, bill.tip ?? 0];
  if (said === before || (tip && !tipFromApp)) return undefined;
  const ofAll = Object.values(externalBillTerms).reduce((sum, terms) => sum + (terms.tip ?? 0), 0);
  return round2(ofAll - before + said);
}

/**
 * What was cancelled, moved or put off is in the till's history already: taken over from the bill, it would be there
 * twice.
 */
export const isAdoptableBillEvent = ({ type }: Pick<TableEvent, "type">): boolean =>
  !["DEFERRED", "ITEM_CANCELLED", "ITEM_MOVED"].includes(type);

/** Lines whose product the bill did not name yet get theirs. */
function completed(line: TableLine, { orders }: Pick<TableBill, "orders">): TableLine {
  if (line.productId || !isExternalLine(line)) return line;

  const item = orders
    .find(({ id }) => id === line.backendOrderId)
    ?.items?.find(({ name, productId }) => name === line.name && productId);

  if (!item?.productId) return line;

  const { note, ...rest } = line;
  const isOptionsNote = note !== undefined && note === (item.options ?? []).join(" · ");

  return {
    ...rest,
    ...(note && !isOptionsNote ? { note } : {}),
    productId: item.productId,
    ...(item.selectedOptions?.length ? { selectedOptions: optionsOf(item) } : {}),
  };
}

/** The session with what a bill has that it lacks, and how many orders that were. Null when there is nothing. */
export function withAdoptedBill(
  session: TableSession,
  bill: TableBill,
  { newId, now }: { newId: () => string; now: string },
): { session: TableSession; newOrders: number } | null {
  // What another till has at its table is paid there.
  const orders = bill.orders.filter(
    ({ id, status, openAt }) => status !== "CANCELLED" && !openAt && !isOrderOf(session, id),
  );
  const items = session.items.map((line) => completed(line, bill));
  const handoffs = mergeHandoffs(session.handoffs ?? [], (bill.events ?? []).filter(isAdoptableBillEvent));
  const isNewBill = !session.externalBillIds?.includes(bill.id);
  const tip = tipFromBill(session, bill);
  const isRequested = bill.status === "BILL_REQUESTED" && !session.billRequestedAt;
  const isCompleted = items.some((line, index) => line !== session.items[index]);
  const isHandedOn = handoffs.length !== (session.handoffs ?? []).length;
  const news = [orders.length > 0, isHandedOn, isNewBill, isCompleted, tip !== undefined, isRequested];
  if (!news.some(Boolean)) return null;

  return {
    newOrders: orders.length,
    session: {
      ...session,
      // What was paid elsewhere is paid here too, before anybody is asked for it.
      items: [...items, ...externalLines(orders, newId)],
      orders: [
        ...session.orders,
        ...orders.map((order): TableOrder => ({
          id: order.id,
          ...(isPaid(order) ? { paid: "elsewhere" } : {}),
        })),
      ],
      handoffs,
      externalBillIds: isNewBill ? [...(session.externalBillIds ?? []), bill.id] : (session.externalBillIds ?? []),
      ...(tip === undefined
        ? {}
        : {
            tip,
            tipFromApp: true,
            externalBillTerms: {
              ...session.externalBillTerms,
              [bill.id]: { ...session.externalBillTerms?.[bill.id], tip: bill.tip ?? 0 },
            },
          }),
      ...(isRequested ? { billRequestedAt: now } : {}),
    },
  };
}
