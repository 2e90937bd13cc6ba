import { retry } from "@/core/lib/retry";
import { tr } from "@/i18n";
import { knowsAdditions } from "./additions";
import { askAdditions } from "./client";
import { isWorthRepeating, mayHaveBeenDone, mayRefuseRepeat } from "./failures";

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
  /**
   * Reads what the write would have left at the server: its result, or `undefined` when it was not done. It is asked
   * after a refusal too, so it compares with what was there just before the write: what a colleague did earlier is none
   * of its results.
   */
  read?: () => Promise<T | undefined>;
  /** It was sent before and got no answer: from a queue, after a reload, or by somebody who presses again. */
  isResumed?: boolean;
}

/**
 * The person hears of a refusal as the server words it, unless the write was done all the same and only its repeat was
 * refused. When the server cannot be read now, that is still open: it is told as a lost answer.
 */
async function lookAfterRefusal<T>(refusal: unknown, read: () => Promise<T | undefined>): Promise<T> {
  const done = await read().catch((error: unknown) => Promise.reject(isWorthRepeating(error) ? error : refusal));
  if (done === undefined) throw refusal;
  return done;
}

/**
 * A write that must not be done twice, and whose `send` carries the same `idempotency-key` every time. Our back end
 * answers a repeat with what it did, so it is sent again. A plain server would do it again: it is looked for with
 * `read`, and sent again only when it is resumed and was not found. Resumed without a `read`, it fails with
 * `OutcomeUnknown`. A refusal there may be that of a repeat by the browser, so it is looked for then too.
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
    if (knowsAdditions() || !read) throw error;
    if (mayRefuseRepeat(error)) return lookAfterRefusal(error, read);
    if (!mayHaveBeenDone(error)) throw error;

    // The server may still be at it: not found is no proof yet, and the failure stays one that may have been done.
    const find = async () => (await read()) ?? Promise.reject(error);
    return retry(find, { attempts, delayMs }).catch(() => Promise.reject(error));
  }
}
