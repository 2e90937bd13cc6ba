import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { BLANK_FORMULA } from "@/pricing/blankFormula";
import type { FormulaGroup } from "@/pricing/formulaEngine";
import type { TableDiscount } from "@/tables/store/tableData";
import { COMPTOIR } from "../../server/demo/signIn";
import { kinds } from "../../server/model";
import { newOrders, openTillPage, TABLE } from "./testing/tillPage";

/** Guests of one table who pay apart, with a formula that each other's dishes would fit too. */

let backEnd: BackEnd;
let isNew: (orderId: string) => boolean;
beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd();
  const { stock: _stock, ...fondant } = data().products.get(COMPTOIR.id, "fondant");
  data().products.put(COMPTOIR.id, fondant);
  const step = (name: string, productIds: string[]): FormulaGroup => ({
    role: "COMPONENT",
    name,
    quantity: 1,
    productIds,
    categoryIds: [],
  });

  data().formulas.put(COMPTOIR.id, {
    ...BLANK_FORMULA,
    id: "plat-dessert",
    name: "Plat + dessert",
    kind: "FIXED_PRICE",
    price: 22,
    stackable: true,
    groups: [step("Plat", ["risotto", "saumon"]), step("Dessert", ["fondant"])],
    createdAt: new Date().toISOString(),
  });
});
beforeEach(() => {
  localStorage.clear();
  isNew = newOrders(backEnd);
});
afterAll(() => backEnd.dispose());

const data = () => kinds(backEnd.context.store);
const sum = (amounts: number[]) => Math.round(amounts.reduce((total, amount) => total + amount, 0) * 100) / 100;
const dish = (menuItemId: string, name: string, price: number) => ({ menuItemId, name, price, quantity: 1 });
const RISOTTO = dish("risotto", "Risotto", 17.5);
const FONDANT = dish("fondant", "Fondant", 8.5);
const SALMON = dish("saumon", "Saumon", 21.9);
const SOUP = dish("soupe-oignon", "Soupe", 8.9);

async function openTable() {
  const page = await openTillPage(backEnd);
  const { formulasStore } = await import("@/pricing/formulasStore");
  await formulasStore.getState().load();
  page.store().openSession(TABLE, 2);

  return {
    ...page,
    order: async (...dishes: Array<typeof SOUP>) => {
      page.store().addLinesToTable(TABLE, dishes);
      await page.send(() => true);
    },
    /** What somebody is asked for these, and pays. */
    payFor: async (...names: string[]) => {
      const chosen = names.map((name) => page.lineOf(name).id);
      const { outcome, amount } = await page.payUnits(TABLE, ({ itemId }) => chosen.includes(itemId), "CASH");
      return [amount, outcome];
    },
  };
}

interface Bill {
  discount: TableDiscount | null;
  tip: number;
  /** Whoever had risotto and fondant, and the neighbour with the salmon. */
  parts: [number, number];
}

it.each<Bill>([
  { discount: null, tip: 0, parts: [22, 17.5] },
  { discount: null, tip: 5, parts: [27, 17.5] },
  { discount: { type: "percent", value: 10 }, tip: 2, parts: [21.8, 15.74] },
  { discount: { type: "amount", value: 7 }, tip: 0, parts: [18.1, 14.4] },
])("each pays the price of their own formula, and the server has it to the cent: %o", async (bill) => {
  const { order, payFor, store } = await openTable();
  await order(RISOTTO, SALMON);
  await order(FONDANT);
  store().setSessionDiscount(TABLE, bill.discount);
  store().setSessionTip(TABLE, bill.tip);
  expect(await payFor("Risotto", "Fondant")).toEqual([bill.parts[0], "part"]);
  expect(await payFor("Saumon")).toEqual([bill.parts[1], "closed"]);
  const booked = data()
    .payments.list(COMPTOIR.id)
    .flatMap((leg) => (isNew(leg.orderId) && leg.kind === "SALE" ? [leg.amount] : []));
  const charged = data()
    .orders.list(COMPTOIR.id)
    .flatMap(({ id, total, tip }) => (isNew(id) ? [total, tip] : []));

  expect([sum(booked), sum(charged)]).toEqual([sum(bill.parts), sum(bill.parts)]);
});

it("asks nobody more for a dish of no formula because others have paid and somebody orders again", async () => {
  const { order, payFor } = await openTable();
  await order(RISOTTO, FONDANT, SOUP);
  expect(await payFor("Risotto", "Fondant")).toEqual([22, "part"]);
  await order(SALMON);
  expect(await payFor("Soupe")).toEqual([8.9, "part"]);
  expect(await payFor("Saumon")).toEqual([17.5, "closed"]);
});
