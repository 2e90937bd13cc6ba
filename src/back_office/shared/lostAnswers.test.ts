/*
 * Runs client calls against a test back end that carries out a write but drops its answer, then
 * repeats the call as a person would. A repeat must not make a second record, while a call made
 * after the list has shown the first one must. The signed-in session and the back end are shared
 * by all cases, so the counts are compared with what was listed before.
 */
import { renderHook } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { storage } from "@/core/lib/storage";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { createKioskProfile, DEFAULT_KIOSK_PROFILE, fetchKioskProfiles } from "../kiosks/profiles/kioskProfiles";
import { importCatalog } from "../menu/tools/json/catalogImport";
import { duplicateOptionGroup, fetchOptionGroups } from "./catalogue/optionGroups";
import { useSentOnce } from "./useSentOnce";

const R = COMPTOIR.id;
let backEnd: BackEnd;
/**
 * Read through a function because backEnd is not set until beforeAll has run.
 */
const records = () => kinds(backEnd.context.store);

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({ additions: true });
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
});
// Gives back the real clock, which loseAnswer replaces.
afterEach(() => vi.restoreAllMocks());
afterAll(() => backEnd.dispose());

/** The server does it, and nobody hears of it; five minutes later the person presses again. */
async function loseAnswer(work: () => Promise<unknown>) {
  // Only POST loses its answer, so the lists can still be read.
  backEnd.faults.dropAnswer = ({ method }) => method === "POST";
  await expect(work()).rejects.toThrow();
  backEnd.faults.dropAnswer = () => false;
  const later = Date.now() + 5 * 60_000;
  vi.spyOn(Date, "now").mockReturnValue(later);
}

it.each([
  {
    what: "a kiosk profile",
    list: async () => (await fetchKioskProfiles()).length,
    make: (listed: number) => createKioskProfile(DEFAULT_KIOSK_PROFILE, listed),
  },
  {
    what: "a copy of an option group",
    list: async () => (await fetchOptionGroups()).length,
    make: (listed: number) => duplicateOptionGroup(records().optionGroups.list(R)[0]?.id ?? "", false, listed),
  },
])("makes $what once although its answer was lost, and another one when the list showed it", async ({ list, make }) => {
  // With n records at first, the lost call and its repeat both pass n and leave n + 1. The next
  // lost call passes n + 1 and makes n + 2. The last passes n + 2, the count just listed, so it is
  // a new wish and makes n + 3.
  const before = await list();
  await loseAnswer(() => make(before));
  await make(before);
  expect(await list()).toBe(before + 1);
  await loseAnswer(() => make(before + 1));
  expect(await list()).toBe(before + 2);
  await make(before + 2);
  expect(await list()).toBe(before + 3);
});

it("imports a menu once although the answer was lost, and keeps nothing of it in the storage of the sales", async () => {
  const { result } = renderHook(() => useSentOnce(importCatalog));
  const catalog = { version: 1, categories: [{ name: "Glaces", items: [{ name: "Vanille", price: 3, vatRate: 10 }] }] };
  const run = () => result.current({ catalog, mode: "replace" } as unknown as Parameters<typeof importCatalog>[0]);
  await loseAnswer(run);
  const [made] = records()
    .products.list(R)
    .filter(({ name }) => name === "Vanille");

  expect(made).toBeTruthy();
  expect(JSON.stringify(storage.getJson("caisse_unanswered_writes") ?? [])).not.toContain("Vanille");
  // The whole record is compared afterwards, so a second copy fails the test, and so does one made
  // anew under another id.
  await run();
  expect(
    records()
      .products.list(R)
      .filter(({ name }) => name === "Vanille"),
  ).toEqual([made]);
});
