import { storage } from "@/core/lib/storage";

const ALLOWED_TRIES = 5;
const LOCKOUT_MS = 5 * 60_000;

/** Wrong tries of a code that is checked on the device. They survive a restart, or a restart would be the way round. */
export interface CodeTries {
  isLockedOut: () => boolean;
  /** Counts a wrong code; the fifth in a row starts the lockout. */
  wrong: () => void;
  reset: () => void;
}

export function codeTries(keys: { count: string; lockedUntil: string }): CodeTries {
  const reset = () => {
    storage.remove(keys.count);
    storage.remove(keys.lockedUntil);
  };

  return {
    reset,
    isLockedOut: () => {
      const stored = storage.get(keys.lockedUntil);
      if (stored === null) return false;
      if (Number(stored) > Date.now()) return true;

      reset();
      return false;
    },
    wrong: () => {
      const known = Math.trunc(Number(storage.get(keys.count)));
      const count = (known > 0 ? known : 0) + 1;

      if (count < ALLOWED_TRIES) {
        storage.set(keys.count, String(count));
        return;
      }

      storage.set(keys.lockedUntil, String(Date.now() + LOCKOUT_MS));
      storage.remove(keys.count);
    },
  };
}
