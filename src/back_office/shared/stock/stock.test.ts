import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { replayAdminMutations } from "@/core/adminQueue/adminMutations";
import { businessStore } from "@/core/business/businessStore";
import { authStore } from "@/core/session/authStore";
import { openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { compareClocks } from "@/core/time/clock";
import { kinds } from "../../../../server/model";
import { createCategory } from "../catalogue/categories";
import { createProduct } from "../catalogue/products";
import { inHours, isReturnPast, tomorrowMorning } from "../saleStop";
import { addStockMovement, fetchProductStockMovements } from "./movements";
import { fetchStockAlerts, fetchStockProducts, lookupStockBarcode, updateStockQuantity } from "./products";
import { normalizeStockProducts } from "./records";

const backEnd = await openPageOnBackEnd();
backEnd.addMember("bistro", "ana@bistro.test");
const records = () => kinds(backEnd.context.store);
let id: string;

beforeAll(async () => {
  await signIn();
  const { id: categoryId } = await createCategory({ name: "Plats" });
  ({ id } = await createProduct({ name: "Tarte", price: 6, categoryId }));
});
afterAll(() => backEnd.dispose());
beforeEach(async () => {
  await updateStockQuantity(id, { quantity: 5 });
  await fetchStockProducts();
});

const stored = () => records().products.get("bistro", id).stock;
const shown = async () => (await fetchStockProducts()).data.find((product) => product.id === id);

it("counts on without the server, and brings each movement over once and in its place", async () => {
  await updateStockQuantity(id, { isAvailable: false, temporaryUnavailableUntil: "2999-01-01T18:00:00.000Z" });
  await backEnd.stop();
  expect((await addStockMovement(id, { type: "OUT", quantity: 1, reason: "Retrait rapide" })).stock).toMatchObject({
    quantity: 4,
    isAvailable: false,
    temporaryUnavailableUntil: "2999-01-01T18:00:00.000Z",
  });
  await addStockMovement(id, { type: "ADJUSTMENT", quantity: 8, reason: "" });
  expect(await shown()).toMatchObject({ quantity: 8, isAvailable: true, temporaryUnavailableUntil: null });
  expect((await fetchProductStockMovements(id)).data.slice(0, 2).map(({ type, quantity }) => [type, quantity])).toEqual(
    [
      ["ADJUSTMENT", 8],
      ["OUT", 1],
    ],
  );
  expect((await fetchStockAlerts()).data).toEqual([]);
  expect((await lookupStockBarcode("inconnu")).data).toBeNull();
  await backEnd.restart();

  let lost = 0;
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/movements") && lost++ === 0;
  // Made online, it must not be overtaken by what was counted before.
  await Promise.all([
    addStockMovement(id, { type: "IN", quantity: 1, reason: "" }),
    addStockMovement(id, { type: "IN", quantity: 1, reason: "" }),
  ]);
  await vi.waitFor(async () => {
    await replayAdminMutations();
    expect(stored()?.quantity).toBe(10);
  });
  expect((await fetchProductStockMovements(id)).data.map(({ type, createdBy }) => [type, createdBy])).toEqual([
    ["IN", "ana"],
    ["IN", "ana"],
    ["ADJUSTMENT", "ana"],
    ["OUT", "ana"],
  ]);
});

it("keeps nothing of a restaurant that signs out, and then fails rather than showing an empty stock", async () => {
  authStore.getState().logout();
  expect(Object.keys(localStorage).filter((key) => key.startsWith("caisse_stock"))).toEqual([]);
  await signIn();
  await backEnd.stop();
  await expect(fetchStockProducts()).rejects.toThrow();
  await expect(fetchStockAlerts()).rejects.toThrow();
  await backEnd.restart();
});

it("reads the records of a server that sends its products as they are", () => {
  const until = "2020-01-01T00:00:00Z";
  const products = [
    { id: "a", name: "A" },
    { id: "b", stock: { quantity: 0 } },
    {
      id: "c",
      stock: {
        isAvailable: false,
        temporaryUnavailableUntil: until,
        lastRestocked: until,
        supplierRef: { id: "s", name: "S" },
      },
    },
    { id: "d", stock: { isAvailable: false } },
  ];

  expect(normalizeStockProducts({ products })).toMatchObject([
    { quantity: null, isAvailable: true, lowStockThreshold: 5, autoReorder: false, categoryName: "" },
    { quantity: 0, isAvailable: false },
    { isAvailable: true, lastRestockedAt: until, supplierId: "s", supplierName: "S" },
    { isAvailable: false },
  ]);
  expect(normalizeStockProducts({ data: [{ id: "a" }] })).toMatchObject([{ quantity: null }]);
  expect(() => normalizeStockProducts("<html>")).toThrow();
});

it("takes a dish off sale for an hour on a tablet whose clock is hours behind", () => {
  const now = Date.now() + 3 * 3_600_000;
  compareClocks(new Date(now).toUTCString(), Date.now());
  const end = inHours(1);
  expect(Math.round((end.getTime() - now) / 60_000)).toBe(60);
  expect([isReturnPast(end), isReturnPast(new Date(now - 60_000))]).toEqual([false, true]);
  compareClocks(new Date().toUTCString(), Date.now());
});

it("takes a dish off sale until the morning, not for a whole day more where the evening goes on after midnight", () => {
  businessStore.getState().applyConfig({ timeZone: "Europe/Paris", dayStartMinutes: 120 });

  const endAt = (now: string) => {
    vi.useFakeTimers({ now: new Date(now), toFake: ["Date"] });
    return tomorrowMorning().toISOString();
  };

  expect(["2027-01-15T22:00+01:00", "2027-01-16T01:00+01:00", "2027-01-16T09:00+01:00"].map(endAt)).toEqual([
    "2027-01-16T07:00:00.000Z",
    "2027-01-16T07:00:00.000Z",
    "2027-01-17T07:00:00.000Z",
  ]);
  vi.useRealTimers();
  businessStore.getState().applyConfig({ dayStartMinutes: 0 });
});
