import { cleanup, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter, Route, Routes, useLocation } from "react-router";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { notifStore } from "@/core/notify/notifStore";
import { createOrder } from "@/core/orders/service/orderService";
import { tableNote } from "@/core/orders/texts/tableNote";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { trainingModeStore } from "@/core/training/trainingMode";
import { formulasStore } from "@/pricing/formulasStore";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { catalogStore } from "@/register/catalog/catalogStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { floorPlan } from "@/tables/floor/floorPlan";
import { buildTablePaymentRecord } from "@/tables/rules/paymentRecords";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { COMPTOIR } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { demoClient } from "../../../server/testing/demoClient";
import { TableBillsPage } from "./TableBillsPage";
import { buildTablesToCollect } from "./tablesToCollect";

let backEnd: BackEnd;
/** An order whose payment the server cannot book. */
let broken = "";
const LIST = "/api/admin/table-bills";
const CONFIRM = "/api/payments/counter/confirm";
/** What somebody else does as such a call reaches the server. */
let meanwhile: { url: string; act: () => Promise<unknown> } | undefined;
let listsRead = 0;
/**
 * So much less than its orders cost is left of a bill by the server's list: it may count a tip or a discount otherwise.
 */
let miscounted = 0;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async ({ url, body }) => {
        if (broken && url === CONFIRM && JSON.stringify(body).includes(broken))
          throw Object.assign(new Error("no"), { statusCode: 400 });

        if (url.startsWith(LIST)) listsRead += 1;
        if (!meanwhile || !url.startsWith(meanwhile.url)) return;

        const { act } = meanwhile;
        meanwhile = undefined;
        await act();
      });
      app.addHook("onSend", async ({ method, url }, _reply, answer: unknown) => {
        if (miscounted === 0 || method !== "GET" || !url.startsWith(LIST)) return answer;

        return String(answer).replace(
          /"remainingAmount":([\d.]+)/g,
          (_field, amount) => `"remainingAmount":${Number(amount) - miscounted}`,
        );
      });
    },
  });
});
afterAll(() => backEnd.dispose());

const messages = () => notifStore.getState().notifs.map(({ message }) => message);
let keys = 0;

/** A bill of the waiters' app with so many orders more. */
async function requestBill(
  table: object,
  orders: number,
  { dishes = ["frites"], ...terms }: { dishes?: readonly string[]; discount?: object } = {},
): Promise<string[]> {
  const waiter = demoClient(backEnd, "lea");
  const { id } = (await waiter("POST", "/api/waiter/bills", { covers: 2, ...table })).body.data.bill;
  const ids: string[] = [];

  for (let number = 0; number < orders; number += 1) {
    ids.push(
      (
        await waiter("POST", `/api/waiter/bills/${id}/orders`, {
          items: dishes.map((productId) => ({ productId, quantity: 1 })),
          idempotencyKey: `bill-${(keys += 1)}`,
        })
      ).body.order.id,
    );
  }

  if (terms.discount) await demoClient(backEnd)("PATCH", `/api/waiter/bills/${id}`, terms);
  await waiter("POST", `/api/admin/table-bills/${id}/request`, {});
  return ids;
}

beforeEach(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  const { sessions } = backEnd.context;
  const account = sessions.accounts.get(COMPTOIR.id, "claire");
  authStore
    .getState()
    .setAuth(
      sessions.open(COMPTOIR.id, account),
      { id: "claire", email: account.email, name: "Claire", role: "ADMIN", restaurantId: COMPTOIR.id },
      "",
    );
  businessStore.getState().applyFeaturesUpdate({ sharedFloorPlan: true });
  await floorPlan.loadFloorPlanFromBackend();
  tableStore.setState({ sessions: {} });
  notifStore.setState({ notifs: [] });
});
afterEach(() => {
  cleanup();
  broken = "";
  miscounted = 0;
  trainingModeStore.setState({ isTraining: false });
});

const Address = () => <output>{useLocation().pathname}</output>;
const open = () =>
  render(
    <MemoryRouter initialEntries={["/tables/bills"]}>
      <Routes>
        <Route path="/tables/bills" element={<TableBillsPage />} />
        <Route path="*" element={<Address />} />
      </Routes>
    </MemoryRouter>,
  );

it("pays a bill of which no plan has the table, and only what is left of it after a refusal", async () => {
  const orderIds = await requestBill({ tableName: "Péniche" }, 3);
  const paid = () =>
    orderIds.map((id) => kinds(backEnd.context.store).orders.get(COMPTOIR.id, id).paymentStatus === "SUCCEEDED");

  open();
  const card = within(await screen.findByRole("article", { name: "Addition Péniche" }));
  await userEvent.click(card.getByRole("button", { name: "Encaisser" }));
  trainingModeStore.setState({ isTraining: true });
  await userEvent.click(card.getByRole("button", { name: "Espèces" }));
  await waitFor(() => expect(messages()).toEqual([expect.stringMatching(/^Mode formation/)]));
  trainingModeStore.setState({ isTraining: false });

  broken = orderIds[1] ?? "";
  await waitFor(() => expect(card.getByRole("button", { name: "Espèces" }).hasAttribute("disabled")).toBe(false));
  await userEvent.click(card.getByRole("button", { name: "Espèces" }));
  await waitFor(() =>
    expect(messages()).toContain("Péniche : encaissement interrompu, 2 commande(s) restent à encaisser."),
  );
  expect(paid()).toEqual([true, false, false]);
  broken = "";
  await waitFor(() => expect(card.getByRole("button", { name: "Espèces" }).hasAttribute("disabled")).toBe(false));
  const shell = openInShell();
  onTestFinished(shell.close);
  deviceSettingsStore.getState().setPrinters(COUNTER, KITCHEN);
  await userEvent.click(card.getByRole("button", { name: "Espèces" }));
  await screen.findByText("Aucune table à encaisser");
  expect(paid()).toEqual([true, true, true]);
  // For two orders.
  await waitFor(() =>
    expect(shell.tickets(COUNTER)).toEqual([
      "[tiroir-caisse ouvert]\n",
      expect.stringContaining("Commandes : 1, 2, 3"),
    ]),
  );
});

it("offers no meal vouchers where the till takes none", async () => {
  await requestBill({ tableName: "Quai" }, 1);
  deviceSettingsStore.setState({ paymentMethods: { cash: true, card: true, mealVoucher: false, creditNote: true } });
  open();
  const card = within(await screen.findByRole("article", { name: "Addition Quai" }));
  await userEvent.click(card.getByRole("button", { name: "Encaisser" }));
  expect((await card.findAllByRole("button")).map(({ textContent }) => textContent)).toEqual([
    "Espèces",
    "Carte (TPE externe)",
    "Annuler",
  ]);
  deviceSettingsStore.setState({ paymentMethods: { cash: true, card: true, mealVoucher: true, creditNote: true } });
  await card.findByRole("button", { name: "Ticket resto" });
  await userEvent.click(card.getByRole("button", { name: "Espèces" }));
  await screen.findByText("Aucune table à encaisser");
});

it.each([
  // The list has what the orders cost: the discount comes off when the bill is opened.
  { additions: false, listed: "9,80 €" },
  { additions: true, listed: "7,80 €" },
])(
  "asks for a bill without a table what it costs with its discount (additions: $additions)",
  async ({ additions, listed }) => {
    if (additions) backEnd.knowAdditions();
    const orderIds = await requestBill({ tableName: "Barge" }, 2);
    const owner = demoClient(backEnd);
    const [bill] = (await owner("GET", "/api/admin/table-bills")).body.data.bills.filter(
      ({ tableName }: { tableName: string }) => tableName === "Barge",
    );

    await owner("PATCH", `/api/waiter/bills/${bill.id}`, { discount: { type: "amount", value: 2 } });
    open();
    const card = within(await screen.findByRole("article", { name: "Addition Barge" }));
    expect(card.getByText(listed)).toBeTruthy();
    await userEvent.click(card.getByRole("button", { name: "Encaisser" }));
    await waitFor(() => expect(card.getByText(/Moyen de paiement pour/).textContent).toContain("7,80"));
    await userEvent.click(card.getByRole("button", { name: "Espèces" }));
    await screen.findByText("Aucune table à encaisser");
    const taken = kinds(backEnd.context.store)
      .payments.list(COMPTOIR.id)
      .filter(({ orderId }) => orderIds.includes(orderId));

    expect(Math.round(taken.reduce((sum, { amount }) => sum + amount, 0) * 100)).toBe(780);
  },
);

it("asks for what a waiter sends while the guests are paying, and takes no money that a colleague has taken", async () => {
  await requestBill({ tableName: "Ponton" }, 1);
  listsRead = 0;
  open();
  const card = () => within(screen.getByRole("article", { name: "Addition Ponton" }));

  const press = async (name: string) => {
    await waitFor(() => expect(card().getByRole("button", { name }).hasAttribute("disabled")).toBe(false));
    await userEvent.click(card().getByRole("button", { name }));
  };

  const isAsked = (sum: string) =>
    waitFor(() => expect(card().getByText(/Moyen de paiement pour/).textContent).toContain(sum));

  await screen.findByRole("article", { name: "Addition Ponton" });
  await press("Encaisser");
  await isAsked("4,90");
  // To open the screen, to price the bill, and to show its price.
  await waitFor(() => expect(listsRead).toBe(3));
  meanwhile = { url: LIST, act: () => requestBill({ tableName: "Ponton" }, 1) };
  await press("Espèces");
  await waitFor(() =>
    expect(messages()).toContain("Le montant a changé : 9,80 € au lieu de 4,90 €. Rien n’a été encaissé."),
  );

  await isAsked("9,80");
  meanwhile = { url: CONFIRM, act: () => requestBill({ tableName: "Ponton" }, 1) };
  await press("Espèces");
  await waitFor(() => expect(messages()).toContain("Ponton encaissée"));
  await press("Encaisser");
  await isAsked("4,90");

  const [bill] = (await demoClient(backEnd)("GET", LIST)).body.data.bills.filter(
    ({ tableName }: { tableName: string }) => tableName === "Ponton",
  );

  meanwhile = {
    url: CONFIRM,
    act: () => demoClient(backEnd)("POST", CONFIRM, { orderId: bill.orders.at(-1).id, paymentMethod: "CASH" }),
  };
  notifStore.setState({ notifs: [] });
  await press("Espèces");
  await waitFor(() =>
    expect(messages()).toContain(
      "Ponton vient d’être encaissée sur une autre caisse. Pris ici : 0,00 €. Rendez le reste au client.",
    ),
  );
  expect(messages()).not.toContain("Ponton encaissée");
  await screen.findByText("Aucune table à encaisser");
});

it("asks for what the orders cost, whatever the server's list says is left of them", async () => {
  miscounted = 1.5;
  await requestBill({ tableName: "Jetée" }, 2);
  open();
  const card = within(await screen.findByRole("article", { name: "Addition Jetée" }));

  const press = async (name: string) => {
    await waitFor(() => expect(card.getByRole("button", { name }).hasAttribute("disabled")).toBe(false));
    await userEvent.click(card.getByRole("button", { name }));
  };

  const isAsked = (sum: string) =>
    waitFor(() => expect(card.getByText(/Moyen de paiement pour/).textContent).toContain(sum));

  await press("Encaisser");
  await isAsked("9,80");
  meanwhile = { url: LIST, act: () => requestBill({ tableName: "Jetée" }, 1) };
  await press("Espèces");
  await isAsked("14,70");
  await press("Espèces");
  await waitFor(() => expect(messages()).toContain("Jetée encaissée"));
  await screen.findByText("Aucune table à encaisser");
});

it("asks for the price of a formula where that is less than the waiter's discount leaves", async () => {
  const { formulas, orders } = kinds(backEnd.context.store);
  formulas.patch(COMPTOIR.id, "menu-enfant", { stackable: false });
  onTestFinished(() => void formulas.patch(COMPTOIR.id, "menu-enfant", { stackable: true }));
  await formulasStore.getState().load();
  const dishes = ["steak-enfant", "sirop-enfant", "glace-enfant"];
  const discount = { type: "percent", value: 10 };
  const [orderId = ""] = await requestBill({ tableName: "Ponton" }, 1, { dishes, discount });
  open();
  const card = within(await screen.findByRole("article", { name: "Addition Ponton" }));
  await userEvent.click(card.getByRole("button", { name: "Encaisser" }));
  await waitFor(() => expect(card.getByText(/Moyen de paiement pour/).textContent).toContain("10,90"));
  await userEvent.click(card.getByRole("button", { name: "Espèces" }));
  await waitFor(() => expect(messages()).toContain("Ponton encaissée"));
  expect(orders.get(COMPTOIR.id, orderId)).toMatchObject({ paymentStatus: "SUCCEEDED", total: 10.9 });
});

it("leaves a waiter's guests their deal once one order of it is paid at the counter", async () => {
  await Promise.all([formulasStore.getState().load(), catalogStore.getState().loadMenu()]);
  // Four beers cost what three do.
  const orderIds = await requestBill({ tableName: "Digue" }, 2, { dishes: ["blonde", "blonde"] });
  const { orders } = kinds(backEnd.context.store);
  const totals = () => orderIds.map((id) => orders.get(COMPTOIR.id, id).total);

  const isAsked = async (sum: string) => {
    cleanup();
    open();
    const card = within(await screen.findByRole("article", { name: "Addition Digue" }));
    await userEvent.click(card.getByRole("button", { name: "Encaisser" }));
    await waitFor(() => expect(card.getByText(/Moyen de paiement pour/).textContent).toContain(sum));
  };

  await isAsked("12,00");
  expect(totals()).toEqual([8, 4]);
  const counter = demoClient(backEnd);
  await counter("POST", "/api/payments/counter", { orderId: orderIds[0] });
  await counter("POST", CONFIRM, { orderId: orderIds[0], paymentMethod: "CASH", deviceId: "counter" });
  await isAsked("4,00");
  await userEvent.click(screen.getByRole("button", { name: "Espèces" }));
  await waitFor(() => expect(messages()).toContain("Digue encaissée"));
  expect(totals()).toEqual([8, 4]);
});

it("counts on for the next table when the payment of the one before ends", async () => {
  for (const table of ["Quai 1", "Quai 2"]) {
    const { order } = await createOrder({
      restaurantId: COMPTOIR.id,
      items: [{ menuItemId: "curry", quantity: 1 }],
      kitchenNote: tableNote(table, "sans sel"),
    });

    await createOrder({
      restaurantId: COMPTOIR.id,
      items: [{ menuItemId: "expresso", quantity: 1 }],
      kitchenNote: tableNote(table, "sans sel", [getDisplayOrderNumber(order)]),
    });
  }

  let goOn = () => {};
  meanwhile = { url: CONFIRM, act: () => new Promise<void>((resolve) => (goOn = resolve)) };
  open();
  const collect = async (table: string) =>
    userEvent.click(within(await screen.findByRole("article", { name: new RegExp(table) })).getByRole("button"));

  await collect("Quai 1");
  await userEvent.click(screen.getByRole("button", { name: "TPE externe" }));
  await waitFor(() => expect(meanwhile).toBeUndefined());
  await collect("Quai 2");
  await userEvent.click(screen.getByRole("button", { name: "Espèces" }));
  goOn();
  await waitFor(() => expect(messages()).toContain("Paiement confirme"));
  await waitFor(() => expect(screen.queryByRole("article", { name: /Quai 1/ })).toBeNull());
  await userEvent.click(screen.getByRole("button", { name: /^Confirmer/ }));
  await screen.findByText("Aucune table à encaisser");
});

it("takes a bill onto its table, and pays it there", async () => {
  await requestBill({ tableId: "table-t4" }, 1);
  open();
  await userEvent.click(await screen.findByRole("button", { name: "Encaisser" }));
  expect(screen.getByRole("status").textContent).toBe("/tables/table-t4");
  expect(tableStore.getState().sessions["table-t4"]).toMatchObject({
    billRequestedAt: expect.any(String),
    items: [{ sent: true }],
  });
  cleanup();
  open();
  expect(await screen.findByRole("article", { name: "Table T4" })).toBeTruthy();
  await userEvent.click(screen.getByRole("button", { name: "Grille" }));
  expect(localStorage.getItem("caisse_collect_view")).toBe("grid");
});

it("lists who asked for the bill first, then who sits longest, and nobody who has paid", () => {
  const table = (id: string) =>
    ({ id, name: id, seats: 2, roomId: "r", x: 0, y: 0, width: 1, height: 1, shape: "rect" }) as const;
  const session = (fields: Partial<TableSession>, paidQuantity = 0): TableSession => ({
    tableId: "",
    couverts: 2,
    openedAt: "2026-03-02T20:00:00Z",
    orders: [],
    payments: [],
    items: [{ id: "l", menuItemId: "x", name: "x", price: 10, quantity: 1, paidQuantity, sent: true }],
    ...fields,
  });
  const sessions = {
    late: session({ billRequestedAt: "2026-03-02T20:30:00Z" }),
    early: session({ openedAt: "2026-03-02T19:00:00Z" }),
    settledByAmount: session({
      payments: [buildTablePaymentRecord({ legs: [{ method: "CASH", amount: 10 }] })],
      openedAt: "2026-03-02T19:30:00Z",
    }),
    paid: session({}, 1),
  };
  const rows = buildTablesToCollect(["paid", "settledByAmount", "early", "late", "free"].map(table), sessions);
  expect(rows.map(({ tableId, remaining }) => [tableId, remaining])).toEqual([
    ["late", 10],
    ["early", 10],
    ["settledByAmount", 0],
  ]);
});
