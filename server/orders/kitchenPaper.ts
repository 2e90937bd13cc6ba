import { normalizeOrder } from "@/core/orders/normalizeOrder";
import type { Order, OrderItem } from "@/core/orders/order";
import { buildKitchenModificationLines } from "@/core/kitchen/modificationLines";
import { ADDED_LINE_PREFIX, kitchenOptionLines, REMOVED_LINE_PREFIX, type TicketLine, type TicketOption } from "@/core/kitchen/ticketDiff";
import type { OrderRecord, OrderStatus } from "../model";

/** A line of a kitchen ticket that some till prints. Product and category decide on which printer. */
export interface PaperLine {
  productId?: string;
  categoryId: string | null;
  name: string;
  quantity: number;
  options: Array<TicketOption & { isForAll?: true }>;
}

const LATER = "Plus tard";
const NOW = "MAINTENANT";
const SERVICE: Readonly<Record<OrderRecord["serviceMode"], string>> = { DINE_IN: "SUR PLACE", TAKEAWAY: "A EMPORTER", DELIVERY: "LIVRAISON" };

const COOKED: readonly OrderStatus[] = ["PAID", "PREPARING", "READY", "COMPLETED"];

/** Whether the kitchen has got the order's ticket, however long ago. Whoever sits at a table, or pays later, is served before the payment. */
export function isInKitchen({ status, table, tableName, externalTableBillId, paymentDeferred }: OrderRecord): boolean {
  if (COOKED.includes(status)) return true;
  return (status === "PENDING" || status === "AWAITING_PAYMENT") && Boolean(table ?? tableName ?? externalTableBillId ?? paymentDeferred);
}

const word = (name: string) => ({ name, price: 0 as const });

/** The dishes that the kitchen makes of an order, with everything that it has to know of them among their options. */
function dishesOf(order: OrderRecord, isServiceNews: boolean): OrderItem[] {
  const refunded = new Set(order.refundedItemIds);
  const { items }: Order = normalizeOrder(order);
  return items
    .filter(({ id }) => !refunded.has(id))
    .map((item) => ({ ...item, options: [...(item.options ?? []), ...(item.isHeld ? [word(LATER)] : []), ...(isServiceNews ? [word(SERVICE[order.serviceMode])] : [])] }));
}

const isRemoval = ({ name }: TicketLine) => name.startsWith(REMOVED_LINE_PREFIX);
const plainName = (name: string) => [ADDED_LINE_PREFIX, REMOVED_LINE_PREFIX].reduce((rest, prefix) => (rest.startsWith(prefix) ? rest.slice(prefix.length) : rest), name);

/** A dish that was held is called for. Its first ticket is long gone from the pass: this one says what the dish is. */
function calledFor(line: TicketLine, dish: OrderItem | undefined): TicketOption[] {
  const others = line.options.filter(({ name }) => name !== `- ${LATER}`);
  if (others.length === line.options.length) return line.options;
  const whole = dish ? [...kitchenOptionLines(dish), ...(dish.note ? [word(`NOTE: ${dish.note}`)] : [])] : [];
  return [word(NOW), ...(others.length > 0 ? others : whole)];
}

const WORDS: ReadonlySet<string> = new Set([LATER, NOW, ...Object.values(SERVICE)]);

/** Said of the whole dish: where several cooks make a combo, each of them has to read it. */
const isForAll = ({ name }: TicketOption) => /^(NOTE|Motif): /.test(name) || WORDS.has(name.replace(/^[-+] /, ""));

/** What the kitchen must hear of the difference between two states of an order. Nothing when it has not heard of the order yet. */
export function kitchenPaper(before: OrderRecord, after: OrderRecord, reason?: string): PaperLine[] {
  const isSame = before.items === after.items && before.refundedItemIds === after.refundedItemIds && before.serviceMode === after.serviceMode;
  if (isSame && after.status !== "CANCELLED") return [];
  if (!isInKitchen(before)) return [];
  // What was handed over is eaten; a dish that is added to it has still to be made.
  const isServed = before.status === "COMPLETED";
  const isServiceNews = before.serviceMode !== after.serviceMode;
  const had = dishesOf(before, isServiceNews);
  const has = after.status === "CANCELLED" ? [] : dishesOf(after, isServiceNews);
  return buildKitchenModificationLines(had, has).flatMap((line) => {
    const isRemoved = isRemoval(line);
    if (isServed && isRemoved) return [];
    const dish = (isRemoved ? had : has).findLast(({ name }) => name === plainName(line.name));
    const options = isRemoved && reason ? [...line.options, word(`Motif: ${reason}`)] : calledFor(line, dish);
    return [{ ...(dish ? { productId: dish.menuItemId } : {}), categoryId: dish?.categoryId ?? null, name: line.name, quantity: line.quantity, options: options.map((option) => (isForAll(option) ? { ...option, isForAll: true } : option)) }];
  });
}
