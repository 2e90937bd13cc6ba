import { isPaid } from "@/core/orders/orderActs";
import { ApiError } from "../../kernel/errors";
import type { OrderLine, OrderRecord, OrderStatus } from "../../model";
import { changeOrder } from "../change";
import { cancelOrder } from "../money/payments";
import type { Desk } from "../rights/desk";

const STEPS: readonly OrderStatus[] = ["PENDING", "AWAITING_PAYMENT", "PAID", "PREPARING", "READY", "COMPLETED"];

/** On hold and not refunded: the guest wants the dish, and the kitchen has not been told to make it yet. */
const isStillHeld = ({ refundedItemIds }: OrderRecord, { id, isHeld }: OrderLine): boolean =>
  isHeld === true && !refundedItemIds?.includes(id);

/** Such an order is not over: nobody would cook what its guest still waits for. */
export const hasHeldDish = (order: OrderRecord): boolean => order.items.some((line) => isStillHeld(order, line));

/** Sends the held dishes that `isWanted` picks to the kitchen. When it picks none, the same record comes back. */
export function withSent(order: OrderRecord, isWanted: (line: OrderLine) => boolean, at: Date): OrderRecord {
  const sent = new Set(order.items.filter((line) => isStillHeld(order, line) && isWanted(line)));
  if (sent.size === 0) return order;

  return {
    ...order,
    items: order.items.map((line) => {
      if (!sent.has(line)) return line;
      const { isHeld: _held, holdDelayMinutes: _delay, ...fired } = line;
      return { ...fired, firedAt: at.toISOString() };
    }),
  };
}

const isBefore = (one: OrderStatus, other: OrderStatus): boolean => STEPS.indexOf(one) < STEPS.indexOf(other);

/**
 * Moves an order through the kitchen. Tills repeat a move that they queued offline: the same status again is fine.
 * `from` is the stage that the person saw.
 */
export function moveOrder(
  desk: Desk,
  orderId: string | undefined,
  status: OrderStatus,
  from?: OrderStatus,
): OrderRecord {
  const known = desk.order(orderId);
  if (known.status === status) return known;
  // It was to go forward, and others have brought it further since: what is ready must not be cooked again.
  if (from && isBefore(from, status) && isBefore(status, known.status)) return known;
  if (status === "CANCELLED") return cancelOrder(desk, known.id);

  const isOver = status === "COMPLETED";
  const trace = ({ displayOrderNumber }: OrderRecord) => ({
    action: "ORDER_COMPLETED",
    label: `#${displayOrderNumber}`,
  });

  return changeOrder(desk, known.id, { act: "advanceStatus", ...(isOver ? { trace } : {}) }, (order) => {
    if (status === "PAID" && !isPaid(order))
      throw new ApiError(400, "ORDER_NOT_PAID", "Cette commande n'est pas payée ou est déjà remboursée.");

    if (isOver && hasHeldDish(order)) {
      throw new ApiError(
        400,
        "DISH_HELD",
        "Un article « Plus tard » n'est pas encore parti en cuisine : envoyez-le avant de remettre la commande.",
      );
    }

    const goesBack = isBefore(status, order.status);

    if (goesBack && (order.isFinalized || !(order.status === "READY" && status === "PREPARING"))) {
      throw new ApiError(400, "STATUS_FINAL", "Cette commande ne peut pas revenir à une étape précédente.");
    }

    return { ...order, ...timesOf(order, status, desk.now.toISOString()), status };
  });
}

/** An order that is handed over at once was not prepared: it must not lower the average time. */
function timesOf(order: OrderRecord, status: OrderStatus, now: string): Pick<OrderRecord, "preparingAt" | "readyAt"> {
  if (status === "PREPARING") return { preparingAt: order.preparingAt ?? now };
  const isDone = (status === "READY" || status === "COMPLETED") && order.preparingAt !== undefined;
  return isDone && !order.readyAt ? { readyAt: now } : {};
}
