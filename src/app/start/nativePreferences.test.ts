import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { onStorageWrite, storage } from "@/core/lib/storage";
import { mirrorPersistedKeys, PERSISTED_KEYS, restoreNativePreferences } from "./nativePreferences";

const kept = new Map<string, string>();

beforeEach(() => {
  kept.clear();
  // A slow disk: the first write takes longest.
  let delay = 30;
  const slowly = () => new Promise<void>((resolve) => setTimeout(resolve, (delay /= 2)));
  const preferences = {
    get: async (key: string) => {
      if (key === "caisse_pos_id") throw new Error("unreadable");
      return kept.get(key) ?? null;
    },
    set: async (key: string, value: string) => {
      await slowly();
      kept.set(key, value);
    },
    remove: async (key: string) => {
      await slowly();
      kept.delete(key);
    },
  };
  globalThis.varnoNative = { isNative: () => true, getPlatform: () => "android", plugins: { preferences } };
});
afterEach(() => {
  onStorageWrite(undefined);
  globalThis.varnoNative = undefined;
});

/** The copies are written in order: once the last one is there, all are. */
async function settle() {
  storage.set("caisse_last_email", "last");
  await vi.waitFor(() => expect(kept.get("caisse_last_email")).toBe("last"), 5000);
  kept.delete("caisse_last_email");
  storage.remove("caisse_last_email");
}

it("keeps a second copy of what a tablet must not lose, the latest value last", async () => {
  expect(await restoreNativePreferences(PERSISTED_KEYS)).toBe(false);
  mirrorPersistedKeys();
  storage.set("caisse_offline_queue", "[1]");
  storage.set("caisse_offline_queue", "[1,2]");
  storage.set("caisse-theme", "dark");
  storage.set("caisse_cart", "{}");
  storage.remove("caisse_cart");
  await settle();
  expect([...kept]).toEqual([["caisse_offline_queue", "[1,2]"]]);
});

it("brings the copies back only into a storage that was emptied", async () => {
  kept.set("caisse_offline_queue", "[1]");
  kept.set("caisse_cart", "{}");
  expect(await restoreNativePreferences(PERSISTED_KEYS)).toBe(true);
  expect(storage.get("caisse_offline_queue")).toBe("[1]");

  // The app was closed before the copy of its last sale was written.
  storage.set("caisse_offline_queue", "[1,2]");
  storage.remove("caisse_cart");
  expect(await restoreNativePreferences(PERSISTED_KEYS)).toBe(false);
  expect([storage.get("caisse_offline_queue"), storage.get("caisse_cart")]).toEqual(["[1,2]", null]);
  mirrorPersistedKeys();
  await settle();
  expect([...kept]).toEqual([["caisse_offline_queue", "[1,2]"]]);
});
