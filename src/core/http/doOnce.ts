import { retry } from "@/core/lib/retry";
import { tr } from "@/i18n";
import { askAdditions } from "./client";
import { knowsAdditions } from "./additions";
import { mayHaveBeenDone } from "./failures";

/**
 * An earlier try may have been carried out, and the server cannot be asked. Only a person can say whether to do it
 * again.
 */
export class OutcomeUnknown extends Error {
  constructor() {
    super(tr("Le serveur n'a pas répondu : vérifiez le résultat avant de recommencer."));
  }
}

export interface OncePlan<T> {
  /** How often it is sent, or looked for, before the failure is told. */
  attempts?: number;
  delayMs?: (attempt: number) => number;
  /** Reads what the write would have left at the server: its result, or `undefined` when it was not done. */
  read?: () => Promise<T | undefined>;
  /** It was sent before and got no answer: from a queue, after a reload, or by somebody who presses again. */
  isResumed?: boolean;
}

/**
 * A write that must not be done twice, and whose `send` carries the same `idempotency-key` every time. Our back end
 * answers a repeat with what it did, so it is sent again. A plain server would do it again: it is looked for with
 * `read`, and sent again only when it is resumed and was not found. Resumed without a `read`, it fails with
 * `OutcomeUnknown`.
 */
export async function doOnce<T>(
  send: () => Promise<T>,
  { attempts = 1, delayMs = (attempt) => 1000 * attempt, read, isResumed = false }: OncePlan<T> = {},
): Promise<T> {
  if (isResumed && !(await askAdditions())) {
    if (!read) throw new OutcomeUnknown();
    const done = await read();
    if (done !== undefined) return done;
  }

  try {
    return await retry(send, { attempts, delayMs, isWorthIt: (error) => knowsAdditions() && mayHaveBeenDone(error) });
  } catch (error) {
    if (knowsAdditions() || !read || !mayHaveBeenDone(error)) throw error;
    // The server may still be at it: not found is no proof yet, and the failure stays one that may have been done.
    const find = async () => (await read()) ?? Promise.reject(error);
    return retry(find, { attempts, delayMs }).catch(() => Promise.reject(error));
  }
}
