import { ApiError } from "./errors";

interface Tally {
  wrong: number;
  until: number;
}

/** Holds back whoever guesses passwords or PINs: after a few wrong tries the same door stays shut for a while. */
export class TryLimiter {
  private readonly tallies = new Map<string, Tally>();

  constructor(
    private readonly allowed: number,
    private readonly pauseMs: number,
    private readonly now: () => Date,
  ) {}

  /** Runs the check; a false result counts as a wrong try of this door. */
  check(door: string, isRight: () => boolean): boolean {
    const now = this.now().getTime();
    const tally = this.tallies.get(door);
    if (tally && tally.wrong >= this.allowed && tally.until > now) {
      throw new ApiError(429, "TOO_MANY_TRIES", "Trop d'essais. Patientez quelques minutes avant de recommencer.", {
        retryAfterSeconds: Math.ceil((tally.until - now) / 1000),
      });
    }
    if (isRight()) {
      this.tallies.delete(door);
      return true;
    }
    const wrong = tally && tally.until > now ? tally.wrong + 1 : 1;
    this.tallies.set(door, { wrong, until: now + this.pauseMs });
    if (this.tallies.size > 10_000) this.tallies.delete(this.tallies.keys().next().value ?? "");
    return false;
  }
}
