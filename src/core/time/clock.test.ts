/*
 * Plays a till that hears the server once, is closed, and starts again on a device whose clock
 * shows some other time. Each start loads the clock module afresh, so what one start learned
 * reaches the next through storage alone.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";

const DAY_MS = 24 * 3_600_000;
const NOON = Date.parse("2026-12-30T12:00:00Z");
const LATER = 5 * 60_000;

/** The till is started on a device that shows this time. */
async function start(device: number) {
  vi.setSystemTime(device);
  vi.resetModules();
  const { compareClocks, currentTime } = await import("./clock");

  return {
    hearServer: (time: number) => compareClocks(new Date(time).toUTCString(), Date.now()),
    /** In whole minutes after noon. */
    now: () => Math.round((currentTime().getTime() - NOON) / 60_000),
  };
}

beforeEach(() => {
  localStorage.clear();
  // `performance.now()` stays real, so a jump of the faked date looks to the module like a clock
  // being set.
  vi.useFakeTimers({ toFake: ["Date"] });
});
afterEach(() => vi.useRealTimers());

it.each([
  ["still a day behind", NOON - DAY_MS, NOON - DAY_MS + LATER, 5],
  ["set right since", NOON - DAY_MS, NOON + LATER, 5],
  ["begun anew after the battery was empty", NOON, Date.parse("2020-01-01T00:00:00Z"), 0],
  ["right all the time", NOON, NOON + LATER, 5],
])(
  "goes by the server's clock when it starts without the server on a device whose own is %s",
  async (_, then, device, expected) => {
    (await start(then)).hearServer(NOON);
    // For the device still a day behind, the noted lead of one day is added to 11:55 before noon's
    // missing day, which gives five minutes past noon.
    expect((await start(device)).now()).toBe(expected);
    // A clock begun anew must go on from noon, not stand still there: the start before has noted
    // the larger lead.
    expect((await start(device + LATER)).now()).toBe(expected + 5);
  },
);

it("follows the device's clock once that is set right, before the server is heard", async () => {
  (await start(NOON - DAY_MS)).hearServer(NOON);
  const till = await start(NOON - DAY_MS + LATER);
  expect(till.now()).toBe(5);
  // The date jumps by a day and five minutes, more than half the noted difference, so that
  // difference is dropped.
  vi.setSystemTime(NOON + 2 * LATER);
  expect(till.now()).toBe(10);
});
