import { afterEach, expect, it, vi } from "vitest";

/** The till as a page loads it: modules of its own, over what the device has kept. */
async function openPage() {
  vi.resetModules();
  const { notifStore } = await import("@/core/notify/notifStore");
  return { ...(await import("./interruptedPrints")), messages: () => notifStore.getState().notifs.map(({ message }) => message) };
}

const never = () => new Promise<never>(() => undefined);
const order = (displayOrderNumber: string) => ({ id: `order-${displayOrderNumber}`, orderNumber: displayOrderNumber, displayOrderNumber });

afterEach(() => vi.useRealTimers());

it("says after a reload which kitchen ticket may be missing, once", async () => {
  const before = await openPage();
  await before.keepKitchenPrint(order("41"), async () => "out");
  void before.keepKitchenPrint(order("42"), never);
  globalThis.dispatchEvent(new Event("pagehide"));

  const page = await openPage();
  page.tellInterruptedPrints()();
  expect(page.messages()).toEqual([expect.stringContaining("commande 42")]);
  page.tellInterruptedPrints()();
  expect(page.messages()).toHaveLength(1);
});

it("gives the print of another window its time, and finds that of a till which lost its power", async () => {
  vi.useFakeTimers();
  const other = await openPage();
  void other.keepKitchenPrint(order("43"), never);

  const page = await openPage();
  const stop = page.tellInterruptedPrints();
  expect(page.messages()).toEqual([]);
  await vi.advanceTimersByTimeAsync(121_000);
  expect(page.messages()).toEqual([expect.stringContaining("commande 43")]);
  stop();
});

it("tells of a window that was closed while it printed", async () => {
  const page = await openPage();
  const stop = page.tellInterruptedPrints();
  const other = await openPage();
  void other.keepKitchenPrint(order("44"), never);
  globalThis.dispatchEvent(new Event("pagehide"));
  const key = "caisse_open_kitchen_prints";
  globalThis.dispatchEvent(new StorageEvent("storage", { key, newValue: localStorage.getItem(key) }));
  expect(page.messages()).toEqual([expect.stringContaining("commande 44")]);
  stop();
});
