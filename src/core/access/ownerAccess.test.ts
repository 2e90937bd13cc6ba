import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { storage } from "@/core/lib/storage";
import {
  disableOwnerAccess,
  getOwnerAccessState,
  isOwnerAccessLocked,
  isOwnerAccessUnlocked,
  setOwnerAccessEnabled,
  unlockOwnerAccess,
} from "./ownerAccess";
import { setOwnerPin, verifyOwnerPin } from "./ownerPin";

const MINUTE = 60_000;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse("2026-03-02T10:00:00Z") });
});
afterEach(() => {
  vi.useRealTimers();
});

it("blocks five wrong codes in a row for five minutes, and counts nothing that is no code", async () => {
  await setOwnerPin("1234");
  for (const notACode of ["123", "12a4", "12345"]) expect(await verifyOwnerPin(notACode)).toBe(false);
  for (let i = 0; i < 4; i++) expect(await verifyOwnerPin("0000")).toBe(false);
  expect(await verifyOwnerPin("1234")).toBe(true);

  for (let i = 0; i < 5; i++) await verifyOwnerPin("0000");
  vi.advanceTimersByTime(4 * MINUTE);
  expect(await verifyOwnerPin("0000")).toBe(false);
  expect(await verifyOwnerPin("1234")).toBe(false);
  vi.advanceTimersByTime(MINUTE);
  expect(await verifyOwnerPin("1234")).toBe(true);
});

it("is on only with a code, opens for fifteen minutes, and keeps the code when switched off", async () => {
  setOwnerAccessEnabled(true);
  expect(getOwnerAccessState()).toEqual({ enabled: false, hasPin: false });
  expect(isOwnerAccessLocked()).toBe(false);
  await expect(setOwnerPin("12")).rejects.toThrow("OWNER_PIN_MUST_BE_4_DIGITS");

  unlockOwnerAccess();
  await setOwnerPin("1234");
  expect(isOwnerAccessLocked()).toBe(true);
  unlockOwnerAccess();
  vi.advanceTimersByTime(15 * MINUTE - 1);
  expect(isOwnerAccessLocked()).toBe(false);
  vi.advanceTimersByTime(1);
  expect(isOwnerAccessUnlocked()).toBe(false);
  expect(storage.get("caisse_owner_access_unlock_until")).toBeNull();

  disableOwnerAccess();
  expect(getOwnerAccessState()).toEqual({ enabled: false, hasPin: true });
  setOwnerAccessEnabled(true);
  expect(await verifyOwnerPin("1234")).toBe(true);
  expect(storage.get("caisse_owner_access_pin_hash")).toMatch(/^[0-9a-f]{64}$/);
});
