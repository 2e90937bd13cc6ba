/*
 * Checks that the clock put ahead for the tests holds in this process, in one that it starts, and
 * after fake timers have come and gone.
 */
import { execFileSync } from "node:child_process";
import { expect, it, vi } from "vitest";

const MINUTE = 60_000;
const sinceStart = (time: number) => time - Date.parse(process.env.TEST_NOW ?? "");

it("begins at the moment of all tests, also in a process that a test starts and after a test has set the time", () => {
  vi.setSystemTime(0);
  vi.useRealTimers();
  vi.useFakeTimers({ now: 0 });
  vi.useRealTimers();
  const [childTime, childOffset] = JSON.parse(
    execFileSync(process.execPath, ["--print", "JSON.stringify([Date.now(), new Date().getTimezoneOffset()])"], {
      encoding: "utf8",
    }),
  ) as [number, number];
  const times = [childTime, Date.now(), new Date().getTime()].map(sinceStart);
  // The child read its time first, so a clock here that had fallen behind the child's would break
  // the ascending order.
  expect(times).toEqual(times.toSorted((a, b) => a - b));
  expect(times.filter((time) => time < 0 || time > 5 * MINUTE)).toEqual([]);
  expect(childOffset).toBe(new Date().getTimezoneOffset());
});
