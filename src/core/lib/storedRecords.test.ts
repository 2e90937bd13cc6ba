import { afterEach, expect, it, vi } from "vitest";
import { noteAdditions } from "@/core/http/additions";
import { getClient } from "@/core/http/client";
import { bookOnce } from "@/core/http/writeOnce";
import { keptKey, replaceableKey, storage } from "./storage";

/** A device that has room for so many characters. */
function giveRoom(most: number): void {
  const setItem = Storage.prototype.setItem;
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (this: Storage, key: string, value: string) {
    const names = Array.from({ length: this.length }, (_, index) => this.key(index) ?? "").filter(
      (name) => name !== key,
    );
    const others = names.reduce((sum, name) => sum + (this.getItem(name)?.length ?? 0), 0);
    if (others + value.length > most) throw new DOMException("full", "QuotaExceededError");
    setItem.call(this, key, value);
  });
}

afterEach(() => vi.restoreAllMocks());

it("gives up what the server has too before anything that must not be lost", () => {
  const [sales, history, photo] = [keptKey("test_sales"), replaceableKey("test_history"), "test_photo"];
  giveRoom(100);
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
  giveRoom(0);
  noteAdditions("", { additions: true });
  const keys: unknown[] = [];
  vi.spyOn(getClient(), "post").mockImplementation(async (_url, _body, config) => {
    keys.push(config?.headers?.["idempotency-key"]);
    if (keys.length < 3) throw Object.assign(new Error("Network Error"), { code: "ERR_NETWORK" });
    return { data: {} };
  });
  const book = () => bookOnce("/api/admin/credit-notes", { amount: 10 }).catch(() => undefined);
  for (let attempt = 0; attempt < 4; attempt += 1) await book();
  expect(keys[0]).toBeTypeOf("string");
  expect([keys[1] === keys[0], keys[2] === keys[0], keys[3] === keys[0]]).toEqual([true, true, false]);
});
