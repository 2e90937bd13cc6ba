import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../../demo/signIn";
import { type DemoClient, demoClient } from "../../testing/demoClient";
import { startTestServer, type TestServer } from "../../testing/testServer";

let server: TestServer;
let owner: DemoClient;
beforeAll(async () => {
  server = await startTestServer();
  owner = demoClient(server);
});
afterAll(() => server.dispose());

const catalog = {
  version: 1,
  categories: [
    {
      name: "plats",
      items: [
        { name: "Risotto aux asperges", price: 1, vatRate: 10 },
        {
          name: "Couscous",
          price: "18,50",
          optionGroups: [
            { name: "Piment", type: "SINGLE", minSelect: 1, items: [{ name: "Doux" }, { name: "Fort", price: 0.5 }] },
          ],
        },
      ],
      children: [
        {
          name: "Tajines",
          items: [{ name: "Tajine", price: 17 }],
          children: [{ name: "Sucrés", items: [{ name: "Tajine aux pruneaux", price: 18 }] }],
        },
      ],
    },
  ],
  formulas: [{ name: "Midi", price: 15 }, { name: "Moins dix pour cent" }],
};
const run = async (body: object) =>
  (await owner("POST", "/api/admin/menu/import", { catalog, mode: "merge", defaultVatRate: 5.5, ...body })).body;
const products = async (): Promise<
  Array<{ name: string; price: number; vatRate: number; category: { name: string } }>
> => (await owner("GET", "/api/admin/products")).body.products;

it("says what stands in the way of an import, and writes nothing until it is done", async () => {
  const before = (await products()).length;
  const withoutVat = await owner("POST", "/api/admin/menu/import", { catalog, mode: "merge" });
  expect([withoutVat.status, withoutVat.body.code]).toEqual([400, "IMPORT_BLOCKED"]);
  const { analysis } = (
    await owner("POST", "/api/admin/menu/import/analyze", { catalog, mode: "merge", requireVat: false })
  ).body.data;

  expect(analysis.ok).toBe(true);
  expect(analysis.findings.map(({ code }: { code: string }) => code)).toEqual(["ALREADY_THERE", "TOO_DEEP"]);
  const optionGroups = [{ name: "Sauces", items: [{ name: "Aïoli", price: "0,,8" }] }];
  const items = [{ price: 3 }, { name: "x", price: "cher" }, { name: "Frites", price: 4, optionGroups }];
  const { data } = await run({ catalog: { version: 1, categories: [{ name: "A", items }] }, dryRun: true });
  expect(data).toMatchObject({ dryRun: true, analysis: { ok: false, counts: { errors: 3 } } });
  await run({ dryRun: true });
  expect(await products()).toHaveLength(before);
});

it("adds what is missing, once, and leaves what is there", async () => {
  // The file's "plats" is the menu's "Plats", whose risotto stands in a subcategory.
  const first = (await run({})).data;
  expect(first).toMatchObject({
    created: { categories: 3, products: 3, optionGroups: 1, formulasAsProducts: 1 },
    notImported: ["Moins dix pour cent : formule sans prix"],
  });
  const after = await products();
  expect(after.find(({ name }) => name === "Couscous")).toMatchObject({
    price: 18.5,
    vatRate: 5.5,
    category: { name: "Plats" },
    optionGroups: [{ name: "Piment" }],
  });
  expect(after.find(({ name }) => name === "Tajine aux pruneaux")?.category.name).toBe("Sucrés");
  const again = (await run({})).data;
  expect(again.created).toEqual({ categories: 0, products: 0, optionGroups: 0, formulasAsProducts: 0 });
  expect(await products()).toHaveLength(after.length);
});

it("gives a dish the options of its file, also where the menu has a group of that name", async () => {
  const importDish = async (name: string, items: object[]) => {
    const optionGroups = [{ name: "Sauces", items }];
    await run({ catalog: { version: 1, categories: [{ name: "Grill", items: [{ name, price: 12, optionGroups }] }] } });
    const { id } = (await products()).find((product) => product.name === name) as unknown as { id: string };
    const { products: sold } = (await owner("GET", `/api/menu/${COMPTOIR.id}`)).body;
    return sold.find((product: { id: string }) => product.id === id).optionGroups[0];
  };

  const first = await importDish("Bavette", [{ name: "Poivre", price: 1 }]);
  const dearer = await importDish("Onglet", [{ name: "Poivre", price: 2 }, { name: "Béarnaise" }]);
  expect(dearer.items).toMatchObject([
    { name: "Poivre", price: 2 },
    { name: "Béarnaise", price: 0 },
  ]);
  expect((await importDish("Entrecôte grillée", [{ name: "poivre", price: 1 }])).id).toBe(first.id);
});

it("replaces the menu, and remembers what was sold of the old one", async () => {
  const { order } = (
    await owner("POST", "/api/orders", { restaurantId: COMPTOIR.id, items: [{ productId: "expresso", quantity: 1 }] })
  ).body;

  await run({ mode: "replace" });
  // A timed menu of the old dishes would sell nothing at its hours.
  expect((await owner("GET", "/api/admin/menus")).body.menus).toEqual([]);
  expect((await products()).map(({ name }) => name).sort()).toEqual([
    "Couscous",
    "Midi",
    "Risotto aux asperges",
    "Tajine",
    "Tajine aux pruneaux",
  ]);
  expect(JSON.stringify((await owner("GET", `/api/admin/orders/${order.id}`)).body)).toContain("Expresso");
  expect(
    (await owner("GET", `/api/menu/${COMPTOIR.id}`)).body.categories.map(({ name }: { name: string }) => name),
  ).toContain("Formules");
});

it("refuses to translate rather than giving back French", async () => {
  const answer = await owner("POST", "/api/admin/translate-batch", {
    items: [{ id: "a", type: "product", name: "Thé" }],
    targetLangs: ["en"],
  });

  expect([answer.status, answer.body.code]).toEqual([501, "TRANSLATION_UNAVAILABLE"]);
});

it("keeps the categories on two levels", async () => {
  const create = async (name: string, parentId?: string) =>
    (await owner("POST", "/api/admin/categories", { name, parentId })).body;
  const top = (await create("Haut")).category;
  const below = (await create("Bas", top.id)).category;
  expect((await create("Plus bas", below.id)).code).toBe("CATEGORY_TOO_DEEP");
  const other = (await create("Autre")).category;
  expect((await owner("PUT", `/api/admin/categories/${top.id}`, { parentId: other.id })).body.code).toBe(
    "CATEGORY_TOO_DEEP",
  );
});

it("changes only what is named of a product's stock", async () => {
  const [product] = (await owner("GET", "/api/admin/products")).body.products;
  const put = async (body: object) => (await owner("PUT", `/api/admin/stock/${product.id}`, body)).body.stock;
  await put({ quantity: 3 });
  expect(
    await put({
      isAvailable: false,
      temporaryUnavailableUntil: "2030-01-01T08:00:00.000Z",
      temporaryUnavailableReason: "Four",
    }),
  ).toMatchObject({ quantity: 3, isAvailable: false });
  expect(await put({ isAvailable: true })).toMatchObject({
    quantity: 3,
    isAvailable: true,
    temporaryUnavailableUntil: null,
    temporaryUnavailableReason: null,
  });
  expect((await demoClient(server, "lea")("PUT", `/api/admin/stock/${product.id}`, { quantity: 0 })).status).toBe(403);
});
