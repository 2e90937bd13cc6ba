import { act, cleanup, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { createOrder } from "@/core/orders/service/orderService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { trainingModeStore } from "@/core/training/trainingMode";
import { currentTableTotals } from "@/dining/shared/tableFormulas";
import { resumeTableSends } from "@/kitchen/table/sendTableItems";
import { hasOpenTableSends, tableSends } from "@/kitchen/table/tableSends";
import type { Formula } from "@/pricing/formulaEngine";
import { formulasStore } from "@/pricing/formulasStore";
import { serviceModeStore } from "@/register/serviceModeStore";
import { computeSessionTotals } from "@/tables/rules/totals";
import { tableStore } from "@/tables/store/tableStore";
import { COMPTOIR } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { demoClient } from "../../../server/testing/demoClient";
import { CartStore } from "../cart/CartStore";
import { sellableProduct } from "../catalog/cartPrices";
import { catalogStore } from "../catalog/catalogStore";
import { checkoutStore } from "../checkout/checkoutStore";
import { roomsWithTables } from "./roomsWithTables";
import { SendToTableDialog } from "./SendToTableDialog";
import { TablePlanPicker } from "./TablePlanPicker";

let backEnd: BackEnd;
/** Holds the kitchen's answers back until the test lets them go. */
let kitchen: Promise<void> | undefined;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("onSend", async ({ url }) => (url === "/api/orders" ? kitchen : undefined));
    },
  });
});
afterAll(() => backEnd.dispose());

const cart = () => CartStore.getState();
const session = (tableId: string) => tableStore.getState().sessions[tableId];
const messages = () => notifStore.getState().notifs.map((notif) => notif.message);
const orders = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id);
const onClose = vi.fn();

beforeEach(() => {
  const { sessions } = backEnd.context;
  const account = sessions.accounts.get(COMPTOIR.id, "claire");
  authStore
    .getState()
    .setAuth(
      sessions.open(COMPTOIR.id, account),
      { id: "claire", email: account.email, name: "Claire", role: "ADMIN", restaurantId: COMPTOIR.id },
      "",
    );
  localStorage.setItem("caisse_table_view_mode", "list");
  notifStore.setState({ notifs: [] });
  onClose.mockReset();
  cart().addItem({ menuItemId: "frites", name: "Frites maison", price: 4.9 });
  cart().addItem({ menuItemId: "curry", name: "Curry", price: 15.9 });
});
afterEach(() => {
  cleanup();
  cart().clear();
  tableStore.setState({ sessions: {} });
  trainingModeStore.setState({ isTraining: false });
});

const openDialog = () => render(<SendToTableDialog onClose={onClose} />);
const press = (name: string | RegExp) => userEvent.click(screen.getByRole("button", { name }));

it("moves the cart to a free table and sends the kitchen what does not wait for somebody", async () => {
  cart().setItemHold("curry", true);
  cart().addItem({ menuItemId: "cola", name: "Cola", price: 4.2 });
  cart().setItemHold("cola", true, 10);
  cart().setKitchenNote("Allergie aux noix");
  cart().setCustomer({ id: "nadia-benali", name: "Nadia" });
  cart().setCreditNote({ code: "AV-1", available: 5 });
  openDialog();
  screen.getByText("Ne suit pas à la table : Nadia, avoir AV-1.");
  await press(/^T2/);
  for (let times = 0; times < 3; times += 1) await press("Moins");
  expect(screen.getByRole("status").textContent).toBe("1");
  await press("Plus");
  await press("Plus");
  await press("Envoyer en cuisine sur T2");
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());

  expect(cart()).toMatchObject({ items: [], kitchenNote: "", customer: null });
  expect(session("default-t2")).toMatchObject({
    couverts: 3,
    items: [
      { menuItemId: "frites", sent: true },
      { menuItemId: "curry", sent: false, isHeld: true },
      { menuItemId: "cola", sent: true, isKeptBack: true },
    ],
  });
  expect(session("default-t2")?.customer).toBeUndefined();
  const [order] = orders();
  expect(order).toMatchObject({
    status: "PREPARING",
    kitchenNote: "Table T2 — Allergie aux noix",
    items: [{ productId: "frites" }, { productId: "cola", isHeld: true, holdDelayMinutes: 10 }],
  });
  expect(messages()).toContain("T2 : envoyé en cuisine");
});

it("tells of an allergy whoever sends dishes to a free table, before the kitchen has them", async () => {
  const date = new Date().toISOString();
  kinds(backEnd.context.store).reservations.create(COMPTOIR.id, {
    customerName: "Martin",
    customerPhone: null,
    customerEmail: null,
    date,
    partySize: 2,
    status: "CONFIRMED",
    source: "PHONE",
    notes: "Allergie aux noix",
    tableId: null,
    createdAt: date,
  });
  openDialog();
  await press(/^T2/);
  await screen.findByText("Allergie aux noix");
  // Whoever has opened the table has read it.
  act(() => tableStore.getState().openSession("default-t3", 2));
  await press(/^T3/);
  expect(screen.queryByText("Allergie aux noix")).toBeNull();
});

it("makes one order though the answer is lost twice, and leaves the lines to be sent again when none comes", async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  const before = orders().length;
  let lost = 0;
  backEnd.faults.dropAnswer = ({ method, url }) => method === "POST" && url === "/api/orders" && ++lost <= 2;
  openDialog();
  await press(/^T3/);
  await press(/^Envoyer en cuisine/);
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(orders()).toHaveLength(before + 1);
  expect(session("default-t3")?.orders).toHaveLength(1);
  cleanup();

  backEnd.faults.dropAnswer = ({ url }) => url === "/api/orders";
  cart().addItem({ menuItemId: "frites", name: "Frites maison", price: 4.9 });
  openDialog();
  await press(/^T4/);
  await press(/^Envoyer en cuisine/);
  await waitFor(() => expect(onClose).toHaveBeenCalledTimes(2));
  backEnd.faults.dropAnswer = () => false;
  expect(session("default-t4")?.items).toMatchObject([{ sent: false }]);
  expect(messages()).toContain(
    "T4 : les articles partiront en cuisine dès que le serveur répondra. La table pourra payer ensuite.",
  );
  vi.restoreAllMocks();

  // The order is there, and its answers were lost: it is not made again.
  await Promise.all([resumeTableSends(), resumeTableSends()]);
  await resumeTableSends();
  expect(session("default-t4")?.items).toMatchObject([{ sent: true }]);
  expect(orders()).toHaveLength(before + 2);
  expect(messages().filter((text) => text === "T4 : envoyé en cuisine")).toHaveLength(1);
  expect(hasOpenTableSends()).toBe(false);
});

it("sends on what a page was sending when it went away", async () => {
  kitchen = new Promise(() => undefined);
  openDialog();
  await press(/^T9/);
  void press(/^Envoyer en cuisine/);
  await waitFor(() => expect(hasOpenTableSends()).toBe(true));
  globalThis.dispatchEvent(new Event("pagehide"));
  kitchen = undefined;
  await resumeTableSends();
  expect(session("default-t9")?.items).toMatchObject([{ sent: true }, { sent: true }]);
});

it("has the kitchen begin although the page went away once the order was there", async () => {
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: [{ menuItemId: "frites", name: "Frites maison", price: 4.9, quantity: 1 }],
  });

  expect(order.status).toBe("PENDING");
  tableSends.put({
    step: "ordered",
    orderId: order.id,
    tableId: "default-t7",
    tableName: "T7",
    restaurantId: COMPTOIR.id,
    visitId: "",
    items: [],
    pressed: [],
    awaitedAt: Date.now(),
  });
  await resumeTableSends();
  expect(orders().find(({ id }) => id === order.id)?.status).toBe("PREPARING");
  await waitFor(() => expect(hasOpenTableSends()).toBe(false));
});

it("closes nothing any more once it was closed itself", async () => {
  let answer: () => void = () => undefined;
  kitchen = new Promise((resolve) => {
    answer = resolve;
  });
  openDialog();
  await press(/^T8/);
  await press(/^Envoyer en cuisine/);
  await press("Fermer");
  cleanup();
  answer();
  kitchen = undefined;
  await waitFor(() => expect(messages()).toContain("T8 : envoyé en cuisine"));
  expect(onClose).toHaveBeenCalledOnce();
});

it("gives half off at a table where the cart has brought it, whatever becomes of its dishes", async () => {
  cart().setDiscount({ type: "percent", value: 50 });
  openDialog();
  await press(/^T1 /);
  await press(/^Envoyer en cuisine/);
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  const dishes = session("default-t1")?.items ?? [];
  const { recordItemCancellation, addLinesToTable } = tableStore.getState();
  for (const { id } of dishes) recordItemCancellation("default-t1", id, 1, "Erreur de saisie");
  addLinesToTable("default-t1", [{ menuItemId: "x", name: "Plat", price: 10, quantity: 1 }]);
  const table = session("default-t1");
  expect(table && computeSessionTotals(table).remainingToPay).toBe(5);
});

it("takes half off the dishes alone that come to others, and none of it stays without them", async () => {
  tableStore.getState().openSession("default-t1", 4);
  tableStore.getState().addLinesToTable("default-t1", [{ menuItemId: "x", name: "Plat", price: 10, quantity: 1 }]);

  const due = () => {
    const table = session("default-t1");
    return table && computeSessionTotals(table).remainingToPay;
  };

  cart().setLineDiscount("curry", { type: "amount", value: 1.9 });
  cart().setDiscount({ type: "percent", value: 50 });
  openDialog();
  await press("T1 Occupée");
  await press(/^Envoyer en cuisine/);
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  // Fries at 4.90 and a curry at 15.90 less 1.90.
  expect(due()).toBe(10 + 9.45);

  for (const { id, name } of session("default-t1")?.items ?? [])
    if (name !== "Plat") tableStore.getState().recordItemCancellation("default-t1", id, 1, "Erreur de saisie");
  expect(due()).toBe(10);
});

it("asks half of their formula for dishes that come to others at half price", async () => {
  const group = (id: string) =>
    ({ role: "COMPONENT", name: id, quantity: 1, productIds: [id], categoryIds: [] }) as const;
  const duo = {
    id: "duo",
    name: "Duo",
    kind: "FIXED_PRICE",
    active: true,
    autoApply: true,
    stackable: true,
    price: 15,
  };
  const groups = [group("frites"), group("curry")];
  onTestFinished(() => formulasStore.setState({ formulas: [] }));
  formulasStore.setState({ formulas: [{ ...duo, groups, availableDays: [] } as unknown as Formula] });
  tableStore.getState().openSession("default-t1", 4);
  tableStore.getState().addLinesToTable("default-t1", [{ menuItemId: "x", name: "Plat", price: 10, quantity: 1 }]);
  cart().setDiscount({ type: "percent", value: 50 });
  openDialog();
  await press("T1 Occupée");
  await press(/^Envoyer en cuisine/);
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  const table = session("default-t1");
  // Each dish is rounded.
  expect(table && currentTableTotals(table).remainingToPay).toBeCloseTo(17.5, 1);
});

it.each([
  ["the same percentage", { type: "percent", value: 10 } as const, { type: "percent", value: 10 }],
  // 5 % of the 10 on the table, and 10 % of the 20.80 of the cart.
  ["another one", { type: "percent", value: 5 } as const, { type: "amount", value: 2.58 }],
])("joins the cart's discount to a table with %s", async (_, discount, expected) => {
  tableStore.getState().openSession("default-t1", 4);
  tableStore.getState().addLinesToTable("default-t1", [{ menuItemId: "x", name: "Plat", price: 10, quantity: 1 }]);
  tableStore.getState().setSessionDiscount("default-t1", discount);
  cart().setDiscount({ type: "percent", value: 10 });
  openDialog();
  await press("T1 Occupée");
  // An open table keeps its guests.
  expect(screen.queryByText("Couverts")).toBeNull();
  await press(/^Envoyer en cuisine/);
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(session("default-t1")).toMatchObject({ couverts: 4, discount: expected });
});

it("goes on with a table that another till has open, so that its guests get one bill", async () => {
  backEnd.knowAdditions();
  const terrace = {
    items: [
      { id: "soupe", menuItemId: "soupe-oignon", name: "Soupe", price: 8.9, quantity: 2, paidQuantity: 0, sent: true },
    ],
    openedAt: new Date().toISOString(),
    couverts: 4,
    orders: [],
    payments: [],
    tableId: "t10",
    visitId: "visit",
  };
  const open = {
    sessionId: "visit",
    joinedIds: [],
    tableId: "t10",
    tableName: "T10",
    revision: 1,
    status: "OPEN",
    covers: 4,
    openedAt: terrace.openedAt,
    orderIds: [],
    taken: 0,
    left: 17.8,
    session: terrace,
  };
  const told = await demoClient(backEnd, "lea", "terrace")("PUT", "/api/admin/table-holds", {
    deviceId: "terrace",
    tables: [open],
    closed: [],
    known: [],
    givenUp: [],
    received: [],
    revision: 0,
  });

  expect(told.status).toBe(200);
  openDialog();
  await userEvent.click(await screen.findByRole("button", { name: "T10 Occupée" }));
  expect(screen.queryByText("Couverts")).toBeNull();
  expect(screen.getByRole("status").textContent).toMatch(/^Ouverte sur l’autre caisse/);
  await press(/^Envoyer en cuisine/);
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(session("default-t10")).toMatchObject({
    visitId: "visit",
    couverts: 4,
    items: [
      { name: "Soupe", quantity: 2 },
      { name: "Frites maison", sent: true },
      { name: "Curry", sent: true },
    ],
  });
});

it("leaves a cart that is being paid by the time the table is here", async () => {
  openDialog();
  await press(/^T5/);
  const isSent = press(/^Envoyer en cuisine/);
  checkoutStore.setState({ dialog: "payment" });
  await isSent;
  await waitFor(() =>
    expect(screen.getByRole("button", { name: "Envoyer en cuisine sur T5" })).toHaveProperty("disabled", false),
  );
  expect([cart().items.length, session("default-t5")]).toEqual([2, undefined]);
  checkoutStore.setState({ dialog: null });
});

it("puts takeaway prices back to those of the table", async () => {
  cart().clear();
  const { setMode } = serviceModeStore.getState();
  setMode("TAKEAWAY");
  await catalogStore.getState().loadMenu({ silent: true });
  const cola = catalogStore.getState().menuItemById.get("cola");
  if (!cola) throw new Error("There is no cola");

  const { id: menuItemId, name, effectivePrice } = sellableProduct(cola);
  cart().addItem({ menuItemId, name, price: effectivePrice ?? 0 });
  expect(cart().items).toMatchObject([{ price: 3.5 }]);
  openDialog();
  await press(/^T6/);
  await press(/^Envoyer en cuisine/);
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(session("default-t6")?.items).toMatchObject([{ price: 4.2 }]);
  expect(orders().find(({ items }) => items[0]?.productId === "cola")).toMatchObject({
    total: 4.2,
    serviceMode: "DINE_IN",
  });
  expect(serviceModeStore.getState().mode).toBe("TAKEAWAY");
  setMode("DINE_IN");
});

it.each([
  ["in training", () => trainingModeStore.setState({ isTraining: true }), /^Mode formation/],
  [
    "with a combo in the cart",
    () => cart().addComboItem({ id: "menu", name: "Menu" }, [], 12),
    /^Les formules ne peuvent pas/,
  ],
])("moves nothing %s", async (_, prepare, reason) => {
  prepare();
  const { items } = cart();
  openDialog();
  await press(/^T5/);
  await press(/^Envoyer en cuisine/);
  await waitFor(() => expect(messages()).toEqual([expect.stringMatching(reason)]));
  expect(onClose).not.toHaveBeenCalled();
  expect(cart().items).toBe(items);
  expect(session("default-t5")).toBeUndefined();
});

it("lists tables as people count them, and remembers how they like to choose", async () => {
  const room = (id: string, order: number) => ({ id, name: id, order });
  const table = (name: string, roomId: string) =>
    ({ id: name, name, roomId, seats: 2, x: 0, y: 0, width: 110, height: 110, shape: "rect" }) as const;
  const listed = roomsWithTables(
    [room("terrasse", 2), room("salle", 1), room("vide", 0)],
    [table("T10", "terrasse"), table("T2", "terrasse"), table("1", "salle")],
  );

  expect(listed.map(({ room: { id }, tables }) => [id, ...tables.map(({ name }) => name)])).toEqual([
    ["salle", "1"],
    ["terrasse", "T2", "T10"],
  ]);
  openDialog();
  await press("Liste + plan");
  expect(localStorage.getItem("caisse_table_view_mode")).toBe("both");
});

it("opens the plan on the room of the chosen table", () => {
  const { tables, rooms, currentRoomId } = tableStore.getState();
  const far = {
    id: "far",
    name: "T99",
    roomId: "terrasse",
    seats: 2,
    x: 0,
    y: 0,
    width: 110,
    height: 110,
    shape: "rect",
  } as const;

  tableStore.setState({ rooms: [...rooms, { id: "terrasse", name: "Terrasse", order: 5 }], tables: [...tables, far] });
  const { container } = render(<TablePlanPicker selectedTableId="far" onPick={() => undefined} />);
  expect(within(container).getByRole("button", { name: "Terrasse" }).getAttribute("aria-pressed")).toBe("true");
  cleanup();
  tableStore.setState({ rooms, tables, currentRoomId });
});
