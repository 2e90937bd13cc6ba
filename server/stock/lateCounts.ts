import { WAITED_HEADER } from "@/core/adminQueue/waitedHeader";
import type { Call } from "../kernel/api";
import type { Kind } from "../kernel/store";

// Somebody counts in the cellar, where there is no network, and others go on selling. Every movement stands at the
// moment when it happened, so that a count that comes later takes nothing back and nothing twice.

interface Movement {
  id: string;
  type: string;
  quantity: number;
  createdAt: string;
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
