/*
 * Runs the formulas store against a test back end, from signing in and loading to a restart whose
 * answers are dropped, and checks that the list comes from storage and is fetched again on a menu
 * refresh. A second test covers how parseFormula reads amounts and unknown kinds.
 */
import { afterAll, expect, it, vi } from "vitest";
import { authStore } from "@/core/session/authStore";
import { openPageOnBackEnd } from "@/core/testing/backEnd";
import { COMPTOIR } from "../../server/demo/signIn";
import { parseFormula } from "./parseFormula";

const backEnd = await openPageOnBackEnd();
afterAll(() => backEnd.dispose());

it("sells by the restaurant's deals on a till that starts without its server, and asks again once it is back", async () => {
  const { sessions } = backEnd.context;
  const account = sessions.accounts.get(COMPTOIR.id, "claire");
  authStore
    .getState()
    .setAuth(
      sessions.open(COMPTOIR.id, account),
      { id: "claire", email: account.email, name: "Claire", role: "ADMIN", restaurantId: COMPTOIR.id },
      "",
    );
  const { formulasStore } = await import("@/pricing/formulasStore");
  await formulasStore.getState().load();
  const { length } = formulasStore.getState().formulas;
  expect(length).toBeGreaterThan(0);

  // Fresh modules stand for a restarted till: the new store has only the stored list.
  // ConnectionStore is imported after the reset too, so that the bump below reaches the instance
  // the store listens to.
  vi.resetModules();
  const { ConnectionStore } = await import("@/core/connection/connectionStore");
  backEnd.faults.dropAnswer = () => true;
  const page = await import("@/pricing/formulasStore");
  const stop = page.startFormulasPolling();
  expect(page.formulasStore.getState().formulas).toHaveLength(length);
  backEnd.faults.dropAnswer = () => false;
  // Emptied so that only a new answer can fill the list again.
  page.formulasStore.setState({ formulas: [] });
  ConnectionStore.getState().bumpMenuRefresh();
  await vi.waitFor(() => expect(page.formulasStore.getState().formulas).toHaveLength(length));
  stop();
});

it("reads amounts that are texts, makes no deal free that has none, and leaves out a kind that it does not know", () => {
  const formula = {
    id: "midi",
    name: "Midi",
    kind: "FIXED_PRICE",
    groups: [{ role: "COMPONENT", addOnPrice: "2.00" }],
  };

  expect(parseFormula({ ...formula, price: "15.50" })).toMatchObject({ price: 15.5, groups: [{ addOnPrice: 2 }] });
  // An unreadable price has to become null, since 0 would sell the dishes for nothing.
  for (const price of ["", "quinze", undefined]) expect(parseFormula({ ...formula, price })?.price).toBeNull();
  expect(parseFormula({ ...formula, kind: "HAPPY_TABLE" })).toBeNull();
});
