import { readFailure } from "@/core/http/failures";
import type { Order } from "@/core/orders/order";

/** How often an order is read for what must not fail: on a poor network one answer in ten is lost. */
export const PATIENTLY = 3;

/**
 * Reads the orders of a table. It has many, and each answer that is lost would have all of them read anew: only what
 * got no answer is asked for again, unless the server answers for none of them.
 */
export async function readEach(
  ids: readonly string[],
  read: (id: string) => Promise<Order>,
  attempts: number,
): Promise<Order[]> {
  // Whoever only looks hears at once that it failed.
  if (attempts === 1) return Promise.all(ids.map((id) => read(id)));
  const found = new Map<string, Order>();

  for (let attempt = 1; ; attempt += 1) {
    const open = ids.filter((id) => !found.has(id));
    const answers = await Promise.allSettled(open.map(async (id) => void found.set(id, await read(id))));
    const failures = answers.flatMap((answer) => (answer.status === "rejected" ? [answer.reason as unknown] : []));
    if (failures.length === 0) return ids.flatMap((id) => found.get(id) ?? []);

    const refusal = failures.find((error) => readFailure(error).kind !== "unanswered");
    if (refusal !== undefined || found.size === 0 || attempt >= attempts) throw refusal ?? failures[0];
  }
}
