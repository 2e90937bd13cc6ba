import type { Row } from "./row";
import { EVERYBODY, type Store } from "./store";

const COUNTER = "last-write";

/**
 * How far back a clock may be set before the back end follows it. Finished days are closed up to a week back, so a sale
 * that followed at once could fall into a day that is closed already. A clock that was wrong by months is another
 * matter: nobody can sell for months under the date of next year.
 */
const FURTHEST_BACK_MS = 8 * 86_400_000;

/**
 * No back end of this till ran before this day. A clock that shows an earlier one was reset by an empty battery: only
 * how much time passes on it can be believed.
 */
export const FIRST_TRADE = Date.parse("2025-01-01T00:00:00Z");

/**
 * The time of business. It never goes below the last time that was written down: a clock that is set back would date
 * new sales into closings that are over. It then runs at half speed until the clock has caught up.
 */
export class BusinessClock {
  private written: number;
  /** What the machine's clock showed when `written` was stored. */
  private wallThen: number;

  constructor(
    private readonly store: Store,
    private readonly wall: () => Date,
  ) {
    const kept = store.db
      .prepare("SELECT value FROM counters WHERE restaurant_id = ? AND name = ?")
      .get(EVERYBODY, COUNTER) as Row | undefined;

    this.written = Number(kept?.value ?? 0);
    this.wallThen = wall().getTime();
    store.beforeCommit(() => this.keep());
  }

  readonly now = (): Date => {
    const wall = this.wall().getTime();
    const passed = Math.max(0, wall - this.wallThen);
    if (wall < FIRST_TRADE) return new Date(Math.max(this.written, FIRST_TRADE) + passed);

    const behind = this.written - wall;
    if (behind <= 0 || behind > FURTHEST_BACK_MS) return new Date(wall);
    return new Date(this.written + passed / 2);
  };

  private keep(): void {
    const now = this.now().getTime();
    this.wallThen = this.wall().getTime();
    if (now === this.written) return;

    this.written = now;
    this.store.db
      .prepare(
        "INSERT INTO counters (restaurant_id, name, value) VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET value = excluded.value",
      )
      .run(EVERYBODY, COUNTER, now);
  }
}
