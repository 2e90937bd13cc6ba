import { act, cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { goOnWithAll } from "@/core/connection/networkRecovery";
import { getClient } from "@/core/http/client";
import { notifStore } from "@/core/notify/notifStore";
import { createOrder } from "@/core/orders/service/orderService";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { saleOf } from "@/core/testing/tillWindow";
import { giveBack } from "@/orders/money/refunds";
import { ordersStore } from "@/orders/ordersStore";
import { createDeposit } from "@/payments/credits/deposits";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { catalogStore } from "@/register/catalog/catalogStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { indexOrder } from "../../../server/orders/search";
import { activeFilterCount, historyFiltersToQuery, NO_FILTERS, pageNumbers } from "./historyFilters";
import { HistoryPage } from "./HistoryPage";

let backEnd: BackEnd;
const records = () => kinds(backEnd.context.store);
const orderOf = (id: string) => records().orders.get(COMPTOIR.id, id);
const press = async (name: string | RegExp) => void fireEvent.click(await screen.findByRole("button", { name }));

const addTo = async (orderId: string) => {
  const { data } = await getClient().patch<{ order: { total: number } }>(`/api/orders/${orderId}/items`, {
    add: [{ productId: "expresso", quantity: 1 }],
  });

  return data;
};

const open = (address = "/history") =>
  render(
    <MemoryRouter initialEntries={[address]}>
      <HistoryPage />
    </MemoryRouter>,
  );
const search = (text: string) =>
  fireEvent.change(screen.getByPlaceholderText("N° de commande, article, table, client..."), {
    target: { value: text },
  });

const sell = async (name: string) => {
  const { order } = await createOrder(saleOf(COMPTOIR.id, name));
  await startCounterPayment(order.id);
  return (await confirmCounterPayment(order.id, "CASH")).order;
};

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
  await catalogStore.getState().loadMenu();
});
beforeEach(() => {
  // A narrow window opens no order by itself.
  vi.stubGlobal("innerWidth", 800);
});
afterEach(() => {
  cleanup();
  backEnd.faults.dropAnswer = () => false;
  notifStore.setState({ notifs: [] });
  vi.unstubAllGlobals();
});
afterAll(() => backEnd.dispose());

it("says so when the CSV holds more than the filtered list", async () => {
  const saved = vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(() => undefined);

  const told = async () => {
    await press("CSV");
    await waitFor(() => expect(notifStore.getState().notifs).toHaveLength(1));
    const [message] = notifStore.getState().notifs.map((notif) => notif.message);
    notifStore.setState({ notifs: [] });
    return message;
  };

  open();
  expect(await told()).toBe("Export CSV téléchargé");
  await press("Complétées");
  expect(await told()).toContain("que vos filtres cachent");
  saved.mockRestore();
});

it("collects a sale that stopped at its payment, at the price that it has by now", async () => {
  const { order: stopped } = await startCounterPayment((await createOrder(saleOf(COMPTOIR.id, "Tarte"))).order.id);
  notifStore.getState().addNotif("Commande conservée", "error", { about: stopped.id, link: "/history" });
  open();
  await screen.findByRole("button", { name: `#${stopped.displayOrderNumber}` });
  // A colleague adds a dish while the list stands there.
  const { order: dearer } = await addTo(stopped.id);
  await press(`#${stopped.displayOrderNumber}`);
  await screen.findByText("Expresso");
  await press("Espèces");
  await press("20 €");
  await press(/^Confirmer — rendu/);
  await waitFor(() =>
    expect(orderOf(stopped.id)).toMatchObject({
      status: "PAID",
      paymentStatus: "SUCCEEDED",
      paymentMethod: "CASH",
      total: Number(dearer.total),
    }),
  );
  // What was said about it is settled.
  await waitFor(() =>
    expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([
      expect.stringMatching(/ à rendre en espèces$/),
      "Paiement confirme",
    ]),
  );
  await waitFor(() => expect(screen.queryByRole("complementary")).toBeNull());
});

it("opens the order that a message speaks of, not the one that a colleague has made since", async () => {
  vi.stubGlobal("innerWidth", 1280);
  const { order: refused } = await createOrder(saleOf(COMPTOIR.id, "Refus"));
  const { order: latest } = await createOrder(saleOf(COMPTOIR.id, "Ensuite"));
  const panel = async () => (await screen.findByRole("complementary")).textContent;
  open(aboutOrder(refused.id).link);
  expect(await panel()).toContain(`#${refused.displayOrderNumber}`);
  await screen.findByRole("button", { name: `#${latest.displayOrderNumber}` });
  expect(await panel()).toContain(`#${refused.displayOrderNumber}`);
  cleanup();
  open();
  expect(await panel()).toContain(`#${latest.displayOrderNumber}`);
});

it("leaves beside a search only an order that somebody has chosen, or is collecting", async () => {
  vi.stubGlobal("innerWidth", 1280);
  const { order: wanted } = await createOrder(saleOf(COMPTOIR.id, "Soufflé"));
  const { order: latest } = await startCounterPayment((await createOrder(saleOf(COMPTOIR.id, "Tarte"))).order.id);
  const shown = () => screen.queryByRole("complementary")?.textContent ?? "";

  const begin = async () => {
    cleanup();
    open();
    await waitFor(() => expect(shown()).toContain(`#${latest.displayOrderNumber}`));
  };

  await begin();
  search("s");
  expect(shown()).toBe("");
  search("");
  await waitFor(() => expect(document.querySelector("[aria-busy=true]")).toBeNull());
  expect(shown()).toBe("");

  await begin();
  await press(`#${wanted.displayOrderNumber}`);
  search("s");
  expect(shown()).toContain(`#${wanted.displayOrderNumber}`);

  await begin();
  await press("Espèces");
  search("s");
  await screen.findByRole("button", { name: /^Confirmer/ });

  // The list is still on its way when somebody looks for an order already.
  cleanup();
  open();
  search("soufflé");
  await screen.findByRole("button", { name: `#${wanted.displayOrderNumber}` });
  expect(shown()).toBe("");
});

it("shows what was heard of an order, not an older answer or message that comes after it", async () => {
  const { order } = await createOrder({ ...saleOf(COMPTOIR.id, "Tard"), paymentDeferred: true, customerName: "Léa" });
  const client = getClient();
  const get = client.get.bind(client);
  const later = {
    ...order,
    totalAmount: 123.45,
    updatedAt: new Date(Date.parse(order.updatedAt) + 1000).toISOString(),
  };
  const asked = vi.spyOn(client, "get").mockImplementationOnce(async (...question) => {
    const answer = await get(...question);
    ordersStore.getState().onOrderUpdated(later);
    return answer;
  });

  open();
  await screen.findByRole("button", { name: `#${order.displayOrderNumber}` });
  expect(asked).toHaveBeenCalled();
  asked.mockRestore();
  expect(screen.getByText(/123\.45/)).toBeTruthy();
  act(() => ordersStore.getState().onOrderUpdated(order));
  expect(screen.getByText(/123\.45/)).toBeTruthy();
});

it("asks only for what a deposit left to pay", async () => {
  const { order } = await createOrder({
    ...saleOf(COMPTOIR.id, "Acompte"),
    paymentDeferred: true,
    customerName: "Ana",
  });

  await createDeposit(order.id, 2);
  open();
  await press(`#${order.displayOrderNumber}`);
  await screen.findByText("Reste dû");
  await press(/^TPE externe/);
  await waitFor(() => expect(orderOf(order.id).paymentStatus).toBe("SUCCEEDED"));
});

it("gives back a line, or cancels what was never paid, after asking", async () => {
  const sold = await sell("Tarte");
  const { order: unpaid } = await createOrder(saleOf(COMPTOIR.id, "Jamais"));
  open();
  await press(`#${unpaid.displayOrderNumber}`);
  await press("Annuler la commande");
  fireEvent.click(within(await screen.findByRole("alertdialog")).getByRole("button", { name: "Annuler la commande" }));
  await waitFor(() => expect(orderOf(unpaid.id).status).toBe("CANCELLED"));

  await press(`#${sold.displayOrderNumber}`);
  await press("Rembourser la commande");
  const question = await screen.findByRole("alertdialog");
  // A plain server does not say what went back before.
  within(question).getByText(new RegExp(`#${sold.displayOrderNumber}$`));
  fireEvent.click(within(question).getByRole("button", { name: "Annuler" }));
  await press("Rembourser la commande");
  fireEvent.click(within(await screen.findByRole("alertdialog")).getByRole("button", { name: "Confirmer" }));
  await waitFor(() => expect(orderOf(sold.id)).toMatchObject({ paymentStatus: "REFUNDED", refundedAmount: 4.5 }));
});

it("counts the dishes of a line that holds several", async () => {
  const sale = saleOf(COMPTOIR.id, "Éclair");
  const items = [...sale.items.map((line) => ({ ...line, quantity: 2 })), ...saleOf(COMPTOIR.id, "Chou").items];
  const { order } = await createOrder({ ...sale, items });
  await startCounterPayment(order.id);
  await confirmCounterPayment(order.id, "COUNTER");
  open();
  await press(`#${order.displayOrderNumber}`);
  await screen.findByText("3 articles");
  await press(/Éclair/);
  screen.getByText("Selection (2 articles)");
  await press(/^Rembourser la selection/);
  within(await screen.findByRole("alertdialog")).getByText(/^Rembourser 2 articles \(9,00/);
});

it("says how the customer gets the money although the refund's answer was lost, and gives back nothing that was never asked of the server", async () => {
  backEnd.knowAdditions();
  const [sold, kept] = [await sell("Flan"), await sell("Pain")];
  const told = () =>
    notifStore.getState().notifs.flatMap(({ message }) => (message.includes("à rendre") ? message : []));

  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/refund");
  await expect(giveBack(sold)).rejects.toThrow();
  expect([orderOf(sold.id).paymentStatus, told()]).toEqual(["REFUNDED", []]);
  backEnd.faults.dropAnswer = () => false;
  await backEnd.stop();
  await expect(giveBack(kept)).rejects.toThrow();
  await backEnd.restart();
  await goOnWithAll();
  await goOnWithAll();
  expect(told()).toEqual([expect.stringMatching(/^4,50 € à rendre en espèces/)]);
  expect(orderOf(kept.id).paymentStatus).toBe("SUCCEEDED");
});

it("says that an order is cancelled for which there was nothing to give back", async () => {
  const { order } = await createOrder({ ...saleOf(COMPTOIR.id, "Offert"), discount: { type: "amount", value: 4.5 } });
  await startCounterPayment(order.id);
  await confirmCounterPayment(order.id, "COUNTER");
  open();
  await press(`#${order.displayOrderNumber}`);
  await press("Rembourser la commande");
  fireEvent.click(within(await screen.findByRole("alertdialog")).getByRole("button", { name: "Confirmer" }));
  await waitFor(() => expect(orderOf(order.id).status).toBe("CANCELLED"));
  await waitFor(() => expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual(["Commande annulée"]));
});

it("prints a receipt again through the browser, and what did not come out where the till reaches a printer", async () => {
  const { displayOrderNumber } = await sell("Quiche");
  open();
  await press(`#${displayOrderNumber}`);
  await press("Ticket detail");
  await waitFor(() =>
    expect(document.querySelector("iframe")?.srcdoc).toMatch(/DUPLICATA[\s\S]*Quiche|Quiche[\s\S]*DUPLICATA/),
  );
  expect(screen.queryByRole("button", { name: "Bon cuisine" })).toBeNull();
  cleanup();

  const shell = openInShell();
  deviceSettingsStore.getState().setPrinters(COUNTER, KITCHEN);

  try {
    open();
    await press(`#${displayOrderNumber}`);
    const printed = (printer: string, text: string) =>
      waitFor(() => expect(shell.tickets(printer).at(-1)).toContain(text), { timeout: 15_000 });

    await press("Ticket detail");
    await printed(COUNTER, "*** DUPLICATA ***");
    await waitFor(() => expect(screen.getByRole("button", { name: "Bon cuisine" })).toHaveProperty("disabled", false), {
      timeout: 15_000,
    });
    await press("Bon cuisine");
    await printed(KITCHEN, "1x  Quiche");
  } finally {
    deviceSettingsStore.getState().setPrinters(null, null);
    cleanup();
    shell.close();
  }
});

describe("the list", () => {
  it("finds orders by words, also those that this till remembers while the server is away", async () => {
    const galette = await sell("Galette");
    const crepe = await sell("Crêpe");
    const row = (number: string | null | undefined) => screen.queryByRole("button", { name: `#${number}` });
    open();
    await screen.findByRole("button", { name: `#${crepe.displayOrderNumber}` });
    search("galette");
    await waitFor(() => expect(row(crepe.displayOrderNumber)).toBeNull());
    expect(row(galette.displayOrderNumber)).not.toBeNull();
    screen.getByText("1 commande au total");

    backEnd.faults.dropAnswer = ({ url }) => url.startsWith("/api/admin/orders");
    search("crêpe");
    await waitFor(() => expect(row(galette.displayOrderNumber)).toBeNull());
    expect(row(crepe.displayOrderNumber)).not.toBeNull();
    expect(notifStore.getState().notifs).toEqual([]);
    // It does not know of every order, and says neither how many there are nor that one does not exist.
    screen.getByText(/dernières commandes vues sur cette caisse/);
    expect(screen.queryByText(/au total/)).toBeNull();
    search("cassoulet");
    await screen.findByText("Aucune parmi les dernières commandes vues ici");

    // Nobody has to ask again.
    backEnd.faults.dropAnswer = () => false;
    await screen.findByText("Aucune commande trouvée");
    expect(screen.queryByText(/dernières commandes vues/)).toBeNull();
  });

  it("shows the answer to the last question only", async () => {
    const asked: string[] = [];

    backEnd.faults.dropAnswer = ({ url }) => {
      if (url.startsWith("/api/admin/orders?page=1&limit=30")) asked.push(url);
      return false;
    };

    open();
    await screen.findAllByRole("row");
    search("12");
    search("");
    await press("Annulées");
    await press("Complétées");
    await act(() => new Promise((resolve) => setTimeout(resolve, 600)));
    await screen.findByText("Aucune commande trouvée");
    expect(asked.some((url) => url.includes("search="))).toBe(false);
    expect(asked.at(-1)).toContain("status=COMPLETED");
  });

  it("turns as many pages as the button is pressed, faster than they come", async () => {
    const sold = orderOf((await sell("Crêpe")).id);
    for (let copy = 0; copy < 90; copy++)
      indexOrder(
        backEnd.context.store,
        COMPTOIR.id,
        records().orders.put(COMPTOIR.id, { ...sold, id: `copy-${copy}` }),
      );
    open();
    const next = await screen.findByRole("button", { name: "Page suivante" });
    // What was done today is on all of them.
    const today = records().orders.list(COMPTOIR.id).length;
    await screen.findByText(`${today} cmd. aujourd'hui`);
    for (const _ of [1, 2]) fireEvent.click(next);
    await waitFor(() => expect(document.querySelector("[aria-busy=true]")).toBeNull());
    screen.getByText(/^Page 3 \/ /);
  });
});

it("turns what is typed into a question for the server", () => {
  const query = (filters: object) => historyFiltersToQuery({ ...NO_FILTERS, ...filters });
  const local = (text: string) => new Date(text).toISOString();
  expect(query({ dateFrom: "2026-03-02", dateTo: "2026-03-03" })).toEqual({
    from: local("2026-03-02T00:00:00"),
    to: local("2026-03-03T23:59:59.999"),
  });
  expect(query({ dateTo: "2026-03-03", timeTo: "14:30", timeFrom: "10:00" })).toEqual({
    to: local("2026-03-03T14:30:59.999"),
  });
  // The figures above the list count a bar's evening until it closes: so does the day that is chosen.
  businessStore.getState().applyConfig({ dayStartMinutes: 120 });
  expect(query({ dateFrom: "2026-03-02", dateTo: "2026-03-03", timeTo: "23:45" })).toEqual({
    from: local("2026-03-02T02:00:00"),
    to: local("2026-03-03T23:45:59.999"),
  });
  expect(query({ dateTo: "2026-03-02" })).toEqual({ to: local("2026-03-03T01:59:59.999") });
  const evening = { dateFrom: "2026-03-02", dateTo: "2026-03-02", timeFrom: "22:00", timeTo: "01:30" };
  const untilClosing = { from: local("2026-03-02T22:00:00"), to: local("2026-03-03T01:30:59.999") };
  expect(query(evening)).toEqual(untilClosing);
  expect(query({ ...evening, timeFrom: "" })).toEqual({ ...untilClosing, from: local("2026-03-02T02:00:00") });
  expect(query({ ...evening, dateTo: "2026-03-03" })).toEqual(untilClosing);
  businessStore.getState().applyConfig({ dayStartMinutes: 0 });
  expect(query(evening)).toEqual(untilClosing);
  expect(query({ minTotal: "12,5", maxTotal: "0" })).toEqual({ minTotal: 12.5, maxTotal: 0 });
  expect(["-3", "abc", " "].map((minTotal) => query({ minTotal }))).toEqual([{}, {}, {}]);
  expect(activeFilterCount({ ...NO_FILTERS, minTotal: "abc", maxTotal: "3", timeFrom: "10:00", userId: "lea" })).toBe(
    2,
  );
  expect([pageNumbers(11, 12), pageNumbers(6, 12), pageNumbers(2, 12), pageNumbers(3, 3)]).toEqual([
    [8, 9, 10, 11, 12],
    [4, 5, 6, 7, 8],
    [1, 2, 3, 4, 5],
    [1, 2, 3],
  ]);
});

it.each<[string, (id: string) => unknown]>([
  ["while no event came", () => ordersStore.getState().initLoad()],
  ["with an event that only names it", (id) => ordersStore.getState().onOrderRefunded(id)],
])("shows in its row that an order was given back elsewhere %s", async (_name, hear) => {
  const sold = await sell("Tarte");
  await ordersStore.getState().initLoad();
  open();
  const row = async () =>
    (await screen.findAllByRole("button", { name: `#${sold.displayOrderNumber}` }))[0]?.closest("tr")?.textContent;

  expect(await row()).not.toMatch(/Annul/);
  await getClient().post(`/api/admin/orders/${sold.id}/refund`, {});
  await hear(sold.id);
  await waitFor(async () => expect(await row()).toMatch(/Annul/));
});
