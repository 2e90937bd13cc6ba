import { performance } from "node:perf_hooks";
import { joinSession } from "../server/cash/belonging";
import { Till } from "../server/cash/till";
import { COMPTOIR } from "../server/demo/signIn";
import { sealOrder, sealPayment } from "../server/fiscal/journal";
import { kinds, type OrderRecord, type PaymentRecord } from "../server/model";
import { createOrder } from "../server/orders/create";
import { Desk } from "../server/orders/desk";
import { confirmPayment, startPayment } from "../server/orders/money/payments";
import { refundOrder } from "../server/orders/money/refund";
import { newOrder } from "../server/orders/requests";
import { indexOrder } from "../server/orders/search";
import { statisticsDb } from "../server/stats/ledger";
import { demoClient } from "../server/testing/demoClient";
import { startTestServer } from "../server/testing/testServer";

/* How long the cash screens wait for a back end that holds a year of closings and fifty thousand orders. */

const DAYS = 365;
const ORDERS_A_DAY = 137;
const DAY_MS = 86_400_000;
const METHODS = ["CASH", "CARD", "COUNTER", "MEAL_VOUCHER"] as const;

const server = await startTestServer();
const { store } = server.context;
const shared = kinds(store);
const first = Date.now() - DAYS * DAY_MS;

const deskAt = (time: number) =>
  new Desk({ store, kinds: shared, restaurantId: COMPTOIR.id, now: new Date(time), actor: { id: "claire", name: "Claire", role: "ADMIN", can: () => true }, deviceId: "till", emit: () => undefined });

interface Sale {
  order: OrderRecord;
  legs: PaymentRecord[];
}

/** One day through the real code: the days after it repeat it, which is much quicker than fifty thousand checkouts. */
function sellForADay(): Sale[] {
  return Array.from({ length: ORDERS_A_DAY }, (_, index) => {
    const desk = deskAt(first + index * 240_000);
    const customItems = Array.from({ length: 1 + (index % 4) }, (_line, line) => ({ name: `Plat ${line}`, price: 8 + ((index * 7 + line) % 20), quantity: 1 }));
    const discount = index % 20 === 1 ? { discount: { type: "percent", value: 10 } } : {};
    const order = createOrder(desk, newOrder.parse({ restaurantId: COMPTOIR.id, items: [], customItems, ...discount, ...(index === 0 ? { paymentDeferred: true, customerName: "Client" } : {}) }));
    if (index > 0) {
      startPayment(desk, { orderId: order.id });
      const method = METHODS[index % METHODS.length] ?? "CASH";
      // More than vouchers may pay.
      confirmPayment(desk, { orderId: order.id, paymentMethod: method === "MEAL_VOUCHER" && order.total > 25 ? "CARD" : method, deviceId: "till" });
    }
    if (index % 100 === 50) refundOrder(desk, order.id, {});
    return { order: desk.order(order.id), legs: shared.payments.list(COMPTOIR.id, { state: order.id }) };
  });
}

function repeat({ order, legs }: Sale, day: number): void {
  const later = (moment: string) => new Date(Date.parse(moment) + day * DAY_MS).toISOString();
  const id = `${order.id}-${day}`;
  const copy = { ...order, id, orderNumber: `${order.orderNumber}-${day}`, createdAt: later(order.createdAt), ...(order.paidAt ? { paidAt: later(order.paidAt) } : {}) };
  shared.orders.put(COMPTOIR.id, copy);
  indexOrder(store, COMPTOIR.id, copy);
  sealOrder(store, COMPTOIR.id, copy);
  for (const leg of legs) {
    const paid = shared.payments.put(COMPTOIR.id, { ...leg, id: `${leg.id}-${day}`, orderId: id, at: later(leg.at) });
    sealPayment(store, COMPTOIR.id, paid);
    joinSession(store, COMPTOIR.id, paid);
  }
}

function sellForAYear(): void {
  let sales: Sale[] = [];
  for (let day = 0; day < DAYS; day += 1) {
    const morning = first + day * DAY_MS;
    store.transaction(() => {
      new Till(deskAt(morning)).open("till", 150);
      if (day === 0) sales = sellForADay();
      // One customer a week pays later.
      else for (const sale of sales) if (sale.order.isFinalized || day % 7 === 0) repeat(sale, day);
      const evening = new Till(deskAt(morning + 12 * 3_600_000));
      const session = evening.openSession("till");
      if (session) evening.close(session, evening.figures(session).expectedCash);
    });
  }
}

const call = demoClient(server);
let isMet = true;

async function measure(name: string, path: string, budgetMs: number): Promise<void> {
  const started = performance.now();
  const { status } = await call("GET", path);
  const ms = performance.now() - started;
  const isOk = status === 200 && ms <= budgetMs;
  isMet &&= isOk;
  console.log(`${isOk ? "ok  " : "OVER"}  ${name}: ${Math.round(ms)} ms (budget ${budgetMs} ms)`);
}

try {
  const started = performance.now();
  sellForAYear();
  console.log(`${DAYS * ORDERS_A_DAY} orders and ${DAYS} closings made in ${Math.round((performance.now() - started) / 1000)} s`);
  const period = (days: number) => `from=${new Date(Date.now() - days * DAY_MS).toISOString()}&to=${new Date().toISOString()}`;
  // The copied days are in no statistics: the next start reads them all again, as it does for an older data file.
  statisticsDb(store).exec("DELETE FROM stat_sale");
  // The first question after a start finds nothing in memory, as in the morning.
  await server.restart();
  await call("GET", "/health");
  await measure("reports screen: open session", "/api/admin/cash/current-session?deviceId=till", 100);
  await measure("reports screen: archived closings", "/api/admin/cash/closures?level=SESSION&limit=30", 100);
  await measure("Z report of a day", `/api/admin/cash/report?type=Z&zLevel=DAILY&${period(1)}`, 100);
  await measure("Z report of a year", `/api/admin/cash/report?type=Z&zLevel=YEARLY&${period(365)}`, 300);
  await measure("refunds and discounts of a day", "/api/admin/cash/controls?days=1", 100);
  await measure("refunds and discounts of a month", "/api/admin/cash/controls?days=30", 300);
  await measure("unpaid orders", "/api/admin/orders?unpaid=true&limit=100", 100);
  await measure("deferred orders that were settled", "/api/admin/cash/deferred", 300);

  const businessDays = `from=${new Date(Date.now() - 365 * DAY_MS).toISOString().slice(0, 10)}&to=${new Date().toISOString().slice(0, 10)}`;
  for (const figure of ["top-products", "category-sales", "payment-methods", "revenue-by-hour", "hourly-heatmap", "operational", "period-comparison"]) {
    await measure(`statistics of a year: ${figure}`, `/api/admin/stats/${figure}?${businessDays}`, 250);
  }
  await measure("statistics of a year: day by day", `/api/admin/stats?${businessDays}`, 250);
  await measure("statistics: customers of a month", "/api/admin/stats/customers", 250);
  await measure("statistics: offers of a year", `/api/admin/stats/offers?${businessDays}`, 500);

  // A sale on another till must not wait for the verification.
  let longestWait = 0;
  const verified = measure("every hash of the year computed again", "/api/admin/fiscal/chain-status", 10_000).then(() => true);
  while (!(await Promise.race([verified, new Promise((resolve) => setTimeout(() => resolve(false), 5))]))) {
    const asked = performance.now();
    await call("GET", "/health");
    longestWait = Math.max(longestWait, performance.now() - asked);
  }
  isMet &&= longestWait <= 100;
  console.log(`${longestWait <= 100 ? "ok  " : "OVER"}  another till's longest wait meanwhile: ${Math.round(longestWait)} ms (budget 100 ms)`);
} finally {
  await server.dispose();
}
process.exitCode = isMet ? 0 : 1;
