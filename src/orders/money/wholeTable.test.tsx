import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { round2 } from "@/core/lib/money";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { tableNote } from "@/core/orders/texts/tableNote";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { SALES_RULES_DEFAULTS } from "@/pricing/salesRules/salesRules";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { type DemoClient, demoClient } from "../../../server/testing/demoClient";
import { HistoryOrderPanel } from "../history/HistoryOrderPanel";
import { ordersStore } from "../ordersStore";
import { UnpaidOrdersTab } from "../unpaid/UnpaidOrdersTab";

/** Guests of a table that a tablet serves have ordered three times, and pay all of it here. */

const CONFIRM = "/api/payments/counter/confirm";
let backEnd: BackEnd;
let colleague: DemoClient;
/** What a colleague does once the first order is being booked. */
let meanwhile: (() => unknown) | undefined;
/** A gateway gives up on its calls before the server hears of them. */
let isCutOff = false;
let shell: ReturnType<typeof openInShell>;
let table = 0;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) =>
      void app.addHook("preHandler", async ({ url }, reply) => {
        if (url !== CONFIRM) return undefined;
        if (isCutOff) return reply.status(504).send({});

        const act = meanwhile;
        meanwhile = undefined;
        await act?.();
        return undefined;
      }),
  });
  colleague = demoClient(backEnd);
  await signIn(COMPTOIR.members[0].email, demoPassword());
  deviceSettingsStore.setState({ autoPrintMode: "detailed", autoPrintKitchen: true });
});
beforeEach(() => {
  shell = openInShell();
  deviceSettingsStore.getState().setPrinters(COUNTER, KITCHEN);
});
afterEach(() => {
  shell.close();
  cleanup();
  backEnd.faults.dropAnswer = () => false;
  isCutOff = false;
  notifStore.setState({ notifs: [] });
});
afterAll(() => backEnd.dispose());

const toasts = () => notifStore.getState().notifs.map(({ message }) => message.replaceAll(/\s/g, " "));

const order = async (menuItemId: string, former: readonly Order[]) => {
  const kitchenNote = tableNote(`Terrasse ${table}`, "sans sel", former.map(getDisplayOrderNumber));
  const items = [{ menuItemId, quantity: 1 }];
  return (await createOrder({ restaurantId: COMPTOIR.id, items, kitchenNote, customerName: "Ana" })).order;
};

const DISHES = ["Curry de légumes", "Expresso", "Frites maison"];

const orderThrice = async () => {
  table += 1;
  const orders: Order[] = [];
  for (const dish of ["curry", "expresso", "frites"]) orders.push(await order(dish, orders));
  return orders;
};

const press = async (...names: Array<string | RegExp>) => {
  for (const name of names)
    fireEvent.click(
      await vi.waitFor(() => {
        const button = screen.getByRole("button", { name });
        expect(button).toHaveProperty("disabled", false);
        return button;
      }, 10_000),
    );
};

const cancel = (cancelled: Order | undefined) =>
  colleague("PUT", `/api/admin/kds/${cancelled?.id}/status`, { status: "CANCELLED" });
const takeAtTable = (paid: Order | undefined, amount: number) =>
  colleague("POST", "/api/admin/cash/deposits", { orderId: paid?.id, amount, deviceId: "tablette" });
const discount = (cheaper: Order | undefined, value: number) =>
  colleague("PATCH", `/api/orders/${cheaper?.id}/discount`, { discount: { type: "amount", value } });

/** What each order costs by the books, of which this till has taken the rest. */
const booked = (orders: readonly Order[]) =>
  orders.map(({ id }) =>
    round2(
      kinds(backEnd.context.store)
        .payments.list(COMPTOIR.id, { state: id })
        .reduce((sum, { amount }) => sum + amount, 0),
    ),
  );

type Act = (orders: readonly Order[]) => unknown;

interface Case {
  before?: Act;
  /** While the first order is being booked. */
  during?: Act;
  whole?: string;
  money?: number[];
  change?: string;
  told?: RegExp[];
}

it.each<[string, Case]>([
  [
    "less what a guest has paid at the table, and a discount",
    {
      before: async ([curry, , chips]) => [await takeAtTable(curry, 10), await discount(chips, 0.9)],
      whole: "12,10",
      money: [15.9, 2.2, 4],
      change: "37,90",
    },
  ],
  [
    "once, though an answer is lost",
    {
      during: () => {
        let calls = 0;
        backEnd.faults.dropAnswer = ({ url }) => url === CONFIRM && (calls += 1) === 2;
      },
    },
  ],
  [
    "without what a colleague cancels at that moment",
    { during: ([, coffee]) => cancel(coffee), money: [15.9, 0, 4.9], change: "29,20", told: [/annul/] },
  ],
  [
    "as far as the server answers",
    {
      during: () => void (isCutOff = true),
      money: [15.9, 0, 0],
      told: [/^Encaissement impossible.* \(Terrasse \d+\)$/, /encore 2 commandes à régler/],
    },
  ],
  [
    "and hears of what is ordered meanwhile",
    { during: (orders) => order("expresso", orders), told: [/encore 1 commande à régler/] },
  ],
])("takes the cash of a whole table at once, %s", async (_what, { before, during, ...expected }) => {
  const { whole = "23,00", money = [15.9, 2.2, 4.9], change = "27,00", told = [] } = expected;
  const orders = await orderThrice();
  await before?.(orders);
  const [first = expect.unreachable()] = await Promise.all(orders.map(({ id }) => fetchOrder(id)));
  meanwhile = () => during?.(orders);

  render(<HistoryOrderPanel order={first} onClose={cleanup} onChanged={() => undefined} />);
  await press(new RegExp(` : ${whole}\\s€ à régler en tout$`), "Espèces", "50 €", /^Confirmer/);
  const messages = [`${change} € à rendre en espèces`, "Paiement confirme", ...told];
  await vi.waitFor(() => expect(toasts()).toEqual(messages.map((text) => expect.stringMatching(text))), 10_000);
  expect(booked(orders)).toEqual(money);
  // One receipt of what was paid, the drawer opens once, and nothing is cooked again.
  await vi.waitFor(() => expect(shell.tickets(COUNTER)).toHaveLength(2));
  const receipt = shell.tickets(COUNTER).join("").replaceAll(/\s+/g, " ");
  const isPaid = (_order: unknown, index: number) => Boolean(money[index]);
  const total = money.reduce((sum, amount) => sum + amount, 0).toFixed(2);
  const said = [`Table Terrasse ${table}`, `: ${orders.filter(isPaid).map(getDisplayOrderNumber).join(", ")} `];
  for (const text of [
    ...said,
    ...DISHES.filter(isPaid),
    `TOTAL TTC: ${total} €`,
    "Paye par: Espèces",
    "[tiroir-caisse",
  ])
    expect(receipt).toContain(text);
  expect(shell.tickets(KITCHEN)).toEqual([]);
});

it.each<{ what: string; happens: Act; told: RegExp; change: string }>([
  {
    what: "the server has booked a part of it only",
    happens: () => void (meanwhile = () => void (isCutOff = true)),
    told: /^Encaissement impossible/,
    change: "27,00",
  },
  {
    what: "a guest has paid a part at the table at that moment",
    happens: ([curry]) => takeAtTable(curry, 10),
    told: /a changé entre-temps/,
    change: "37,00",
  },
])("goes on with the same note where $what", async ({ happens, told, change }) => {
  const orders = await orderThrice();
  render(<HistoryOrderPanel order={orders[0]!} table={orders} onClose={cleanup} onChanged={() => undefined} />);
  await press("Espèces", "50 €");
  await happens(orders);
  await press(/^Confirmer/);
  await vi.waitFor(() => expect(toasts()).toContainEqual(expect.stringMatching(told)), 10_000);
  isCutOff = false;
  await press(new RegExp(`^Confirmer — rendu ${change.replace(",", ".")}`));
  await vi.waitFor(() => expect(booked(orders)).toEqual([15.9, 2.2, 4.9]), 10_000);
  await vi.waitFor(() => expect(toasts()).toContain(`${change} € à rendre en espèces (Terrasse ${table})`), 10_000);
});

it("has a table's 10 % on what was ordered after the manager had left, once somebody who may gives it", async () => {
  const orders = await orderThrice();
  const [first = expect.unreachable(), ...later] = orders;
  await colleague("PATCH", `/api/orders/${first.id}/discount`, { discount: { type: "percent", value: 10 } });
  await fetchOrder(first.id);
  const manager = authStore.getState();
  authStore.setState({ user: manager.user && { ...manager.user, role: "CASHIER" } });
  salesRulesStore.setState({ rules: { ...SALES_RULES_DEFAULTS, discountRoles: "OWNER" } });
  onTestFinished(() => salesRulesStore.setState({ rules: SALES_RULES_DEFAULTS }));

  render(<HistoryOrderPanel order={first} table={orders} onClose={cleanup} onChanged={() => undefined} />);
  const numbers = later.map((order) => `#${getDisplayOrderNumber(order)}`).join(", ");
  await screen.findByText(new RegExp(`^La remise de 10 % n’est pas encore sur ${numbers}\\. .* avec son code\\.$`));
  expect(screen.queryByRole("button", { name: "Appliquer" })).toBeNull();
  act(() => authStore.setState(manager));
  await press("Appliquer");
  await screen.findByText(/^20,70\s€$/);
  await press("TPE externe");
  await vi.waitFor(() => expect(booked(orders)).toEqual([14.31, 1.98, 4.41]), 10_000);
});

it("takes no cash for a table that a colleague collects while it is counted", async () => {
  const orders = await orderThrice();
  render(<HistoryOrderPanel order={orders[0]!} table={orders} onClose={cleanup} onChanged={() => undefined} />);
  await press("Espèces", "50 €");

  for (const { id: orderId } of orders) {
    await colleague("POST", "/api/payments/counter", { orderId });
    await colleague("POST", CONFIRM, { orderId, paymentMethod: "COUNTER" });
    ordersStore.getState().onOrderUpdated(await fetchOrder(orderId));
  }

  await vi.waitFor(() => expect(toasts()).toContainEqual(expect.stringMatching(/rien n’a été encaissé ici$/)));
  expect(screen.queryByRole("button", { name: /^Confirmer|Espèces/ })).toBeNull();
});

it("takes a whole table from the unpaid orders too, and says on its receipt what was paid in which way", async () => {
  const orders = await orderThrice();
  for (const { id } of orders) await colleague("PUT", `/api/admin/kds/${id}/status`, { status: "PREPARING" });
  await takeAtTable(orders[0], 10);
  render(<UnpaidOrdersTab />);
  await press(`#${getDisplayOrderNumber(orders[1]!)}`, / : 13,00\s€ à régler en tout$/, "TPE externe");
  await vi.waitFor(() => expect(booked(orders)).toEqual([15.9, 2.2, 4.9]), 10_000);
  await vi.waitFor(() => expect(shell.tickets(COUNTER)).toHaveLength(1));
  expect(shell.tickets(COUNTER)[0]).toMatch(
    /TOTAL TTC: +23.00 €\s+Paiements:\s+Espèces +10.00 €\s+Terminal CB +13.00 €/,
  );
});

it("says once what goes back where a colleague takes the cash of the same table at that moment", async () => {
  const orders = await orderThrice();
  const [curry, ...others] = orders.map(getDisplayOrderNumber);
  render(<HistoryOrderPanel order={orders[0]!} table={orders} onClose={cleanup} onChanged={() => undefined} />);
  await press("Espèces", "50 €");

  meanwhile = async () => {
    for (const { id: orderId } of orders) await colleague("POST", CONFIRM, { orderId, paymentMethod: "CASH" });
  };

  await press(/^Confirmer/);
  await vi.waitFor(
    () =>
      expect(toasts()).toEqual([
        `Commande #${others.join(" + ")} déjà encaissée`,
        expect.stringMatching(new RegExp(`^Commande #${curry} déjà .* Si un collègue l’a encaissée, rendez 15,90 €`)),
        `34,10 € à rendre en espèces (Terrasse ${table})`,
      ]),
    10_000,
  );
  expect(booked(orders)).toEqual([15.9, 2.2, 4.9]);
});

it("takes the next unpaid order while the one before is being booked", async () => {
  const orders = await orderThrice();
  const [first = expect.unreachable(), second = expect.unreachable()] = orders;
  for (const { id } of orders) await colleague("PUT", `/api/admin/kds/${id}/status`, { status: "PREPARING" });
  let goOn = () => {};
  meanwhile = () => new Promise<void>((resolve) => (goOn = resolve));
  render(<UnpaidOrdersTab />);
  await press(`#${getDisplayOrderNumber(first)}`, "TPE externe");
  await vi.waitFor(() => expect(meanwhile).toBeUndefined(), 10_000);
  await press(`#${getDisplayOrderNumber(second)}`, "TPE externe");
  await vi.waitFor(() => expect(booked(orders)).toEqual([0, 2.2, 0]), 10_000);
  goOn();
  await vi.waitFor(() => expect(booked(orders)).toEqual([15.9, 2.2, 0]), 10_000);
});
