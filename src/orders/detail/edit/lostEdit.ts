import { OutcomeUnknown } from "@/core/http/doOnce";
import { round2 } from "@/core/lib/money";
import { keepBalance, keptBalance } from "@/core/orders/keptBalances";
import type { Order } from "@/core/orders/order";
import { isPaid } from "@/core/orders/orderActs";
import { fetchOrder, type OrderAdjustment, type OrderItemsEdit } from "@/core/orders/service/orderService";
import { unitsApart } from "@/core/orders/unitsApart";
import { isNoteOf, listCreditNotes } from "@/payments/credits/creditNotes";

const linesOf = ({ items }: Order) =>
  items
    .map(({ id, quantity }) => `${id} ${quantity}`)
    .sort()
    .join();

/** At a plain server, the order as an edit whose answer was lost has left it. Nothing when its lines are as before. */
export async function findEdit(before: Order, { remove = [], add = [] }: OrderItemsEdit): Promise<Order | undefined> {
  const now = await fetchOrder(before.id);
  if (linesOf(now) === linesOf(before)) return undefined;

  const wanted = [
    ...before.items.filter(({ id }) => !remove.includes(id)),
    ...add.map(({ productId, quantity }) => ({ menuItemId: productId, quantity })),
  ];

  // A colleague has changed it too.
  if (now.items.some(({ id }) => remove.includes(id)) || unitsApart(now.items, wanted) > 0) throw new OutcomeUnknown();
  return now;
}

/** What the lost answer said is to be settled: the difference between what the order costs and what was paid for it. */
export async function findAdjustment(before: Order, order: Order): Promise<OrderAdjustment> {
  const delta = isPaid(order) ? round2(order.totalAmount - before.totalAmount + keptBalance(before)) : 0;

  keepBalance(order, delta);
  if (delta >= 0) return { order, delta, deltaKind: delta > 0 ? "TO_COLLECT" : "NONE" };

  const notes = await listCreditNotes().then(
    ({ data }) => data,
    () => [],
  );
  const note = notes.find(
    (each) =>
      isNoteOf(order, each) && each.amount === -delta && Date.parse(each.createdAt) >= Date.parse(before.updatedAt),
  );

  return { order, delta, deltaKind: "CREDIT_NOTE_ISSUED", creditNoteCode: note?.code ?? null };
}
