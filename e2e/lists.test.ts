import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { openTill, startTill, type Till } from "./harness";
import { visit } from "./screens";

let till: Till;
let page: Page;
beforeAll(async () => {
  till = await startTill({ additions: true, demo: "full" });
  const { creditNotes, reservations } = kinds(till.server.context.store);
  const noon = new Date();
  noon.setHours(12, 0, 0, 0);
  const at = noon.toISOString();

  for (let index = 10; index < 30; index += 1) {
    const id = `list-${index}`;
    const customer = `Marie-Antoinette de la Rochefoucauld ${index}`;
    creditNotes.put(COMPTOIR.id, {
      id,
      code: `AV-${index}`,
      amount: 12,
      remainingAmount: 8.5,
      status: "ACTIVE",
      expiresAt: null,
      usedAt: null,
      usedOnOrderNumber: null,
      orderId: id,
      orderNumber: String(index),
      reason: "Plat renvoyé en cuisine",
      customer: { name: customer },
      itemIds: null,
      createdAt: at,
    });
    reservations.put(COMPTOIR.id, {
      id,
      customerName: customer,
      customerPhone: "0612345678",
      customerEmail: null,
      date: at,
      partySize: 4,
      status: "CONFIRMED",
      source: "PHONE",
      notes: null,
      tableId: null,
      createdAt: at,
    });
  }

  page = await openTill(till, undefined, { hasTouch: true });
});
afterAll(() => till.close());

/** Those that lie whole between the head of the till and the bar that floats over the end of the page. */
const seen = (rows: Locator) =>
  rows.evaluateAll((elements) => {
    const top = document.querySelector("main")?.getBoundingClientRect().top ?? 0;
    const foot = document.querySelector(".caisse-bottom-nav")?.getBoundingClientRect().top ?? innerHeight;

    return elements.filter((element) => {
      const box = element.getBoundingClientRect();
      return box.height > 0 && box.top >= top && box.bottom <= foot;
    }).length;
  });

const tableRows = () => page.locator("main tbody tr");
const longListRows = () => page.locator('main [style*="translateY"]');
/** The tile of the turnover with those beside it. */
const figures = () => page.getByText("CA période", { exact: true }).locator("../../*");

/** What people came for is on the screen: so many at least on a tablet, and on a phone. */
it.each([
  ["/history", tableRows, 8, 4],
  ["/stats", figures, 4, 4],
  ["/stock", longListRows, 6, 4],
  ["/customers", () => page.locator("main li:has([aria-pressed])"), 7, 5],
  ["/sales?tab=credits", tableRows, 5, 1],
  ["/menu?section=articles&subtab=articles", longListRows, 7, 3],
  ["/reservations", () => page.getByRole("article"), 8, 3],
] as const)("shows the rows of %s, not its head", async (address, rows, onTablet, onPhone) => {
  const counts: number[] = [];

  for (const [width, height] of [
    [1024, 768],
    [390, 780],
  ] as const) {
    await page.setViewportSize({ width, height });
    await visit(page, { name: address, address });
    await rows().first().waitFor();
    counts.push(await seen(rows()));
  }

  const [tablet = 0, phone = 0] = counts;
  expect(tablet).toBeGreaterThanOrEqual(onTablet);
  expect(phone).toBeGreaterThanOrEqual(onPhone);
});

it("says what the figures of the stock count while a product is open beside them", async () => {
  await page.setViewportSize({ width: 1024, height: 768 });
  await visit(page, { name: "stock", address: "/stock" });
  await page.getByText("Bacon", { exact: true }).tap();
  await page.getByRole("complementary", { name: "Bacon" }).waitFor();
  const words = page.getByText(/^(catalogue|illimités|stock bas|rupture)$/);
  expect(await words.evaluateAll((all) => all.map((word) => word.scrollWidth <= word.clientWidth))).toEqual([
    true,
    true,
    true,
    true,
  ]);
});

it("keeps nothing of the orders that are opened beside a list, which stays on the screen all day", async () => {
  await page.setViewportSize({ width: 1280, height: 800 });
  await visit(page, { name: "history", address: "/history" });
  const devTools = await page.context().newCDPSession(page);

  const openOrders = async (count: number) => {
    for (let index = 0; index < count; index += 1) {
      await tableRows()
        .nth(index % 4)
        .tap();
      await page.getByLabel("Details de la commande").waitFor();
      // The page looks for what scrolls in it a moment later.
      await page.waitForTimeout(400);
    }
  };

  const elementsInMemory = async () => {
    await devTools.send("HeapProfiler.collectGarbage");
    return (await devTools.send("Memory.getDOMCounters")).nodes;
  };

  await openOrders(2);
  const before = await elementsInMemory();
  await openOrders(8);
  await expect.poll(elementsInMemory).toBeLessThan(before + 600);
});
