import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { COMPTOIR } from "../../server/demo/signIn";
import { verifyJournal } from "../../server/fiscal/journal";
import { kinds } from "../../server/model";
import { demoClient } from "../../server/testing/demoClient";
import { BAR, newOrders, openTillPage, TABLE } from "./testing/tillPage";

/**
 * A table from the first glass to the last cent, with everything that stands behind it: kitchen, drawer, closing, chain
 * and receipt.
 */

const restaurantId = COMPTOIR.id;

let backEnd: BackEnd;
let shell: ReturnType<typeof openInShell>;
let isNew: (orderId: string) => boolean;

beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd();
});
beforeEach(() => {
  localStorage.clear();
  backEnd.faults.dropAnswer = () => false;
  isNew = newOrders(backEnd);
  shell = openInShell();
  return () => shell.close();
});
afterAll(() => backEnd.dispose());

const orders = () =>
  kinds(backEnd.context.store)
    .orders.list(restaurantId)
    .filter(({ id }) => isNew(id));

const openPage = () => openTillPage(backEnd);

const dish = (menuItemId: string, name: string, price: number, more = {}) => ({
  menuItemId,
  name,
  price,
  quantity: 1,
  ...more,
});

/** What people do when something did not go through: again. */
async function until(isDone: () => boolean, press: () => Promise<unknown>) {
  for (let attempt = 0; attempt < 4 && !isDone(); attempt += 1) await press();
  expect(isDone()).toBe(true);
}

it.each([{ isBad: false }, { isBad: true }])(
  "serves and settles a table for four, to the cent (bad network and reloads: $isBad)",
  async ({ isBad }) => {
    let page = await openPage();

    const later = async () => {
      if (isBad) page = await openPage();
    };

    const call = demoClient(backEnd, "claire", page.deviceId);
    const { body: drawer } = await call("POST", "/api/admin/cash/open", { openingFloat: 100, deviceId: page.deviceId });

    if (isBad) {
      // Everything that is written loses its first two answers.
      const lost = new Map<string, number>();

      backEnd.faults.dropAnswer = ({ method, url }) => {
        if (method === "GET" || url.includes("/cash/close")) return false;
        const count = lost.get(url) ?? 0;
        lost.set(url, count + 1);
        return count < 2;
      };
    }

    page.store().openSession(TABLE, 4);
    page
      .store()
      .addLinesToTable(TABLE, [
        dish("soupe-oignon", "Soupe", 8.9, { quantity: 2 }),
        dish("terrine", "Terrine", 8.5),
        dish("cola", "Cola", 4.2, { note: "sans glaçon" }),
        dish("saumon", "Saumon", 21.9, { isHeld: true }),
        dish("moules", "Moules", 16.9, { isHeld: true }),
        dish("cabillaud", "Cabillaud", 22.9, { isHeld: true }),
        dish("risotto", "Risotto", 17.5, { isHeld: true }),
      ]);
    await until(
      () => page.lineOf("Cola").sent,
      () => page.send(({ isHeld }) => !isHeld),
    );
    expect(page.lineOf("Saumon").sent).toBe(false);
    await vi.waitFor(() => expect(shell.tickets(KITCHEN)).toHaveLength(1));
    await later();
    page.stageCancel("Terrine", "Produit indisponible");
    await later();
    await until(() => !page.session()?.items.some(({ name }) => name === "Terrine"), page.sendModifications);
    await until(
      () => page.lineOf("Risotto").sent,
      () => page.send(({ isHeld }) => Boolean(isHeld)),
    );
    await later();

    expect(await page.left()).toBe(101.2);
    expect(await page.pay(["Soupe", "Saumon"], "CASH", 30.8)).toBe("part");
    await later();
    expect(await page.pay(["Soupe", "Moules"], "COUNTER", 25.8)).toBe("part");
    expect(await page.left()).toBe(44.6);
    expect(await page.payAmount(22.3, "CASH")).toBe("part");
    await later();
    await until(
      () => !page.session(),
      async () => {
        await page.left();
        await page.payAmount(22.3, "COUNTER");
        await later();
      },
    );
    backEnd.faults.dropAnswer = () => false;

    const legible = (printer: string) => shell.tickets(printer).map((ticket) => ticket.replace(/\s+/g, " "));
    await vi.waitFor(() => expect(legible(COUNTER).filter((ticket) => ticket.includes("TOTAL TTC"))).toHaveLength(1));
    expect(legible(COUNTER).find((ticket) => ticket.includes("TOTAL TTC"))).toMatch(
      /TOTAL TTC: 101\.20 €.*Espèces 30\.80 €.*25\.80 €.*Espèces 22\.30 €.*22\.30 €/,
    );
    expect(legible(BAR)).toEqual([expect.stringMatching(/1x Cola.*sans glaçon/)]);
    expect(legible(KITCHEN)).toEqual([
      expect.stringMatching(/2x Soupe.*1x Terrine/),
      expect.stringMatching(/RETIRE: Terrine.*Produit indisponible/),
      expect.stringMatching(/saumon.*Moules.*cabillaud.*Risotto/),
    ]);

    expect(orders().map(({ paymentStatus }) => paymentStatus)).toEqual(["SUCCEEDED", "SUCCEEDED"]);
    expect(Math.round(orders().reduce((sum, { total }) => sum + total, 0) * 100)).toBe(10_120);
    const { body } = await call("POST", "/api/admin/cash/close", {
      openingFloat: 100,
      closingFloat: 153.1,
      sessionId: drawer.sessionId,
      openedAt: drawer.openedAt,
    });

    const { totalRevenue, totalCash, expectedCash, cashDifference } = body.zReport;
    expect([totalRevenue, totalCash, expectedCash, cashDifference].map(Number)).toEqual([101.2, 53.1, 153.1, 0]);
    expect(await verifyJournal(backEnd.context.store, restaurantId)).toMatchObject({ valid: true });
  },
  60_000,
);

it("asks a guest what the server charges for the dish, whatever the till took it for", async () => {
  const page = await openPage();
  page.store().openSession(TABLE, 2);
  // Six oysters are cheaper by the piece, and the salmon has got dearer since it was keyed in.
  page
    .store()
    .addLinesToTable(TABLE, [
      dish("huitres", "Huître", 2.6, { quantity: 6 }),
      dish("saumon", "Saumon", 20, { lineDiscount: { type: "percent", value: 50 } }),
    ]);
  await page.send(() => true);
  expect([page.lineOf("Huître"), page.lineOf("Saumon")]).toMatchObject([
    { price: 2.3 },
    { price: 10.95, originalPrice: 21.9 },
  ]);
  expect(await page.left()).toBe(24.75);
  expect(await page.pay(["Saumon"], "CASH", 10.95)).toBe("part");
  expect(await page.left()).toBe(13.8);
  expect(await page.payAmount(13.8, "COUNTER")).toBe("closed");
});

it("loses nothing when guests change tables, join others and send a dish elsewhere", async () => {
  const page = await openPage();
  const { store } = page;
  const { transferTable, mergeTables } = await import("./table/actions/moveTable");
  const { transferTableLine } = await import("@/tables/server/moveLine");
  const shared = kinds(backEnd.context.store);
  const [moved, joined, split] = ["table-6", "table-7", "table-8"] as const;

  store().openSession(TABLE, 2);
  store().addLinesToTable(TABLE, [dish("soupe-oignon", "Soupe", 8.9, { quantity: 2 }), dish("saumon", "Saumon", 21.9)]);
  await page.send(() => true);
  store().setSessionDiscount(TABLE, { type: "percent", value: 10 });
  store().setSessionTip(TABLE, 3);
  expect(await page.left()).toBe(38.73);
  expect(
    await page.pay(["Saumon"], "CASH", 22.71, { payer: { phone: "06 11 22 33 44", name: "Nora" }, shareKey: "nora" }),
  ).toBe("part");

  store().openSession(joined, 1);
  store().addLinesToTable(joined, [dish("risotto", "Risotto", 17.5), dish("cola", "Cola", 4.2)]);
  await page.send(() => true, joined);
  store().setSessionTip(joined, 2);
  await page.left(joined);
  expect(await page.payAmount(5, "COUNTER", joined)).toBe("part");

  expect(await transferTable(TABLE, moved)).toBe(true);
  expect(await page.left(moved)).toBe(16.02);
  expect(await mergeTables(joined, moved)).toBe(true);
  expect(await page.left(moved)).toBe(34.72);
  expect(await transferTableLine(moved, page.lineOf("Cola", moved), 1, split, "8")).toBe(true);
  expect([await page.left(moved), await page.left(split)]).toEqual([30.52, 4.2]);
  expect(store().sessions[moved]).toMatchObject({
    couverts: 3,
    tip: 5,
    payments: [{ legs: [{ amount: 22.71 }] }, { legs: [{ amount: 5 }] }],
    loyaltyShares: [{ name: "Nora" }],
  });

  expect(await page.payAmount(30.52, "COUNTER", moved)).toBe("closed");
  expect(await page.payAmount(4.2, "CASH", split)).toBe("closed");
  expect(store().sessions).toEqual({});
  const paid = shared.payments.list(restaurantId).filter(({ orderId, kind }) => isNew(orderId) && kind === "SALE");
  const sum = (method: string) =>
    Math.round(paid.filter((leg) => leg.method === method).reduce((total, { amount }) => total + amount, 0) * 100) /
    100;

  expect([sum("CASH"), sum("COUNTER")]).toEqual([26.91, 35.52]);
  expect(shared.loyaltyAccounts.findByRef("0611223344", restaurantId)?.record.points).toBe(19);
});
