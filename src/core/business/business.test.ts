import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { setCurrency } from "@/i18n";
import { saveBusinessSettings } from "../../../server/settings/business";
import { businessStore } from "./businessStore";
import { getDisplayOrderNumber } from "./displayOrderNumber";
import { DEFAULT_BUSINESS_FEATURES, normalizeFeatures } from "./features";
import { getOrderStatusMeta, orderStatusTextClass } from "./orderStatus";
import { getTaxIdLabel, isFrenchTaxContext, setTaxContext } from "./taxContext";

let server: BackEnd;
beforeAll(async () => {
  server = await openPageOnBackEnd();
});
afterAll(() => server.dispose());

function signIn(restaurantId: string) {
  const { sessions } = server.context;
  const account = sessions.accounts.get(restaurantId, server.addMember(restaurantId, `${Math.random()}@example.com`));
  const { id, email, name, role } = account;
  authStore.getState().setAuth(sessions.open(restaurantId, account), { id, email, name, role, restaurantId }, "");
}

beforeEach(() => signIn("first"));
afterEach(() => {
  server.faults.dropAnswer = () => false;
  authStore.getState().logout();
});

const configure = (restaurantId: string, changes: Parameters<typeof saveBusinessSettings>[2]) =>
  saveBusinessSettings(server.context.store, restaurantId, changes);
const { loadConfig, setAutoPreparation, applyFeaturesUpdate } = businessStore.getState();

it("loads the restaurant's configuration and keeps this till's own choice of automatic preparation", async () => {
  configure("first", {
    timeZone: "Indian/Reunion",
    dayStartMinutes: 180,
    currency: "CHF",
    taxIdLabel: "  Numéro de taxe très long  ",
    taxCountry: "ch",
    features: { autoPreparation: true, kds: false },
  });
  await loadConfig();
  expect(businessStore.getState()).toMatchObject({
    isFresh: true,
    timeZone: "Indian/Reunion",
    dayStartMinutes: 180,
    currency: "CHF",
    features: { autoPreparation: true, kds: false },
  });
  expect(getTaxIdLabel()).toBe("Numéro de taxe très ");
  expect(isFrenchTaxContext()).toBe(false);

  configure("first", { features: { autoPreparation: false } });
  await loadConfig();
  expect(businessStore.getState().features.autoPreparation).toBe(true);
  await setAutoPreparation(false);
  applyFeaturesUpdate({ autoPreparation: true, reservations: false });
  expect(businessStore.getState().features).toMatchObject({ autoPreparation: false, reservations: false });
  businessStore.getState().applyConfig({ dayStartMinutes: 240 });
  // Started again without the server, the till keeps the restaurant's clock.
  vi.resetModules();
  const { businessStore: restarted } = await import("./businessStore");
  expect(restarted.getState()).toMatchObject({
    isLoaded: true,
    isFresh: false,
    timeZone: "Indian/Reunion",
    dayStartMinutes: 240,
    features: { reservations: false, autoPreparation: false },
  });
  setCurrency("EUR");
  setTaxContext({ taxCountry: null });
  expect(isFrenchTaxContext()).toBe(true);
});

it("says so when the first load fails, and goes on silently when a configuration is in force", async () => {
  vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response());
  server.faults.dropAnswer = () => true;
  await loadConfig();
  expect(businessStore.getState()).toMatchObject({
    isLoaded: false,
    isLoading: false,
    loadError: "Impossible de charger la configuration du restaurant.",
  });
  server.faults.dropAnswer = () => false;
  await loadConfig();
  server.faults.dropAnswer = () => true;
  await loadConfig();
  expect(businessStore.getState()).toMatchObject({ isLoaded: true, isLoading: false, loadError: null });
  // The till's own choice holds although the server did not hear of it.
  await expect(setAutoPreparation(true)).rejects.toThrow();
  expect(businessStore.getState().features.autoPreparation).toBe(true);
  vi.restoreAllMocks();
});

it("never lets one restaurant's answer into another's till", async () => {
  configure("first", { features: { tables: false } });
  const late = loadConfig();
  signIn("second");
  await late;
  expect(businessStore.getState()).toMatchObject({ isLoaded: false, isLoading: false, features: { tables: true } });
});

it("completes partial features", () => {
  expect(normalizeFeatures(undefined)).toEqual(DEFAULT_BUSINESS_FEATURES);
  expect(normalizeFeatures({ serviceTypes: null, autoPreparation: null, later: 1 })).toEqual({
    ...DEFAULT_BUSINESS_FEATURES,
    later: 1,
  });
  expect(normalizeFeatures({ serviceTypes: [] }).serviceTypes).toEqual([]);
});

it.each([
  [{ displayOrderNumber: "A7", orderNumber: "1" }, "A7"],
  [{ orderNumber: "2026-03-0042" }, "0042"],
  [{ orderNumber: "2026-" }, ""],
  [{ orderNumber: 7 }, "0007"],
  [{ orderNumber: "12345" }, "12345"],
  [{}, "0000"],
])("calls out %o as %s", (order, text) => {
  expect(getDisplayOrderNumber(order)).toBe(text);
});

it("calls a paid order done where there is no kitchen display", () => {
  applyFeaturesUpdate({ kds: false });
  expect(getOrderStatusMeta("PAID")).toMatchObject({ label: "Encaissé", textClassName: "text-success" });
  applyFeaturesUpdate({ kds: true });
  expect(getOrderStatusMeta("PAID")).toMatchObject({
    label: "À préparer",
    longLabel: "Payée - À préparer",
    textClassName: "text-warning",
  });
  expect(orderStatusTextClass("toString")).toBe("text-muted");
});
