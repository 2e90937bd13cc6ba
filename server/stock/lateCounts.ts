import { WAITED_HEADER } from "@/core/adminQueue/waitedHeader";
import type { Call } from "../kernel/api";
import { fieldText, type Kind } from "../kernel/store";
import type { OrderRecord } from "../model";

// Somebody counts in the cellar, where there is no network, and others go on selling. Every movement stands at the
// moment when it happened, so that a count that comes later takes nothing back and nothing twice.

interface Movement {
  id: string;
  type: string;
  quantity: number;
  createdAt: string;
  orderId?: string;
}

const LONGEST_WAIT_MS = 30 * 86_400_000;

/** When somebody stood at the shelf: a till without a network sends it later, and says how long it has waited. */
export function madeAt({ request, now }: Pick<Call, "request" | "now">): string {
  const waited = Number(request.headers[WAITED_HEADER]);
  return new Date(now.getTime() - (waited > 0 && waited < LONGEST_WAIT_MS ? waited : 0)).toISOString();
}

const movedAfter = <T extends Movement>(movements: Kind<T>, restaurantId: string, id: string, at: string): T[] =>
  movements.list(restaurantId, { state: id, from: at }).filter(({ createdAt }) => createdAt > at);

/** What one till sends in a row does not all take equally long: a delivery right after a count comes on top of it. */
const SAME_TIME_MS = 30_000;

/** Whether somebody has counted since: what was sold or delivered before is in their count. */
export const isCountedSince = <T extends Movement>(
  movements: Kind<T>,
  restaurantId: string,
  id: string,
  at: string,
): boolean =>
  movedAfter(movements, restaurantId, id, new Date(Date.parse(at) + SAME_TIME_MS).toISOString()).some(
    ({ type }) => type === "ADJUSTMENT",
  );

/**
 * Whether somebody found none after the order had taken its own: what is cancelled because there is none left was never
 * there, and nobody puts it back.
 */
export function isFoundMissing<T extends Movement>(
  movements: Kind<T>,
  restaurantId: string,
  id: string,
  order: Pick<OrderRecord, "id" | "createdAt" | "pricedAt">,
): boolean {
  // What was moved to another table has been sold before its order was made.
  const from = order.pricedAt ?? order.createdAt;
  const counts = { state: id, from, holding: [fieldText<T>("type", "ADJUSTMENT")] };
  const [last] = movements.list(restaurantId, { ...counts, order: "newest", limit: 1 });
  if (!last || last.quantity > 0) return false;

  const addedSince = last.createdAt > order.createdAt ? last.createdAt : order.createdAt;

  return !movedAfter(movements, restaurantId, id, addedSince).some(
    ({ type, orderId }) => type === "OUT" && orderId === order.id,
  );
}

/** What is left of so many that were there at a moment. */
export const leftOfCount = <T extends Movement>(
  movements: Kind<T>,
  restaurantId: string,
  id: string,
  counted: number,
  at: string,
): number =>
  movedAfter(movements, restaurantId, id, at)
    .filter(({ type }) => type !== "ADJUSTMENT")
    .reduce(
      (left, { type, quantity }) => Math.max(Math.min(0, counted), type === "IN" ? left + quantity : left - quantity),
      counted,
    );
