import { wait } from "./wait";

export interface RetryPlan {
  /** How often it is done at most, the first time included. */
  attempts: number;
  /** How long to wait after the attempt with this number, the first being 1. */
  delayMs: (attempt: number, error: unknown) => number;
  /** Whether the same again can bring anything else. Always, when absent. */
  isWorthIt?: (error: unknown) => boolean | Promise<boolean>;
}

/** Does something again until it succeeds; fails with the last error. */
export async function retry<T>(
  action: () => Promise<T>,
  { attempts, delayMs, isWorthIt = () => true }: RetryPlan,
): Promise<T> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await action();
    } catch (error) {
      if (attempt >= attempts || !(await isWorthIt(error))) throw error;
      await wait(delayMs(attempt, error));
    }
  }
}
