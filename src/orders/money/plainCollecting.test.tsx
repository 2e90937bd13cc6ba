import { act, cleanup, fireEvent, render, renderHook, screen, waitFor, within } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { fetchOpenTills } from "@/core/cash/openTills";
import { goOnWithAll } from "@/core/connection/networkRecovery";
import { getClient } from "@/core/http/client";
import { uuid } from "@/core/lib/ids";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { balanceOf } from "@/core/orders/owedFor";
import { adjustOrder, collectOrderAdjustment, createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { formatMoney } from "@/i18n";
import { sendUnsentMoney } from "@/payments/closing/unsentMoney";
import { UnknownChargeDialog } from "@/payments/collect/card/UnknownChargeDialog";
import { isAllPaid } from "@/payments/collect/collection";
import { followMoneyInHand } from "@/payments/collect/inHand/endMoneyInHand";
import { allMoneyInHand, forgetMoneyInHand, keepReceived, moneyInHandOf } from "@/payments/collect/inHand/moneyInHand";
import { openCharges } from "@/payments/collect/openCollections";
import { resumeSetAside } from "@/payments/collect/resumeCollections";
import { getTpeConfig, saveTpeConfig } from "@/payments/terminal/tpeConfig";
import { refreshTpeStatus } from "@/payments/terminal/tpeStatus";
import { KITCHEN, openInShell } from "@/printing/testing/shell";
import { CartStore } from "@/register/cart/CartStore";
import { catalogStore } from "@/register/catalog/catalogStore";
import { currentAmounts } from "@/register/checkout/checkoutAmounts";
import { checkoutStore } from "@/register/checkout/checkoutStore";
import { confirmSplit, handlePaymentChoice } from "@/register/checkout/handlePaymentChoice";
import { processOrder } from "@/register/checkout/processOrder";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { useEditedOrder } from "@/register/page/editedOrder";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds, type OrderRecord } from "../../../server/model";
import { indexOrder } from "../../../server/orders/search";
import { SIMULATOR_SETTING } from "../../../server/tpe/simulator";
import { OrderBoardPage } from "../board/OrderBoardPage";
import { OrderCard } from "../board/OrderCard";
import { OrderDetailModal } from "../detail/OrderDetailModal";
import { PaidWith } from "../detail/PaidWith";
import { HistoryOrderPanel } from "../history/HistoryOrderPanel";
import { ordersStore } from "../ordersStore";
import { loadUnpaidOrders } from "../unpaid/loadUnpaid";
import { UnpaidOrdersTab } from "../unpaid/UnpaidOrdersTab";
import { collectBalance } from "./collectBalance";
import { collectOrder, type OrderCollection } from "./collectOrder";

let backEnd: BackEnd;
/** A gateway gives up on calls to such an address before the server hears of them. */
let unreached: string | undefined;
let isTokenRefused = false;
/** The browser sends the next call to such an address again by itself: the till hears only what came of the repeat. */
let repeated: string | undefined;
const asked: string[] = [];

const charges = () =>
  backEnd.context.store.kind<{ id: string; orderId: string; amount: number }>("tpe-payment").list(COMPTOIR.id);
const chargesOf = ({ id }: Order) => charges().flatMap(({ orderId, amount }) => (orderId === id ? [amount] : []));
const legsOf = ({ id }: Order, wanted: string) =>
  kinds(backEnd.context.store)
    .payments.list(COMPTOIR.id, { state: id })
    .flatMap(({ kind, method, amount }) => (kind === wanted && amount !== 0 ? [`${method} ${amount}`] : []));
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);
const closeToasts = () => notifStore.getState().notifs.forEach(({ id }) => notifStore.getState().removeNotif(id));
const press = async (name: string | RegExp) => void fireEvent.click(await screen.findByRole("button", { name }));

const loseAnswers = (ending: string, count = 1) => {
  let left = count;
  backEnd.faults.dropAnswer = ({ method, url }) => method === "POST" && url.endsWith(ending) && (left -= 1) >= 0;
};

/** Once read, it comes over the page no more: neither when somebody comes back to the window, nor every ten seconds. */
async function waitsInHeader(): Promise<void> {
  for (const { id } of notifStore.getState().notifs) notifStore.getState().leaveNotif(id);
  await goOnWithAll();
  await resumeSetAside();
  expect(notifStore.getState().notifs).toMatchObject([{ isWaiting: true }]);
}

/** Hardly waits between two attempts to book a payment. The server still has the time to say how it is. */
function withoutPauses(): void {
  const later = globalThis.setTimeout;
  vi.spyOn(globalThis, "setTimeout").mockImplementation(((run: () => void, ms = 0) =>
    later(run, ms > 1000 && ms % 1000 === 0 && ms <= 5000 ? ms / 50 : ms)) as typeof setTimeout);
}

/** What another till does: this one does not hear the answer. */
const adjustElsewhere = (id: string, remove: string[], ...add: string[]) =>
  getClient().patch(`/api/orders/${id}/adjust`, { remove, add: add.map((productId) => ({ productId, quantity: 1 })) });

const order = async (more: object = {}) =>
  (
    await createOrder({
      restaurantId: COMPTOIR.id,
      items: [{ menuItemId: "custom-plat", name: "Plat", price: 17, quantity: 1 }],
      ...more,
    })
  ).order;
const awaiting = async () => (await startCounterPayment((await order()).id)).order;

/** Paid, and a coffee was added: 2.20 more. */
const dearer = async () => {
  const { id } = await awaiting();
  await confirmCounterPayment(id, "CASH");
  return (await adjustOrder(id, { remove: [], add: [{ productId: "expresso", quantity: 1 }] }, uuid())).order;
};

/** 17.00, of which 10.00 are paid. */
/** At another till. */
const deposit = (orderId: string, amount: number) =>
  getClient().post("/api/admin/cash/deposits", { orderId, amount, deviceId: "tablette" });

const withDeposit = async () => {
  const { id } = await order({ paymentDeferred: true, customerName: "Ana" });
  await deposit(id, 10);
  return fetchOrder(id);
};

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("onRequest", async ({ url }, reply) =>
        unreached && url.includes(unreached) ? reply.status(504).send({}) : void asked.push(url),
      );
      app.addHook("onRequest", async ({ url }, reply) =>
        isTokenRefused && url.endsWith("/adjust/collect") ? reply.status(401).send({}) : undefined,
      );
      app.addHook("onSend", async ({ method, url, headers, body }, reply, payload) => {
        if (!repeated || !url.endsWith(repeated)) return payload;

        repeated = undefined;
        const { "content-length": _length, ...others } = headers;
        const again = await app.inject({ method: method as "POST", url, headers: others, payload: body as object });
        void reply.status(again.statusCode);
        return again.payload;
      });
    },
  });
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
  await catalogStore.getState().loadMenu();
});
beforeEach(() => {
  asked.length = 0;
});
afterEach(() => {
  cleanup();
  unreached = undefined;
  backEnd.faults.dropAnswer = () => false;
  isTokenRefused = false;
  closeToasts();
  expect(backEnd.missed).toEqual([]);
});
afterAll(() => backEnd.dispose());

describe("the balance of a changed order at a plain server", () => {
  it("is paid by card", async () => {
    const changed = await dearer();
    expect(await collectBalance(changed, "CARD", 2.2)).toBe(true);
    expect([chargesOf(changed), legsOf(changed, "ADJUSTMENT"), toasts()]).toEqual([
      [220],
      ["CARD 2.2"],
      ["Solde encaisse"],
    ]);
  });

  it("waits in the order until somebody pays it, and is taken once", async () => {
    const changed = await dearer();
    const panel = <OrderDetailModal order={changed} onClose={cleanup} />;
    render(panel);
    await screen.findByText("Solde à encaisser");
    await press("Encaisser le solde");
    await press("Encaisser plus tard");
    fireEvent.click(await within(await screen.findByRole("alertdialog")).findByRole("button", { name: /plus tard/ }));
    await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
    render(panel);
    await press("Encaisser le solde");
    await press("Espèces");
    await waitFor(() => expect(legsOf(changed, "ADJUSTMENT")).toEqual(["CASH 2.2"]));
    // A window that still shows it.
    expect([await collectBalance(changed, "CARD", 2.2), chargesOf(changed)]).toEqual([false, []]);
    expect(balanceOf(await fetchOrder(changed.id))).toBe(0);
  });

  it("is asked for although the page was closed before the change had its answer", async () => {
    const { id } = await awaiting();
    const { order: paid } = await confirmCounterPayment(id, "CASH");
    render(<OrderDetailModal order={paid} onClose={cleanup} />);
    await press("Modifier la commande");
    const editor = within(await screen.findByRole("dialog", { name: "Modifier la commande" }));
    fireEvent.change(editor.getByPlaceholderText("Rechercher un article..."), { target: { value: "expresso" } });
    fireEvent.click(await editor.findByRole("button", { name: /^Expresso/ }));
    backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/adjust");
    fireEvent.click(editor.getByRole("button", { name: /^Enregistrer/ }));
    await waitFor(() => expect(asked.some((url) => url.endsWith("/adjust"))).toBe(true));
    cleanup();
    await waitFor(async () => expect(balanceOf(await fetchOrder(id))).toBe(2.2));
  });

  it("is known to the other tills by the order's history, until one of them has collected it", async () => {
    const hear = async (id: string) => ordersStore.getState().onOrderUpdated(await fetchOrder(id));

    const changedElsewhere = async () => {
      const { id } = await awaiting();
      await confirmCounterPayment(id, "CASH");
      await ordersStore.getState().initLoad();
      await adjustElsewhere(id, [], "expresso");
      await hear(id);
      await waitFor(async () => expect(balanceOf(await fetchOrder(id))).toBe(2.2));
      return fetchOrder(id);
    };

    const there = await changedElsewhere();
    await collectOrderAdjustment(there.id, { method: "CARD", amount: 2.2 });
    await hear(there.id);
    await waitFor(async () => expect(balanceOf(await fetchOrder(there.id))).toBe(0));

    const here = await changedElsewhere();
    render(<OrderDetailModal order={here} onClose={cleanup} />);
    await press("Ticket detail");
    await waitFor(() => expect(document.querySelector("iframe")?.srcdoc).toMatch(/RESTE À PAYER.{1,60}2[.,]20/));
    await press("Encaisser le solde");
    await press("Espèces");
    await waitFor(() => expect(legsOf(here, "ADJUSTMENT")).toEqual(["CASH 2.2"]));
    await waitFor(async () => expect(balanceOf(await fetchOrder(here.id))).toBe(0));
  });

  it.each([
    ["takes the dish off", ({ id, items }: Order) => adjustElsewhere(id, [items.at(-1)?.id ?? ""])],
    ["adds another, and is told the whole balance", ({ id }: Order) => adjustElsewhere(id, [], "frites")],
    ["gives the order back", ({ id }: Order) => getClient().post(`/api/admin/orders/${id}/refund`, {})],
  ])("is no longer asked for here when another till %s", async (_what, change) => {
    const changed = await dearer();
    expect(balanceOf(changed)).toBe(2.2);
    await change(changed);
    expect(balanceOf(await fetchOrder(changed.id))).toBe(0);
  });

  it.each([
    ["CASH", "its answer is lost"],
    ["CARD", "its answer is lost"],
    ["CASH", "it never arrives"],
    ["CARD", "it never arrives"],
  ] as const)("is asked of the customer once and sent again only by a person: %s, %s", async (method, fault) => {
    const changed = await dearer();
    const isLost = fault === "its answer is lost";
    if (isLost) loseAnswers("/adjust/collect");
    else unreached = "/adjust/collect";
    expect(await collectBalance(changed, method, 2.2)).toBe(true);
    unreached = undefined;
    await goOnWithAll();
    expect([asked.filter((url) => url.endsWith("/adjust/collect")).length, openCharges()]).toEqual([
      isLost ? 1 : 0,
      [],
    ]);
    const questions = notifStore.getState().notifs.filter(({ action }) => action);
    expect(questions).toMatchObject([{ message: expect.stringMatching(/sur le ticket X/), concerns: changed.id }]);
    if (!isLost) questions[0]?.action?.run();
    await waitFor(() => expect(legsOf(changed, "ADJUSTMENT")).toEqual([`${method} 2.2`]));
    expect(chargesOf(changed)).toEqual(method === "CARD" ? [220] : []);
  });

  it("is asked about after a reload too, until somebody has closed the question", async () => {
    const changed = await dearer();
    unreached = "/adjust/collect";
    await collectBalance(changed, "CARD", 2.2);
    notifStore.setState({ notifs: [] });
    await goOnWithAll();
    expect(toasts()).toEqual([expect.stringMatching(/sur le ticket X/)]);
    await waitsInHeader();
    closeToasts();
    await goOnWithAll();
    expect(toasts()).toEqual([]);
  });

  it("is not offered again once a card has paid it, while the till books that by itself", async () => {
    const changed = await dearer();
    isTokenRefused = true;
    expect(await collectBalance(changed, "CARD", 2.2)).toBe(true);
    isTokenRefused = false;
    await goOnWithAll();
    expect([chargesOf(changed), legsOf(changed, "ADJUSTMENT")]).toEqual([[220], ["CARD 2.2"]]);
  });

  it("is charged to no card once another till has changed the order", async () => {
    const changed = await dearer();
    await adjustElsewhere(changed.id, [], "expresso");
    expect([await collectBalance(changed, "CARD", 2.2), chargesOf(changed), toasts()]).toEqual([
      false,
      [],
      [expect.stringMatching(/^Le montant de cette commande a changé/)],
    ]);
  });

  it("is given back to the card that was charged while another till changed the order, until somebody has read it", async () => {
    const changed = await dearer();
    backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 1 });
    const running = collectBalance(changed, "CARD", 2.2);
    await waitFor(() => expect(chargesOf(changed)).toEqual([220]));
    await adjustElsewhere(changed.id, [], "expresso");
    expect(await running).toBe(false);
    backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
    const told = [expect.stringMatching(/débitée de 2,20.€ .* a changé .*Remboursez 2,20.€ depuis le TPE/)];
    expect([legsOf(changed, "ADJUSTMENT"), toasts()]).toEqual([[], told]);
    // The next page.
    notifStore.setState({ notifs: [] });
    await goOnWithAll();
    expect(toasts()).toEqual(told);
    closeToasts();
    await goOnWithAll();
    expect([toasts(), allMoneyInHand()]).toEqual([[], []]);
  });

  it.each(["ADMIN", "CASHIER"] as const)(
    "is never called settled while another till asks for more: %s",
    async (role) => {
      const { user } = authStore.getState();
      const changed = await dearer();
      await ordersStore.getState().initLoad();
      authStore.setState({ user: user && { ...user, role } });
      render(<OrderDetailModal order={changed} onClose={cleanup} />);
      await press("Encaisser le solde");
      const dialog = within(await screen.findByRole("dialog", { name: "Regler l'ajustement" }));
      await adjustElsewhere(changed.id, [], "expresso");
      const now = await fetchOrder(changed.id);
      act(() => ordersStore.getState().onOrderUpdated(now));
      // Whoever may read the order's history can take all of it here.
      if (role === "ADMIN") await dialog.findByText(/^4[.,]40/);
      else await dialog.findByText(/autre caisse.* 4,40.€/);
      expect(dialog.queryByText(/n'est plus dû/)).toBeNull();
      authStore.setState({ user });
    },
  );

  it("is asked about, and not sent again, when an earlier page left it unanswered", async () => {
    const changed = await dearer();
    loseAnswers("/adjust/collect");
    await collectOrderAdjustment(changed.id, { method: "CASH", amount: 2.2 }).catch(() => undefined);
    await goOnWithAll();
    expect([
      asked.filter((url) => url.endsWith("/adjust/collect")).length,
      toasts().filter((text) => text.includes("ticket X")).length,
    ]).toEqual([1, 1]);
  });
});

describe("the payment of an order at a plain server", () => {
  it.each(["CASH", "CARD"] as const)("ends as this till's own after a lost answer: %s", async (method) => {
    const open = await awaiting();
    loseAnswers("/counter/confirm");
    const outcome = await collectOrder({ order: open, method, cardAmount: method === "CARD" ? 17 : 0 });
    expect(outcome).toMatchObject({ bookings: [{ state: "paid", taken: "here" }] });
    expect([legsOf(open, "SALE"), chargesOf(open).length, toasts()]).toEqual([
      [`${method} 17`],
      method === "CARD" ? 1 : 0,
      expect.arrayContaining(["Paiement confirme"]),
    ]);
  });

  it("is booked as what its card has paid, and no cash is taken for it without a question", async () => {
    const open = await awaiting();
    unreached = "/counter/confirm";
    expect(isAllPaid(await collectOrder({ order: open, method: "CARD", cardAmount: 17 }))).toBe(false);
    const onConfirm = vi.fn(async () => undefined);
    render(<OrderDetailModal order={open} onClose={cleanup} onConfirm={onConfirm} />);
    await press("Espèces");
    await screen.findByText(/^La carte a payé 17,00 €\. Si vous continuez/);
    await press("Retour");
    expect(onConfirm).not.toHaveBeenCalled();
    cleanup();

    render(<OrderCard order={open} onTap={() => undefined} />);
    expect(screen.queryByRole("button", { name: "Espèces" })).toBeNull();
    await press("Annuler");
    await press("Retour");
    unreached = undefined;
    await press("Paiement comptoir");
    await waitFor(() => expect(legsOf(open, "SALE")).toHaveLength(1));
    await goOnWithAll();
    expect([legsOf(open, "SALE"), chargesOf(open), openCharges()]).toEqual([["COUNTER 17"], [1700], []]);
  }, 20_000);

  it("has its tickets looked for when it is found paid only later", async () => {
    const open = await awaiting();
    loseAnswers("/counter/confirm", 3);
    expect(isAllPaid(await collectOrder({ order: open, method: "CASH" }))).toBe(false);
    await goOnWithAll();
    expect([legsOf(open, "SALE"), toasts()]).toEqual([
      ["CASH 17"],
      expect.arrayContaining([expect.stringMatching(/Vérifiez que ses tickets sont sortis/)]),
    ]);
  }, 20_000);

  it.each<[string, Omit<OrderCollection, "order">, string[]]>([
    ["cash", { method: "CASH" }, ["CASH 17"]],
    [
      "a shared bill",
      {
        method: "MIXED",
        details: {
          payments: [
            { method: "CASH", amount: 10 },
            { method: "CARD", amount: 7 },
          ],
        },
        cardAmount: 7,
      },
      ["CARD 7", "CASH 10"],
    ],
  ])(
    "has its tickets looked for when the browser has sent its payment twice by itself: %s",
    async (_how, how, money) => {
      const open = await awaiting();
      repeated = "/counter/confirm";
      expect(isAllPaid(await collectOrder({ order: open, ...how }))).toBe(true);
      expect([repeated, legsOf(open, "SALE").sort(), toasts()]).toEqual([
        undefined,
        money,
        [expect.stringMatching(/peut-être ici.*Vérifiez que ses tickets sont sortis/)],
      ]);
    },
  );

  it("is left to the colleague who took it, and charges no card for it", async () => {
    const open = await awaiting();
    await confirmCounterPayment(open.id, "CASH");
    expect(await collectOrder({ order: open, method: "CASH" })).toMatchObject({ bookings: [{ taken: "before" }] });
    expect(await collectOrder({ order: open, method: "CARD", cardAmount: 17 })).toMatchObject({
      state: "refused",
      reason: "Cette commande est déjà encaissée.",
    });
    expect(chargesOf(open)).toEqual([]);
  });
});

describe("an order that a colleague changes while its card is charged", () => {
  afterEach(() => {
    backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
    vi.restoreAllMocks();
  });

  async function chargeWhile(open: Order, change: (order: Order) => Promise<unknown>): Promise<void> {
    const before = chargesOf(open).length;
    backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 1 });
    const order = await fetchOrder(open.id);
    const running = collectOrder({ order, method: "CARD", cardAmount: order.totalAmount });
    await waitFor(() => expect(chargesOf(open).length).toBe(before + 1));
    await change(open);
    await running;
    backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
  }

  /** The card has paid 17.00, and the server did not book it. */
  async function chargedBut(change: (order: Order) => Promise<unknown>): Promise<Order> {
    const open = await awaiting();
    withoutPauses();
    await chargeWhile(open, change);
    return open;
  }

  it.each<[string, (order: Order) => Promise<unknown>, RegExp]>([
    [
      "costs more",
      ({ id }) => getClient().patch(`/api/orders/${id}/items`, { add: [{ productId: "expresso", quantity: 1 }] }),
      /DEJA DEBITEE de 17,00.€ .*coûte maintenant 2,20.€ de plus.*"Paiement séparé", 17,00.€ en TPE externe et les 2,20.€/,
    ],
    [
      "costs less",
      ({ id }) => getClient().patch(`/api/orders/${id}/discount`, { discount: { type: "amount", value: 5 } }),
      /DEJA DEBITEE de 17,00.€ .*coûte maintenant 5,00.€ de moins\. Remboursez 5,00.€/,
    ],
    [
      "is cancelled",
      ({ id }) => getClient().post("/api/payments/counter/reject", { orderId: id }),
      /annulee pendant l'encaissement.*remboursez le client/,
    ],
  ])(
    "%s: the till names what the card has paid, and what is to be done about the rest",
    async (_what, change, told) => {
      const open = await chargedBut(change);
      expect([legsOf(open, "SALE"), toasts()]).toEqual([[], [expect.stringMatching(told)]]);
    },
  );

  const add = ({ id }: Order) =>
    getClient().patch(`/api/orders/${id}/items`, { add: [{ productId: "expresso", quantity: 1 }] });
  const discount =
    (value: number) =>
    ({ id }: Order) =>
      getClient().patch(`/api/orders/${id}/discount`, { discount: { type: "amount", value } });

  const payCard = async ({ id }: Order) => {
    const order = await fetchOrder(id);
    return collectOrder({ order, method: "CARD", cardAmount: order.totalAmount });
  };

  const payShared =
    (...payments: PaymentLine[]) =>
    async ({ id }: Order) =>
      collectOrder({
        order: await fetchOrder(id),
        method: "MIXED",
        details: { payments },
        cardAmount: payments.at(-1)?.amount ?? 0,
      });
  const share = payShared({ method: "COUNTER", amount: 17 }, { method: "CARD", amount: 2.2 });
  const shareInCash = payShared({ method: "CASH", amount: 1 }, { method: "CARD", amount: 18.2 });
  const payCash = async ({ id }: Order) => collectOrder({ order: await fetchOrder(id), method: "CASH" });
  const payCounter = async ({ id }: Order) => collectOrder({ order: await fetchOrder(id), method: "COUNTER" });

  const elsewhere = (method: string) => async (order: Order) => {
    await confirmCounterPayment(order.id, method);
    await goOnWithAll();
  };

  const cancel = async ({ id }: Order) => {
    await getClient().post("/api/payments/counter/reject", { orderId: id });
    await goOnWithAll();
  };

  const refunded = /débitée de 17,00.€ .* remboursez 17,00.€/;

  it.each<[string, Array<(order: Order) => Promise<unknown>>, number[], string[], RegExp | undefined]>([
    ["the rest, when it is charged again", [payCard], [1700, 220], ["CARD 2.2", "COUNTER 17"], undefined],
    ["the rest, when somebody counts it by hand", [share], [1700, 220], ["CARD 2.2", "COUNTER 17"], undefined],
    ["what cash leaves of the rest", [shareInCash], [1700, 120], ["CARD 1.2", "CASH 1", "COUNTER 17"], undefined],
    [
      "each rest, when a dish was added twice",
      [(order) => chargeWhile(order, add), payCard],
      [1700, 220, 220],
      ["CARD 2.2", "COUNTER 17", "COUNTER 2.2"],
      undefined,
    ],
    ["nothing more, when it costs what it did", [discount(2.2), payCard], [1700], ["CARD 17"], undefined],
    ["nothing more, when it became cheaper", [discount(5), payCard], [1700], [], /2,80.€ de trop/],
    ["nothing more at the counter", [discount(5), payCard, payCounter], [1700], ["COUNTER 14.2"], undefined],
    ["the card's money back, when it is paid in cash", [payCash], [1700], ["CASH 19.2"], refunded],
    ["the card's money back, when a colleague took cash", [elsewhere("CASH")], [1700], ["CASH 19.2"], refunded],
    ["nothing back, when a colleague has counted it", [elsewhere("COUNTER")], [1700], ["COUNTER 19.2"], undefined],
    ["the card's money back, when it is cancelled", [cancel], [1700], [], refunded],
  ])("and that costs more by then: its customer pays %s", async (_what, acts, charged, money, told) => {
    const open = await chargedBut(add);

    for (const act of acts) {
      closeToasts();
      await act(open);
    }

    expect([chargesOf(open), legsOf(open, "SALE").sort()]).toEqual([charged, money]);
    const about = notifStore.getState().notifs.filter(({ type }) => type === "error");
    expect(about.map(({ message }) => message)).toEqual(told ? [expect.stringMatching(told)] : []);
    // It stays on record until the customer has their money back.
    const isOver = money.length > 0 || told === refunded;
    if (isOver) closeToasts();
    expect(allMoneyInHand().map(({ orderId }) => orderId)).toEqual(isOver ? [] : [open.id]);
    forgetMoneyInHand(open.id);
  });
});

describe("a card call that a plain server leaves unanswered", () => {
  it("is made again once the person has seen that the card was not charged", async () => {
    render(<UnknownChargeDialog />);
    const open = await awaiting();
    unreached = "/tpe/payment";
    const first = collectOrder({ order: open, method: "CARD", cardAmount: 17 });
    await press("Carte non débitée");
    expect(await first).toMatchObject({ state: "refused" });
    unreached = undefined;
    expect(isAllPaid(await collectOrder({ order: open, method: "CARD", cardAmount: 17 }))).toBe(true);
    expect([chargesOf(open), openCharges()]).toEqual([[1700], []]);
  });

  it("charges no second card unasked, holds up no closing, and ends with the payment at the counter", async () => {
    render(<UnknownChargeDialog />);
    const open = await awaiting();
    loseAnswers("/tpe/payment");

    for (let round = 0; round < 2; round += 1) {
      const running = collectOrder({ order: open, method: "CARD", cardAmount: 17 });
      await press("Laisser en attente");
      expect(await act(() => running)).toEqual({ state: "unknown" });
    }

    expect([chargesOf(open), await sendUnsentMoney()]).toEqual([[1700], 0]);
    await collectOrder({ order: open, method: "COUNTER" });
    expect([legsOf(open, "SALE"), openCharges()]).toEqual([["COUNTER 17"], []]);
  });

  it.each([false, true])(
    "lets the kitchen begin once a card has paid, whatever the server books later; a colleague adds a dish: %s",
    async (isChanged) => {
      const shell = openInShell();
      deviceSettingsStore.getState().setPrinters(null, KITCHEN);
      deviceSettingsStore.setState({ autoPrintKitchen: true });

      onTestFinished(() => {
        vi.restoreAllMocks();
        deviceSettingsStore.setState({ autoPrintKitchen: false });
        shell.close();
      });

      const tickets = () => shell.tickets(KITCHEN).filter((paper) => paper.includes("Plat"));
      withoutPauses();
      const open = await awaiting();
      unreached = "/counter/confirm";
      await collectOrder({ order: open, method: "CARD", cardAmount: 17 });
      await waitFor(() => expect(tickets()).toEqual([expect.not.stringContaining("DEJA RECU")]));
      unreached = undefined;
      if (isChanged)
        await getClient().patch(`/api/orders/${open.id}/items`, { add: [{ productId: "expresso", quantity: 1 }] });
      await resumeSetAside();
      expect(tickets()).toHaveLength(1);
      if (!isChanged) return;

      await collectOrder({ order: await fetchOrder(open.id), method: "CARD", cardAmount: 19.2 });
      expect(legsOf(open, "SALE").sort()).toEqual(["CARD 2.2", "COUNTER 17"]);
      // Whoever reads it finds what is new, and makes nothing twice.
      await waitFor(() => expect(tickets()).toHaveLength(2));
      expect(tickets()[1]).toMatch(/DEJA RECU \?[^]*Expresso/);
    },
  );

  it("says once what a card has paid while the server does not book it, and books it", async () => {
    onTestFinished(() => void vi.restoreAllMocks());
    withoutPauses();
    const open = await awaiting();
    unreached = "/counter/confirm";
    await collectOrder({ order: open, method: "CARD", cardAmount: 17 });
    expect(toasts()).toEqual([expect.stringMatching(/carte DEJA DEBITEE/)]);
    await waitsInHeader();
    unreached = undefined;
    await resumeSetAside();
    expect([legsOf(open, "SALE"), toasts().filter((text) => text.includes("DEBITEE"))]).toEqual([["CARD 17"], []]);
  });

  it("takes no cash for a balance without a question, and books it at the counter", async () => {
    render(<UnknownChargeDialog />);
    const changed = await dearer();
    loseAnswers("/tpe/payment");
    const running = collectBalance(changed, "CARD", 2.2);
    await press("Laisser en attente");
    expect(await act(() => running)).toBe(false);

    render(<OrderDetailModal order={changed} onClose={cleanup} />);
    await press("Encaisser le solde");
    await press("Espèces");
    await screen.findByText(/^La carte a peut-être payé 2,20 € : regardez le terminal\. Si vous continuez/);
    await press("Retour");
    await waitFor(() => expect(screen.getByRole("button", { name: /^Comptoir/ })).toHaveProperty("disabled", false));
    expect(legsOf(changed, "ADJUSTMENT")).toEqual([]);
    await press(/^Comptoir/);
    await waitFor(() => expect(legsOf(changed, "ADJUSTMENT")).toEqual(["COUNTER 2.2"]));
    await waitFor(() => expect([chargesOf(changed), openCharges()]).toEqual([[220], []]));
  });

  it("leaves the cash of the other guests in the drawer, when the order is then collected at the counter", async () => {
    render(<UnknownChargeDialog />);
    const open = await awaiting();
    loseAnswers("/tpe/payment");
    const payments: PaymentLine[] = [
      { method: "CASH", amount: 10 },
      { method: "CARD", amount: 7 },
    ];
    const running = collectOrder({ order: open, method: "MIXED", details: { payments }, cardAmount: 7 });
    await screen.findByText(/^10,00.€ ont déjà été reçus/);
    await screen.findByText(/coûte plus de 17,00.€/);
    await press("Laisser en attente");
    await act(() => running);
    await collectOrder({ order: open, method: "COUNTER" });
    expect([legsOf(open, "SALE").sort(), openCharges()]).toEqual([["CASH 10", "COUNTER 7"], []]);
  });

  it.each<[string, () => Promise<void>, number[], string[]]>([
    [
      "by the card once more",
      async () => {
        await press("Paiement séparé");
        await press("Reste");
        await press("Carte");
        await press("Valider le paiement");
        await press("Carte non débitée");
      },
      [700],
      ["CARD 7", "CASH 10"],
    ],
    [
      "in cash, after a question about the card",
      async () => {
        await press("Paiement séparé");
        await press("Reste");
        await press("Espèces");
        await press("Valider le paiement");
        await screen.findByText(/^La carte a peut-être payé 7,00 € : regardez le terminal\. Si vous continuez/);
        await press("Encaisser autrement");
      },
      [],
      ["CASH 10", "CASH 7"],
    ],
    ["by that card, as the terminal shows", () => press("Paiement comptoir"), [], ["CASH 10", "COUNTER 7"]],
  ])(
    "asks a shared bill of the register only for what the others have not given: %s",
    async (_how, pay, charged, money) => {
      await refreshTpeStatus();
      render(<UnknownChargeDialog />);
      CartStore.getState().addCustomItem("Plat", 17);
      unreached = "/tpe/payment";
      const payments: PaymentLine[] = [
        { method: "CASH", amount: 10 },
        { method: "CARD", amount: 7 },
      ];
      const running = processOrder("MIXED", { payments });
      await press("Laisser en attente");
      await act(() => running);
      unreached = undefined;
      const shared = await fetchOrder(openCharges()[0]?.payments[0]?.order.id ?? "");

      const { unmount } = render(<OrderCard order={shared} onTap={() => undefined} />);
      screen.getByText(/^10,00.€ déjà reçus .* La carte a peut-être payé 7,00.€/);
      expect(screen.queryByRole("button", { name: "Carte" })).toBeNull();
      unmount();
      render(<HistoryOrderPanel order={shared} onClose={() => undefined} onChanged={() => undefined} />);
      await pay();
      await waitFor(() => expect(legsOf(shared, "SALE").sort()).toEqual(money));
      await waitFor(() => expect([chargesOf(shared), openCharges(), allMoneyInHand()]).toEqual([charged, [], []]));
    },
  );
});

describe("cash that was handed over in the register while the server says nothing of its booking, and answers otherwise", () => {
  afterEach(() => vi.restoreAllMocks());

  const given = [expect.stringMatching(/^3,00.€ à rendre en espèces/)];

  it.each(["its answers are lost", "it never arrives"])("is a sale that is sent by itself: %s", async (fault) => {
    withoutPauses();
    const all = () =>
      kinds(backEnd.context.store)
        .orders.list(COMPTOIR.id)
        .map(({ id }) => id);
    const before = all();
    CartStore.getState().addCustomItem("Plat", 17);
    if (fault === "it never arrives") unreached = "/counter/confirm";
    else backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/counter/confirm");
    await processOrder("CASH", { cashAmount: 20 });
    unreached = undefined;
    backEnd.faults.dropAnswer = () => false;
    expect(toasts()).toEqual([expect.stringMatching(/^3,00.€ à rendre · Vente enregistrée/)]);
    await goOnWithAll();
    const made = all().filter((id) => !before.includes(id));
    await waitFor(() => expect(made.map((id) => legsOf({ id } as Order, "SALE"))).toEqual([["CASH 17"]]));
  });

  it.each(["its answers are lost", "it never arrives"])(
    "is asked of nobody twice where only the server can make the sale: %s",
    async (fault) => {
      withoutPauses();
      const edited = await order();
      editingOrderStore.getState().enterEditMode(edited);
      const { unmount } = renderHook(useEditedOrder);
      await waitFor(() => expect(currentAmounts().restToPay).toBe(17));
      if (fault === "it never arrives") unreached = "/counter/confirm";
      else backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/counter/confirm");
      await act(() => processOrder("CASH", { cashAmount: 20 }));
      unmount();
      unreached = undefined;
      backEnd.faults.dropAnswer = () => false;
      expect(toasts()).toEqual([...given, expect.stringMatching(/n'a pas répondu.* 17,00.€ déjà reçus/)]);

      if (fault === "it never arrives") {
        render(<HistoryOrderPanel order={await fetchOrder(edited.id)} onClose={cleanup} onChanged={() => undefined} />);
        await press("Paiement séparé");
        await press("Valider le paiement");
      } else await goOnWithAll();

      await waitFor(() => expect(legsOf(edited, "SALE")).toEqual(["CASH 17"]));
      await waitFor(() => expect(allMoneyInHand()).toEqual([]));
      expect(toasts().filter((text) => /rendez-les/.test(text))).toEqual([]);
    },
  );
});

describe("a shared bill of which one card was refused", () => {
  const simulate = (more: object = {}) =>
    backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0, ...more });
  const open = (shown: Order) =>
    render(<HistoryOrderPanel order={shown} onClose={() => undefined} onChanged={() => undefined} />);

  /** Of 2.20, one guest has paid 1.00 in cash. */
  const sellShared = async () => {
    CartStore.getState().addItem({ menuItemId: "expresso", name: "Expresso", price: 2.2 });
    simulate({ outcome: "refuse" });
    const payments: PaymentLine[] = [
      { method: "CASH", amount: 1 },
      { method: "CARD", amount: 1.2 },
    ];

    await processOrder("MIXED", { payments });
    const about = notifStore.getState().notifs.find(({ message }) => /déjà reçus/.test(message))?.about ?? "";
    return fetchOrder(about);
  };

  beforeEach(async () => {
    await refreshTpeStatus();
  });
  afterEach(() => {
    simulate();
    vi.restoreAllMocks();
  });

  it("asks for the rest alone, also when a card is refused once more", async () => {
    const shared = await sellShared();
    open(shared);
    expect(screen.queryByText("Encaisser par :")).toBeNull();

    const payRest = async (method: string) => {
      await press("Paiement séparé");
      await press("Reste");
      await press(method);
      await press("Valider le paiement");
    };

    await payRest("Carte");
    await waitFor(() => expect(toasts()).toContainEqual(expect.stringMatching(/^Encaissement impossible/)));
    simulate();
    await payRest("Carte");
    await waitFor(() => expect(legsOf(shared, "SALE").sort()).toEqual(["CARD 1.2", "CASH 1"]));
    await waitFor(() => expect(moneyInHandOf(shared.id).parts).toEqual([]));
  });

  it("waits with what was given while the next guest fetches their money, until it is given back", async () => {
    const shared = await sellShared();
    open(shared);
    await press("Paiement séparé");
    await press(/^3 parts/);
    await press("Espèces");
    fireEvent.click(screen.getByText("Fermer"));
    expect(moneyInHandOf(shared.id).parts).toMatchObject([
      { method: "CASH", amount: 1 },
      { method: "CASH", amount: 0.4 },
    ]);
    await press("Paiement séparé");
    await screen.findByText(/^Paiements enregistrés/);
    fireEvent.click(screen.getAllByLabelText("Supprimer ce paiement")[0] as HTMLElement);
    await press("Supprimer ce paiement");
    await press("Annuler");
    await screen.findByText("Encaisser par :");
    await press(/^TPE externe/);
    await waitFor(() => expect(legsOf(shared, "SALE")).toEqual(["COUNTER 2.2"]));
  });

  it("goes on from all that was given, also by a card whose payment was refused since a dish was added", async () => {
    withoutPauses();
    const shared = await sellShared();
    simulate({ seconds: 1 });
    open(shared);
    await press("Paiement séparé");
    await press("Reste");
    await press("Carte");
    await press("Valider le paiement");
    await waitFor(() => expect(chargesOf(shared)).toHaveLength(2));
    await getClient().patch(`/api/orders/${shared.id}/items`, { add: [{ productId: "expresso", quantity: 1 }] });
    await waitFor(() => expect(toasts()).toContainEqual(expect.stringMatching(/coûte maintenant 2,20.€ de plus/)));
    cleanup();

    open(await fetchOrder(shared.id));
    await press("Paiement séparé");
    const dialog = within(await screen.findByRole("dialog", { name: "Paiement scindé" }));
    dialog.getByText("Total : 4,40 € · Déjà payé : 2,20 €");
    // What a card has paid is given back at the terminal: here only the cash is taken out again.
    expect(dialog.getAllByLabelText("Supprimer ce paiement")).toHaveLength(1);
    await press("Reste");
    await press("Espèces");
    await press("Valider le paiement");
    await waitFor(() => expect(legsOf(shared, "SALE").sort()).toEqual(["CASH 1", "CASH 2.2", "COUNTER 1.2"]));
    closeToasts();
    followMoneyInHand(await fetchOrder(shared.id));
    expect([toasts(), moneyInHandOf(shared.id).parts]).toEqual([[], []]);
  });

  const notCounted = expect.stringMatching(/1,00.€ reçus ici en paiement séparé ne sont pas comptés : rendez-les/);

  const maybeCounted = expect.stringMatching(/1,00.€ reçus ici en paiement séparé : s'ils ne sont pas comptés/);

  it.each<[string, (shared: Order) => Promise<unknown>, unknown[]]>([
    ["cancelled here", ({ id }) => ordersStore.getState().cancelOrder(id), [notCounted]],
    // The other guests' cash may be in it: whoever took it knows.
    ["paid whole here, after it was changed", (order) => collectOrder({ order, method: "CASH" }), [maybeCounted]],
    ["paid whole here on another terminal", (order) => collectOrder({ order, method: "COUNTER" }), [notCounted]],
    [
      "paid whole in cash at another till",
      ({ id }) => startCounterPayment(id).then(() => confirmCounterPayment(id, "CASH")),
      [maybeCounted],
    ],
    [
      "paid whole at another till",
      ({ id }) => startCounterPayment(id).then(() => confirmCounterPayment(id, "COUNTER")),
      [notCounted],
    ],
    [
      "shared out at another till",
      ({ id }) =>
        startCounterPayment(id).then(() =>
          confirmCounterPayment(id, "MIXED", {
            payments: [
              { method: "CASH", amount: 1 },
              { method: "COUNTER", amount: 1.2 },
            ],
          }),
        ),
      [],
    ],
  ])("gives back what is not counted when the order is %s", async (_how, endIt, told) => {
    const shared = await sellShared();
    notifStore.setState({ notifs: [] });
    await endIt(shared);
    followMoneyInHand(await fetchOrder(shared.id));
    expect(toasts().filter((message) => /reçus/.test(message))).toEqual(told);
    closeToasts();
    expect(moneyInHandOf(shared.id).parts).toEqual([]);
  });

  it.each<[string, PaymentLine[], unknown[]]>([
    [
      "with as much cash",
      [
        { method: "CASH", amount: 1.2 },
        { method: "COUNTER", amount: 1 },
      ],
      [],
    ],
    [
      "with less cash",
      [
        { method: "CASH", amount: 0.2 },
        { method: "COUNTER", amount: 2 },
      ],
      [maybeCounted],
    ],
    [
      "without cash",
      [
        { method: "MEAL_VOUCHER", amount: 1.2 },
        { method: "COUNTER", amount: 1 },
      ],
      [notCounted],
    ],
  ])("knows what another till has taken %s, where the server tells", async (_how, payments, told) => {
    backEnd.knowAdditions();
    const shared = await sellShared();
    notifStore.setState({ notifs: [] });
    await startCounterPayment(shared.id);
    await confirmCounterPayment(shared.id, "MIXED", { payments });
    followMoneyInHand(await fetchOrder(shared.id));
    expect(toasts().filter((message) => /reçus/.test(message))).toEqual(told);
    closeToasts();
  });
});

it.each<[string, (shared: Order) => Promise<unknown>]>([
  ["before they are done", async ({ id }) => ordersStore.getState().onOrderUpdated(await fetchOrder(id))],
  [
    "as their payment is sent",
    (shared) => collectOrder({ order: shared, method: "MIXED", details: { payments: moneyInHandOf(shared.id).parts } }),
  ],
])("speaks of what friends have given of the whole order when a colleague collects it %s", async (_when, meet) => {
  closeToasts();
  const shared = await order();
  keepReceived(shared.id, [
    { method: "CASH", amount: 10 },
    { method: "CASH", amount: 7 },
  ]);
  await startCounterPayment(shared.id);
  await confirmCounterPayment(shared.id, "CASH");
  await meet(shared);
  expect(toasts()).toContainEqual(expect.stringMatching(/17,00.€ reçus ici en paiement séparé : s'ils ne sont pas/));
  closeToasts();
});

it("says that a colleague has collected the order whose cash is being counted, and nothing of its own payments", async () => {
  const show = (shown: Order) =>
    render(<HistoryOrderPanel order={shown} onClose={cleanup} onChanged={() => undefined} />);

  const hear = async ({ id }: Order) => {
    const now = await fetchOrder(id);
    act(() => ordersStore.getState().onOrderUpdated(now));
  };

  const inVain = expect.stringMatching(/déjà encaissée : rien n’a été encaissé ici$/);
  const theirs = await order();
  show(theirs);
  await press(/^Espèces/);
  await screen.findByText("Montant donne");
  await startCounterPayment(theirs.id);
  await confirmCounterPayment(theirs.id, "CASH");
  await hear(theirs);
  expect([toasts().filter((message) => /encaissée/.test(message)), screen.queryByText("Montant donne")]).toEqual([
    [inVain],
    null,
  ]);
  cleanup();
  closeToasts();

  const own = await order();
  show(own);
  await press(/^Espèces/);
  await press(/^Confirmer — rendu/);
  // Their event comes before the answer.
  await waitFor(async () => expect(await fetchOrder(own.id)).toMatchObject({ paymentStatus: "SUCCEEDED" }));
  await hear(own);
  await waitFor(() => expect(toasts()).toContain("Paiement confirme"));
  expect(toasts()).not.toContainEqual(inVain);
  cleanup();
  closeToasts();

  // Counted in the panel, and then taken with the quick button of its card, or in another window.
  const quick = await awaiting();
  show(quick);
  await press(/^Espèces/);
  await screen.findByText("Montant donne");
  await ordersStore.getState().confirmOrder(quick, "CASH");
  await hear(quick);
  await waitFor(() => expect(screen.queryByText("Montant donne")).toBeNull());
  expect(toasts()).not.toContainEqual(inVain);
  cleanup();
  closeToasts();

  // What was refused here may be taken by somebody else.
  const refused = await awaiting();
  show(refused);
  await press(/^Espèces/);
  await collectOrder({ order: refused, method: "MIXED", details: { payments: [{ method: "CASH", amount: 1 }] } });
  await confirmCounterPayment(refused.id, "CASH");
  await hear(refused);
  expect(toasts()).toContainEqual(inVain);
});

describe("an order with a deposit at a plain server", () => {
  const show = (shown: Order) =>
    render(<HistoryOrderPanel order={shown} onClose={() => undefined} onChanged={() => undefined} />);
  const shows = (amount: number) =>
    waitFor(() => expect(screen.getByText("Reste dû").nextSibling?.textContent).toBe(formatMoney(amount)));

  it("costs the rest in the history, and never another sum than the one on the screen", async () => {
    const owed = await withDeposit();
    show(owed);
    await shows(7);
    await deposit(owed.id, 2);
    await press(/^TPE externe/);
    await shows(5);
    expect([legsOf(owed, "SALE"), toasts()]).toEqual([
      [],
      [expect.stringMatching(/^Le montant de cette commande a changé/)],
    ]);
    await press(/^TPE externe/);
    await waitFor(() => expect(legsOf(owed, "SALE")).toContain("COUNTER 5"));
  });

  const splitDialog = async () => {
    await press("Paiement séparé");
    return within(await screen.findByRole("dialog", { name: "Paiement scindé" }));
  };

  /** One gives 3.00 in cash, the other pays the rest with a card. */
  const gather = async () => {
    const dialog = await splitDialog();
    expect(dialog.queryByRole("button", { name: /^(Carte|Ticket)/ })).toBeNull();
    fireEvent.click(dialog.getByText("Par montant"));
    fireEvent.change(dialog.getByLabelText("Montant pour la prochaine personne"), { target: { value: "3" } });
    fireEvent.click(dialog.getByText("Espèces"));
    fireEvent.click(dialog.getByText("Reste"));
    fireEvent.click(dialog.getByText("TPE externe"));
    return dialog;
  };

  const paidApart = (owed: Order) =>
    waitFor(() => expect(legsOf(owed, "SALE").sort()).toEqual(["CASH 13", "COUNTER 4"]));

  it.each<[string, () => void]>([
    ["", () => undefined],
    [", though the answer about the cash is lost", () => loseAnswers("/deposits")],
    [", though the answer about the rest is lost", () => loseAnswers("/confirm")],
  ])("is paid apart by friends once all have given their part%s", async (_what, lose) => {
    withoutPauses();
    const owed = await withDeposit();
    show(owed);
    await shows(7);
    const dialog = await gather();
    // Nothing is half done at the server while they look for their money.
    expect([legsOf(owed, "DEPOSIT"), legsOf(owed, "SALE")]).toEqual([["CASH 10"], []]);
    lose();
    fireEvent.click(dialog.getByText("Valider le paiement"));
    await paidApart(owed);
    await waitFor(() => expect(toasts()).toContain("Paiement confirme"));
    expect([moneyInHandOf(owed.id).parts, toasts().filter((message) => /reçus/.test(message))]).toEqual([[], []]);
    vi.restoreAllMocks();
  });

  it("is paid apart though the page is closed between the cash and the rest", async () => {
    const owed = await withDeposit();
    show(owed);
    await shows(7);
    const dialog = await gather();
    loseAnswers("/deposits");

    backEnd.faults.dropAnswer = ({ method, url }) => {
      const isLost = method === "POST" && url.endsWith("/deposits");
      // Nor can the till look what became of it.
      if (isLost) unreached = "/cash/deposits";
      return isLost;
    };

    fireEvent.click(dialog.getByText("Valider le paiement"));
    await waitFor(() => expect(unreached).toBeDefined());
    await waitFor(() => expect(toasts()).not.toEqual([]));
    cleanup();
    unreached = undefined;
    backEnd.faults.dropAnswer = () => false;
    show(owed);
    await shows(4);
    const again = await splitDialog();
    again.getByText("Total : 17,00 € · Déjà payé : 17,00 €");
    fireEvent.click(again.getByText("Valider le paiement"));
    await paidApart(owed);
    expect(legsOf(owed, "DEPOSIT")).toEqual(["CASH 10", "CASH 3", "CASH -13"]);
  });

  it("says what goes back when a friend pays at the table while the others gather the rest", async () => {
    const owed = await withDeposit();
    show(owed);
    await shows(7);
    const dialog = await gather();
    await deposit(owed.id, 2);
    fireEvent.click(dialog.getByText("Valider le paiement"));
    await waitFor(() => expect(toasts()).toEqual([expect.stringMatching(/^Le montant de cette commande a changé/)]));
    expect(legsOf(owed, "SALE")).toEqual([]);
    await shows(5);
    const again = await splitDialog();
    expect(again.getByText("À rendre").nextSibling?.textContent).toBe(formatMoney(2));
    fireEvent.click(again.getByText("Valider le paiement"));
    await paidApart(owed);
    await waitFor(() => expect(toasts()).toContain("Paiement confirme"));
    expect(toasts().filter((message) => /rendre|reçus/i.test(message))).toEqual([
      expect.stringMatching(/^2,00.€ à rendre aux clients$/),
    ]);
  });

  it("says where its deposit is given back before it can be cancelled", async () => {
    show(await withDeposit());
    await shows(7);
    await press("Annuler la commande");
    expect(notifStore.getState().notifs).toMatchObject([
      { message: expect.stringMatching(/^Un acompte de 10,00.€ .* Ventes › Impayés/), link: "/sales?tab=unpaid" },
    ]);
  });

  it("asks each friend for what they had, and not for a share of what was paid at the table", async () => {
    const dish = (name: string) => ({ menuItemId: `custom-${name}`, name, price: 16.9, quantity: 1 });
    const { id } = await order({
      items: [dish("Linguine"), dish("Lasagne")],
      paymentDeferred: true,
      customerName: "Ana",
    });

    await deposit(id, 16.9);
    show(await fetchOrder(id));
    await shows(16.9);
    const dialog = await splitDialog();
    fireEvent.click(dialog.getByRole("button", { name: /^Linguine/ }));
    expect(dialog.getByText("Sous-total sélection").parentElement?.textContent).toContain("16,90");
  });

  it("costs less while its cash is being counted, and the till says so", async () => {
    const owed = await withDeposit();
    show(owed);
    await shows(7);
    await press(/^Espèces/);
    await screen.findByRole("button", { name: /^Confirmer — rendu 0[.,]00/ });
    await deposit(owed.id, 2);
    act(() => ordersStore.getState().onOrderUpdated(owed));
    await screen.findByRole("button", { name: /^Confirmer — rendu 2[.,]00/ });
    expect(toasts()).toEqual([expect.stringMatching(/^Le montant de cette commande a changé/)]);
  });

  it("is not collected while its deposit is unknown", async () => {
    const owed = await withDeposit();
    unreached = "/cash/deposits";
    show(owed);
    await screen.findByText(/^Acompte inconnu/, {}, { timeout: 10_000 });
    expect(screen.queryByText("Encaisser par :")).toBeNull();
    unreached = undefined;
    await press("Reessayer");
    await shows(7);
  }, 20_000);

  it("costs the rest on the board, alone and with all that await their payment", async () => {
    const { orders } = kinds(backEnd.context.store);
    for (const { id } of orders.list(COMPTOIR.id, { state: "AWAITING_PAYMENT" }))
      orders.patch(COMPTOIR.id, id, { status: "CANCELLED" });
    await startCounterPayment((await withDeposit()).id);
    await awaiting();
    render(<OrderBoardPage />, { wrapper: MemoryRouter });
    await screen.findByText(/^7[.,]00/);
    fireEvent.click(screen.getByTitle("Tout confirmer"));
    await screen.findByText(/payées au comptoir : 24,00/);
  });

  it("costs the rest in the register, in cash or at the counter", async () => {
    const owed = await withDeposit();
    editingOrderStore.getState().enterEditMode(owed);
    renderHook(useEditedOrder);
    await waitFor(() => expect(currentAmounts()).toMatchObject({ grandTotal: 17, restToPay: 7 }));
    await handlePaymentChoice("CARD");
    expect([chargesOf(owed), toasts()]).toEqual([[], [expect.stringMatching(/^Après un acompte/)]]);
    await act(() => handlePaymentChoice("COUNTER"));
    expect(legsOf(owed, "SALE")).toContain("COUNTER 7");
  });

  it("is paid apart in the register too", async () => {
    const owed = await withDeposit();
    editingOrderStore.getState().enterEditMode(owed);
    renderHook(useEditedOrder);
    await waitFor(() => expect(currentAmounts()).toMatchObject({ restToPay: 7 }));
    await handlePaymentChoice("MIXED");
    expect(checkoutStore.getState().dialog).toBe("split-payment");
    const payments: PaymentLine[] = [
      { method: "COUNTER", amount: 4 },
      { method: "CASH", amount: 3 },
    ];

    await act(() => confirmSplit(payments));
    await paidApart(owed);
    expect([CartStore.getState().items, moneyInHandOf(owed.id).parts]).toEqual([[], []]);
  });

  it("is asked for no cent more or less in the register when the server hears of the cash, and not of the rest", async () => {
    withoutPauses();
    const owed = await withDeposit();
    editingOrderStore.getState().enterEditMode(owed);
    renderHook(useEditedOrder);
    await waitFor(() => expect(currentAmounts()).toMatchObject({ restToPay: 7 }));
    unreached = "/counter/confirm";
    const payments: PaymentLine[] = [
      { method: "COUNTER", amount: 4 },
      { method: "CASH", amount: 3 },
    ];

    await act(() => confirmSplit(payments));
    unreached = undefined;
    vi.restoreAllMocks();
    expect(toasts()).toEqual([expect.stringMatching(/ 4,00.€ déjà reçus/)]);
    show(await fetchOrder(owed.id));
    await shows(4);
    const again = await splitDialog();
    expect(again.queryByText("À rendre")).toBeNull();
    fireEvent.click(again.getByText("Valider le paiement"));
    await paidApart(owed);
  });

  it("costs the rest in the history when the server has heard of the cash, and not of the rest", async () => {
    const owed = await withDeposit();
    show(owed);
    await shows(7);
    const dialog = await gather();
    withoutPauses();
    unreached = "/counter/confirm";
    fireEvent.click(dialog.getByText("Valider le paiement"));
    await waitFor(() => expect(toasts()).toEqual([expect.stringMatching(/^Encaissement impossible/)]), {
      timeout: 15_000,
    });
    vi.restoreAllMocks();
    unreached = undefined;
    await shows(4);
    fireEvent.click((await splitDialog()).getByText("Valider le paiement"));
    await paidApart(owed);
  }, 20_000);

  it("says all that goes back when a colleague has taken the rest while friends gathered it", async () => {
    const owed = await withDeposit();
    show(owed);
    await shows(7);
    const dialog = await gather();
    await startCounterPayment(owed.id);
    await confirmCounterPayment(owed.id, "CASH");
    fireEvent.click(dialog.getByText("Valider le paiement"));
    await waitFor(() => expect(toasts()).toContainEqual(expect.stringMatching(/ 7,00.€ reçus ici.* rendez-les/)));
    forgetMoneyInHand(owed.id);
  });

  it("ends where it costs less by now than was paid in advance", async () => {
    const owed = await withDeposit();
    show(owed);
    await shows(7);
    await gather();
    cleanup();
    await getClient().patch(`/api/orders/${owed.id}/discount`, { discount: { type: "amount", value: 9 } });
    show(await fetchOrder(owed.id));
    fireEvent.click((await splitDialog()).getByText("Valider le paiement"));
    await waitFor(() => expect(toasts()).toContain("Paiement confirme"));
    expect(toasts().filter((text) => /rendre/.test(text))).toEqual([
      expect.stringMatching(/^7,00.€ à rendre aux clients$/),
      expect.stringMatching(/^2,00.€ à rendre en espèces$/),
    ]);
  });

  it("says how it was paid as far as the server tells", async () => {
    const owed = await withDeposit();
    await startCounterPayment(owed.id);
    await confirmCounterPayment(owed.id, "COUNTER");

    const shown = async () => {
      const { container } = render(<PaidWith {...await fetchOrder(owed.id)} />);
      return container.textContent;
    };

    expect(await shown()).toBe(`Payé${formatMoney(17)}Terminal, peut-être avec une part en espèces`);
    backEnd.knowAdditions();
    expect(await shown()).toBe(`Especes${formatMoney(10)}Terminal${formatMoney(7)}`);
  });
});

/** More orders than the till reads of a plain server's history. */
function fillHistory(model: OrderRecord, at: number): void {
  const { store } = backEnd.context;
  const createdAt = new Date(at).toISOString();

  for (let index = 0; index < 400; index += 1) {
    const id = `old-${index}`;
    const old = { ...model, id, idempotencyKey: id, status: "CANCELLED" as const, createdAt };
    indexOrder(store, COMPTOIR.id, kinds(store).orders.put(COMPTOIR.id, old));
  }
}

it("misses no list that only our back end keeps, and reads three pages of the history for what is unpaid", async () => {
  const { orders } = kinds(backEnd.context.store);
  const model = orders.get(COMPTOIR.id, (await order({ paymentDeferred: true, customerName: "Bob" })).id);
  fillHistory(model, Date.parse(model.createdAt) - 60_000);
  expect((await loadUnpaidOrders()).orders.map(({ id }) => id)).toContain(model.id);
  expect([asked.filter((url) => url.startsWith("/api/admin/orders?")).length, await fetchOpenTills()]).toEqual([3, []]);

  // Weeks later: what this till has seen owed is asked about until it is seen paid.
  fillHistory(model, Date.now() + 60_000);
  const isListed = async () => (await loadUnpaidOrders()).orders.some(({ id }) => id === model.id);
  expect(await isListed()).toBe(true);
  authStore.getState().logout();
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  expect(await isListed()).toBe(true);
  orders.patch(COMPTOIR.id, model.id, { paymentStatus: "SUCCEEDED" });
  expect(await isListed()).toBe(false);
});

it("asks for hundreds of debts a few at a time, and forgets those that the server has no more", async () => {
  const { orders } = kinds(backEnd.context.store);
  const model = orders.get(COMPTOIR.id, (await order({ paymentDeferred: true, customerName: "Bob" })).id);
  const debts = Array.from({ length: 200 }, (_, index) => `debt-${index}`);
  for (const id of debts) orders.put(COMPTOIR.id, { ...model, id, idempotencyKey: id });
  await Promise.all(debts.map(fetchOrder));
  for (const id of debts.slice(100)) orders.remove(COMPTOIR.id, id);
  const read = getClient().get.bind(getClient());
  let open = 0;
  let most = 0;
  vi.spyOn(getClient(), "get").mockImplementation((...call) => {
    open += 1;
    most = Math.max(most, open);
    return read(...call).finally(() => (open -= 1));
  });
  const listed = async () => (await loadUnpaidOrders()).orders.filter(({ id }) => debts.includes(id)).length;
  expect([await listed(), most]).toEqual([100, 4]);
  asked.length = 0;
  expect(await listed()).toBe(100);
  expect(asked.filter((url) => url.includes("/debt-"))).toHaveLength(100);
  for (const id of debts.slice(0, 100)) orders.remove(COMPTOIR.id, id);

  // A tablet that has never seen an older debt.
  fillHistory(model, Date.now());
  localStorage.removeItem("caisse_debts");
  await order({ paymentDeferred: true, customerName: "Ann" });
  render(<UnpaidOrdersTab />);
  await screen.findByText("Ann");
  screen.getByText(/^Cherché parmi les 300 dernières commandes/);
});

it("shows the terminal as it was saved, though the answer does not say it", async () => {
  const before = await getTpeConfig();
  expect(await saveTpeConfig({ provider: "stripe", locationId: "L-1" })).toMatchObject({
    provider: "stripe",
    locationId: "L-1",
  });
  await saveTpeConfig({ provider: before?.provider ?? "manual" });
});
