import { randomUUID } from "node:crypto";
import { ApiError } from "../kernel/errors";
import type { Kind, Store } from "../kernel/store";
import type { OrderLine, OrderRecord, OrderStatus } from "../model";
import { changeOrder } from "./change";
import type { Desk } from "./desk";
import { cancelOrder } from "./money/payments";

const STEPS: readonly OrderStatus[] = ["PENDING", "AWAITING_PAYMENT", "PAID", "PREPARING", "READY", "COMPLETED"];

/** The guest still waits for the dish, and the kitchen for the word to begin. */
export const isStillHeld = ({ refundedItemIds }: OrderRecord, { id, isHeld }: OrderLine): boolean => isHeld === true && !refundedItemIds?.includes(id);

/** What was ready is being cooked again once a dish of it is sent: the counter waits for that one too. */
export const cookedAgain = ({ status }: OrderRecord): Pick<OrderRecord, "status"> => ({ status: status === "READY" ? "PREPARING" : status });

/** Moves an order through the kitchen. Tills repeat a move that they queued offline: the same status again is fine. */
export function moveOrder(desk: Desk, orderId: string | undefined, status: OrderStatus): OrderRecord {
  const known = desk.order(orderId);
  if (known.status === status) return known;
  if (status === "CANCELLED") return cancelOrder(desk, known.id);
  const isOver = status === "COMPLETED";
  const trace = ({ displayOrderNumber }: OrderRecord) => ({ action: "ORDER_COMPLETED", label: `#${displayOrderNumber}` });
  return changeOrder(desk, known.id, { act: "advance", ...(isOver ? { trace } : {}) }, (order) => {
    if (isOver && order.items.some((line) => isStillHeld(order, line))) {
      throw new ApiError(400, "DISH_HELD", "Un article « Plus tard » n'est pas encore parti en cuisine : envoyez-le avant de remettre la commande.");
    }
    const goesBack = STEPS.indexOf(status) < STEPS.indexOf(order.status);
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

/** Which till prints the kitchen ticket of an outside order, and whether it is out. */
interface KitchenPrint {
  id: string;
  token: string;
  claimedAt: string;
  printedAt?: string;
}

/** A till that stopped while printing must not keep the ticket for ever. */
const CLAIM_MS = 120_000;

export class KitchenPrints {
  private readonly prints: Kind<KitchenPrint>;

  constructor(store: Store) {
    this.prints = store.kind("kitchen-print", { at: (print) => print.claimedAt });
  }

  /** A till whose printer is slow names the permission that it has, and keeps it: the ticket would come out of two printers. */
  claim({ restaurantId, now }: Desk, orderId: string, held?: string) {
    const known = this.prints.find(restaurantId, orderId);
    if (known?.printedAt) return { granted: false, token: null, alreadyPrinted: true };
    if (held) {
      const isHeld = known?.token === held;
      if (isHeld) this.prints.patch(restaurantId, orderId, { claimedAt: now.toISOString() });
      return { granted: isHeld, token: isHeld ? held : null, alreadyPrinted: false };
    }
    if (known && now.getTime() - Date.parse(known.claimedAt) < CLAIM_MS) return { granted: false, token: null, alreadyPrinted: false };
    const { token } = this.prints.put(restaurantId, { id: orderId, token: randomUUID(), claimedAt: now.toISOString() });
    return { granted: true, token, alreadyPrinted: false };
  }

  release({ restaurantId }: Desk, orderId: string, token: string | undefined): void {
    const known = this.prints.find(restaurantId, orderId);
    if (known && !known.printedAt && known.token === token) this.prints.remove(restaurantId, orderId);
  }

  done({ restaurantId, now }: Desk, orderId: string): void {
    const at = now.toISOString();
    this.prints.put(restaurantId, { ...(this.prints.find(restaurantId, orderId) ?? { id: orderId, token: "", claimedAt: at }), printedAt: at });
  }
}
