import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { replayAdminMutations } from "@/core/adminQueue/adminMutations";
import { deleteAdminMutation, listAdminMutations } from "@/core/adminQueue/adminOfflineDb";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { notifStore } from "@/core/notify/notifStore";
import { classifyOrders, computeTodayStats } from "@/core/orders/classifyOrders";
import type { Order, OrderItem } from "@/core/orders/order";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { kinds } from "../../server/model";
import { deliveryDraftStore } from "../register/delivery/deliveryDraftStore";
import { applyOrderEvent } from "./liveOrders";
import { onOrderHeard, ordersStore } from "./ordersStore";

const item = (isHeld: boolean): OrderItem => ({
  id: `i-${isHeld}`,
  menuItemId: "p",
  name: "Plat",
  quantity: 1,
  unitPrice: 8,
  totalPrice: 8,
  isHeld,
  firedAt: null,
  courseNumber: null,
});
const orderOf = (id: string, status: Order["status"], more: Partial<Order> = {}): Order =>
  ({
    id,
    status,
    totalAmount: 8,
    createdAt: "2026-04-01T12:00:00.000Z",
    updatedAt: "2026-04-01T12:00:00.000Z",
    items: [item(false)],
    isFinalized: false,
    ...more,
  }) as Order;
const ids = (orders: readonly Order[]) => orders.map(({ id }) => id);

it("puts orders where the staff looks for them", () => {
  const placed = classifyOrders([
    orderOf("to-pay", "AWAITING_PAYMENT", { items: [item(true)] }),
    orderOf("pending", "PENDING"),
    orderOf("paid", "PAID"),
    orderOf("half", "PREPARING", { items: [item(true), item(false)] }),
    orderOf("held", "PREPARING", { items: [item(true)] }),
    orderOf("ready", "READY"),
  ]);

  expect(Object.entries(placed).map(([column, orders]) => [column, ids(orders)])).toEqual([
    ["awaitingPayment", ["to-pay"]],
    ["toPrepare", ["paid", "half", "held"]],
    ["preparing", ["half"]],
    ["ready", ["ready"]],
  ]);
  const start = new Date("2026-04-01T00:00:00");
  const at = (day: string) => ({ createdAt: new Date(`${day}T00:00:00`).toISOString() });
  const today = ["PAID", "PENDING", "CANCELLED", "AWAITING_PAYMENT", "COMPLETED"].map((status) =>
    orderOf(status, status as Order["status"], at("2026-04-01")),
  );

  const partlyRefunded = orderOf("refunded", "PAID", { ...at("2026-04-01"), refundedAmount: 3 });

  expect(computeTodayStats([...today, partlyRefunded, orderOf("old", "PAID", at("2026-03-31"))], start)).toEqual({
    orders: 4,
    revenue: 21,
  });
});

it("keeps the newest state of an order, however late and often its events come", () => {
  const held = orderOf("a", "PAID");
  const at = (updatedAt: string) => ({ updatedAt });
  const after = (type: "created" | "updated", order: Order) =>
    applyOrderEvent([held], { type, order }).map(({ id, status }) => `${id} ${status}`);

  expect(after("created", orderOf("a", "READY"))).toEqual(["a PAID"]);
  expect(after("updated", orderOf("a", "READY", at("2026-04-01T11:59:59.000Z")))).toEqual(["a PAID"]);
  expect(after("updated", orderOf("a", "READY"))).toEqual(["a READY"]);
  expect(after("updated", orderOf("a", "READY", at("")))).toEqual(["a READY"]);
  expect(after("updated", orderOf("a", "COMPLETED"))).toEqual([]);
  expect(after("updated", orderOf("b", "CANCELLED"))).toEqual(["a PAID"]);
  expect(after("updated", orderOf("b", "PAID"))).toEqual(["b PAID", "a PAID"]);
});

it("never lets a customer's record overwrite an address typed by hand", () => {
  const { prefillFromCustomer, markManuallyEdited, setField, reset } = deliveryDraftStore.getState();
  setField("instructions", "2e étage");
  prefillFromCustomer({ addressLine1: "1 rue du Four", city: "Lille" });
  expect(deliveryDraftStore.getState().draft).toMatchObject({
    address: "1 rue du Four",
    postalCode: "",
    city: "Lille",
    instructions: "2e étage",
  });
  prefillFromCustomer({ city: "Paris" });
  expect(deliveryDraftStore.getState().draft).toMatchObject({ address: "", city: "", instructions: "2e étage" });
  markManuallyEdited();
  prefillFromCustomer({ addressLine1: "1 rue du Four" });
  expect(deliveryDraftStore.getState().draft.address).toBe("");
  reset();
});

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  backEnd.addMember("resto-1", "ana@example.com");
});
afterAll(() => backEnd.dispose());
beforeEach(async () => {
  if (authStore.getState().token) return;
  await signIn("ana@example.com");
});

it("misses nothing that happens while it loads, and forgets everything with the session", async () => {
  const { initLoad, onOrderCreated, onOrderUpdated } = ordersStore.getState();
  const loading = initLoad();
  onOrderCreated(orderOf("a", "PAID"));
  onOrderUpdated(orderOf("a", "READY"));
  expect(ordersStore.getState().orders).toEqual([]);
  await loading;
  expect(ordersStore.getState()).toMatchObject({
    isInitialized: true,
    isLoading: false,
    loadError: false,
    pendingEvents: [],
  });
  expect(ordersStore.getState().orders.map(({ status }) => status)).toEqual(["READY"]);
  const again = initLoad();
  onOrderUpdated(orderOf("b", "PREPARING"));
  expect(ordersStore.getState().orders.map(({ status }) => status)).toEqual(["PREPARING", "READY"]);
  await again;
  expect(ordersStore.getState().orders.map(({ status }) => status)).toEqual(["PREPARING"]);
  const late = initLoad();
  authStore.getState().logout();
  await late;
  expect(ordersStore.getState()).toMatchObject({ orders: [], isInitialized: false, isLoading: false });
});

it("moves orders on while the server is away", async () => {
  const { advanceStatus, fireHeldItem, revertStatus, cancelOrder } = ordersStore.getState();
  ordersStore.setState({
    isInitialized: true,
    orders: [
      orderOf("a", "PAID", { items: [item(true)] }),
      orderOf("b", "READY"),
      orderOf("c", "READY", { isFinalized: true }),
      orderOf("d", "PENDING"),
    ],
  });
  await backEnd.stop();
  await advanceStatus("a", "PREPARING");
  await fireHeldItem("a", "i-true");
  await revertStatus("b");
  await revertStatus("c");
  await cancelOrder("d");
  await expect(fireHeldItem("gone", "i-true")).rejects.toThrow();
  expect(ordersStore.getState().orders.map(({ id, status, items }) => `${id} ${status} ${items[0]?.isHeld}`)).toEqual([
    "a PREPARING false",
    "b PREPARING false",
    "c READY false",
  ]);
  const queued = (await listAdminMutations()).map(({ method, path }) => `${method} ${path}`);
  expect(queued).toEqual([
    "put /api/admin/kds/a/status",
    "patch /api/orders/a/items/i-true/fire",
    "put /api/admin/kds/b/status",
    "put /api/admin/kds/d/status",
  ]);
  expect(notifStore.getState().notifs.map(({ message }) => message)).toContain(
    "Commande finalisee — retour interdit (NF525)",
  );
  await backEnd.restart();
});

it("does with a sale of an outage, once it has arrived, what the kitchen did with it meanwhile", async () => {
  for (const { id } of await listAdminMutations()) await deleteAdminMutation(id);
  const { advanceStatus, fireHeldItem } = ordersStore.getState();
  const { addToOfflineQueue, processOfflineQueue, markServerReachable } = ConnectionStore.getState();
  await backEnd.stop();
  const line = (name: string, more = {}) => ({ menuItemId: `custom-${name}`, name, price: 5, quantity: 1, ...more });
  const sale = addToOfflineQueue(
    { restaurantId: "resto-1", items: [line("Daube"), line("Tarte", { isHeld: true })] },
    "CASH",
  );

  ordersStore.setState({ isInitialized: true, orders: [sale] });
  await advanceStatus(sale.id, "PREPARING");
  await backEnd.restart();
  // The server is there, the sale not yet.
  await fireHeldItem(sale.id, sale.items[1]?.id ?? "");
  await advanceStatus(sale.id, "READY");
  await replayAdminMutations();
  expect(await listAdminMutations()).toHaveLength(3);
  markServerReachable();
  await processOfflineQueue();
  const arrived = () =>
    kinds(backEnd.context.store)
      .orders.list("resto-1")
      .find(({ items }) => items[0]?.productName === "Daube");

  await vi.waitFor(() => expect(arrived()).toMatchObject({ status: "READY", paymentStatus: "SUCCEEDED" }));
  expect(arrived()?.items.map(({ isHeld = false }) => isHeld)).toEqual([false, false]);
  await vi.waitFor(async () => expect(await listAdminMutations()).toEqual([]));
  // No event came meanwhile: a panel that shows the order hears of it when the orders are read again.
  const heard: string[] = [];
  const stopListening = onOrderHeard(({ id, status }) => heard.push(`${id} ${status}`));
  await ordersStore.getState().initLoad();
  stopListening();
  expect(heard).toContain(`${arrived()?.id} READY`);
});
