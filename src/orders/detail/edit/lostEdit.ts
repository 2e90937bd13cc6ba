import { OutcomeUnknown } from "@/core/http/doOnce";
import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { fetchOrder, type OrderAdjustment, type OrderItemsEdit } from "@/core/orders/orderService";
import { isNoteOf, listCreditNotes } from "@/payments/credits/creditNotes";

/** The same text for the same things in the same numbers, however they are spread over lines. */
function countOf(entries: ReadonlyArray<readonly [string, number]>): string {
  const counts = new Map<string, number>();
  for (const [name, quantity] of entries) counts.set(name, (counts.get(name) ?? 0) + quantity);
  return [...counts].map(([name, quantity]) => `${name} ${quantity}`).sort().join();
}

const linesOf = ({ items }: Order) => countOf(items.map(({ id, quantity }) => [id, quantity]));
const dishesOf = (items: Order["items"]) => items.map(({ menuItemId, quantity }) => [menuItemId, quantity] as const);

/** At a plain server, the order as an edit whose answer was lost has left it. Nothing when its lines are as before. */
export async function findEdit(before: Order, { remove = [], add = [] }: OrderItemsEdit): Promise<Order | undefined> {
  const now = await fetchOrder(before.id);
  if (linesOf(now) === linesOf(before)) return undefined;
  const wanted = [...dishesOf(before.items.filter(({ id }) => !remove.includes(id))), ...add.map(({ productId, quantity }) => [productId, quantity] as const)];
  // A colleague has changed it too.
  if (now.items.some(({ id }) => remove.includes(id)) || countOf(dishesOf(now.items)) !== countOf(wanted)) throw new OutcomeUnknown();
  return now;
}

/** What the lost answer said is to be settled: the difference between the two totals. */
export async function findAdjustment(before: Order, order: Order): Promise<OrderAdjustment> {
  const delta = order.paymentStatus === "SUCCEEDED" ? round2(order.totalAmount - before.totalAmount) : 0;
  if (delta >= 0) return { order, delta, deltaKind: delta > 0 ? "TO_COLLECT" : "NONE" };
  const notes = await listCreditNotes().then(({ data }) => data, () => []);
  const note = notes.find((each) => isNoteOf(order, each) && each.amount === -delta && Date.parse(each.createdAt) >= Date.parse(before.updatedAt));
  return { order, delta, deltaKind: "CREDIT_NOTE_ISSUED", creditNoteCode: note?.code ?? null };
}
