import { IDBFactory } from "fake-indexeddb";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { openWindow, type TillWindow } from "@/core/testing/tillWindow";
import { kinds } from "../../../server/model";
import { makeOfflineTempId } from "./tempIds";

const RESTAURANT = "resto-1";
let backEnd: BackEnd;
let till: TillWindow;
/** Every write that reached the server, with how it was answered. */
let writes: string[];
let answers: Array<(url: string) => number | undefined>;
/** While it is there, nothing is answered. */
let silence: Promise<void> | undefined;

beforeEach(async () => {
  globalThis.indexedDB = new IDBFactory();
  writes = [];
  answers = [];
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("onRequest", async () => silence);
      app.addHook("preHandler", async (request, reply) => {
        if (request.method === "GET" || request.method === "OPTIONS" || request.url.startsWith("/api/auth")) return;
        const status = answers.map((answer) => answer(request.url)).find((found) => found !== undefined);
        writes.push(`${request.method} ${request.url}`);
        if (status !== undefined)
          return reply.status(status).header("retry-after", "60").send({ code: "TEST", message: "Refus" });
      });
    },
  });
  backEnd.addMember(RESTAURANT, "ana@example.com");
  backEnd.addMember("resto-2", "bob@example.com");
  till = await openWindow();
  await till.signIn("ana@example.com");
});
afterEach(async () => {
  vi.useRealTimers();
  till.close();
  await backEnd.dispose();
});

const menu = () => {
  const { categories, products } = kinds(backEnd.context.store);
  return { categories: categories.list(RESTAURANT), products: products.list(RESTAURANT) };
};

const createCategory = (name: string) => {
  const tempId = makeOfflineTempId("category");

  return till.admin.sendOrQueueAdminMutation(
    "post",
    "/api/admin/categories",
    { name },
    { category: { id: tempId } },
    { tempId, responseKey: "category" },
  );
};

const createProduct = (name: string, categoryId: string, more = {}) => {
  const tempId = makeOfflineTempId("product");

  return till.admin.sendOrQueueAdminMutation(
    "post",
    "/api/admin/products",
    { name, categoryId, price: 3, ...more },
    { product: { id: tempId } },
    { tempId, responseKey: "product" },
  );
};

const renameProduct = (id: string, name: string) =>
  till.admin.sendOrQueueAdminMutation("put", `/api/admin/products/${id}`, { name }, { product: { id, name } });

it("makes what was created offline once, under its right parent and with real ids, though answers are lost", async () => {
  await backEnd.stop();
  const { category } = await createCategory("Desserts");
  const { product } = await createProduct("Tarte", category.id);
  await renameProduct(product.id, "Tarte au citron");
  await backEnd.restart();
  const lost = new Set<string>();
  backEnd.faults.dropAnswer = ({ method, url }) =>
    method !== "GET" && method !== "OPTIONS" && !lost.has(url) && Boolean(lost.add(url));
  await vi.waitFor(async () => {
    await till.admin.replayAdminMutations();
    expect(menu().products[0]?.name).toBe("Tarte au citron");
  });
  expect(lost.size).toBe(3);
  const { categories, products } = menu();
  expect([categories.length, products.length]).toEqual([1, 1]);
  expect(products[0]).toMatchObject({ categoryId: categories[0]?.id });
  expect(JSON.stringify(menu())).not.toContain("offline-temp");
  // The screen still shows the record under its first id.
  await renameProduct(product.id, "Tarte maison");
  await vi.waitFor(() => expect(menu().products[0]?.name).toBe("Tarte maison"));
});

it("does a direct write once when only its answer is lost", async () => {
  let isLost = false;
  backEnd.faults.dropAnswer = ({ url }) => url === "/api/admin/categories" && !isLost && (isLost = true);
  expect((await createCategory("Vins")).category.id).toMatch(/^offline-temp:/);
  await till.admin.replayAdminMutations();
  expect(menu().categories.map(({ name }) => name)).toEqual(["Vins"]);
});

it("keeps nobody waiting on a dead network, and sends the edits when it is back", async () => {
  let end = () => undefined as void;
  silence = new Promise((resolve) => {
    end = resolve;
  });
  till.watchServer();
  await vi.waitFor(() => expect(till.connection.getState().isServerReachable).toBe(false), { timeout: 15_000 });
  const from = performance.now();
  const { category } = await createCategory("Glaces");
  await renameProduct((await createProduct("Sorbet", category.id)).product.id, "Sorbet citron");
  expect(performance.now() - from).toBeLessThan(2000);
  silence = undefined;
  end();
  await vi.waitFor(() => expect(menu().products.map(({ name }) => name)).toEqual(["Sorbet citron"]), {
    timeout: 15_000,
  });
  expect(menu().categories).toHaveLength(1);
});

it("ends the pass without counting when the server cannot go on, and keeps what it refuses", async () => {
  backEnd.knowAdditions();
  vi.useFakeTimers({ toFake: ["Date"] });
  const tempId = makeOfflineTempId("category");
  const queue = (path: string, data: object, more = {}) =>
    till.admin.enqueueAdminMutation({ method: "post", path, data, ...more });

  await queue("/api/admin/categories", { name: "Plats" }, { tempId, responseKey: "category" });
  await queue("/api/admin/products", { name: "Risotto", price: 3, categoryId: tempId });
  await queue("/api/admin/categories", { name: "Boissons" });

  for (const status of [503, 429, 408, 401, 503, 503]) {
    answers = [() => status];
    writes = [];
    await vi.waitFor(async () => {
      await till.admin.replayAdminMutations();
      expect(writes).toEqual(["POST /api/admin/categories"]);
    });
    // The server named a minute: nobody asks before it is over.
    if (status !== 401) await till.admin.replayAdminMutations();
    expect(writes).toHaveLength(1);
    vi.setSystemTime(Date.now() + 61_000);
  }

  // The category is refused for good: its product waits for it, the others go on.
  let hasRefused = false;
  answers = [(url) => (url === "/api/admin/categories" && !hasRefused && (hasRefused = true) ? 422 : undefined)];
  await till.admin.replayAdminMutations();
  expect(menu().categories.map(({ name }) => name)).toEqual(["Boissons"]);
  expect(menu().products).toEqual([]);
  const { kept } = till.admin.kept.getState();
  expect(kept.map(({ data, refusal }) => [data, refusal.reason])).toEqual([[{ name: "Plats" }, "Refus"]]);
  expect(till.toasts()).toContain(
    "Une modification hors-ligne n'a pas pu etre synchronisee et a ete retiree de la file d'attente.",
  );

  await till.admin.retryKept(kept.map(({ id }) => id));
  await vi.waitFor(() => expect(menu().products).toHaveLength(1));
  expect(menu().products[0]?.categoryId).toBe(menu().categories.find(({ name }) => name === "Plats")?.id);
  expect(till.admin.kept.getState().kept).toEqual([]);
});

it("sets an edit aside on which a healthy server always fails, and not for an outage", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });

  const pass = async () => {
    await till.admin.replayAdminMutations();
    vi.setSystemTime(Date.now() + 61_000);
  };

  await till.admin.enqueueAdminMutation({ method: "post", path: "/api/admin/categories", data: { name: "Cassée" } });
  await till.admin.enqueueAdminMutation({ method: "post", path: "/api/admin/categories", data: { name: "Boissons" } });
  let isWell = false;
  backEnd.faults.dropAnswer = ({ url }) => url === "/health" && !isWell;
  answers = [(url) => (url === "/api/admin/categories" ? 500 : undefined)];
  for (let passes = 0; passes < 8; passes += 1) await pass();
  expect(till.admin.kept.getState().kept).toEqual([]);
  isWell = true;
  for (let passes = 0; passes < 4; passes += 1) await pass();
  expect([till.admin.kept.getState().kept, menu().categories]).toEqual([[], []]);
  let failures = 0;
  answers = [(url) => (url === "/api/admin/categories" && failures++ === 0 ? 500 : undefined)];
  await pass();
  expect(till.admin.kept.getState().kept.map(({ data, refusal }) => [data, refusal.reason])).toEqual([
    [{ name: "Cassée" }, "Refus"],
  ]);
  expect(menu().categories.map(({ name }) => name)).toEqual(["Boissons"]);
});

it("sends a restaurant's edits to that restaurant only, and in their order", async () => {
  const { category } = await createCategory("Entrées");
  await backEnd.stop();
  const rename = (name: string) =>
    till.admin.sendOrQueueAdminMutation("put", `/api/admin/categories/${category.id}`, { name }, null);

  await rename("Hors-d'œuvre");
  await backEnd.restart();
  await till.signIn("bob@example.com");
  writes = [];
  await till.admin.replayAdminMutations();
  expect(writes).toEqual([]);
  // Back at its own restaurant, a new change of the same record must not be undone by the older one.
  await till.signIn("ana@example.com");
  await rename("Entrées froides");
  expect(menu().categories.map(({ name }) => name)).toEqual(["Entrées froides"]);
  expect(writes).toHaveLength(2);
});

it("uploads a photo kept as text before the record that uses it", async () => {
  const image =
    "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";
  const { category } = await createCategory("Pizzas");
  writes = [];
  await createProduct("Margherita", category.id, { image });
  expect(writes).toEqual(["POST /api/upload", "POST /api/admin/products"]);
  answers = [(url) => (url === "/api/admin/products" ? 503 : undefined)];
  await createProduct("Regina", category.id, { image });
  answers = [];
  await till.admin.replayAdminMutations();
  expect(menu().products.map((product) => String(product.image).startsWith("data:"))).toEqual([false, false]);
  expect(writes.filter((write) => write.endsWith("upload"))).toHaveLength(2);
});
