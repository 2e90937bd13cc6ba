import { beforeEach, expect, it, vi } from "vitest";
import { switchRestaurantSession } from "../session/restaurantSession";

/** A page of the till: its own memory, over the storage that all of this device share. */
async function openPage() {
  vi.resetModules();
  const { notifStore, toast, toastAll } = await import("./notifStore");
  const { switchRestaurantSession: signIn } = await import("../session/restaurantSession");

  return {
    ...notifStore.getState(),
    toast,
    toastAll,
    signIn: (from: string, to: string | null) => signIn(from, to),
    said: () => notifStore.getState().notifs.map(({ message, isWaiting = false }) => [message, isWaiting]),
    note: (text: string) => {
      for (const { id, message } of notifStore.getState().notifs)
        if (message === text) notifStore.getState().removeNotif(id);
    },
  };
}

/** What another window of the same browser hears. */
const tellWindows = () => globalThis.dispatchEvent(new StorageEvent("storage", { key: "caisse_to_see_to" }));

beforeEach(() => switchRestaurantSession("A", null));

it("keeps what must not be forgotten over a reload, until it is noted or settled", async () => {
  const first = await openPage();
  first.toast("Enregistré", "success");
  first.toast("Rends 16,90 € aux clients", "warning", { about: "order-1", action: { label: "Ouvrir", run: vi.fn() } });
  first.toast("Bon pas sorti", "error", { about: "order-2" });
  // Whoever hears of its end keeps the matter itself, and says it again.
  first.toast("Solde reçu ?", "warning", { about: "balance", onClosed: vi.fn() });

  const next = await openPage();
  expect(next.said()).toEqual([
    ["Rends 16,90 € aux clients", true],
    ["Bon pas sorti", true],
  ]);
  next.settleNotif("order-2");
  next.note("Rends 16,90 € aux clients");
  expect((await openPage()).said()).toEqual([]);
});

it("has one list for all windows of the till, and one for each restaurant", async () => {
  const counter = await openPage();
  const bar = await openPage();
  counter.toast("Rends 12 €", "warning", { about: "order-1" });
  tellWindows();
  bar.toast("Rends 5 €", "warning", { about: "order-2" });
  tellWindows();
  expect(counter.said().map(([message]) => message)).toEqual(["Rends 5 €", "Rends 12 €"]);
  bar.note("Rends 12 €");
  tellWindows();
  expect(counter.said()).toEqual([["Rends 5 €", true]]);
  // Both windows hear that a table was paid elsewhere. Whoever gives the money back does it once.
  for (const page of [counter, bar]) page.toast("Rends 8 €", "warning", { about: "order-4" });
  tellWindows();
  const both = [
    ["Rends 5 €", true],
    ["Rends 8 €", false],
  ];

  expect([counter.said(), bar.said()]).toEqual([both, both]);
  counter.note("Rends 8 €");
  tellWindows();
  expect(bar.said()).toEqual([["Rends 5 €", true]]);

  bar.signIn("A", "B");
  expect(bar.said()).toEqual([]);
  bar.toast("Rends 1 €", "warning", { about: "order-3" });
  bar.signIn("B", "A");
  expect(bar.said()).toEqual([["Rends 5 €", true]]);
  // Whoever signs out and in again finds it too.
  bar.signIn("A", null);
  expect(bar.said()).toEqual([["Rends 5 €", true]]);
});

it("says in one message what happens many times in a row, until that is noted", async () => {
  const { toastAll, note, said } = await openPage();
  const tell = (...sales: string[]) =>
    toastAll(sales, (all) => `Prix changés : ${all.join(", ")}`, "warning", { about: "prices" });

  tell("#1");
  tell("#2", "#3");
  tell("#2");
  expect(said()).toEqual([["Prix changés : #1, #2, #3", false]]);
  note("Prix changés : #1, #2, #3");
  tell("#4");
  expect(said()).toEqual([["Prix changés : #4", false]]);
});
