import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { goOnWithAll } from "@/core/connection/networkRecovery";
import { notifStore } from "@/core/notify/notifStore";
import { createOrder } from "@/core/orders/service/orderService";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { makeOfflineTempId, sendOrQueueAdminMutation } from "./adminMutations";
import { retryKeptMutations } from "./adminReplay";
import { keptMutationsStore } from "./keptMutations";

const R = COMPTOIR.id;
let backEnd: BackEnd;
/** What is answered in place of the server. */
const noRefusal = (_asked: { method: string; url: string }): number | undefined | Promise<undefined> => undefined;
let refusal = noRefusal;
const records = () => kinds(backEnd.context.store);
const sales = () => ConnectionStore.getState();

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async (request, reply) => {
        const status = await refusal(request);
        if (status) return reply.status(status).send({ code: "TEST", message: "Refus" });
      });
    },
  });
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
});
afterEach(() => {
  refusal = noRefusal;
  for (const { id } of records().orders.list(R)) records().orders.remove(R, id);
});
afterAll(() => backEnd.dispose());

/** An article made here, in a category made here. Gives the id under which the till offers it. */
async function makeArticle(name: string): Promise<string> {
  const [categoryId, tempId] = [makeOfflineTempId("category"), makeOfflineTempId("product")];
  await sendOrQueueAdminMutation("post", "/api/admin/categories", { name }, null, {
    tempId: categoryId,
    responseKey: "category",
  });
  await sendOrQueueAdminMutation("post", "/api/admin/products", { name, price: 6.9, categoryId, vatRate: 10 }, null, {
    tempId,
    responseKey: "product",
  });
  return tempId;
}

const orderOf = (menuItemId: string, name: string, price: number) => ({
  restaurantId: R,
  items: [{ menuItemId, name, price, quantity: 1 }],
});

async function sell(menuItemId: string, name: string, price: number): Promise<void> {
  sales().addToOfflineQueue(orderOf(menuItemId, name, price), "CASH");
  // Nobody rings up the next one, or edits the menu, within the same millisecond.
  await new Promise((resolve) => setTimeout(resolve, 5));
}

const booked = () =>
  records()
    .orders.list(R)
    .sort((a, b) => (a.fiscalNumber ?? 0) - (b.fiscalNumber ?? 0))
    .map(({ items, total, paymentStatus }) => [items[0]?.productName, total, paymentStatus]);

const goOn = async () => {
  await goOnWithAll();
  await vi.waitFor(() => expect(sales().isProcessingQueue).toBe(false), 10_000);
};

it("books an article that was made and sold while the server was away", async () => {
  await backEnd.stop();
  const tempId = await makeArticle("Bûche");
  await sell(tempId, "Bûche", 6.9);
  await backEnd.restart();
  await goOn();
  expect([booked(), sales().offlineQueue, sales().rejectedOfflineOrders]).toEqual([
    [["Bûche", 6.9, "SUCCEEDED"]],
    [],
    [],
  ]);
  // It stays in a cart under its first id.
  const { order } = await createOrder(orderOf(tempId, "Bûche", 6.9));
  expect(order.items[0]?.menuItemId).toBe(
    records()
      .products.list(R)
      .find(({ name }) => name === "Bûche")?.id,
  );
});

it("sells an article from the cart at the very moment at which the server is back", async () => {
  await backEnd.stop();
  const tempId = await makeArticle("Galette");
  await backEnd.restart();
  const { order } = await createOrder(orderOf(tempId, "Galette", 6.9));
  expect(order.items[0]?.name).toBe("Galette");
});

it("books each sale at the menu at which it was made, whatever was changed of it before and after", async () => {
  const { price } = records().products.get(R, "frites");
  records().products.patch(R, "cola", { stock: { quantity: 20, isAvailable: true, temporaryUnavailableUntil: null } });
  const edit = (path: string, data: object) => sendOrQueueAdminMutation("put", `/api/admin/${path}`, data, null);
  await backEnd.stop();
  await sell("frites", "Frites", price);
  await sell("cola", "Cola", 4.2);
  await sell("risotto", "Risotto", 17.5);
  await edit("products/frites", { price: price + 0.3 });
  await edit("stock/cola", { quantity: 15 });
  await sendOrQueueAdminMutation("delete", "/api/admin/products/risotto");
  await sell("frites", "Frites", price + 0.3);
  await sell("cola", "Cola", 4.2);
  await edit("products/frites", { price: price + 1 });
  await backEnd.restart();
  await goOn();
  expect(sales().rejectedOfflineOrders).toEqual([]);
  expect(booked().filter(([name]) => String(name).startsWith("Frites"))).toEqual([
    ["Frites maison", price, "SUCCEEDED"],
    ["Frites maison", price + 0.3, "SUCCEEDED"],
  ]);
  expect(booked()).toHaveLength(5);
  expect(records().products.get(R, "cola").stock?.quantity).toBe(14);
  await vi.waitFor(() => expect(records().products.get(R, "frites").price).toBe(price + 1), 10_000);
  expect(notifStore.getState().notifs).toEqual([]);
});

it("books the sales a moment later when an edit made before them gets no answer", async () => {
  await backEnd.stop();
  await sendOrQueueAdminMutation("put", "/api/admin/products/cesar", { description: "Maison" }, null);
  for (let times = 0; times < 10; times += 1) await sell("cola", "Cola", 4.2);
  await backEnd.restart();
  let answer = () => undefined as void;
  const silence = new Promise<undefined>((resolve) => {
    answer = () => resolve(undefined);
  });

  refusal = ({ method }) => (method === "PUT" ? silence : undefined);
  void goOnWithAll();
  // All of them are paid too: a server that stopped under the last one would have the next case's sales wait.
  await vi.waitFor(() => expect([booked().length, sales().offlineQueue]).toEqual([10, []]), 6000);
  answer();
  await vi.waitFor(() => expect(records().products.get(R, "cesar").description).toBe("Maison"), 10_000);
});

it("lets the other sales pass while an article cannot be made, and books its own once it is", async () => {
  await backEnd.stop();
  await sell(await makeArticle("Crêpe"), "Crêpe", 6.9);
  for (const name of ["Un", "Deux"]) await sell("frites", name, 4.9);
  await backEnd.restart();
  refusal = ({ method, url }) => (method === "POST" && url === "/api/admin/products" ? 503 : undefined);
  const from = performance.now();
  await goOn();
  expect(performance.now() - from).toBeLessThan(6000);
  expect(booked()).toHaveLength(2);
  expect([sales().offlineQueue.length, sales().rejectedOfflineOrders]).toEqual([1, []]);

  refusal = ({ method, url }) => (method === "POST" && url === "/api/admin/products" ? 422 : undefined);
  await retryKeptMutations([]);
  await vi.waitFor(() => expect(keptMutationsStore.getState().kept).toHaveLength(1));
  // Refused for good, it is said of the sale too: somebody decides about both.
  await goOn();
  expect(sales().rejectedOfflineOrders).toHaveLength(1);
  refusal = noRefusal;
  await retryKeptMutations(keptMutationsStore.getState().kept.map(({ id }) => id));
  sales().retryRejectedOfflineOrders();
  await vi.waitFor(() => expect(booked().at(-1)).toEqual(["Crêpe", 6.9, "SUCCEEDED"]), 10_000);
});
