/*
 * Drives the real store through fake time and reads the outcome as the views would, by the
 * visibility and blocking rules. The cases cover the day of grace, a refused download host, the
 * two delays and the host test. The store lives as long as the module, so each test ends by
 * clearing it.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { storage } from "@/core/lib/storage";
import { appUpdateStore } from "./appUpdateStore";
import { isTrustedDownload, isUpdateBannerVisible, isUpdateBlocked, nextMorning, offersVersion } from "./updateOffer";

const HOUR = 3_600_000;
const TRUSTED = ["varno.example"];

// Fixes the host list, so the results do not hang on the build's settings; the matching rule stays
// the real one.
vi.mock(import("./updateService"), async (original) => ({
  ...(await original()),
  canDownload: ({ downloadUrl }) => isTrustedDownload(downloadUrl, TRUSTED),
}));

const offer = {
  updateAvailable: true,
  allowed: true,
  version: "2.0.0",
  downloadUrl: "https://get.varno.example/2",
  mandatory: true,
};
const store = () => appUpdateStore.getState();
/**
 * A date and time without a zone is read as local time, as nextMorning does with its hours.
 */
const at = (time: string) => vi.setSystemTime(new Date(`2026-03-${time}`));

const views = () => {
  // Moving the fake time does not move the store's clock; without the tick the rules would judge
  // by the old moment.
  store().tick();
  const { tracking, now } = store();
  return { banner: isUpdateBannerVisible(tracking, now), blocked: isUpdateBlocked(tracking, now) };
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  // An offer that is not available empties both the store and its stored tracking.
  store().applyCheck({ ...offer, updateAvailable: false });
  vi.useRealTimers();
});

it("stops the till a day after a mandatory version was first seen, however often it was put off or checked", () => {
  at("02T10:00:00");
  store().applyCheck(offer);
  at("03T08:00:00");
  store().applyCheck(offer);
  // Four hours from 08:00 would be 12:00, but the deadline caps it at 10:00. The second check kept
  // the first sighting, so the day still counts from the 2nd.
  store().later();
  at("03T09:59:59");
  expect(views()).toEqual({ banner: false, blocked: false });
  at("03T10:00:00");
  expect(views()).toEqual({ banner: false, blocked: true });
  // The first sighting is kept, but an optional version has no deadline, so the block lifts at
  // once.
  store().applyCheck({ ...offer, mandatory: false });
  expect(views().blocked).toBe(false);
  store().applyCheck({ ...offer, allowed: false });
  expect([store().update, store().tracking, storage.get("caisse_update_tracking")]).toEqual([null, null, null]);
});

it("offers no version whose download the till cannot open, and never stops for it", () => {
  at("02T10:00:00");
  store().applyCheck({ ...offer, downloadUrl: "https://elsewhere.example/2" });
  at("09T10:00:00");
  expect(views()).toEqual({ banner: false, blocked: false });
});

it("hides for four hours, or until three in the morning", () => {
  at("02T10:00:00");
  store().applyCheck({ ...offer, mandatory: false });
  store().later();
  expect(store().tracking?.hiddenUntil).toBe(Date.now() + 4 * HOUR);
  store().reopen();
  expect(views().banner).toBe(true);
  const local = (day: number, hour: number, minute: number) => new Date(2026, 2, day, hour, minute).getTime();
  // At 02:54 the five minutes of lead end at 02:59, before three, so today's three o'clock serves.
  // At 02:56 they end at 03:01, so it becomes tomorrow's.
  expect(nextMorning(local(2, 2, 54))).toBe(local(2, 3, 0));
  expect(nextMorning(local(2, 2, 56))).toBe(local(3, 3, 0));
});

it("trusts only the secure addresses of known hosts", () => {
  const links = [
    "https://varno.example/a",
    "https://get.VARNO.example",
    "http://varno.example",
    "https://evilvarno.example",
    "https://varno.example.evil.com",
    "javascript:alert(1)",
    "",
    null,
  ];

  // Only the first two pass: the host is compared in lower case, and a subdomain needs the dot
  // before the known name, which "evilvarno.example" lacks.
  expect(links.filter((link) => isTrustedDownload(link, TRUSTED))).toEqual(links.slice(0, 2));
  expect(offersVersion({ ...offer, downloadUrl: "" })).toBe(false);
});
