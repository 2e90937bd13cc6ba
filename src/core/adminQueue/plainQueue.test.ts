import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { getClient } from "@/core/http/client";
import { withStart } from "@/core/lib/edits";
import type { JsonRecord } from "@/core/lib/json";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { makeOfflineTempId, replayAdminMutations, sendOrQueueAdminMutation } from "./adminMutations";
import { type AdminMutation, listAdminMutations, lookupTempIdMapping, saveAdminMutation } from "./adminOfflineDb";
import { retryKeptMutations } from "./adminReplay";
import { keptMutationsStore } from "./keptMutations";

const R = COMPTOIR.id;
const ADMIN = "/api/admin";
let backEnd: BackEnd;
let sessionOpenedAt: string;
/** The creations that the server has carried out. */
let made: string[] = [];
const records = () => kinds(backEnd.context.store);

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook(
        "onSend",
        async ({ method, url }, { statusCode }) =>
          void (method === "POST" && url.startsWith(ADMIN) && statusCode === 200 && made.push(url)),
      );
    },
  });
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  const { data } = await getClient().post<{ openedAt: string }>(`${ADMIN}/cash/open`, {
    deviceId: "caisse-essai",
    openingFloat: 100,
  });

  sessionOpenedAt = data.openedAt;
  made = [];
});
afterEach(() => {
  made = [];
  expect(backEnd.missed).toEqual([]);
});
afterAll(() => backEnd.dispose());

async function create(path: string, body: object, responseKey = "data"): Promise<string> {
  const tempId = makeOfflineTempId("record");
  await sendOrQueueAdminMutation("post", ADMIN + path, body, null, { tempId, responseKey });
  return tempId;
}

function loseNextAnswer(lost = "POST") {
  let isLost = false;
  backEnd.faults.dropAnswer = ({ method }) => method === lost && !isLost && (isLost = true);
}

const emptied = () =>
  vi.waitFor(async () => {
    await replayAdminMutations();
    expect(await listAdminMutations()).toEqual([]);
  }, 10_000);

it("books cash that an earlier version has left to send, though there is a movement like it", async () => {
  const data = { type: "OUT", amount: 20, reason: "Fournitures", deviceId: "caisse-essai" };
  const write = { path: `${ADMIN}/cash/movements`, data };
  await getClient().post(write.path, write.data);
  const left = { id: 1000, method: "post", ...write, createdAt: new Date().toISOString(), retries: 0 };
  await saveAdminMutation(left as AdminMutation);
  await emptied();
  expect(made).toEqual([write.path, write.path]);
});

it("sends a count of the shelf after the sales that were made before it", async () => {
  const { addToOfflineQueue, processOfflineQueue } = ConnectionStore.getState();
  const cola = () => records().products.get(R, "cola").stock?.quantity;
  records().products.patch(R, "cola", { stock: { quantity: 20, isAvailable: true, temporaryUnavailableUntil: null } });
  await backEnd.stop();
  addToOfflineQueue(
    {
      restaurantId: R,
      items: [{ menuItemId: "cola", name: "Cola", price: 4, quantity: 3 }],
      idempotencyKey: "cola-hors-ligne",
    },
    "CASH",
  );
  await new Promise((resolve) => setTimeout(resolve, 5));
  await sendOrQueueAdminMutation("put", `${ADMIN}/stock/cola`, { quantity: 15 }, null);
  await backEnd.restart();
  // The edits get through first.
  await replayAdminMutations();
  await vi.waitFor(async () => {
    await processOfflineQueue();
    expect(ConnectionStore.getState().offlineQueue).toEqual([]);
  }, 10_000);
  await emptied();
  expect(cola()).toBe(15);
});

it("keeps what this till changed during an outage when the same record is edited right after it", async () => {
  const product = () => records().products.get(R, "cesar");
  const { price, description } = product();
  await backEnd.stop();
  await sendOrQueueAdminMutation("put", `${ADMIN}/products/cesar`, { price: 17 }, null);
  await backEnd.restart();
  records().products.patch(R, "cesar", { takeawayPrice: 12 });
  // Its editor was opened on what the till shows: the new price, and not the colleague's.
  const shown = { price: 17, takeawayPrice: 13.9, description };

  const readNow = async () => {
    const { data } = await getClient().get<{ products: JsonRecord[] }>(`${ADMIN}/products`);
    const now = data.products.find(({ id }) => id === "cesar");
    return { ...now, price: Number(now?.price), takeawayPrice: Number(now?.takeawayPrice) };
  };

  await sendOrQueueAdminMutation(
    "put",
    `${ADMIN}/products/cesar`,
    withStart({ ...shown, description: "Maison" }, shown),
    null,
    { readNow },
  );
  await emptied();
  expect(price).not.toBe(17);
  expect(product()).toMatchObject({ price: 17, takeawayPrice: 12, description: "Maison" });
});

it("does not put an edit aside within a second because its answers are lost while others arrive", async () => {
  backEnd.faults.dropAnswer = ({ method }) => method === "PUT";
  await sendOrQueueAdminMutation("put", `${ADMIN}/products/cesar`, { price: 18 }, null);

  for (let answers = 0; answers < 20; answers += 1) {
    await getClient().get("/api/auth/me");
    await replayAdminMutations();
    await new Promise((resolve) => setTimeout(resolve, 25));
  }

  expect(keptMutationsStore.getState().kept).toEqual([]);
  backEnd.faults.dropAnswer = () => false;
  await emptied();
  expect(records().products.get(R, "cesar").price).toBe(18);
});

const SUPPLIER = { name: "Metro", contactName: null, email: null, phone: "04 00 00 00 00", notes: null };
const DELIVERY = { type: "IN", quantity: 6, reason: "Livraison" };
const PLACE = { x: 900, y: 600, width: 80, height: 80, rotation: 0 };

it.each<[path: string, body: () => object, responseKey?: string]>([
  ["/categories", () => ({ name: "Tapas" }), "category"],
  ["/products", () => ({ name: "Tortilla", price: 6, categoryId: "entrees", force: true }), "product"],
  ["/menus", () => ({ name: "Brunch" }), "menu"],
  ["/options", () => ({ name: "Nouveau groupe", type: "SINGLE" }), "group"],
  ["/options/sauces/items", () => ({ name: "Aïoli", price: 1, force: true }), "item"],
  ["/option-catalog", () => ({ name: "Mangue", price: 1.5 }), "entry"],
  [
    "/daily-specials",
    () => ({
      productId: "cesar",
      specialPrice: 9,
      discountPercent: null,
      date: null,
      dayOfWeek: 2,
      badge: null,
      isActive: true,
    }),
    "dailySpecial",
  ],
  ["/stock/suppliers", () => SUPPLIER],
  ["/stock/cola/movements", () => DELIVERY],
  [
    "/cash/movements",
    () => ({ type: "OUT", amount: 12.5, reason: "Pain", deviceId: "caisse-essai", ours: { sessionOpenedAt } }),
    "movement",
  ],
  [
    "/reservations",
    () => ({ customerName: "Morel", partySize: 4, date: new Date(Date.now() + 86_400_000).toISOString() }),
  ],
  ["/floor/rooms", () => ({ name: "Cave", order: 5 })],
  ["/floor/rooms/salle/tables", () => ({ name: "42", seats: 2, shape: "round", ...PLACE })],
  ["/floor/rooms/salle/decor", () => ({ kind: "plant", ...PLACE })],
])(
  "makes %s once of a write whose answer was lost, and the same again that never arrived",
  async (path, body, responseKey) => {
    loseNextAnswer();
    const first = await create(path, body(), responseKey);
    await emptied();
    expect(made).toHaveLength(1);

    await backEnd.stop();
    const second = await create(path, body(), responseKey);
    await backEnd.restart();
    await emptied();
    expect(made).toHaveLength(2);
    expect(new Set([null, await lookupTempIdMapping(first), await lookupTempIdMapping(second)]).size).toBe(3);
  },
);

it("leaves to a person what may be a colleague's, and sends the rest of the outage by itself", async () => {
  const loss = { type: "WASTE" as const, quantity: 1, reason: "Casse" };
  records().stockMovements.create(R, {
    ...loss,
    productId: "limonade",
    productName: "Limonade",
    createdAt: new Date(Date.now() - 3_600_000).toISOString(),
    createdBy: "Karim",
  });
  await backEnd.stop();
  for (let times = 0; times < 3; times += 1) await create("/stock/limonade/movements", loss);
  await backEnd.restart();
  await vi.waitFor(async () => {
    await replayAdminMutations();
    expect(keptMutationsStore.getState().kept.map(({ refusal }) => refusal.reason)).toEqual([
      "Peut-être déjà enregistrée : vérifiez avant de la renvoyer.",
    ]);
  }, 10_000);
  expect(made).toHaveLength(2);
  await retryKeptMutations(keptMutationsStore.getState().kept.map(({ id }) => id));
  await emptied();
  expect(made).toHaveLength(3);
});

it("takes a record for removed whose removal was not answered", async () => {
  loseNextAnswer("DELETE");
  await sendOrQueueAdminMutation("delete", `${ADMIN}/products/risotto`);
  await emptied();
  expect(records().products.find(R, "risotto")).toBeUndefined();
});

it("gives a menu that was saved during an outage the entries of its products", async () => {
  await backEnd.stop();
  const changes = { categoryIds: [], productIds: ["cesar"], ours: { startedFrom: { productIds: [] } } };
  await sendOrQueueAdminMutation("put", `${ADMIN}/menus/carte-du-midi`, changes, null);
  await backEnd.restart();
  await emptied();
  expect(records().menus.get(R, "carte-du-midi").overrides).toContainEqual(
    expect.objectContaining({ productId: "cesar", priceOverride: null, isVisible: true }),
  );
});
