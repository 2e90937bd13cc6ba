import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { COMPTOIR } from "../../server/demo/signIn";
import { kinds } from "../../server/model";
import { openTillPage, TABLE } from "./testing/tillPage";

/** A server sells at its prices of the moment at which it hears of a dish, and the guests were told others before. */

const MINUTE = 60_000;
/** A Monday, 18:50 in Paris. Happy hour ends at 19:00, and there is none at weekends. */
const START = Date.parse("2026-03-02T17:50:00Z");
const DAYS = [0, 1, 2, 3, 4, 7, 8];
const BLONDE = { menuItemId: "blonde", name: "Blonde pression", price: 3, quantity: 2 };
const SOUP = { menuItemId: "soupe-oignon", name: "Soupe", price: 8.9, quantity: 1 };

let backEnd: BackEnd;
let day = 0;
const orders = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id);
const minutesPass = (minutes: number) => void vi.setSystemTime(Date.now() + minutes * MINUTE);

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: START });
  backEnd = await openPageOnBackEnd();
});
beforeEach(() => {
  localStorage.clear();
  // The back end's clock never goes back: each case has a day of its own.
  vi.setSystemTime(START + (DAYS[day++] ?? 0) * 24 * 60 * MINUTE);
  for (const { id } of orders()) kinds(backEnd.context.store).orders.remove(COMPTOIR.id, id);
});
afterAll(async () => {
  vi.useRealTimers();
  await backEnd.dispose();
});

async function openTable() {
  const page = await openTillPage(backEnd);
  const { notifStore } = await import("@/core/notify/notifStore");
  page.store().openSession(TABLE, 2);
  page.store().addLinesToTable(TABLE, [BLONDE, SOUP]);
  return { ...page, toasts: () => notifStore.getState().notifs.map(({ message }) => message) };
}

const NEWS =
  "Table 5 : les prix ont changé avant l'envoi. Blonde pression 4,00 € au lieu de 3,00 €. Préviens les clients.";

it("says at once that happy hour has ended before its drinks were sent", async () => {
  const page = await openTable();
  minutesPass(11);
  await page.send(() => true);
  expect([page.toasts(), await page.left(), page.lineOf("Blonde").price]).toEqual([
    expect.arrayContaining([NEWS]),
    16.9,
    4,
  ]);
  expect(orders()).toMatchObject([{ total: 16.9 }]);
});

it("says it before the guests pay what they had not sent yet", async () => {
  const page = await openTable();
  minutesPass(11);
  expect(await page.payAmount(14.9, "CASH")).toBe("refused");
  expect(page.toasts()).toContain(NEWS);
  expect(await page.payAmount(16.9, "CASH")).toBe("closed");
  // They have gone.
  expect(page.toasts()).not.toContain(NEWS);
});

it("says nothing where the guests pay what they were told, or less", async () => {
  const page = await openTable();
  page.store().addLinesToTable(TABLE, [{ ...SOUP, price: 9.9 }]);
  await page.send(() => true);
  expect([page.toasts().filter((message) => message.includes("prix")), await page.left()]).toEqual([[], 23.8]);
});

it("keeps the price that was told where the server knows it", async () => {
  backEnd.knowAdditions();
  const page = await openTable();
  minutesPass(11);
  await page.send(() => true);
  expect(page.toasts().filter((message) => message.includes("prix"))).toEqual([]);
  expect(orders()).toMatchObject([{ total: 14.9 }]);
});

const PINT = { id: "b-pinte", name: "Pinte 50 cl", price: 3.5 };

/** What the picker of its options begins with. */
async function blondeInPicker(page: Awaited<ReturnType<typeof openTable>>) {
  const [{ catalogStore }, { orderedDish }, { tableProduct }] = await Promise.all([
    import("@/register/catalog/catalogStore"),
    import("@/register/options/soldPrice"),
    import("./table/useTableProducts"),
  ]);

  await catalogStore.getState().loadMenu({ silent: true });
  const blonde = catalogStore.getState().menuItemById.get("blonde") ?? expect.fail();
  const { item, notice } = orderedDish(tableProduct(blonde), page.lineOf("Blonde"), "DINE_IN");
  return [item.effectivePrice ?? item.price, notice];
}

async function changeToPint(page: Awaited<ReturnType<typeof openTable>>, shown: number) {
  const { stageLineOptions } = await import("@/kitchen/table/tableChanges");
  stageLineOptions(TABLE, page.lineOf("Blonde"), [PINT], shown);
  await page.sendModifications();
  return [page.lineOf("Blonde").price, await page.left(), page.toasts().includes(PINT_NEWS)];
}

const PINT_NEWS = NEWS.replace("4,00 € au lieu de 3,00", "7,50 € au lieu de 6,50");

it("says what another size costs by now before it is chosen, and before the guests see the bill", async () => {
  const page = await openTable();
  await page.send(() => true);
  expect(await blondeInPicker(page)).toEqual([3, undefined]);
  minutesPass(11);
  expect(await blondeInPicker(page)).toEqual([4, "Le prix a changé depuis la commande : 4,00 € au lieu de 3,00 €."]);
  // It was chosen just before.
  expect(await changeToPint(page, 6.5)).toEqual([7.5, 23.9, true]);
});

it("asks for the difference between two sizes alone, where the server knows the price that was told", async () => {
  backEnd.knowAdditions();
  const page = await openTable();
  await page.send(() => true);
  minutesPass(60);
  expect(await blondeInPicker(page)).toEqual([3, undefined]);
  expect(await changeToPint(page, 6.5)).toEqual([6.5, 21.9, false]);
});
