import { act, cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, expect, it, onTestFinished, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { notifStore } from "@/core/notify/notifStore";
import { classifyOrders } from "@/core/orders/classifyOrders";
import type { Order } from "@/core/orders/order";
import { createOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { saleOf } from "@/core/testing/tillWindow";
import { trainingModeStore } from "@/core/training/trainingMode";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { ordersStore } from "../ordersStore";
import {
  boardDropAction,
  COLUMN_KEYS,
  confirmSequentially,
  NO_ORDER,
  placedBefore,
  reconcileColumnOrder,
} from "./boardColumns";
import { OrderBoardPage } from "./OrderBoardPage";

let backEnd: BackEnd;
const orderOf = (id: string) => kinds(backEnd.context.store).orders.get(COMPTOIR.id, id);
const column = (name: string) => within(screen.getByRole("region", { name }));
const press = (button: HTMLElement) => void fireEvent.click(button);

const open = async () => {
  render(
    <MemoryRouter>
      <OrderBoardPage />
    </MemoryRouter>,
  );
  await waitFor(() => expect(ordersStore.getState()).toMatchObject({ isInitialized: true, isLoading: false }));
};

const card = (order: Pick<Order, "displayOrderNumber">) => ({ name: `Commande #${order.displayOrderNumber}` });

const sell = async (held = false) => {
  const [line] = saleOf(COMPTOIR.id, "Tarte").items;
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: [line, { ...line, menuItemId: "custom-2", name: "Café", isHeld: held }] as never,
  });

  await startCounterPayment(order.id);
  return (await confirmCounterPayment(order.id, "CASH")).order;
};

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
});
afterEach(() => {
  cleanup();
  backEnd.faults.dropAnswer = () => false;
  notifStore.setState({ notifs: [] });
  ordersStore.setState({ orders: [], isInitialized: false, loadError: false });
  vi.restoreAllMocks();
});
afterAll(() => backEnd.dispose());

it("leaves cards where the staff has put them", () => {
  const order = (id: string, status: Order["status"]) => ({ id, status, items: [{ isHeld: false }] }) as Order;
  const first = reconcileColumnOrder(
    NO_ORDER,
    classifyOrders([order("c", "PAID"), order("b", "PAID"), order("a", "READY")]),
  );

  expect([first.toPrepare, first.ready]).toEqual([["c", "b"], ["a"]]);
  const moved = { ...first, toPrepare: placedBefore(first.toPrepare, "b", "c") };
  const later = classifyOrders([order("d", "PAID"), order("c", "PAID"), order("b", "PAID")]);
  expect(reconcileColumnOrder(moved, later)).toMatchObject({ toPrepare: ["b", "c", "d"], ready: [] });
  const same = reconcileColumnOrder(moved, later);
  expect(reconcileColumnOrder(same, later)).toBe(same);
});

it("lets an order be dragged one step on, or back from the counter", () => {
  const allowed = (["PAID", "PREPARING", "READY", "AWAITING_PAYMENT"] as const).flatMap((status) =>
    COLUMN_KEYS.filter((key) => boardDropAction(status, key)).map((key) => `${status} ${key}`),
  );

  expect(allowed).toEqual(["PAID preparing", "PREPARING ready", "READY preparing"]);
});

it("counts what could not be confirmed, and goes on", async () => {
  const confirm = vi.fn(async (id: string) => {
    if (id === "b") throw new Error("refused");
  });

  expect(await confirmSequentially(["a", "b", "c"], confirm)).toEqual({ confirmedCount: 2, failedCount: 1 });
});

it("shows an order with a dish held back twice, until that dish is sent", async () => {
  const order = await sell(true);
  await open();
  await waitFor(() => column("À préparer").getByRole("button", card(order)));
  press(column("À préparer").getByRole("button", { name: "Envoyer en cuisine" }));
  await waitFor(() => column("En préparation").getByRole("button", card(order)));
  column("À préparer").getByRole("button", card(order));
  press(column("À préparer").getByRole("button", { name: "Envoyer" }));
  await waitFor(() => expect(column("À préparer").queryByRole("button", card(order))).toBeNull());
  column("En préparation").getByRole("button", card(order));
  expect(orderOf(order.id).items.every(({ isHeld }) => !isHeld)).toBe(true);
});

it("hands nothing over while a dish of it waits, and shows the order as cooked again once that dish is sent", async () => {
  const order = await sell(true);
  const { advanceStatus } = ordersStore.getState();
  await advanceStatus(order.id, "PREPARING");
  await advanceStatus(order.id, "READY");
  await open();
  await waitFor(() => column("Prêt").getByRole("button", card(order)));
  press(column("Prêt").getByRole("button", { name: "Remettre" }));
  await waitFor(() => expect(notifStore.getState().notifs.at(-1)?.message).toContain("pas encore parti en cuisine"));
  column("Prêt").getByRole("button", card(order));
  press(column("À préparer").getByRole("button", { name: "Envoyer" }));
  await waitFor(() => column("En préparation").getByRole("button", card(order)));
  expect(column("Prêt").queryByRole("button", card(order))).toBeNull();
});

it("says which order is taken away without having been paid", async () => {
  const unpaid = { paymentDeferred: true, customerName: "Ana" };

  const handOver = async (more: object) => {
    const { order } = await createOrder({ ...saleOf(COMPTOIR.id, "Tarte"), ...more });
    await ordersStore.getState().initLoad();

    for (const status of ["PREPARING", "READY", "COMPLETED"] as const)
      await ordersStore.getState().advanceStatus(order.id, status);

    return [
      notifStore.getState().notifs.at(-1)?.message,
      `Commande #${order.displayOrderNumber} remise sans être payée`,
    ];
  };

  const [said, wanted] = await handOver({ ...unpaid, serviceMode: "TAKEAWAY" });
  expect(said).toBe(wanted);
  expect((await handOver({ ...unpaid, serviceMode: "DINE_IN" }))[0]).toBe("Commande servie");
});

it("leaves the guests' orders where they are while somebody practises at this till", async () => {
  const order = await sell(true);
  await ordersStore.getState().advanceStatus(order.id, "PREPARING");
  await open();
  const allOrders = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id);
  const before = structuredClone(allOrders());
  trainingModeStore.setState({ isTraining: true });
  onTestFinished(() => trainingModeStore.setState({ isTraining: false }));

  for (const [place, name] of [
    ["En préparation", "Prêt"],
    ["À préparer", "Envoyer"],
  ] as const) {
    notifStore.setState({ notifs: [] });
    const [button] = await column(place).findAllByRole("button", { name });
    if (button) press(button);
    await waitFor(() => expect(notifStore.getState().notifs.at(-1)?.message).toContain("Mode formation"));
  }

  expect(allOrders()).toEqual(before);
});

it("starts what is paid by itself, once, where the restaurant wants that", async () => {
  const order = await sell();
  const { features } = businessStore.getState();
  businessStore.setState({ features: { ...features, autoPreparation: true } });
  const asked: string[] = [];

  backEnd.faults.dropAnswer = ({ url, method }) => {
    if (method === "PUT" && url.includes(order.id)) asked.push(url);
    return false;
  };

  try {
    await open();
    ordersStore.setState(({ orders }) => ({ orders: [...orders] }));
    await waitFor(() => column("En préparation").getByRole("button", card(order)));
    expect(asked).toHaveLength(1);
  } finally {
    businessStore.setState({ features });
  }
});

it("confirms all that await their payment, and rejects one in its panel", async () => {
  const [first, second, third] = await Promise.all(
    ["a", "b", "c"].map(
      async (name) => (await startCounterPayment((await createOrder(saleOf(COMPTOIR.id, name))).order.id)).order,
    ),
  );

  if (!first || !second || !third) throw new Error("No orders");

  await open();
  await waitFor(() => column("Attente paiement").getByRole("button", card(first)));
  press(column("Attente paiement").getByRole("button", card(first)));
  const panel = within(await screen.findByRole("complementary", { name: "Details de la commande" }));
  press(await panel.findByRole("button", { name: "Rejeter la commande" }));
  expect(panel.queryByRole("button", { name: "Annuler la commande" })).toBeNull();
  press(within(await screen.findByRole("alertdialog")).getByRole("button", { name: "Rejeter la commande" }));
  await waitFor(() => expect(orderOf(first.id).status).toBe("CANCELLED"));
  await waitFor(() => expect(screen.queryByRole("complementary")).toBeNull());
  press(column("Attente paiement").getByRole("button", { name: /^Tout/ }));
  const question = within(await screen.findByRole("alertdialog"));
  question.getByText(/^2 commandes seront enregistrées/);
  press(question.getByRole("button", { name: "Confirmer" }));
  await waitFor(() =>
    expect([second, third].map(({ id }) => orderOf(id))).toMatchObject([
      { paymentMethod: "COUNTER" },
      { paymentMethod: "COUNTER" },
    ]),
  );
  await waitFor(() => expect(screen.queryByRole("region", { name: "Attente paiement" })).toBeNull());
});

it("leaves the next order open when the papers of the one before come out", async () => {
  const sales = ["a", "b"].map(async (name) => (await createOrder(saleOf(COMPTOIR.id, name))).order);
  const [first, second] = await Promise.all(
    sales.map(async (sale) => (await startCounterPayment((await sale).id)).order),
  );

  if (!first || !second) throw new Error("No orders");

  await open();
  press(await screen.findByRole("button", card(first)));
  const panel = () => within(screen.getByRole("complementary", { name: "Details de la commande" }));
  // Whoever reads that the money is booked goes on at once.
  const goOn = vi.fn(() => press(screen.getByRole("button", card(second))));
  onTestFinished(notifStore.subscribe(({ notifs }) => void (notifs.length > 0 && !goOn.mock.calls.length && goOn())));
  press(await waitFor(() => panel().getByRole("button", { name: "TPE externe" })));
  await waitFor(() => expect(orderOf(first.id).isFinalized).toBe(true));
  await waitFor(() => expect(goOn).toHaveBeenCalled());
  await act(() => new Promise((resolve) => setTimeout(resolve, 300)));
  panel().getByText(`Commande #${second.displayOrderNumber}`);
});

it("shows where an order is by now, although this till's own move was answered late", async () => {
  backEnd.knowAdditions();
  const order = await sell();
  await open();
  await waitFor(() => column("À préparer").getByRole("button", card(order)));
  kinds(backEnd.context.store).orders.patch(COMPTOIR.id, order.id, { status: "READY" });
  await ordersStore.getState().advanceStatus(order.id, "PREPARING");
  await waitFor(() => column("Prêt").getByRole("button", card(order)));
  expect(orderOf(order.id).status).toBe("READY");
});

it("leaves the order with whoever changes it when a colleague hands it over, and then closes its panel", async () => {
  const order = await sell();
  await open();
  await waitFor(() => column("À préparer").getByRole("button", card(order)));
  press(column("À préparer").getByRole("button", card(order)));
  press(await screen.findByRole("button", { name: "Modifier la commande" }));
  await screen.findByRole("dialog", { name: "Modifier la commande" });
  const handOver = () =>
    act(() =>
      ordersStore
        .getState()
        .onOrderUpdated({ ...order, status: "COMPLETED", updatedAt: new Date(Date.now() + 60_000).toISOString() }),
    );

  handOver();
  await waitFor(() => expect(column("À préparer").queryByRole("button", card(order))).toBeNull());
  const editor = within(screen.getByRole("dialog", { name: "Modifier la commande" }));
  press(editor.getByRole("button", { name: "Annuler" }));
  expect(screen.queryByRole("dialog")).toBeNull();
  press(within(screen.getByRole("complementary")).getByRole("button", { name: "Fermer" }));
  expect(screen.queryByRole("complementary")).toBeNull();
  // Whoever only looks at an order needs nothing kept.
  ordersStore.setState({ orders: [order] });
  press(await waitFor(() => column("À préparer").getByRole("button", card(order))));
  await screen.findByRole("complementary");
  handOver();
  await waitFor(() => expect(screen.queryByRole("complementary")).toBeNull());
});

it("tells at once whoever takes the money of an order that a colleague has cancelled", async () => {
  backEnd.knowAdditions();
  const { order } = await startCounterPayment((await createOrder(saleOf(COMPTOIR.id, "d"))).order.id);
  kinds(backEnd.context.store).orders.patch(COMPTOIR.id, order.id, { status: "CANCELLED" });
  let tries = 0;

  backEnd.faults.dropAnswer = ({ url }) => {
    if (url.endsWith("/confirm")) tries += 1;
    return false;
  };

  await expect(ordersStore.getState().confirmOrder(order, "CASH")).rejects.toThrow();
  expect([tries, notifStore.getState().notifs.at(-1)?.message]).toEqual([1, "Cette commande est annulée."]);
});

it("says why the payment of an order cannot be opened, once, and keeps its panel", async () => {
  const { order } = await createOrder(saleOf(COMPTOIR.id, "Addition"));
  const { orders } = kinds(backEnd.context.store);
  orders.patch(COMPTOIR.id, order.id, { status: "READY" });
  await open();
  press(await screen.findByRole("button", card(order)));
  const pay = await screen.findByRole("button", { name: /^TPE externe/ });
  // A till whose event does not come has it at the terminal.
  orders.patch(COMPTOIR.id, order.id, { charging: { deviceId: "another", since: new Date().toISOString() } });
  press(pay);
  await waitFor(() =>
    expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([
      "Un paiement par carte est en cours pour cette commande sur une autre caisse.",
    ]),
  );
  screen.getByRole("complementary", { name: "Details de la commande" });
});

it("says that the orders cannot be read, and offers another try", () => {
  const { initLoad } = ordersStore.getState();
  const read = vi.fn(async () => undefined);
  ordersStore.setState({ isInitialized: true, loadError: true, orders: [], initLoad: read });
  render(
    <MemoryRouter>
      <OrderBoardPage />
    </MemoryRouter>,
  );
  screen.getByText("Impossible de charger les commandes");
  expect(screen.queryByRole("region")).toBeNull();
  read.mockClear();
  press(screen.getByRole("button", { name: "Reessayer" }));
  expect(read).toHaveBeenCalledOnce();
  ordersStore.setState({ initLoad });
});
