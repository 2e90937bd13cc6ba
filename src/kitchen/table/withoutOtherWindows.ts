import { wait } from "@/core/lib/wait";
import { withWindowLock } from "@/core/lib/windowLock";

const LOOK_MS = 200;

/** Another window of this till may be sending the same: it is waited for, and what it has sent is not cooked twice. */
export async function withoutOtherWindows<T>(lock: string, work: () => Promise<T>): Promise<T> {
  for (;;) {
    const run = await withWindowLock(lock, work);
    if (run.done) return run.result;
    await wait(LOOK_MS);
  }
}
