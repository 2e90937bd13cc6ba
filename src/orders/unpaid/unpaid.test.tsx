import { cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { getClient } from "@/core/http/client";
import { notifStore } from "@/core/notify/notifStore";
import { createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import { getDeviceId } from "@/core/session/device";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { ordersOf, saleOf } from "@/core/testing/tillWindow";
import { trainingModeStore } from "@/core/training/trainingMode";
import { formatMoney } from "@/i18n";
import * as drawer from "@/payments/collect/drawer";
import { createDeposit, depositsStore, getDeposits } from "@/payments/credits/deposits";
import { ApiError } from "../../../server/kernel/errors";
import { kinds } from "../../../server/model";
import { ordersStore } from "../ordersStore";
import { loadUnpaidOrders } from "./loadUnpaid";
import { customerCount, formatDaysAgo, maxDepositFor, parseDepositAmount } from "./unpaidFigures";
import { UnpaidOrdersTab } from "./UnpaidOrdersTab";

let backEnd: BackEnd;
let isForbidden = false;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async ({ url }) => {
        if (isForbidden && url.startsWith("/api/admin/orders?")) throw new ApiError(403, "FORBIDDEN", "Interdit");
      });
    },
  });
  backEnd.addMember("bistro", "ana@bistro.test");
});
beforeEach(() => signIn());
afterEach(() => {
  cleanup();
  backEnd.faults.dropAnswer = () => false;
});
afterAll(() => backEnd.dispose());

const owe = async (customerName: string, more: object = {}) =>
  (
    await createOrder({
      ...saleOf("bistro", "Menu"),
      paymentDeferred: true,
      deferReason: "Oubli",
      customerName,
      ...more,
    })
  ).order;
const press = async (name: string | RegExp) => void fireEvent.click(await screen.findByRole("button", { name }));
const panel = () => screen.findByRole("complementary", { name: "Details de la commande" });

it("takes a deposit, then collects what is left, tip included", async () => {
  const { id, displayOrderNumber } = await owe("Ana", { tip: 1 });
  render(<UnpaidOrdersTab />);
  fireEvent.click(await screen.findByText("Ana"));
  const field = await screen.findByRole("textbox", { name: "Montant de l'acompte" });
  // 4.50 and a tip of 1, less the cent that is always left to pay.
  expect(field).toHaveProperty("placeholder", `Jusqu'à ${formatMoney(5.49)}`);
  fireEvent.change(field, { target: { value: "5,50" } });
  screen.getByText("Le montant doit rester inférieur au reste dû.");
  expect(screen.getByRole("button", { name: "Encaisser" })).toHaveProperty("disabled", true);
  fireEvent.change(field, { target: { value: "2,5" } });
  await press("Encaisser");
  const order = await panel();
  await within(order).findByText(formatMoney(3));
  expect(within(order).getByRole("button", { name: /^Ticket restaurant/ })).toHaveProperty("disabled", true);

  await press("Espèces");
  await press("5 €");
  await press(/^Confirmer — rendu 2.00/);
  // The keypad that showed it has gone when the drawer opens.
  await waitFor(() =>
    expect(notifStore.getState().notifs.map(({ message }) => message)).toContain(
      `${formatMoney(2)} à rendre en espèces`,
    ),
  );
  // The receipt comes out first.
  await screen.findByText("Aucune commande à encaisser.", {}, { timeout: 10_000 });
  expect(screen.queryByRole("complementary")).toBeNull();
  expect(await ordersOf(backEnd, "bistro")).toMatchObject([{ id, paymentStatus: "SUCCEEDED", paymentMethod: "CASH" }]);
  await press("Réglés (1)");
  // By the number on the customer's receipt.
  within(screen.getByText("Ana").closest("tr") as HTMLElement).getByText(`#${displayOrderNumber}`);
});

it("asks for nothing that a colleague has taken on another till meanwhile", async () => {
  backEnd.knowAdditions();
  const { id } = await owe("Eva");
  const hear = async () => ordersStore.getState().onOrderUpdated(await fetchOrder(id));
  render(<UnpaidOrdersTab />);
  fireEvent.click(await screen.findByText("Eva"));
  await press("Espèces");
  await createDeposit(id, 3);
  await hear();
  // Five euros for what is left of 4.50.
  await screen.findByRole("button", { name: /^Confirmer — rendu 3.50/ });
  const settled = (await screen.findByRole("button", { name: /^Réglés \(/ })).textContent;
  within(screen.getByText("Eva").closest("tr") as HTMLElement).getByText(formatMoney(1.5));

  await startCounterPayment(id);
  await confirmCounterPayment(id, "CASH");
  await hear();
  await waitFor(() => expect(screen.queryByText("Eva")).toBeNull());
  await waitFor(() => expect(screen.getByRole("button", { name: /^Réglés \(/ }).textContent).not.toBe(settled));
  // Whoever has it open sees that it is paid.
  expect(within(await panel()).queryByRole("region", { name: "Acompte" })).toBeNull();
  expect(screen.queryByRole("button", { name: /^Confirmer/ })).toBeNull();
});

it("settles one debt after the other without asking for all of them again", async () => {
  const names = ["Lou", "Mia"];
  for (const name of names) await owe(name);
  render(<UnpaidOrdersTab />);
  await screen.findByText("Mia");
  const lists: string[] = [];
  // The line is there, and what was asked is noted.
  backEnd.faults.dropAnswer = ({ url }) => url.startsWith("/api/admin/orders?") && lists.push(url) === 0;

  for (const name of names) {
    fireEvent.click(screen.getByText(name));
    await press(/^TPE externe/);
    await waitFor(() => expect(screen.queryByText(name)).toBeNull());
  }

  // What follows the last payment has ended with its panel.
  await waitFor(() => expect(screen.queryByRole("complementary")).toBeNull());
  expect(lists).toEqual([]);
});

it("reminds nobody whose card is being charged at another till", async () => {
  backEnd.knowAdditions();
  const { id } = await owe("Zoé", { customerPhone: "0612345678" });
  render(<UnpaidOrdersTab />);
  await screen.findByRole("button", { name: "Relancer Zoé" });
  const charging = { deviceId: "other", since: new Date().toISOString() };
  const { orders } = kinds(backEnd.context.store);
  orders.patch("bistro", id, { charging });
  ordersStore.getState().onOrderUpdated(await fetchOrder(id));
  await within(screen.getByText("Zoé").closest("tr") as HTMLElement).findByText("Paiement en cours");
  expect(screen.queryByRole("button", { name: "Relancer Zoé" })).toBeNull();
  orders.patch("bistro", id, { status: "CANCELLED" });
});

it("counts what was paid at the order's open table", async () => {
  backEnd.knowAdditions();
  const { id } = await owe("Iris");
  const table = {
    sessionId: "visit",
    joinedIds: [],
    tableId: "t",
    tableName: "T 1",
    revision: 1,
    status: "OPEN",
    covers: 2,
    openedAt: new Date().toISOString(),
    orderIds: [id],
    taken: 3,
    left: 1.5,
    session: {},
  };

  await getClient().put("/api/admin/table-holds", {
    deviceId: getDeviceId(),
    tables: [table],
    closed: [],
    known: ["visit"],
    givenUp: [],
    received: [],
    revision: 0,
  });
  render(<UnpaidOrdersTab />);
  const row = (await screen.findByText("Iris")).closest("tr") as HTMLTableRowElement;
  expect([...row.querySelectorAll("td")].slice(4, 7).map(({ textContent }) => textContent)).toEqual(
    [4.5, 3, 1.5].map((amount) => formatMoney(amount)),
  );
  fireEvent.click(row);
  expect(within(await panel()).getByText("Reste dû").nextSibling?.textContent).toBe(formatMoney(1.5));
});

it("offers a deposit back only to who may refund, and opens the drawer for its cash each way", async () => {
  const openDrawer = vi.spyOn(drawer, "openDrawerForCash").mockImplementation(() => undefined);
  const { id } = await owe("Noé");
  render(<UnpaidOrdersTab />);
  fireEvent.click(await screen.findByText("Noé"));
  fireEvent.change(await screen.findByRole("textbox", { name: "Montant de l'acompte" }), { target: { value: "2" } });
  await press("Encaisser");
  await press(/^Rendre l'acompte/);
  await waitFor(() => expect(openDrawer).toHaveBeenCalledTimes(2));
  openDrawer.mockRestore();
  cleanup();
  await createDeposit(id, 2);
  const memberId = backEnd.addMember("bistro", "leo@bistro.test", "CASHIER");
  backEnd.context.sessions.accounts.patch("bistro", memberId, {
    overrides: { granted: ["process_payment", "view_history"], revoked: ["refund"] },
  });
  await signIn("leo@bistro.test");
  await permissionsStore.getState().load();
  render(<UnpaidOrdersTab />);
  fireEvent.click(await screen.findByText("Noé"));
  await screen.findByRole("region", { name: "Acompte" });
  expect(screen.queryByRole("button", { name: /^Rendre l'acompte/ })).toBeNull();
});

it("takes no more in meal vouchers than the cap, and the rest in cash", async () => {
  backEnd.knowAdditions();
  const { id } = await owe("Zoé", { items: [{ menuItemId: "custom-menu", name: "Menu", price: 40, quantity: 1 }] });
  await expect(startCounterPayment(id).then(() => confirmCounterPayment(id, "MEAL_VOUCHER"))).rejects.toMatchObject({
    response: { data: { code: "MEAL_VOUCHER_CAP" } },
  });
  render(<UnpaidOrdersTab />);
  fireEvent.click(await screen.findByText("Zoé"));
  await press(/^Ticket restaurant/);
  await screen.findByText(/doit etre regle par un autre moyen/);
  // No card is charged from here, whatever the terminal does.
  expect(screen.queryByText(/TPE indisponible/)).toBeNull();
  await press(/^Complement en especes/);
  const legs = () =>
    kinds(backEnd.context.store)
      .payments.list("bistro", { state: id })
      .map(({ method, amount }) => [method, amount])
      .sort();

  await waitFor(() =>
    expect(legs()).toEqual([
      ["CASH", 15],
      ["MEAL_VOUCHER", 25],
    ]),
  );
});

it("makes nothing real while somebody practises", async () => {
  const { id } = await owe("Max");
  render(<UnpaidOrdersTab />);
  fireEvent.click(await screen.findByText("Max"));
  trainingModeStore.setState({ isTraining: true });
  fireEvent.change(await screen.findByRole("textbox", { name: "Montant de l'acompte" }), { target: { value: "2" } });
  const writes: string[] = [];
  backEnd.faults.dropAnswer = ({ method, url }) =>
    method !== "GET" && !url.endsWith("client-errors") && writes.push(url) > 0;
  await press("Encaisser");
  await press(/^TPE externe/);
  await ordersStore.getState().cancelOrder(id);
  await ordersStore.getState().rejectOrder(id);
  trainingModeStore.setState({ isTraining: false });
  expect(writes).toEqual([]);
  expect((await ordersOf(backEnd, "bistro")).find((order) => order.id === id)).toMatchObject({
    status: "PENDING",
    paymentStatus: "PENDING",
  });
});

it("does not collect an order whose deposit it could not ask for", async () => {
  await owe("Bob");
  backEnd.faults.dropAnswer = ({ url }) => url.startsWith("/api/admin/cash/deposits");
  render(<UnpaidOrdersTab />);
  fireEvent.click(await screen.findByText("Bob"));
  await screen.findByText(/^Acompte inconnu/);
  expect(screen.queryByText("Encaisser par :")).toBeNull();
  backEnd.faults.dropAnswer = () => false;
  await press("Reessayer");
  await screen.findByText("Encaisser par :");
});

it("does not call a deposit impossible that the server may have booked", async () => {
  const { id } = await owe("Ida");
  render(<UnpaidOrdersTab />);
  fireEvent.click(await screen.findByText("Ida"));
  fireEvent.change(await screen.findByRole("textbox", { name: "Montant de l'acompte" }), { target: { value: "2" } });
  notifStore.setState({ notifs: [] });
  let isSent = false;
  backEnd.faults.dropAnswer = ({ method, url }) =>
    url.startsWith("/api/admin/cash/deposits") && (isSent ||= method === "POST");
  await press("Encaisser");
  await waitFor(() =>
    expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([
      "Le serveur n'a pas répondu : vérifiez le résultat avant de recommencer.",
    ]),
  );
  backEnd.faults.dropAnswer = () => false;
  expect(await getDeposits([id])).toEqual({ [id]: 2 });
});

it("does not take a list that did not come for an empty one", async () => {
  await owe("Cléo");
  isForbidden = true;
  render(<UnpaidOrdersTab />);
  await screen.findByText("Erreur de chargement des impayés");
  expect(screen.queryByText("Aucune commande à encaisser.")).toBeNull();
  isForbidden = false;
  await press("Reessayer");
  await screen.findByText("Cléo");
});

it("says in an outage that it knows some of the debts, and sums up none", async () => {
  await owe("Zoé");
  const { unmount } = render(<UnpaidOrdersTab />);
  await screen.findByText("Zoé");
  unmount();
  backEnd.faults.dropAnswer = () => true;
  render(<UnpaidOrdersTab />);
  await screen.findByText("Zoé");
  screen.getByText(/dernières commandes vues sur cette caisse/);
  expect(screen.getByText("Reste à encaisser").parentElement?.textContent).toBe("Reste à encaisser—indisponible");
  screen.getByRole("button", { name: "À régler" });
});

it("offers to remind only whom somebody can write to", async () => {
  const { orders } = kinds(backEnd.context.store);
  for (const { id } of orders.list("bistro")) orders.remove("bistro", id);
  await owe("Nom seul");
  const { unmount } = render(<UnpaidOrdersTab />);
  await screen.findByText(/^Personne à relancer/);
  expect(screen.queryByRole("button", { name: /^Relancer/ })).toBeNull();
  unmount();
  await owe("Joignable", { customerPhone: "0612345678" });
  render(<UnpaidOrdersTab />);
  await screen.findByRole("button", { name: "Relancer tout" });
  expect(screen.getAllByRole("button", { name: /^Relancer/ })).toHaveLength(2);
});

it("asks for the deposits of any number of orders, and keeps what is unknown apart from zero", async () => {
  const ids = Array.from({ length: 450 }, (_, index) => `order-${index}`);
  let asked = 0;
  backEnd.faults.dropAnswer = ({ url }) => url.startsWith("/api/admin/cash/deposits") && (asked += 1) === 2;
  depositsStore.setState({}, true);
  // Card by card, as a screen asks.
  await Promise.allSettled(ids.map((id) => getDeposits([id])));
  await vi.waitFor(() => expect(asked).toBe(3));
  const deposits = Object.values(depositsStore.getState());
  // One answer was lost: of 200 orders, or of the last 50.
  expect([250, 400]).toContain(deposits.length);
  expect(deposits.every((amount) => amount === 0)).toBe(true);
});

it("finds every unpaid order page by page, the oldest first", async () => {
  const made: string[] = [];
  for (let index = 0; index < 101; index += 1) made.push((await owe(`Client ${index}`)).id);
  const found = (await loadUnpaidOrders()).orders.map(({ id }) => id);
  expect(found.filter((id) => made.includes(id))).toEqual(made);
});

it("reads amounts and days as people write and count them", () => {
  expect(["12,5", " 12.5 ", "1,2,3", "abc", "0", "-3", ""].map(parseDepositAmount)).toEqual([
    12.5,
    12.5,
    undefined,
    undefined,
    undefined,
    undefined,
    undefined,
  ]);
  expect([20, 0.01, 0].map(maxDepositFor)).toEqual([19.99, 0, 0]);
  const now = new Date("2026-03-10T12:00:00Z");
  expect(
    [23, 47, 72].map((hours) => formatDaysAgo(new Date(now.getTime() - hours * 3_600_000).toISOString(), now)),
  ).toEqual(["Aujourd’hui", "Hier", "Il y a 3 jours"]);
  const order = (id: string, customerId: string | null, customerName: string | null) =>
    ({ id, customerId, customerName }) as never;

  expect(
    customerCount([
      order("1", "a", "Ana"),
      order("2", "a", "Ana B."),
      order("3", null, "Bob"),
      order("4", null, "Bob"),
    ]),
  ).toBe(2);
});
