import { act, cleanup, fireEvent, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import type { ReactNode } from "react";
import { Link, MemoryRouter, Route, Routes } from "react-router";
import { afterAll, afterEach, beforeAll, expect, it, onTestFinished, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { goOnWithAll } from "@/core/connection/networkRecovery";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { fetchOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import { DEFAULT_ROLE_PERMISSIONS } from "@/core/permissions/catalogue";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { getDeviceId } from "@/core/session/device";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { sendTableItemsToKitchen } from "@/kitchen/table/sendTableItems";
import { ordersStore } from "@/orders/ordersStore";
import { sendUnsentMoney } from "@/payments/closing/unsentMoney";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { floorPlan } from "@/tables/floor/floorPlan";
import { buildTablePaymentRecord } from "@/tables/rules/paymentRecords";
import { tableStore } from "@/tables/store/tableStore";
import { reconcileTableBills } from "@/tables/sync/reconcileBills";
import { startTableStatusSync } from "@/tables/sync/tableStatusSync";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { demoClient } from "../../../server/testing/demoClient";
import { readTableBill } from "../settlement/service/tableBillStore";
import { TableSessionPage } from "./TableSessionPage";

const TABLE = "table-5";

let backEnd: BackEnd;
/** Payments wait for it. */
let line: Promise<unknown> | undefined;
beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("onSend", async ({ url }) => {
        if (url.startsWith("/api/payments")) await line;
      });
    },
  });
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
  await businessStore.getState().loadConfig();
  await floorPlan.loadFloorPlanFromBackend();
});
afterEach(cleanup);
afterAll(() => backEnd.dispose());

const open = (beside?: ReactNode) =>
  render(
    <MemoryRouter initialEntries={[`/tables/${TABLE}`]}>
      {beside}
      <Routes>
        <Route path="/tables/:tableId" element={<TableSessionPage />} />
        <Route path="/tables" element="the floor plan" />
      </Routes>
    </MemoryRouter>,
  );

/** Presses a button once it can be pressed. */
const press = async (name: string | RegExp) => {
  const button = await vi.waitFor(() => {
    const last = screen.queryAllByRole<HTMLButtonElement>("button", { name }).at(-1);
    if (!last || last.disabled) throw new Error(`${name} cannot be pressed`);
    return last;
  }, 20_000);

  await userEvent.click(button);
};

it("lets other customers be served while a table's cash waits for the server, and books it once afterwards", async () => {
  const { openSession, addLinesToTable } = tableStore.getState();
  openSession(TABLE, 2);
  const items = addLinesToTable(TABLE, [{ menuItemId: "custom-16", name: "Planche", price: 16, quantity: 1 }]);
  await sendTableItemsToKitchen({ tableId: TABLE, tableName: "5", restaurantId: COMPTOIR.id, items });
  const shell = openInShell();
  onTestFinished(shell.close);
  deviceSettingsStore.getState().setPrinters(COUNTER, KITCHEN);
  open();
  await press("Appeler l'addition");
  await press("Tout sélectionner");
  await press(/^Espèces/);
  backEnd.faults.dropAnswer = () => true;
  await press("Valider le paiement espèces");
  await screen.findByText("Valider sa part");
  // Its change is given now.
  await vi.waitFor(() => expect(shell.tickets(COUNTER)).toEqual(["[tiroir-caisse ouvert]\n"]), 10_000);
  await press("Fermer");
  await screen.findByText("the floor plan");
  cleanup();

  // The drawer is not closed without a word that it is missing.
  expect(await sendUnsentMoney()).toBe(1);
  // Whoever comes back to the table finds what was given, and is not asked for it again.
  backEnd.faults.dropAnswer = () => false;
  open();
  await press("Valider sa part");
  await screen.findByText("the floor plan");
  expect(await sendUnsentMoney()).toBe(0);
  const { payments } = kinds(backEnd.context.store);
  expect(payments.list(COMPTOIR.id).map(({ method, amount }) => [method, amount])).toEqual([["CASH", 16]]);
});

it("books nothing after an outage, and says nothing of it, where the guests have not paid after all", async () => {
  const { openSession, addLinesToTable, closeSession } = tableStore.getState();
  openSession(TABLE, 2);
  const items = addLinesToTable(TABLE, [{ menuItemId: "custom-16", name: "Planche", price: 16, quantity: 1 }]);
  await sendTableItemsToKitchen({ tableId: TABLE, tableName: "5", restaurantId: COMPTOIR.id, items });
  notifStore.setState({ notifs: [] });
  open();
  await press("Appeler l'addition");
  await press("Tout sélectionner");
  backEnd.faults.dropAnswer = () => true;
  await press(/^TPE externe/);
  const counted = /^Table 5 : Serveur injoignable : 16,00\s€ comptent comme reçus.* « Annuler cette part »\.$/;
  const told = () => notifStore.getState().notifs.map(({ message }) => message);
  await vi.waitFor(() => expect(told()).toContainEqual(expect.stringMatching(counted)), 20_000);
  await press("Annuler cette part");
  await vi.waitFor(() => expect(told()).not.toContainEqual(expect.stringMatching(counted)));
  backEnd.faults.dropAnswer = () => false;
  await goOnWithAll();
  expect(tableStore.getState().sessions[TABLE]?.payments).toEqual([]);
  closeSession(TABLE);
});

it("stays at the next table when the one before is cancelled at last", async () => {
  const { openSession, addLinesToTable, closeSession, tables } = tableStore.getState();
  const next = tables.find(({ id }) => id !== TABLE)?.id ?? expect.unreachable();
  for (const id of [TABLE, next]) openSession(id, 2);
  const items = addLinesToTable(TABLE, [{ menuItemId: "custom-16", name: "Planche", price: 16, quantity: 1 }]);
  await sendTableItemsToKitchen({ tableId: TABLE, tableName: "5", restaurantId: COMPTOIR.id, items });
  open(<Link to={`/tables/${next}`}>The next table</Link>);
  await press("Fermer la table");
  await press(/^Rien n’a été servi/);
  const cancel = await screen.findByRole("button", { name: "Annuler la table" });
  fireEvent.click(cancel);
  fireEvent.click(screen.getByText("The next table"));
  expect(tableStore.getState().sessions[TABLE]).toBeDefined();
  await vi.waitFor(() => expect(tableStore.getState().sessions[TABLE]).toBeUndefined(), 10_000);
  await new Promise((resolve) => setTimeout(resolve));
  expect(screen.queryByText("the floor plan")).toBeNull();
  closeSession(next);
});

it("books what another window took of a share, and gives nothing back that is being booked", async () => {
  const { openSession, addLinesToTable, changeGuestPart } = tableStore.getState();
  const { payments } = kinds(backEnd.context.store);
  const before = payments.list(COMPTOIR.id).length;
  openSession(TABLE, 2);
  const items = addLinesToTable(TABLE, [
    { menuItemId: "custom-8", name: "Soupe", price: 8, quantity: 1 },
    { menuItemId: "custom-9", name: "Terrine", price: 9, quantity: 1 },
  ]);

  await sendTableItemsToKitchen({ tableId: TABLE, tableName: "5", restaurantId: COMPTOIR.id, items });
  open();
  await press("Appeler l'addition");
  await press(/Terrine/);
  // The other window has the soup's guest.
  act(() =>
    changeGuestPart(TABLE, () => ({ units: { [items[0]?.id ?? ""]: 1 }, legs: [{ method: "CASH", amount: 5 }] })),
  );
  await screen.findByText("Reste pour cette personne");
  await press(/^TPE externe/);
  await vi.waitFor(() =>
    expect(tableStore.getState().sessions[TABLE]?.payments.flatMap(({ legs }) => legs)).toEqual([
      { method: "CASH", amount: 5 },
      { method: "COUNTER", amount: 3 },
    ]),
  );
  // It would ask for what the card has paid again.
  await screen.findByText("À payer ici, pas au comptoir");

  // The next guest's turn begins once the first one's payment has ended.
  await vi.waitFor(async () => {
    await press("Tout sélectionner");
    expect(screen.getByText("Effacer").className).not.toContain("invisible");
  });
  await press(/^Paiement mixte/);
  await userEvent.type(screen.getByLabelText("Montant en espèces"), "{Control>}a{/Control}4");
  await press(/^Encaisser 4/);
  await press("Valider le paiement espèces");
  let answer = () => {};
  line = new Promise<void>((resolve) => {
    answer = resolve;
  });
  await press(/^TPE externe/);
  const abandon = await screen.findByRole<HTMLButtonElement>("button", { name: "Annuler cette part" });
  expect(abandon.disabled).toBe(true);
  await userEvent.keyboard("{Escape}");
  expect(tableStore.getState().sessions[TABLE]?.guestPart?.legs).toHaveLength(2);
  answer();
  await screen.findByText("the floor plan");
  expect(
    payments
      .list(COMPTOIR.id)
      .slice(before)
      .reduce((sum, { amount }) => sum + amount, 0),
  ).toBe(17);
});

it("counts what a guest gives in two ways once, though somebody orders while it is booked", async () => {
  const { openSession, addLinesToTable } = tableStore.getState();
  openSession(TABLE, 2);
  const items = addLinesToTable(TABLE, [{ menuItemId: "custom-8", name: "Soupe", price: 8, quantity: 1 }]);
  await sendTableItemsToKitchen({ tableId: TABLE, tableName: "5", restaurantId: COMPTOIR.id, items });
  open();
  await press("Appeler l'addition");
  await press(/^Partager par montant/);
  await press(/Soupe/);
  const amount = await screen.findByDisplayValue("8.00");
  await userEvent.clear(amount);
  await userEvent.type(amount, "3");
  await press(/^Espèces/);
  let answer = () => {};
  line = new Promise<void>((resolve) => {
    answer = resolve;
  });
  await press(/^TPE externe/);
  await vi.waitFor(() => expect(tableStore.getState().sessions[TABLE]?.guestPart?.legs).toHaveLength(2));
  act(() => void addLinesToTable(TABLE, [{ menuItemId: "custom-4", name: "Café", price: 4, quantity: 1 }]));
  answer();
  // The table owes more than this guest was to pay: their money is on the bill, and pays for what they had.
  await press("Valider sa part");
  await vi.waitFor(() =>
    expect(tableStore.getState().sessions[TABLE]?.payments.flatMap(({ legs }) => legs)).toEqual([
      { method: "CASH", amount: 3 },
      { method: "COUNTER", amount: 5 },
    ]),
  );
  expect(tableStore.getState().sessions[TABLE]?.guestPart).toBeUndefined();
});

it("names all of an amount that is given when a part of the table was paid at the counter", async () => {
  const { openSession, addLinesToTable, closeSession, setSessionDiscount } = tableStore.getState();
  closeSession(TABLE);
  openSession(TABLE, 2);

  for (const [name, price] of [
    ["Planche", 16],
    ["Terrine", 9],
  ] as const) {
    const items = addLinesToTable(TABLE, [{ menuItemId: `custom-${price}`, name, price, quantity: 1 }]);
    await sendTableItemsToKitchen({ tableId: TABLE, tableName: "5", restaurantId: COMPTOIR.id, items });
  }

  const orderId = tableStore.getState().sessions[TABLE]?.orders[0]?.id ?? "";
  const counter = demoClient(backEnd);
  await counter("POST", "/api/payments/counter", { orderId });
  await counter("POST", "/api/payments/counter/confirm", { orderId, paymentMethod: "CASH", deviceId: "counter" });
  await readTableBill(TABLE);
  setSessionDiscount(TABLE, { type: "amount", value: 5 });
  await readTableBill(TABLE);
  open();
  await vi.waitFor(() => expect(document.body.textContent).toMatch(/Remise-5,00.€Total restant4,00/));
});

it("says what a shared table costs and what was paid of it, also while the last share is being booked", async () => {
  const { openSession, addLinesToTable, closeSession } = tableStore.getState();
  closeSession(TABLE);
  openSession(TABLE, 2);
  const items = addLinesToTable(TABLE, [{ menuItemId: "custom-8", name: "Soupe", price: 8, quantity: 1 }]);
  await sendTableItemsToKitchen({ tableId: TABLE, tableName: "5", restaurantId: COMPTOIR.id, items });
  open();
  await press("Appeler l'addition");
  await press(/^Partager par montant/);
  await press(/^2 parts/);
  await press(/^TPE externe/);
  await screen.findByText("1 paiement(s) encaisse(s)");
  let answer = () => {};
  line = new Promise<void>((resolve) => {
    answer = resolve;
  });
  await press("Reste");
  await press(/^TPE externe/);
  await vi.waitFor(() => expect(tableStore.getState().sessions[TABLE]?.payments).toHaveLength(2));
  expect(screen.getByText(/^Total : /).textContent).toMatch(/^Total : 8,00\s€ · Déjà payé : 8,00\s€$/);
  answer();
  await screen.findByText("the floor plan");
});

it("has nobody pay twice when a colleague collects what is being counted here", async () => {
  const { openSession, addLinesToTable } = tableStore.getState();
  const toasts = () => notifStore.getState().notifs.map(({ message }) => message);
  tableStore.getState().closeSession(TABLE);
  notifStore.setState({ notifs: [] });
  openSession(TABLE, 2);

  const serve = async (name: string, price: number) => {
    const items = addLinesToTable(TABLE, [{ menuItemId: `custom-${price}`, name, price, quantity: 1 }]);
    return sendTableItemsToKitchen({ tableId: TABLE, tableName: "5", restaurantId: COMPTOIR.id, items });
  };

  const collectElsewhere = async (order: Order | null) => {
    const id = order?.id ?? "";
    await startCounterPayment(id);
    await confirmCounterPayment(id, "CASH");
    const paid = await fetchOrder(id);
    act(() => ordersStore.getState().onOrderUpdated(paid));
  };

  const soup = await serve("Soupe", 8);
  const board = await serve("Planche", 16);
  open();
  await press("Appeler l'addition");
  await press("Tout sélectionner");
  await press(/^Espèces/);
  await screen.findByText("Total a encaisser");
  await collectElsewhere(soup);
  await press("Valider le paiement espèces");
  expect(toasts()).toContainEqual(expect.stringMatching(/^Le total est maintenant de 16,00.€ au lieu de 24,00/));
  expect(tableStore.getState().sessions[TABLE]?.guestPart).toBeUndefined();
  await collectElsewhere(board);
  await screen.findByText("the floor plan");
  const told = "Table 5 : déjà encaissée ailleurs, rien n’a été encaissé ici";
  expect(toasts()).toContain(told);
  cleanup();

  // The next guests are not said to have paid.
  openSession(TABLE, 2);
  expect(toasts()).not.toContain(told);
  // Nor does anybody read that nothing was taken who has a guest's part: the waiters' bill told the other till of it.
  const shared = await serve("Planche", 16);
  tableStore.setState(({ sessions }) => ({
    sessions: {
      ...sessions,
      [TABLE]: {
        ...(sessions[TABLE] ?? expect.fail()),
        payments: [buildTablePaymentRecord({ legs: [{ method: "CASH", amount: 8 }] })],
        externalBillIds: ["bill"],
        externalBillTerms: { bill: { taken: 8 } },
      },
    },
  }));
  open();
  await press("Appeler l'addition");
  await screen.findByText("Tout sélectionner");
  await collectElsewhere(shared);
  await screen.findByText("the floor plan");
  expect(toasts()).not.toContain(told);
  cleanup();
  openSession(TABLE, 2);
  // Whoever pays here hears nothing of it, whichever window of the till shows the bill.
  await serve("Soupe", 8);
  open();
  await press("Appeler l'addition");
  await screen.findByText("Tout sélectionner");
  act(() =>
    tableStore.getState().closePaidSession(
      TABLE,
      (tableStore.getState().sessions[TABLE]?.orders ?? []).map(({ id }) => id),
    ),
  );
  await screen.findByText("the floor plan");
  expect(toasts()).not.toContain(told);
  cleanup();
  openSession(TABLE, 2);
  await serve("Soupe", 8);
  open();
  await press("Appeler l'addition");
  await press("Tout sélectionner");
  await press(/^Espèces/);
  await press("Valider le paiement espèces");
  await screen.findByText("the floor plan");
  expect(toasts()).not.toContain(told);
});

/** What somebody has given here by the time the counter collects both orders, one after the other. */
it.each([
  ["nothing", "Table 5 : déjà encaissée ailleurs, rien n’a été encaissé ici", async () => undefined],
  [
    "the cash for a dish of the first order",
    "Table 5 : le reste a été payé sur une autre caisse.",
    async () => {
      await press(/Terrine/);
      await press(/^Espèces/);
      await press("Valider le paiement espèces");
      await vi.waitFor(() =>
        expect(tableStore.getState().sessions[TABLE]?.orders[0]?.legs).toEqual([{ method: "CASH", amount: 9 }]),
      );
    },
  ],
  [
    "a part of a share",
    "Table 5 : payée aussi sur une autre caisse. Rends 5,00 € aux clients.",
    async () =>
      act(() =>
        tableStore.getState().changeGuestPart(TABLE, () => ({ units: {}, legs: [{ method: "CASH", amount: 5 }] })),
      ),
  ],
  [
    "all of it, before the till has heard of the counter",
    "Table 5 : payée aussi sur une autre caisse. Rends 27,00 € aux clients.",
    async () => {
      await press("Tout sélectionner");
      await press(/^Espèces/);
      return () => press("Valider le paiement espèces");
    },
  ],
])("says once, and truly, what was taken here when the counter collects an open bill: %s", async (_, told, give) => {
  tableStore.getState().closeSession(TABLE);
  const stopSync = startTableStatusSync();
  tableStore.getState().openSession(TABLE, 2);

  for (const dishes of [["Soupe", "Terrine"], ["Planche"]]) {
    const lines = dishes.map((name) => ({ menuItemId: `custom-${name}`, name, price: 9, quantity: 1 }));
    const items = tableStore.getState().addLinesToTable(TABLE, lines);
    await sendTableItemsToKitchen({ tableId: TABLE, tableName: "5", restaurantId: COMPTOIR.id, items });
  }

  open();
  await press("Appeler l'addition");
  await screen.findByText("Tout sélectionner");
  const endUnheard = await give();
  notifStore.setState({ notifs: [] });

  for (const { id } of tableStore.getState().sessions[TABLE]?.orders ?? []) {
    await startCounterPayment(id);
    await confirmCounterPayment(id, "CASH");
    const paid = await fetchOrder(id);
    if (!endUnheard) act(() => ordersStore.getState().onOrderUpdated(paid));
  }

  await endUnheard?.();
  await screen.findByText("the floor plan");
  const aboutTable = notifStore.getState().notifs.filter(({ message }) => /table/i.test(message));
  // What asks nobody for anything goes by itself.
  const isToDo = !told.includes("le reste");
  expect(aboutTable.map(({ message, about }) => [message.replace(/\s/g, " "), !!about])).toEqual([[told, isToDo]]);
  stopSync();
});

it("has nobody give cash back for a table that they cannot cancel", async () => {
  const { openSession, addLinesToTable, closeSession } = tableStore.getState();
  closeSession(TABLE);
  openSession(TABLE, 2);
  const lines = ["Soupe", "Terrine"].map((name) => ({ menuItemId: `custom-${name}`, name, price: 9, quantity: 1 }));
  const items = addLinesToTable(TABLE, lines);
  await sendTableItemsToKitchen({ tableId: TABLE, tableName: "5", restaurantId: COMPTOIR.id, items });
  open();
  await press("Appeler l'addition");
  await press(/Terrine/);
  await press(/^Espèces/);
  await press("Valider le paiement espèces");
  await vi.waitFor(() => expect(tableStore.getState().sessions[TABLE]?.orders[0]?.legs).toHaveLength(1));
  await press("Fermer");

  const cancel = async () => {
    await press("Fermer la table");
    await press(/^Rien n’a été servi/);
    await press("Annuler la table");
  };

  const { user } = authStore.getState();
  const { mine } = permissionsStore.getState();
  act(() => {
    authStore.setState({ user: user && { ...user, role: "CASHIER" } });
    permissionsStore.setState({ mine: [...DEFAULT_ROLE_PERMISSIONS.CASHIER] });
  });
  notifStore.setState({ notifs: [] });
  await cancel();
  await vi.waitFor(() =>
    expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([
      expect.stringMatching(/^9,00\s€ ont été payés en espèces : .* Ne rends rien avant\.$/),
    ]),
  );
  expect(screen.queryByText("Paiements déjà reçus")).toBeNull();

  act(() => {
    authStore.setState({ user });
    permissionsStore.setState({ mine });
  });
  await cancel();
  await screen.findByText("Paiements déjà reçus");
  await press("Confirmer");
  await screen.findByText("the floor plan");
  expect(tableStore.getState().sessions[TABLE]).toBeUndefined();
});

it.each([
  ["in cash", "En espèces"],
  ["by card", "Carte ou autre"],
  ["in cash while the bill was open here", "En espèces"],
])("expects in its drawer what lies there, when a colleague's till took a part %s", async (given, answer) => {
  const isOpen = given.includes("open");
  const waiter = demoClient(backEnd, "lea", "tablet");
  const { id } = (await waiter("POST", "/api/waiter/bills", { tableId: TABLE, covers: 2 })).body.data.bill;
  const { order } = (
    await waiter("POST", `/api/waiter/bills/${id}/orders`, {
      items: [{ productId: "frites", quantity: 2 }],
      idempotencyKey: id,
    })
  ).body;

  const payPart = async () => {
    if (given.startsWith("in cash"))
      await waiter("POST", "/api/admin/cash/table-partials", { orderId: order.id, amount: 4.9, deviceId: "tablet" });
    await waiter("POST", `/api/admin/table-bills/${id}/register-payments`, { paidAmount: 4.9 });
  };

  if (!isOpen) await payPart();
  open();
  await press("Appeler l'addition");
  if (!isOpen) await press(answer);
  await press("Tout sélectionner");

  if (isOpen) {
    await payPart();
    await act(reconcileTableBills);
    await screen.findAllByText(/1 part payée/);
  }

  await press(/^Espèces/);
  await press("Valider le paiement espèces");
  if (isOpen) await press(answer);
  await screen.findByText("the floor plan");
  const cash = kinds(backEnd.context.store)
    .payments.list(COMPTOIR.id, { state: order.id })
    .filter(({ deviceId, method }) => deviceId === getDeviceId() && method === "CASH");

  expect(cash.reduce((sum, { amount }) => sum + amount, 0)).toBeCloseTo(4.9, 2);
});

it("leaves the cursor where a note is typed when a dish before it is taken off", async () => {
  const { openSession, addLinesToTable, removeItem, closeSession } = tableStore.getState();
  openSession(TABLE, 8);
  const dishes = Array.from({ length: 25 }, (_, index) => ({
    menuItemId: `custom-${index}`,
    name: `Plat ${index}`,
    price: 5,
    quantity: 1,
  }));
  const lines = addLinesToTable(TABLE, dishes);
  open();

  for (const [noted, gone] of [
    [10, 0],
    [20, 10],
  ] as const) {
    const line = await screen.findByRole("article", { name: `Plat ${noted}` });
    await userEvent.click(within(line).getByRole("button", { name: "Ajouter une note" }));
    await userEvent.keyboard("sans ");
    act(() => removeItem(TABLE, lines[gone]?.id ?? ""));
    await userEvent.keyboard("sel");
    expect(tableStore.getState().sessions[TABLE]?.items.find(({ id }) => id === lines[noted]?.id)?.note).toBe(
      "sans sel",
    );
  }

  closeSession(TABLE);
});

it("shows what so many oysters cost before they are sent, and afterwards", async () => {
  tableStore.getState().openSession(TABLE, 2);
  open();
  await press("Entrées");
  const oyster = /^Huître/;
  for (let count = 0; count < 5; count += 1) await press(oyster);
  const left = () => screen.getByText("Total restant").parentElement?.textContent;
  expect(left()).toMatch(/13,00/);
  // At six they cost less each, by a tap or by the line's own button.
  await press("Plus");
  expect(left()).toMatch(/13,80/);
  await press("Moins");
  await press(oyster);
  expect(left()).toMatch(/13,80/);
  expect(tableStore.getState().sessions[TABLE]?.items).toHaveLength(1);
  await press(/^Envoyer en cuisine/);
  await vi.waitFor(() => expect(tableStore.getState().sessions[TABLE]?.items[0]?.sent).toBe(true));
  expect(left()).toMatch(/13,80/);
});

it("does not ask to send again what goes out by itself, and does so after a refusal", async () => {
  const { openSession, addLinesToTable, closeSession } = tableStore.getState();
  openSession(TABLE, 2);
  onTestFinished(() => closeSession(TABLE));
  const add = (name: string) => addLinesToTable(TABLE, [{ menuItemId: "custom-16", name, price: 16, quantity: 1 }]);

  add("Planche");
  open();
  backEnd.faults.dropAnswer = () => true;
  onTestFinished(() => void (backEnd.faults.dropAnswer = () => false));
  await press("Envoyer en cuisine (1)");
  await press("Envoi...");
  within(screen.getByRole("article", { name: "Planche" })).getByText("Envoi...");
  act(() => void add("Huîtres"));
  await screen.findByRole("button", { name: "Envoyer en cuisine (1)" });
  within(screen.getByRole("article", { name: "Huîtres" })).getByText("À envoyer");
});

it("lets a waiter who takes no money send what was kept for later", async () => {
  const { openSession, addLinesToTable, setItemHold, closeSession } = tableStore.getState();
  const { mine } = permissionsStore.getState();
  permissionsStore.setState({ mine: ["manage_tables"] });
  openSession(TABLE, 2);
  onTestFinished(() => {
    closeSession(TABLE);
    permissionsStore.setState({ mine });
  });
  const [line] = addLinesToTable(TABLE, [{ menuItemId: "custom-16", name: "Planche", price: 16, quantity: 1 }]);
  setItemHold(TABLE, line?.id ?? "", true);
  open();
  await press("Envoyer l’article en attente");
  await vi.waitFor(() => expect(tableStore.getState().sessions[TABLE]?.items[0]?.sent).toBe(true));
  expect(screen.queryByRole("button", { name: "Appeler l'addition" })).toBeNull();
});
