import { randomUUID } from "node:crypto";

const ANSWER_WITHIN_MS = 1000;
const MAX_KEPT = 500;

export type Answer = { result: unknown } | { later: string };

/**
 * A browser has six connections to the till's server. Each call that waited for a printer without paper would hold one
 * of them, and after a few sales the till could not reach its server any more. So a call that takes long is answered
 * with a number, by which the page asks how it ended.
 */
export class SlowCalls {
  private readonly results = new Map<string, Promise<unknown>>();
  private readonly ended = new Set<Promise<unknown>>();

  async answer(result: Promise<unknown>): Promise<Answer> {
    let timer: NodeJS.Timeout | undefined;
    const tooLong = new Promise<true>((resolve) => {
      timer = setTimeout(() => resolve(true), ANSWER_WITHIN_MS);
    });
    const isLate = await Promise.race([result.then(() => false), tooLong]).finally(() => clearTimeout(timer));
    return isLate ? { later: this.keep(result) } : { result: (await result) ?? null };
  }

  /** How a call ended, or its number again; nothing for a number that this shell never gave. */
  async ask(number: string): Promise<Answer | undefined> {
    const result = this.results.get(number);
    if (!result) return undefined;
    return this.ended.has(result) ? { result: (await result) ?? null } : { later: number };
  }

  private keep(result: Promise<unknown>): string {
    const number = randomUUID();
    const end = () => void this.ended.add(result);
    result.then(end, end);
    this.results.set(number, result);
    const [oldest] = this.results;

    if (this.results.size > MAX_KEPT && oldest) {
      this.results.delete(oldest[0]);
      this.ended.delete(oldest[1]);
    }

    return number;
  }
}
