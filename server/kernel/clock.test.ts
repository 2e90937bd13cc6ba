/*
 * Plays a till's hours on a wall clock that `at` sets by hand: `write` commits something so that
 * the business clock stores its time, and `open` builds a new clock on the same folder, as a
 * restart does.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import { BusinessClock } from "./clock";
import { openDatabase } from "./database";
import { Store } from "./store";

const HOUR = 3_600_000;
const START = Date.parse("2026-03-02T10:00:00Z");

it("never goes below what was written, also after a restart, until the clock has caught up", () => {
  const folder = mkdtempSync(join(tmpdir(), "varno-clock-"));
  let wall = START;

  const open = () => {
    const store = new Store(openDatabase(folder));
    const clock = new BusinessClock(store, () => new Date(wall));

    return {
      store,
      now: () => (clock.now().getTime() - START) / HOUR,
      write: () => store.transaction(() => store.saveSetting("r", "x", 1)),
    };
  };

  let { store, now, write } = open();
  const hours: number[] = [];

  const at = (hour: number) => {
    wall = START + hour * HOUR;
    hours.push(now());
  };

  at(1);
  write();
  at(0); // an hour back
  // The time is still 1, so no new value is stored, but passing time now counts from hour 0: at
  // 0.5 half of that half hour is added, which gives 1.25. Without this write it would stay 1.
  write();
  at(0.5); // time goes on for those who wait, though slower
  write();
  store.db.close();
  ({ store, now, write } = open());
  at(0.5);
  at(3);
  write();
  // A clock that had been wrong by a year is believed again.
  at(3 - 24 * 365);
  expect(hours).toEqual([1, 1, 1.25, 1.25, 3, 3 - 24 * 365]);
  store.db.close();
  rmSync(folder, { recursive: true });
});
