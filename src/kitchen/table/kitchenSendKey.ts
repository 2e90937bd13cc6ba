import { readFailure } from "@/core/http/failures";
import { shortHash } from "@/core/lib/shortHash";

/** How often a table's lines are posted in all while no answer comes. */
export const KITCHEN_SEND_MAX_ATTEMPTS = 3;

const TABLE_ID_LENGTH = 40;
const KEY_LENGTH = 200;

/**
 * The same lines in the same quantities always give the same key: the server then knows a repeat whose answer was lost.
 */
export function buildKitchenIdempotencyKey(
  tableId: string,
  lines: ReadonlyArray<{ id: string; quantity: number }>,
): string {
  const [firstId = ""] = lines.map((line) => line.id).sort();
  const content = lines
    .map((line) => `${line.id}x${line.quantity}`)
    .sort()
    .join("|");

  return `kitchen-${tableId.slice(0, TABLE_ID_LENGTH)}-${firstId}-${lines.length}-${shortHash(content)}`.slice(
    0,
    KEY_LENGTH,
  );
}

/** Whether the same goes out again at once. A server that asks to wait, or fails, is asked again later. */
export const isNoResponseError = (error: unknown): boolean => readFailure(error).kind === "unanswered";
