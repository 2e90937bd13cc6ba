import type { Page } from "playwright-core";
import { kinds } from "../server/model";
import type { Figures } from "./figures";
import { firstTile, type MeasuredTill, openRegister } from "./till";

const SALES = 500;
const PATIENCE_MS = 180_000;

/** Sells one product for cash without a server, as a cashier does. */
async function sellOffline(page: Page): Promise<void> {
  await page.getByPlaceholder("Rechercher un article...").fill("rôti 14");
  await page
    .getByRole("button", { name: /^Saumon rôti 14\b/ })
    .first()
    .click();
  await page.getByRole("button", { name: /^Encaisser/ }).click();
  await page.getByRole("button", { name: /^Espèces/ }).click();
  await page.getByRole("button", { name: /^Valider/ }).click();
  await page.waitForFunction(() => (localStorage.getItem("caisse_offline_queue") ?? "[]") !== "[]");
}

/** As many sales as a long evening without a network makes: the one that was made, at other moments. */
function repeatQueuedSale(count: number): string[] {
  const [sale] = JSON.parse(localStorage.getItem("caisse_offline_queue") ?? "[]") as Array<{
    payload: object;
    createdAt: string;
  }>;

  if (!sale) throw new Error("No sale is waiting");

  const first = Date.parse(sale.createdAt) - count * 10_000;
  const queue = Array.from({ length: count }, (_, index) => {
    const id = `00000000-0000-4000-8000-${String(index).padStart(12, "0")}`;
    const createdAt = new Date(first + index * 10_000).toISOString();

    return {
      ...sale,
      id: `offline-${id}`,
      createdAt,
      payload: { ...sale.payload, idempotencyKey: id, offlineCreatedAt: createdAt },
    };
  });

  localStorage.setItem("caisse_offline_queue", JSON.stringify(queue));
  return queue.map(({ payload }) => payload.idempotencyKey);
}

export async function measureOfflineSales(till: MeasuredTill): Promise<Figures> {
  const page = await openRegister(till);
  const { orders } = kinds(till.server.context.store);
  const listOrders = () => orders.list(till.restaurant.id);
  const before = new Set(listOrders().map(({ id }) => id));
  await firstTile(page).waitFor();
  // The worker must hold the whole till: the page is opened again without a network.
  await page.waitForTimeout(5000);
  await page.context().setOffline(true);
  await sellOffline(page);
  const keys = await page.evaluate(repeatQueuedSale, SALES);
  await page.reload();

  const start = performance.now();
  await page.context().setOffline(false);
  await page.waitForFunction(() => (localStorage.getItem("caisse_offline_queue") ?? "[]") === "[]", undefined, {
    timeout: PATIENCE_MS,
    polling: 250,
  });
  const seconds = Math.round((performance.now() - start) / 1000);
  await page.context().close();

  const arrived = listOrders()
    .filter(({ id }) => !before.has(id))
    .sort(
      (a, b) =>
        a.receivedAt.localeCompare(b.receivedAt) ||
        a.orderNumber.localeCompare(b.orderNumber, undefined, { numeric: true }),
    );
  const paid = arrived
    .filter(({ paymentStatus }) => paymentStatus === "SUCCEEDED")
    .map(({ idempotencyKey }) => idempotencyKey);
  const lost = keys.filter((key) => !paid.includes(key)).length;
  const isInOrder = paid.every((key, index) => key === keys[index]);

  return {
    "500 sales queued offline → all confirmed once, in order": {
      text: `${lost} lost, ${arrived.length - keys.length + lost} doubled, ${isInOrder ? "in order" : "out of order"}, in ${seconds} s`,
      isMet: lost === 0 && arrived.length === keys.length && isInOrder,
    },
  };
}
