import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { addCashMovement, fetchXReport } from "@/core/cash/cashService";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { notifStore } from "@/core/notify/notifStore";
import { fetchOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import type { CheckoutMethod, PaymentDetails } from "@/core/payments/paymentDetails";
import { authStore } from "@/core/session/authStore";
import { getDeviceId } from "@/core/session/device";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { isCookedAnyway } from "@/kitchen/outside/outsideOrders";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { formulasStore } from "@/pricing/formulasStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { demoClient } from "../../../server/testing/demoClient";
import { CartStore, cartTotals } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { processOrder } from "./processOrder";

let backEnd: BackEnd;
let refusesEdits = false;
let refusesPayments = false;
const records = () => kinds(backEnd.context.store);
const accounts = () => backEnd.context.sessions.accounts;
const as = (index: number) => signIn(COMPTOIR.members[index]?.email, demoPassword());
const CLAIRE = 0;
const LEA = 2;
const HUGO = 3;

const ring = (id: string) => {
  const product = catalogStore.getState().menuItemById.get(id);
  if (!product) throw new Error(`No product ${id}`);
  CartStore.getState().addItem({ menuItemId: id, name: product.name, price: product.effectivePrice ?? product.price });
};

const arrived = async () => {
  await backEnd.restart();
  ConnectionStore.getState().markServerReachable();
  await vi.waitFor(() =>
    expect([ConnectionStore.getState().offlineQueue, ConnectionStore.getState().rejectedOfflineOrders]).toEqual([
      [],
      [],
    ]),
  );
};

const legsOf = (id: string) =>
  records()
    .payments.list(COMPTOIR.id, { state: id })
    .map(({ method, amount, userId }) => [method, amount, userId]);
const journal = async () =>
  (await demoClient(backEnd, "claire")("GET", "/api/admin/cash/controls?days=1")).body.entries.filter(
    ({ kind }: { kind: string }) => kind === "À vérifier",
  );

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async ({ url }, reply) => {
        if ((refusesEdits && url.endsWith("/full-edit")) || (refusesPayments && url.endsWith("/counter/confirm")))
          return reply.status(400).send({ message: "Non" });
      });
    },
  });
  await as(CLAIRE);
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
});
beforeEach(async () => {
  await as(CLAIRE);
  await Promise.all([catalogStore.getState().loadMenu(), formulasStore.getState().load()]);
});
afterEach(() => {
  CartStore.getState().clear();
  notifStore.setState({ notifs: [] });
  for (const { id } of records().orders.list(COMPTOIR.id)) records().orders.remove(COMPTOIR.id, id);
  accounts().patch(COMPTOIR.id, "hugo", { overrides: { granted: [], revoked: [] } });
});
afterAll(() => backEnd.dispose());

it("books what the customer paid, for whoever sold it, whatever the menu and the rights of the sender are by then", async () => {
  backEnd.knowAdditions();
  await as(LEA);
  for (const id of ["pates-enfant", "sirop-enfant", "glace-enfant", "expresso", "cola"]) ring(id);
  CartStore.getState().setLineDiscount(CartStore.getState().items.at(-1)?.cartId ?? "", { type: "amount", value: 1 });
  const { total } = cartTotals();
  expect(cartTotals().formulaDiscountAmount).toBeGreaterThan(0);
  await backEnd.stop();
  await processOrder("CASH", { cashAmount: 50 });
  expect(ConnectionStore.getState().offlineQueue).toHaveLength(1);

  await backEnd.restart();
  const { products, formulas } = records();
  const { price } = products.get(COMPTOIR.id, "expresso");
  products.patch(COMPTOIR.id, "expresso", { price: price + 3 });
  for (const { id } of formulas.list(COMPTOIR.id)) formulas.remove(COMPTOIR.id, id);
  accounts().patch(COMPTOIR.id, "hugo", {
    overrides: { granted: [], revoked: ["process_payment", "manage_tables", "defer_payment"] },
  });
  await as(HUGO);
  await arrived();

  const [order] = records().orders.list(COMPTOIR.id);
  expect(order).toMatchObject({ total, paymentStatus: "SUCCEEDED", userId: "lea", user: { id: "lea" } });
  expect(legsOf(order?.id ?? "")).toEqual([["CASH", total, "lea"]]);
  expect(
    (await journal()).sort((a: { reason: string }, b: { reason: string }) => a.reason.localeCompare(b.reason)),
  ).toMatchObject([
    {
      orderNumber: order?.displayOrderNumber,
      reason: "Prix hors-ligne différent de la carte",
      operator: expect.stringMatching(/^Léa/),
    },
    {
      reason: "Vente hors-ligne envoyée pour un collègue",
      detail: expect.stringMatching(/^Léa/),
      operator: expect.stringMatching(/^Hugo/),
    },
  ]);
  records().products.patch(COMPTOIR.id, "expresso", { price });
});

it.each([
  ["our back end", true],
  ["a restaurant's own server", false],
])(
  "knows the drawer of its cash with %s, although the till's clock is two hours behind",
  async (_server, additions) => {
    if (additions) backEnd.knowAdditions();
    await cashSessionStore.getState().openSession(100);
    ring("expresso");
    const { total } = cartTotals();
    await backEnd.stop();
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() - 2 * 3_600_000 });
    await processOrder("CASH", { cashAmount: 5 });
    vi.useRealTimers();
    await arrived();
    const { session } = cashSessionStore.getState();
    const { totalCash, expectedCash } = (await fetchXReport(session?.openedAt ?? "")).xReport;
    expect([totalCash, expectedCash].map(Number)).toEqual([total, 100 + total]);
    await cashSessionStore.getState().closeSession(100 + total);
  },
);

it("leaves cash that was counted before its sale arrived out of the next drawer, although the till's clock is ahead", async () => {
  backEnd.knowAdditions();
  const { openSession, closeSession, syncCurrentSession } = cashSessionStore.getState();
  await openSession(100);
  ring("expresso");
  const { total } = cartTotals();
  await backEnd.stop();
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 2 * 3_600_000 });
  await processOrder("CASH", { cashAmount: 5 });
  vi.useRealTimers();
  await backEnd.restart();
  const { session } = cashSessionStore.getState();
  const manager = demoClient(backEnd, "karim");
  await manager("POST", "/api/admin/cash/close", { closingFloat: 100 + total, sessionId: session?.serverSessionId });
  await manager("POST", "/api/admin/cash/open", { openingFloat: 50, deviceId: getDeviceId() });
  await arrived();
  const next = await syncCurrentSession();
  expect((await fetchXReport(next?.openedAt ?? "")).xReport).toMatchObject({ totalCash: total, expectedCash: 50 });
  await closeSession(50);
});

describe("a sale that a plain server counts at other prices, since a deal has ended by then", () => {
  const voucher: PaymentDetails = {
    payments: [
      { method: "MEAL_VOUCHER", amount: 1.2 },
      { method: "CASH", amount: 1 },
    ],
  };

  /** Sold at 2.20. */
  async function sellBefore(price: number, method: CheckoutMethod, details: PaymentDetails): Promise<void> {
    ring("expresso");
    await backEnd.stop();
    await processOrder(method, details);
    notifStore.setState({ notifs: [] });
    await backEnd.restart();
    costs(price);
  }

  const costs = (price: number) => void records().products.patch(COMPTOIR.id, "expresso", { price });
  afterEach(() => costs(2.2));

  const toasts = () =>
    notifStore
      .getState()
      .notifs.map(({ message }) => message)
      .filter((message) => message.startsWith("Vente"));
  const methodsOf = (id = "") =>
    legsOf(id)
      .map(([method, amount]) => `${method} ${amount}`)
      .sort();

  it.each<[CheckoutMethod, PaymentDetails, string[]]>([
    ["CASH", { cashAmount: 5 }, ["CASH 2.2"]],
    ["MIXED", voucher, ["CASH 1", "MEAL_VOUCHER 1.2"]],
  ])("is booked as what its customer has paid, and that is told: %s", async (method, details, legs) => {
    await sellBefore(3.8, method, details);
    await arrived();
    const [order] = records().orders.list(COMPTOIR.id);
    expect([order?.total, methodsOf(order?.id)]).toEqual([2.2, legs]);
    expect(toasts()).toEqual([expect.stringMatching(/Le client avait payé 2,20.€ : 1,60.€ sont comptés en remise/)]);
  });

  it.each([3.8, 1.2])("is booked as what its customer has paid with half off: %s", async (price) => {
    ring("expresso");
    CartStore.getState().setDiscount({ type: "percent", value: 50 });
    await backEnd.stop();
    await processOrder("CASH", { cashAmount: 5 });
    await backEnd.restart();
    costs(price);
    await arrived();
    const [order] = records().orders.list(COMPTOIR.id);
    expect([order?.total, methodsOf(order?.id)]).toEqual([1.1, ["CASH 1.1"]]);
  });

  it.each<[string, CheckoutMethod, PaymentDetails, number, string[], RegExp]>([
    [
      "in cash",
      "CASH",
      { cashAmount: 5 },
      2.2,
      ["CASH 2.2"],
      /Le client avait payé 2,20.€ : 0,20.€ y sont comptés en plus/,
    ],
    ["in two ways", "MIXED", voucher, 2.2, ["CASH 1", "MEAL_VOUCHER 1.2"], /0,20.€ y sont comptés en plus/],
    [
      "kept to by the server",
      "MIXED",
      voucher,
      2,
      ["CASH 0.8", "MEAL_VOUCHER 1.2"],
      /a payé 2,20.€, elle y coûte 2,00.€/,
    ],
  ])(
    "is booked as what its customer has paid when it became cheaper: %s",
    async (_how, method, details, total, legs, told) => {
      refusesEdits = total === 2;
      await sellBefore(2, method, details);
      await arrived();
      refusesEdits = false;
      const [order] = records().orders.list(COMPTOIR.id);
      expect([order?.total, methodsOf(order?.id)]).toEqual([total, legs]);
      expect(toasts()).toEqual([expect.stringMatching(told)]);
    },
  );

  it.each([
    ["cheaper", 2, "/full-edit"],
    ["dearer", 3.8, "/discount"],
  ])("is booked as what its customer has paid though the answer to that is lost: %s", async (_how, price, address) => {
    await sellBefore(price, "MIXED", voucher);
    let isLost = false;
    backEnd.faults.dropAnswer = ({ url }) => !isLost && (isLost = url.endsWith(address));
    ConnectionStore.getState().markServerReachable();
    await vi.waitFor(() => expect(ConnectionStore.getState().offlineQueue).toEqual([]), 5000);
    const [order] = records().orders.list(COMPTOIR.id);
    expect([isLost, order?.total, methodsOf(order?.id)]).toEqual([true, 2.2, ["CASH 1", "MEAL_VOUCHER 1.2"]]);
    expect([ConnectionStore.getState().rejectedOfflineOrders, toasts()]).toEqual([[], []]);
  });

  it("is known to the kitchen when its payment is refused, and says who collects it that it was paid", async () => {
    refusesPayments = true;
    await sellBefore(2.2, "MIXED", voucher);
    ConnectionStore.getState().markServerReachable();
    await vi.waitFor(() => expect(ConnectionStore.getState().rejectedOfflineOrders).toHaveLength(1));
    const order = await fetchOrder(records().orders.list(COMPTOIR.id)[0]?.id ?? "");
    expect(order.deferReason).toMatch(/^Vente OFF-\w+ : le client a déjà payé 2,20/);
    expect(isCookedAnyway(order)).toBe(true);
    refusesPayments = false;
    // Somebody has collected it: sent again, it has arrived.
    await startCounterPayment(order.id);
    await confirmCounterPayment(order.id, "CASH");
    ConnectionStore.getState().retryRejectedOfflineOrders();
    await arrived();
    expect(records().orders.list(COMPTOIR.id)).toHaveLength(1);
  });
});

it("sells again what a colleague cancelled between two attempts", async () => {
  ring("expresso");
  backEnd.faults.dropAnswer = ({ url }) => url === "/api/orders" || url === "/health";
  await processOrder("CASH", { cashAmount: 5 });
  backEnd.faults.dropAnswer = () => false;
  const [abandoned] = records().orders.list(COMPTOIR.id);
  records().orders.patch(COMPTOIR.id, abandoned?.id ?? "", { status: "CANCELLED" });
  await arrived();
  expect(
    records()
      .orders.list(COMPTOIR.id)
      .map(({ status, isFinalized }) => [status, isFinalized])
      .sort(),
  ).toEqual([
    ["CANCELLED", false],
    ["PAID", true],
  ]);
});

it("takes cash under an expired session, and books it in the next one", async () => {
  backEnd.knowAdditions();
  await as(LEA);
  ring("expresso");
  backEnd.context.sessions.closeAll(COMPTOIR.id, "lea");
  await processOrder("CASH", { cashAmount: 5 });
  expect([CartStore.getState().items, ConnectionStore.getState().offlineQueue.length]).toEqual([[], 1]);
  await as(CLAIRE);
  await arrived();
  expect(records().orders.list(COMPTOIR.id)).toMatchObject([{ paymentStatus: "SUCCEEDED", userId: "lea" }]);
});

it("puts what nobody may sell before the manager, and takes no sale for an offline one that cannot be", async () => {
  backEnd.knowAdditions();
  const hugo = demoClient(backEnd, "hugo");
  accounts().patch(COMPTOIR.id, "hugo", { overrides: { granted: [], revoked: ["offer_item"] } });
  const known = (await journal()).length;
  const sale = (more: object) =>
    hugo("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [{ productId: "expresso", quantity: 1, lineDiscount: { type: "free", value: 0 } }],
      offlineCreatedAt: new Date(Date.now() - 60_000).toISOString(),
      ...more,
    });

  expect((await sale({})).status).toBe(200);
  expect((await journal()).slice(0, 1)).toMatchObject([
    { reason: "Vente hors-ligne sans le droit", operator: expect.stringMatching(/^Hugo/) },
  ]);
  expect(await journal()).toHaveLength(known + 1);
  const refused = [await sale({ customerGroupId: "voisins" }), await sale({ serviceMode: "DELIVERY" })];
  expect(refused.map(({ body }) => body.code)).toEqual(["NOT_AN_OFFLINE_SALE", "NOT_AN_OFFLINE_SALE"]);
  // Closing 26.50 with a cent in cash.
  const { order } = (await sale({ items: [{ productId: "entrecote", quantity: 1 }] })).body;
  await hugo("POST", "/api/payments/counter", { orderId: order.id });
  const confirm = {
    orderId: order.id,
    paymentMethod: "MIXED",
    paymentDetails: { payments: [{ method: "CASH", amount: 0.01 }] },
  };

  expect((await hugo("POST", "/api/payments/counter/confirm", confirm)).body.code).toBe("PAYMENT_MISMATCH");
});

it.each([
  ["a tablet whose clock was reset", "2015-01-01T00:10:00.000Z"],
  ["a till found in a cupboard", new Date(Date.now() - 40 * 86_400_000).toISOString()],
])("books the cash of %s today, and has the manager look", async (_name, offlineCreatedAt) => {
  const hugo = demoClient(backEnd, "hugo");
  const before = (await journal()).length;
  const { order } = (
    await hugo("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [{ productId: "expresso", quantity: 1 }],
      offlineCreatedAt,
    })
  ).body;

  expect(Date.now() - Date.parse(order.createdAt)).toBeLessThan(60_000);
  await hugo("POST", "/api/payments/counter", { orderId: order.id });
  expect(
    (await hugo("POST", "/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "CASH" })).body.order,
  ).toMatchObject({ paymentStatus: "SUCCEEDED" });
  const entries = await journal();
  expect([entries.length, entries[0]]).toEqual([
    before + 1,
    expect.objectContaining({
      orderNumber: order.displayOrderNumber,
      detail: offlineCreatedAt.slice(0, 10),
      reason: expect.stringMatching(/^Vente hors-ligne datée trop loin/),
    }),
  ]);
});

it("records a cash movement for the member who made it", async () => {
  backEnd.knowAdditions();
  await as(CLAIRE);
  accounts().patch(COMPTOIR.id, "hugo", { overrides: { granted: [], revoked: ["cash_movements"] } });
  await backEnd.stop();
  await addCashMovement({ type: "OUT", amount: 20, reason: "Pain" });
  await backEnd.restart();
  await as(HUGO);
  expect(authStore.getState().user?.id).toBe("hugo");
  const { replayAdminMutations } = await import("@/core/adminQueue/adminReplay");
  await replayAdminMutations();
  const movements = backEnd.context.store
    .kind<{ id: string; userId: string; amount: number }>("cash-movement")
    .list(COMPTOIR.id);

  expect(movements).toMatchObject([{ userId: "claire", amount: 20 }]);
  await expect(addCashMovement({ type: "OUT", amount: 5, reason: "Rien" })).rejects.toMatchObject({
    response: { status: 403 },
  });
});

it("writes no VAT on the receipt of what was typed in by hand where nothing on the menu has any", async () => {
  const { menuItemById } = catalogStore.getState();
  const untaxed = [...menuItemById.values()].map((dish) => [dish.id, { ...dish, vatRate: 0 }] as const);
  const rates: unknown[] = [];

  for (const menu of [menuItemById, new Map(untaxed)]) {
    catalogStore.setState({ menuItemById: menu });
    CartStore.getState().addItem({ menuItemId: "custom-1", name: "Divers", price: 5 });
    await backEnd.stop();
    await processOrder("CASH", { cashAmount: 5 });
    rates.push(ConnectionStore.getState().offlineQueue[0]?.payload.items[0]?.soldOffline?.taxRate);
    await arrived();
  }

  catalogStore.setState({ menuItemById });
  expect(rates).toEqual([10, 0]);
});
