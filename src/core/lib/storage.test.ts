import { afterEach, expect, it, vi } from "vitest";
import { noteAdditions } from "@/core/http/additions";
import { getClient } from "@/core/http/client";
import { bookOnce } from "@/core/http/writeOnce";
import { keptKey, replaceableKey, storage } from "./storage";

/** How many characters the device has room for. */
let room = Infinity;
const { setItem } = localStorage;
vi.spyOn(localStorage, "setItem").mockImplementation((key: string, value: string) => {
  const names = Object.keys(localStorage).filter((name) => name !== key);
  const others = names.reduce((sum, name) => sum + (localStorage.getItem(name)?.length ?? 0), 0);
  if (others + value.length > room) throw new DOMException("full", "QuotaExceededError");
  setItem(key, value);
});

afterEach(() => {
  room = Infinity;
});

it("gives up what the server has too before anything that must not be lost", () => {
  const [sales, history, photo] = [keptKey("test_sales"), replaceableKey("test_history"), "test_photo"];
  localStorage.clear();
  room = 100;
  expect([storage.set(history, "h".repeat(80)), storage.set(photo, "p".repeat(30))]).toEqual([true, false]);
  expect(storage.get(history)).toHaveLength(80);
  expect([storage.set(sales, "s".repeat(60)), storage.get(history), storage.get(sales)?.length]).toEqual([
    true,
    null,
    60,
  ]);
  expect([storage.set(sales, "s".repeat(101)), storage.get(sales)?.length]).toEqual([false, 60]);
});

it("books money once although the device could not write down that it tried", async () => {
  room = 0;
  noteAdditions("", { additions: true });
  const keys: unknown[] = [];
  vi.spyOn(getClient(), "post").mockImplementation(async (_url, _body, config) => {
    keys.push(config?.headers?.ours?.["idempotency-key"]);
    if (keys.length < 3) throw Object.assign(new Error("Network Error"), { code: "ERR_NETWORK" });
    return { data: {} };
  });
  const book = () => bookOnce("/api/admin/credit-notes", { amount: 10 }).catch(() => undefined);
  for (let attempt = 0; attempt < 4; attempt += 1) await book();
  expect(keys[0]).toBeTypeOf("string");
  expect([keys[1] === keys[0], keys[2] === keys[0], keys[3] === keys[0]]).toEqual([true, true, false]);
});

it("brings what an earlier version has stored to this one's, and leaves alone what a newer one has", async () => {
  const asRead = async (version: number, stored: Record<string, string>) => {
    vi.resetModules();
    const { STORAGE_STEPS } = await import("./storageSteps");
    const steps = STORAGE_STEPS as Array<(typeof STORAGE_STEPS)[number]>;
    steps.push(
      { test_sales: (sales) => ({ sales }), test_gone: () => undefined },
      { test_sales: (former) => ({ ...(former as object), isWhole: true }) },
    );
    localStorage.clear();
    for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
    localStorage.setItem("caisse_storage_version", String(version));
    const device = await import("./storage");
    device.storage.set("test_name", "Bar");
    return [device.isStorageReadable, device.storage.getJson("test_sales"), { ...localStorage }] as const;
  };

  const restaurants = { test_sales: "[1]", "test_sales@restaurant:r2": "[2]", test_gone: "3" };
  const [isReadable, sales, after] = await asRead(1, restaurants);
  expect([isReadable, sales]).toEqual([true, { sales: [1], isWhole: true }]);
  expect(after).toEqual({
    test_sales: '{"sales":[1],"isWhole":true}',
    "test_sales@restaurant:r2": '{"sales":[2],"isWhole":true}',
    test_name: "Bar",
    caisse_storage_version: "3",
  });
  expect((await asRead(2, { test_sales: '{"sales":[]}' }))[1]).toEqual({ sales: [], isWhole: true });
  const [isNewerReadable, newerSales, untouched] = await asRead(4, restaurants);
  expect([isNewerReadable, newerSales]).toEqual([false, undefined]);
  expect(untouched).toEqual({ ...restaurants, caisse_storage_version: "4" });
});
