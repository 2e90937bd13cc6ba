/*
 * Checks business days, periods, opening hours and daily figures through the module's public
 * index. Most cases use Paris with a day start of 240 minutes, 04:00, so that an instant after
 * midnight still belongs to the day before. The device's own time zone is switched through
 * `process.env.TZ` and put back after each test, because it must not influence a result for which
 * a zone is given.
 */
import { afterEach, describe, expect, it } from "vitest";
import {
  businessDateOf,
  businessDayBounds,
  getAnalysedWindow,
  getBusinessWindow,
  getGrowthVsYesterday,
  getPaymentTotals,
  getPeakHour,
  getPresetRange,
  instantOf,
  isTodayOrLater,
  openingHoursFor,
  orderDateRange,
  shiftDateKey,
  sortHoursFromDayStart,
} from ".";

const PARIS = "Europe/Paris";
const deviceZone = process.env.TZ;
afterEach(() => {
  // Assigning `undefined` would leave the text "undefined" in the environment, so a variable that
  // was not set has to be deleted.
  if (deviceZone === undefined) delete process.env.TZ;
  else process.env.TZ = deviceZone;
});

describe.each(["UTC", "Europe/Paris", "Pacific/Auckland", "America/Los_Angeles"])("on a device set to %s", (zone) => {
  it.each([
    ["2026-06-11T00:30:00Z", "2026-06-10", "02:30 belongs to the evening before"],
    ["2026-06-11T02:00:00Z", "2026-06-11", "04:00 opens the day"],
    // 29 March 2026: 02:00 becomes 03:00.
    ["2026-03-29T01:59:00Z", "2026-03-28", "03:59 in the short night"],
    ["2026-03-29T02:00:00Z", "2026-03-29", "04:00 after the short night"],
    // 25 October 2026: 03:00 becomes 02:00.
    ["2026-10-25T01:30:00Z", "2026-10-24", "02:30 for the second time"],
    ["2026-10-25T02:59:00Z", "2026-10-24", "03:59 in the long night"],
    ["2026-10-25T03:00:00Z", "2026-10-25", "04:00 after the long night"],
  ])("%s is business day %s in Paris: %s", (instant, day) => {
    process.env.TZ = zone;
    expect(businessDateOf(new Date(instant), PARIS, 240)).toBe(day);
  });

  it("bounds the days of both clock changes", () => {
    process.env.TZ = zone;

    const hours = (day: string) => {
      const { start, end } = businessDayBounds(day, day, PARIS, 240);
      return (end.getTime() - start.getTime()) / 3_600_000;
    };

    // 04:00 in Paris is 03:00 UTC while winter time still holds.
    expect(businessDayBounds("2026-03-28", "2026-03-28", PARIS, 240).start.toISOString()).toBe(
      "2026-03-28T03:00:00.000Z",
    );
    // The change happens before 04:00, so it falls into the business day that began the day
    // before. 28 March runs from 03:00 UTC to 02:00 UTC and lasts 23 hours; 24 October runs from
    // 02:00 UTC to 03:00 UTC and lasts 25.
    expect(["2026-03-28", "2026-03-29", "2026-10-24", "2026-10-25"].map(hours)).toEqual([23, 24, 25, 24]);
    // A time that spring skips, and one that autumn shows twice.
    expect(instantOf("2026-03-29", 150, PARIS).toISOString()).toBe("2026-03-29T01:30:00.000Z");
    // 150 minutes are 02:30. Of the two in October the first is taken, still in summer time; the
    // second would be 01:30 UTC. The skipped one in March moves on to 03:30 summer time.
    expect(instantOf("2026-10-25", 150, PARIS).toISOString()).toBe("2026-10-25T00:30:00.000Z");
  });
});

it("takes the device's calendar when the time zone is unknown", () => {
  process.env.TZ = "Asia/Tokyo";
  // 20:00 UTC is 05:00 on the 11th in Tokyo. A fallback to UTC would give the 10th.
  expect(businessDateOf(new Date("2026-06-10T20:00:00Z"), "Mars/Olympus")).toBe("2026-06-11");
});

it("turns presets into business days", () => {
  // 02:30 in Paris, before the day start, so "today" is still 10 June.
  const night = new Date("2026-06-11T00:30:00Z");
  expect(getPresetRange("today", night, PARIS, 240)).toEqual(["2026-06-10", "2026-06-10"]);
  expect(getPresetRange("yesterday", night, PARIS, 240)).toEqual(["2026-06-09", "2026-06-09"]);
  // Seven days, with today as the last of them.
  expect(getPresetRange("week", night, PARIS, 240)).toEqual(["2026-06-04", "2026-06-10"]);
  // 23:59 in Paris on the last day of the year. Going back 364 days reaches 1 January, as 2026 has
  // 365 days.
  expect(getPresetRange("year", new Date("2026-12-31T22:59:00Z"), PARIS)).toEqual(["2026-01-01", "2026-12-31"]);
  expect(isTodayOrLater("2026-06-10", night, PARIS, 240)).toBe(true);
  expect(isTodayOrLater("2026-06-09", night, PARIS, 240)).toBe(false);
  // A positive shift goes back in time, a negative one forward.
  expect(shiftDateKey("2026-03-01", 1)).toBe("2026-02-28");
  // Reversed days are swapped, a single one stands for both ends, and two empty ones stay empty.
  expect([
    orderDateRange("2026-06-10", "2026-06-04"),
    orderDateRange("", "2026-06-04"),
    orderDateRange("", ""),
  ]).toEqual([
    ["2026-06-04", "2026-06-10"],
    ["2026-06-04", "2026-06-04"],
    ["", ""],
  ]);
});

describe("the window of one business day, 10 June", () => {
  // With a day start of 04:00, a time such as 02:00 lies on 11 June. An end of 04:00 without a
  // start time stays on the 10th and leaves an empty window; after a start at 18:00 the same end
  // moves to the 11th, because it would otherwise come before the start.
  it.each([
    [240, "", "", "10 04:00 → 11 04:00"],
    [0, "", "", "10 00:00 → 11 00:00"],
    [240, "02:00", "", "11 02:00 → 11 04:00"],
    [240, "", "03:00", "10 04:00 → 11 03:00"],
    [240, "", "04:00", "10 04:00 → 10 04:00"],
    [0, "", "00:00", "10 00:00 → 11 00:00"],
    [240, "11:30", "15:00", "10 11:30 → 10 15:00"],
    // An end that is not after the start is the next day's.
    [0, "18:00", "02:00", "10 18:00 → 11 02:00"],
    [240, "18:00", "04:00", "10 18:00 → 11 04:00"],
    [240, "12:00", "12:00", "10 12:00 → 11 12:00"],
  ])("day start %i, times %j to %j: %s", (dayStart, fromTime, toTime, expected) => {
    const { startDate, startTime, endDate, endTime } = getBusinessWindow(
      "2026-06-10",
      "2026-06-10",
      fromTime,
      toTime,
      dayStart,
    );

    expect(`${startDate.slice(8)} ${startTime} → ${endDate.slice(8)} ${endTime}`).toBe(expected);
  });

  it("keeps the last evening of a restaurant that closes when its day ends", () => {
    // The end equals the day start of 120 minutes, so it is read as the close of 10 June and lands
    // on the 11th. `getBusinessWindow` alone would end this span at 02:00 on the 10th and lose
    // that evening.
    expect(getAnalysedWindow("2026-06-04", "2026-06-10", "18:00", "02:00", 120)).toEqual({
      startDate: "2026-06-04",
      startTime: "18:00",
      endDate: "2026-06-11",
      endTime: "02:00",
    });
    expect(getAnalysedWindow("2026-06-10", "2026-06-10", "", "04:00", 240).endDate).toBe("2026-06-11");
  });
});

it("reads the opening hours of a day", () => {
  const week = {
    wednesday: { open: "11:00", close: "23:00", closed: false },
    thursday: { open: "11:00", close: "23:00", closed: true },
  };

  // 10 June 2026 is a Wednesday. The Thursday after it is marked closed although it has times, and
  // the Friday has no entry.
  expect(openingHoursFor(week, "2026-06-10")).toEqual({ open: "11:00", close: "23:00" });
  expect([
    openingHoursFor(week, "2026-06-11"),
    openingHoursFor(week, "2026-06-12"),
    openingHoursFor(null, "2026-06-10"),
  ]).toEqual([undefined, undefined, undefined]);
});

it("sums up a day's figures", () => {
  const growth = (today: number, yesterday: number) =>
    getGrowthVsYesterday({ today: { revenue: today }, yesterday: { revenue: yesterday } });

  expect([growth(150, 200), growth(10, 0), growth(0, 0), getGrowthVsYesterday(null)]).toEqual([-25, 100, 0, 0]);
  expect(getPaymentTotals({ CASH: { total: 4, count: 1 }, CARD: { total: 6, count: 2 } })).toEqual({
    totalRevenue: 10,
    totalOrders: 3,
    avgTicket: 3.33,
  });
  // Hours 12 and 19 tie at 80, which shows that the earlier one wins.
  const rows = [4, 5, 12, 19].map((hour) => ({ hour, revenue: hour > 11 ? 80 : 0, orders: 1 }));
  expect(getPeakHour(rows).hour).toBe(12);
  expect(getPeakHour([])).toEqual({ hour: 0, revenue: 0, orders: 0 });
  // 300 minutes start the day at 05:00, so hour 4 comes last.
  expect(sortHoursFromDayStart(rows, 300).map((row) => row.hour)).toEqual([5, 12, 19, 4]);
});
