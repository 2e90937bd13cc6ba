import { getDisplayOrderNumber, numberWithDay } from "@/core/business/displayOrderNumber";
import { businessDayOf, businessToday } from "@/core/business/today";
import { knowsAdditions } from "@/core/http/additions";
import { wasSilent } from "@/core/http/health";
import { changePaper, type CookedOrder, NOW, type PaperLine } from "@/core/kitchen/changePaper";
import { isInKitchen } from "@/core/kitchen/inKitchen";
import { ADDED_LINE_PREFIX } from "@/core/kitchen/ticketDiff";
import { onTicketOf, tableLeftSince } from "@/core/kitchen/ticketTable";
import { uuid } from "@/core/lib/ids";
import { isPaidPriceLine, type Order, type OrderItem } from "@/core/orders/order";
import { supportsDirectPrinting } from "@/core/platform/platform";
import { currentTime } from "@/core/time/clock";
import { readWaiterBillOf, ticketToReprint } from "@/kitchen/outside/outsideOrders";
import { ticketItems } from "@/kitchen/outside/waiterKitchenTickets";
import { askToTellChange } from "@/kitchen/spoken/kitchenReach";
import { autoPrintKitchenTicket } from "@/kitchen/table/tableKitchenPrints";
import {
  firstTicketNumber,
  keepTakenBack,
  noteTimes,
  papersOf,
  withoutTakenBack,
} from "@/kitchen/tickets/cooksOfOrder";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { hasKitchenPrinter } from "@/settings/printers/printerRoles";
import { lastSeenBill } from "@/tables/sync/tableBills";
import { tableLabel } from "@/tables/tableName";
import type { ChangedWait, OpenChange } from "./openChanges";

export type MadeChange = Pick<OpenChange, "before" | "said" | "isDoubted"> & { after: Order };

/** The order with what only the person said of it: no server tells when a dish that waits is wanted. */
export function withWaits(order: Order, waits: readonly ChangedWait[] = []): Order {
  const untold = [...waits];

  const items = order.items.map((item) => {
    const index = untold.findIndex(({ productId, name }) => productId === item.menuItemId || name === item.name);
    const [wait] = item.isHeld && index >= 0 ? untold.splice(index, 1) : [];
    if (!wait) return item;

    const { productId: _productId, name: _name, ...when } = wait;
    return { ...item, ...when };
  });

  return { ...order, items };
}

/** The table on the order's ticket, where its guests have left that one since. */
function ticketTableOf({ after, said: { table } }: MadeChange): string | undefined {
  const bill = lastSeenBill(after.externalTableBillId);
  const left = table?.ticketTables?.[after.id] ?? tableLeftSince(after.createdAt, bill?.events);
  return left === (table?.name || bill?.tableName) ? undefined : left;
}

/** `made`: all that goes on one ticket, and at a table its other orders too. */
function paperOf(change: MadeChange, made: readonly MadeChange[]): PaperLine[] {
  const {
    before,
    after,
    said: { dishes, reason, table },
  } = change;
  const meant = (item: OrderItem) =>
    dishes?.filter(({ productId, name }) => productId === item.menuItemId || name === item.name);
  const narrowed = (order: CookedOrder): CookedOrder => ({
    ...order,
    items: order.items.filter((item) => !isPaidPriceLine(item) && meant(item)?.length !== 0),
  });
  const reasonFor = (item: OrderItem) =>
    [...new Set(meant(item)?.flatMap((dish) => dish.reason || []))].join(", ") || reason;

  // At a table a sent dish keeps its remark, and the answer that says so may have been lost.
  const lines = onTicketOf(
    ticketTableOf(change),
    changePaper(narrowed(before), narrowed(after), {
      reasonFor,
      keepsNotes: dishes !== undefined,
      beside: made.filter((other) => other !== change).map((other) => other.before),
    }),
  );

  // Elsewhere the number stands on top.
  return table?.name ? lines.map((line) => ({ ...line, orderNumber: getDisplayOrderNumber(after) })) : lines;
}

/** What stands on top, and what messages call it. */
function headOf({ after, said: { table } }: MadeChange): {
  head: Pick<KitchenOrder, "kitchenTableName" | "displayOrderNumber" | "covers" | "kitchenNote">;
  label: string;
} {
  if (table?.name)
    return { head: { kitchenTableName: table.name, displayOrderNumber: "", covers: table.covers }, label: table.name };

  const day = businessDayOf(new Date(after.createdAt));
  const label = numberWithDay(getDisplayOrderNumber(after), day, businessToday());
  const number = firstTicketNumber(after.id) ?? label;
  // An allergy is for every dish of the order, and the first ticket is long gone from the pass.
  const { kitchenTableName: tableName, covers, kitchenNote } = ticketToReprint(after);

  return tableName
    ? { head: { kitchenTableName: `${tableName} · #${number}`, covers, kitchenNote }, label: tableName }
    : { head: { displayOrderNumber: number, kitchenNote }, label };
}

/** What is still to be made: whoever makes such dishes today reads it. The rest is for whoever has the dish. */
const isToMake = ({ name, options }: PaperLine) =>
  name.startsWith(ADDED_LINE_PREFIX) || options.some((option) => option.name === NOW);

/**
 * One ticket for what was changed together. It stands in the queue as soon as this is called. A till without a kitchen
 * printer asks whoever is there to tell the cooks. Never fails: whoever is there is told.
 */
export async function printKitchenModification(made: readonly MadeChange[]): Promise<void> {
  for (const { after } of made) noteTimes(after, after.updatedAt);
  const changes = made
    .map((change) => ({ ...change, lines: paperOf(change, made) }))
    .filter(({ lines }) => lines.length > 0);
  const lines = changes.flatMap((change) => {
    const orderId = change.after.id;
    const papers = papersOf(orderId);
    return change.lines.map((line) => (isToMake(line) ? { ...line, orderId } : { ...line, orderId, papers }));
  });
  const [first] = changes;
  if (!first) return;

  const { head, label } = headOf(first);
  if (!supportsDirectPrinting() || !hasKitchenPrinter())
    return askToTellChange(head.kitchenTableName ? tableLabel(label) : `#${label}`, lines);

  const { source, serviceMode } = first.after;
  const id = `mod-${uuid()}`;
  const createdAt = currentTime().toISOString();
  const ticket: KitchenOrder = {
    id,
    orderNumber: "",
    status: "PREPARING",
    totalAmount: 0,
    source,
    serviceMode,
    createdAt,
    kitchenModification: true,
    changedOrderIds: [...new Set(changes.map(({ after }) => after.id))],
    items: ticketItems(id, createdAt, lines),
    ...head,
  };

  await autoPrintKitchenTicket(
    ticket,
    label,
    changes.some(({ isDoubted }) => isDoubted),
  );
}

/**
 * An order was cancelled or given back here, or only some of its dishes. A plain server writes no ticket of that, nor
 * does it say which dishes went: this till tells the cooks what it has just had done. `order` is as it was before.
 */
export async function printTakenBack(order: Order, itemIds: readonly string[] = []): Promise<void> {
  if (knowsAdditions() || !isInKitchen(order)) return;

  const isWhole = itemIds.length === 0;
  // The cooks have read already that the others go.
  const before = withoutTakenBack(order);
  if (!isWhole) keepTakenBack(order, itemIds);
  if (!wasSilent()) await readWaiterBillOf(order);
  const after: Order = isWhole ? { ...before, status: "CANCELLED" } : withoutTakenBack(order);
  return printKitchenModification([{ before, after, said: {} }]);
}
