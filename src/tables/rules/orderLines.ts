import { kitchenLineKey, type KitchenLine } from "@/core/kitchen/ticketDiff";
import { isSameAmount } from "@/core/lib/money";
import type { Order, OrderItem, SelectedOption } from "@/core/orders/order";
import type { CancelledItem, TableLine, TableSession } from "@/tables/store/tableData";
import { isExternalLine, isWaiting, unpaidQuantity } from "./lines";

/** How a table follows what was changed elsewhere on an order that it has. Pure. */

const preparation = ({ options = [], note }: Pick<KitchenLine, "options" | "note">): string =>
  kitchenLineKey({
    menuItemId: "",
    name: "",
    quantity: 1,
    options: options
      .filter(({ isDefault, removed }) => !isDefault || removed)
      .map(({ name, removed }) => ({ name, ...(removed ? { removed } : {}) })),
    note,
  });

/**
 * Whether the cook reads the same of both. Table and server write options differently: default ones and
 * the names of groups may be left out, and "Sans" may be part of the name or a field.
 */
export const isPreparedAlike = (line: Pick<TableLine, "selectedOptions" | "note">, item: OrderItem): boolean =>
  preparation({ options: line.selectedOptions, note: line.note }) === preparation(item);

const quantityOf = (lines: readonly TableLine[]) => lines.reduce((sum, { quantity }) => sum + quantity, 0);

/** What is said of the dish, apart from how many there are. */
export function fieldsOf(item: OrderItem): Pick<TableLine, "name" | "price"> & Partial<TableLine> {
  const { lineDiscount } = item;

  return {
    name: item.name,
    price: item.unitPrice,
    ...(lineDiscount
      ? {
          lineDiscount: { type: lineDiscount.type, value: lineDiscount.value },
          originalPrice: lineDiscount.originalUnitPrice,
        }
      : { lineDiscount: null }),
    note: item.note ?? "",
    isKeptBack: item.isHeld,
    selectedOptions: (item.options ?? []).map((option): SelectedOption => ({
      ...option,
      id: option.id ?? option.name,
    })),
  };
}

const isSame = (line: TableLine, item: OrderItem): boolean =>
  isSameAmount(line.price, item.unitPrice) && isPreparedAlike(line, item) && Boolean(line.isKeptBack) === item.isHeld;

/** Brings these lines of one dish to a new total quantity. Paid units go last: their money is in hand again. */
function withQuantity(lines: readonly TableLine[], wanted: number): TableLine[] {
  let over = quantityOf(lines) - wanted;
  if (over < 0)
    return lines.map((line, index) =>
      index === lines.length - 1 ? { ...line, quantity: line.quantity - over } : line,
    );

  const without = (kept: readonly TableLine[], unitsOf: (line: TableLine) => number) =>
    kept
      .toReversed()
      .flatMap((line) => {
        const off = Math.min(over, unitsOf(line));
        over -= off;
        const quantity = line.quantity - off;
        return quantity > 0 ? [{ ...line, quantity }] : [];
      })
      .toReversed();

  return without(without(lines, unpaidQuantity), ({ quantity }) => quantity);
}

export interface FollowedOrder {
  items: TableLine[];
  /** What the order has lost. */
  gone: Array<Pick<CancelledItem, "name" | "quantity" | "price">>;
}

/**
 * The table's lines as the order has them now, or null when they say the same. Changes that wait here for the kitchen
 * stay as they are.
 */
export function followedOrder(
  { items }: Pick<TableSession, "items">,
  order: Pick<Order, "id" | "items">,
  newId: () => string,
): FollowedOrder | null {
  const own = items.filter(({ backendOrderId }) => backendOrderId === order.id);
  // Lines that the server has not named cannot be told apart; those of the waiters' app follow their bill.
  if (own.length === 0 || own.some((line) => !line.backendLineId || isExternalLine(line))) return null;

  const replaced = new Map<string, TableLine[]>();
  const gone: FollowedOrder["gone"] = [];

  for (const lineId of new Set(own.map(({ backendLineId }) => backendLineId))) {
    const lines = own.filter(({ backendLineId }) => backendLineId === lineId);
    const item = order.items.find(({ id }) => id === lineId);
    if (!lineId || lines.some(isWaiting)) continue;

    const wanted = item?.quantity ?? 0;
    const isAlike = item === undefined || lines.every((line) => isSame(line, item));
    if (wanted === quantityOf(lines) && isAlike) continue;

    const fields = item && !isAlike ? fieldsOf(item) : {};
    const next = withQuantity(lines, wanted).map((line) => ({ ...line, ...fields }));
    const lost = quantityOf(lines) - quantityOf(next);
    const [first] = lines;
    if (lost > 0 && first) gone.push({ name: first.name, quantity: lost, price: first.price });
    if (lost !== 0 || !isAlike) replaced.set(lineId, next);
  }

  // An option that was changed here gives the dish another line at the server.
  const isUnsettled = own.some(isWaiting);
  // The cooks go on looking for the order where its ticket says.
  const { ticketTableId } = own.find((line) => line.ticketTableId) ?? {};
  const added = isUnsettled
    ? []
    : order.items.flatMap((item): TableLine[] =>
        own.some(({ backendLineId }) => backendLineId === item.id) || item.quantity <= 0
          ? []
          : [
              {
                id: newId(),
                menuItemId: item.menuItemId,
                quantity: item.quantity,
                paidQuantity: 0,
                sent: true,
                backendOrderId: order.id,
                backendLineId: item.id,
                ...(ticketTableId ? { ticketTableId } : {}),
                ...fieldsOf(item),
              },
            ],
      );

  if (replaced.size + added.length === 0) return null;

  const placed = new Set<string>();
  const kept = items.flatMap((line) => {
    const next = line.backendOrderId === order.id && line.backendLineId ? replaced.get(line.backendLineId) : undefined;
    if (!next || !line.backendLineId) return [line];
    if (placed.has(line.backendLineId)) return [];

    placed.add(line.backendLineId);
    return next;
  });

  return { items: [...kept, ...added], gone };
}
