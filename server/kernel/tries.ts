import { ApiError } from "./errors";

interface Tally {
  wrong: number;
  until: number;
}

const MAX_DOORS = 10_000;

/** Holds back whoever guesses passwords or PINs: after a few wrong tries the same door stays shut for a while. */
class Doors {
  private readonly tallies = new Map<string, Tally>();

  constructor(
    private readonly allowed: number,
    private readonly pauseMs: number,
  ) {}

  /** For how long the door stays shut. */
  shutFor(door: string, now: number): number {
    const tally = this.tallies.get(door);
    return tally && tally.wrong >= this.allowed ? Math.max(0, tally.until - now) : 0;
  }

  add(door: string, now: number): void {
    const tally = this.tallies.get(door);
    const wrong = tally && tally.until > now ? tally.wrong + 1 : 1;
    this.tallies.set(door, { wrong, until: now + this.pauseMs });
    if (this.tallies.size > MAX_DOORS) this.tallies.delete(this.tallies.keys().next().value ?? "");
  }

  takeBack(door: string): void {
    const tally = this.tallies.get(door);
    if (tally) tally.wrong -= 1;
  }

  forgive(door: string): void {
    this.tallies.delete(door);
  }
}

const FIVE_MINUTES = 5 * 60_000;

/**
 * Counts wrong tries for each name and for each device. One device that tries the PIN of everybody in turn never gets
 * far with any of them, but is shut out as a whole.
 */
export class TryLimiter {
  private readonly names = new Doors(5, FIVE_MINUTES);
  private readonly devices = new Doors(30, FIVE_MINUTES);

  constructor(private readonly now: () => Date) {}

  async check(name: string, device: string, isRight: () => Promise<boolean>): Promise<boolean> {
    const now = this.now().getTime();
    const wait = Math.max(this.names.shutFor(name, now), this.devices.shutFor(device, now));
    if (wait > 0)
      throw new ApiError(429, "TOO_MANY_TRIES", "Trop d'essais. Patientez quelques minutes avant de recommencer.", {
        retryAfterSeconds: Math.ceil(wait / 1000),
      });

    // Counted before the answer is known: a hundred guesses sent at once would all be let in otherwise.
    this.names.add(name, now);
    this.devices.add(device, now);
    if (!(await isRight())) return false;

    this.names.forgive(name);
    this.devices.takeBack(device);
    return true;
  }

  forgive(name: string): void {
    this.names.forgive(name);
  }
}
