import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { ADDED_LINE_PREFIX, REMOVED_LINE_PREFIX } from "@/core/kitchen/ticketDiff";
import { signedInRestaurant } from "@/core/session/authStore";
import { ordersOfTicket } from "@/kitchen/tickets/cooksOfOrder";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { allows, isTicketOfRestaurant, type KitchenRetryEntry, readKitchenRetryQueue } from "./kitchenRetryQueue";
import { readTicketsToCheck, type TicketToCheck } from "./ticketsToCheck";

/** Guests order several times, and nobody cooks what was ordered longer ago. */
const SAME_GUESTS_MS = 2 * 3_600_000;
const SAME_MOMENT_MS = 60_000;
const placeOf = (order: KitchenOrder) => order.kitchenTableName ?? getDisplayOrderNumber(order);

/** Messages name the table: of its orders, whoever looks for the paper may open any. */
function isOfSameGuests(paper: KitchenOrder, order: KitchenOrder): boolean {
  if (placeOf(paper) !== placeOf(order)) return false;
  const at = Date.parse(paper.createdAt);
  const isOver = order.status === "COMPLETED" || order.status === "CANCELLED";

  return (
    at >= Date.parse(order.createdAt) - SAME_GUESTS_MS &&
    (!isOver || at <= Date.parse(order.updatedAt ?? order.createdAt) + SAME_MOMENT_MS)
  );
}

/** The paper without the dishes that have left the order since: the kitchen has been told, and would make them. */
function stillWanted(paper: KitchenOrder, { status, items, refundedItemIds }: KitchenOrder): KitchenOrder {
  if (paper.kitchenCancellation) return paper;
  const dishes = status === "CANCELLED" ? [] : items.filter(({ id }) => !refundedItemIds?.includes(id));
  const isWanted = ({ name, menuItemId }: KitchenOrder["items"][number]) =>
    name.startsWith(REMOVED_LINE_PREFIX) ||
    dishes.some((dish) => dish.menuItemId === menuItemId || dish.name === name.replace(ADDED_LINE_PREFIX, ""));

  return { ...paper, items: paper.items.filter(isWanted) };
}

export interface Missing {
  waiting: KitchenRetryEntry[];
  toCheck: TicketToCheck[];
}

/** The papers of an order that did not come out, or may not have. */
export function missingOf(order: KitchenOrder): Missing {
  const restaurantId = signedInRestaurant();
  const isHere = (entry: Pick<KitchenRetryEntry, "restaurantId">) => isTicketOfRestaurant(entry, restaurantId);

  /** What the kitchen still needs of a paper; nothing of another order's. */
  const neededOf = <Paper extends { order: KitchenOrder }>(paper: Paper): Paper[] => {
    const orderIds = ordersOfTicket(paper.order);
    const isOwn = orderIds.includes(order.id);
    if (!isOwn && !isOfSameGuests(paper.order, order)) return [];

    const needed = isOwn && orderIds.length === 1 ? stillWanted(paper.order, order) : paper.order;
    return needed.items.length > 0 ? [{ ...paper, order: needed }] : [];
  };

  // Another till may have the first ticket of an order from outside: it is printed anew, for whoever asks.
  const isForThisTill = (entry: KitchenRetryEntry) =>
    allows("beAskedFor", entry) && (entry.owned || entry.orderId !== order.id);

  return {
    waiting: readKitchenRetryQueue().filter(
      (entry) => isHere(entry) && isForThisTill(entry) && neededOf(entry).length > 0,
    ),
    toCheck: readTicketsToCheck()
      .filter(isHere)
      .flatMap((entry): TicketToCheck[] => {
        if ("ticket" in entry) return neededOf(entry.ticket).map((ticket) => ({ ...entry, ticket }));
        const papers = entry.papers.flatMap(neededOf);
        return papers.length > 0 ? [{ ...entry, papers }] : [];
      }),
  };
}

export function hasMissingPaper(order: KitchenOrder): boolean {
  const { waiting, toCheck } = missingOf(order);
  return waiting.length + toCheck.length > 0;
}
