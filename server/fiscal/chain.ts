import { createHash } from "node:crypto";
import type { Store } from "../kernel/store";

const LAST_CLOSURE = "fiscal-chain:closures";

const sealOf = (content: object, previousHash: string | undefined): string =>
  createHash("sha256")
    .update(previousHash ?? "")
    .update(JSON.stringify(content))
    .digest("hex");

/**
 * Ties a closing to the one before it: whoever changes or removes one later breaks every hash that follows.
 * The chain is one for the whole restaurant, in the order in which the closings were made.
 */
export function sealClosing<T extends object>(
  store: Store,
  restaurantId: string,
  closing: T,
): T & { previousClosureHash?: string; fiscalHash: string } {
  const previous = store.setting<string | undefined>(restaurantId, LAST_CLOSURE, undefined);
  const content = previous ? { ...closing, previousClosureHash: previous } : closing;
  const fiscalHash = store.saveSetting(restaurantId, LAST_CLOSURE, sealOf(content, previous));
  return { ...content, fiscalHash };
}
