import { onSaleSent } from "@/core/connection/sentSales";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { onDishesMoved } from "@/core/orders/movedDishes";
import type { DishPapers, PaperPlace } from "@/core/orders/order";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";

export interface KitchenPaper {
  /** The products that its reader has to make. */
  dishes: readonly string[];
  /** Null while it waits for its printer. */
  place: PaperPlace | null;
}

interface PapersOfTicket {
  id: string;
  orderIds: readonly string[];
  papers: readonly KitchenPaper[];
}

const isPapersOfTicket = (value: unknown): value is PapersOfTicket =>
  isRecord(value) && typeof value.id === "string" && Array.isArray(value.orderIds) && Array.isArray(value.papers);
const tickets = storedRecords("caisse_kitchen_papers", isPapersOfTicket, ({ id }) => id, { most: 200 });

/** Writes down where papers of a ticket came out, and which ones still wait. */
export function notePapers(
  { id, changedOrderIds = [id] }: Pick<KitchenOrder, "id" | "changedOrderIds">,
  papers: readonly KitchenPaper[],
): void {
  const noted = tickets.read().find((ticket) => ticket.id === id);
  const all = [...(noted?.papers.filter(({ place }) => place) ?? []), ...papers].filter(({ dishes }) => dishes.length);
  const distinct = new Map(all.map((paper) => [JSON.stringify(paper), paper]));
  if (all.length > 0) tickets.put({ id, orderIds: noted?.orderIds ?? changedOrderIds, papers: [...distinct.values()] });
}

function alsoFor(orderId: string, newId: string): void {
  for (const ticket of tickets.read())
    if (ticket.orderIds.includes(orderId)) tickets.put({ ...ticket, orderIds: [...ticket.orderIds, newId] });
}

onSaleSent((localId, { id }) => alsoFor(localId, id));
onDishesMoved(alsoFor);

function byDish(papers: readonly KitchenPaper[]): DishPapers {
  const places: Record<string, Array<PaperPlace | null>> = {};
  for (const { dishes, place } of papers) for (const dish of dishes) (places[dish] ??= []).push(place);
  return places;
}

/** Where the papers of an order's dishes are. Of one that was ordered again, the last is the likeliest to go next. */
export function papersOf(orderId: string): DishPapers {
  const ofOrder = tickets.read().filter(({ orderIds }) => orderIds.includes(orderId));
  return Object.assign({}, ...ofOrder.map(({ papers }) => byDish(papers))) as DishPapers;
}
