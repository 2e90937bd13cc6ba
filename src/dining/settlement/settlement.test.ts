import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { wholeRest } from "@/tables/rules/lines";
import { COMPTOIR } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import type { TablePayment } from "./service/charge";

const TABLE = "default-t1";
const CONFIRM = "/api/payments/counter/confirm";

let backEnd: BackEnd;

/** A till with free tables; reloaded, it has modules of its own over what the device has kept. */
async function openPage({ isReloaded = false } = {}) {
  if (isReloaded) vi.resetModules();
  const { authStore } = await import("@/core/session/authStore");
  const { sessions } = backEnd.context;
  const { id, email } = sessions.accounts.get(COMPTOIR.id, "claire");
  authStore.setState({
    token: sessions.open(COMPTOIR.id, sessions.accounts.get(COMPTOIR.id, id)),
    user: { id, email, name: "Claire", role: "ADMIN", restaurantId: COMPTOIR.id } as never,
    apiUrl: "",
  });
  const { tableStore } = await import("@/tables/store/tableStore");
  if (!isReloaded) tableStore.setState({ sessions: {} });
  const { sendTableItemsToKitchen } = await import("@/kitchen/table/sendTableItems");
  const { notifStore } = await import("@/core/notify/notifStore");
  const { payTableSelection, payTableAmount, figuresOf } = await import("./service/payTable");
  const { readTableBill } = await import("./service/tableBillStore");
  const { resumeTableBookings } = await import("./service/resumeBookings");
  const session = () => tableStore.getState().sessions[TABLE];
  const table = { tableId: TABLE, kitchenNote: "", vatRateOf: () => 10 };

  const send = async (price: number) => {
    const items = tableStore
      .getState()
      .addLinesToTable(TABLE, [{ menuItemId: `custom-${price}`, name: `Plat ${price}`, price, quantity: 1 }]);

    await sendTableItemsToKitchen({ tableId: TABLE, tableName: "T1", restaurantId: COMPTOIR.id, items });
  };

  return {
    store: tableStore.getState,
    session,
    resumeBookings: resumeTableBookings,
    readBill: () => readTableBill(TABLE),
    left: () => figuresOf(session()!).left,
    messages: () => notifStore.getState().notifs.map(({ message }) => message),
    send,
    /** One order a price. */
    order: async (...prices: number[]) => {
      tableStore.getState().openSession(TABLE, 2);
      for (const price of prices) await send(price);
      await readTableBill(TABLE);
    },
    pay: (
      lineIndexes: number[] | "rest",
      method: "CASH" | "COUNTER",
      shown: number,
      { legs, loyalty }: Pick<TablePayment, "legs" | "loyalty"> = {},
    ) => {
      const current = session()!;
      const selection =
        lineIndexes === "rest"
          ? wholeRest(current)
          : lineIndexes.map((index) => ({ itemId: current.items[index]?.id ?? "", quantity: 1 }));

      return payTableSelection(table, { selection, method, shown, legs, loyalty });
    },
    payAmount: (amount: number, method: "CASH" | "COUNTER") => payTableAmount(table, amount, method),
  };
}

/** Those of this test. */
const orders = () =>
  kinds(backEnd.context.store)
    .orders.list(COMPTOIR.id)
    .filter(({ id }) => !before.has(id));

let before = new Set<string>();

/** What the server has taken for them, by means. */
const taken = () => {
  const sums: Record<string, number> = {};

  for (const { kind, method, amount, orderId } of kinds(backEnd.context.store).payments.list(COMPTOIR.id)) {
    if (before.has(orderId)) continue;
    const name = kind === "SALE" ? method : kind;
    sums[name] = Math.round(((sums[name] ?? 0) + amount) * 100) / 100;
  }

  return sums;
};

beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd();
});
beforeEach(() => {
  localStorage.clear();
  backEnd.faults.dropAnswer = () => false;
  before = new Set(
    kinds(backEnd.context.store)
      .orders.list(COMPTOIR.id)
      .map(({ id }) => id),
  );
});
afterAll(() => backEnd.dispose());

it("books a table's money on its orders to the cent, tip included", async () => {
  const page = await openPage();
  await page.order(30, 20);
  expect(await page.pay([0], "CASH", 30)).toBe("part");
  expect(await page.payAmount(5, "COUNTER")).toBe("part");
  page.store().setSessionTip(TABLE, 4);
  expect(page.left()).toBe(19);
  expect(await page.pay("rest", "COUNTER", 19)).toBe("closed");
  expect(page.session()).toBeUndefined();
  expect(page.store().history[0]).toMatchObject({ closeReason: "paid", tableId: TABLE });
  expect(orders().map(({ paymentStatus }) => paymentStatus)).toEqual(["SUCCEEDED", "SUCCEEDED"]);
  await vi.waitFor(() => expect(taken()).toEqual({ CASH: 30, COUNTER: 24, DEPOSIT: 0 }));
});

it.each<{ how: string; guests: Array<{ tip: number; dish?: number; amount?: number }>; given: number }>([
  {
    how: "with the first",
    guests: [
      { tip: 5, dish: 12 },
      { tip: 0, dish: 7 },
      { tip: 0, dish: 7 },
    ],
    given: 5,
  },
  {
    how: "with each",
    guests: [
      { tip: 5, dish: 12 },
      { tip: 5, dish: 12 },
      { tip: 2, dish: 9 },
    ],
    given: 12,
  },
  {
    how: "with the last",
    guests: [
      { tip: 0, dish: 7 },
      { tip: 0, dish: 7 },
      { tip: 5, dish: 12 },
    ],
    given: 5,
  },
  {
    how: "in equal shares",
    guests: [
      { tip: 6, amount: 9 },
      { tip: 0, amount: 9 },
      { tip: 0, amount: 9 },
    ],
    given: 6,
  },
  {
    how: "in what somebody hands over",
    guests: [
      { tip: 5, amount: 20 },
      { tip: 2, dish: 8 },
    ],
    given: 7,
  },
])("asks three friends with a beer each for a tip once: $how", async ({ guests, given }) => {
  const page = await openPage();
  const { givenTip } = await import("@/tables/rules/tips");
  await page.order(7, 7, 7);

  for (const [index, { tip, dish, amount }] of guests.entries()) {
    const session = page.session();
    if (tip > 0 && session) page.store().setSessionTip(TABLE, givenTip(session) + tip);
    const isLast = index === guests.length - 1;
    const outcome = amount
      ? await page.payAmount(amount, "CASH")
      : await page.pay(isLast ? "rest" : [index], "CASH", dish ?? 0);

    expect(outcome).toBe(isLast ? "closed" : "part");
  }

  expect(orders().reduce((sum, { tip }) => sum + tip, 0)).toBe(given);
  await vi.waitFor(() => expect(taken()).toEqual({ CASH: 21 + given, DEPOSIT: 0 }));
});

it("says what is left of a table until the next guest has paid", async () => {
  const page = await openPage();
  const left = () => page.messages().flatMap((message) => /reste (\d+)/.exec(message)?.[1] ?? []);
  await page.order(30, 20);
  await page.payAmount(15, "CASH");
  expect(left()).toEqual(["35"]);
  await page.payAmount(15, "COUNTER");
  expect(left()).toEqual(["20"]);
  expect(await page.payAmount(20, "COUNTER")).toBe("closed");
  expect(left()).toEqual([]);
});

it("does not take the bill for that of a table which ordered something else while it was read", async () => {
  const page = await openPage();
  await page.order(30);
  const { getClient } = await import("@/core/http/client");
  const client = getClient();
  const get = client.get.bind(client) as typeof client.get;
  let reads = 0;
  const spy = vi.spyOn(client, "get").mockImplementation(async (url, config) => {
    const answer = await get(url, config);

    // The order as it was priced is on its way when the kitchen gets another dish.
    if (url.startsWith("/api/admin/orders/") && ++reads === 2) {
      spy.mockRestore();
      await page.send(20);
    }

    return answer as never;
  });

  await page.readBill();
  expect([reads, page.left()]).toEqual([2, 50]);
});

it("asks nobody for money again whose booking got no answer, also after a reload", async () => {
  const first = await openPage();
  await first.order(30, 20);
  expect(await first.payAmount(25, "CASH")).toBe("part");
  let confirmations = 0;
  // The first order is booked; nobody hears of the second.
  backEnd.faults.dropAnswer = ({ url }) => url === CONFIRM && ++confirmations > 1;
  expect(await first.pay("rest", "COUNTER", 25)).toBe("refused");
  expect(first.messages()).toContainEqual(
    expect.stringMatching(/ : L’argent est reçu .* Ne fais pas payer à nouveau\.$/),
  );
  expect(first.session()).toMatchObject({
    orders: [{ paid: "here" }, { id: expect.any(String) }],
    booking: { orders: [{ method: "COUNTER" }, { method: "COUNTER" }] },
  });
  expect(first.left()).toBe(0);

  const page = await openPage({ isReloaded: true });
  expect(page.left()).toBe(0);
  backEnd.faults.dropAnswer = () => false;
  await page.resumeBookings();
  expect(page.session()).toBeUndefined();
  await vi.waitFor(() => expect(taken()).toEqual({ CASH: 25, COUNTER: 25, DEPOSIT: 0 }));
});

it("keeps on the table what guests order after they have paid, while the server still has to hear of it", async () => {
  const page = await openPage();
  await page.order(30);
  backEnd.faults.dropAnswer = ({ url }) => url === CONFIRM;
  expect(await page.pay("rest", "COUNTER", 30)).toBe("refused");
  page.store().addLinesToTable(TABLE, [{ menuItemId: "custom-cafe", name: "Café", price: 2, quantity: 2 }]);
  backEnd.faults.dropAnswer = () => false;
  await page.resumeBookings();
  expect(page.session()).toMatchObject({
    couverts: 2,
    items: [{ name: "Café", quantity: 2, paidQuantity: 0 }],
    orders: [],
  });
  expect(page.store().history[0]).toMatchObject({ closeReason: "paid", revenue: 30 });
  expect(page.left()).toBe(4);
  expect(await page.pay("rest", "CASH", 4)).toBe("closed");
  expect(taken()).toEqual({ COUNTER: 30, CASH: 4 });
});

it("gives back out of the drawer what a table had paid that is cancelled", async () => {
  const page = await openPage();
  await page.order(30, 20);
  expect(await page.payAmount(10, "CASH")).toBe("part");
  await vi.waitFor(() => expect(taken()).toEqual({ DEPOSIT: 10 }));
  const { cancelTable } = await import("../table/actions/closeTable");
  expect(await cancelTable(TABLE)).toBe(true);
  expect(taken()).toEqual({ DEPOSIT: 0 });
});

it("frees a table whose orders the server has lost, and keeps one that it does not answer for", async () => {
  const page = await openPage();
  await page.order(30, 20);
  const { cancelTable } = await import("../table/actions/closeTable");
  backEnd.faults.dropAnswer = ({ url }) => url.includes("/orders/") || url.includes("/payments/");
  expect(await cancelTable(TABLE)).toBe(false);
  expect(page.session()?.items).toHaveLength(2);
  backEnd.faults.dropAnswer = () => false;
  const records = kinds(backEnd.context.store).orders;
  for (const { id } of orders()) records.remove(COMPTOIR.id, id);
  expect(await cancelTable(TABLE)).toBe(true);
  expect(page.session()).toBeUndefined();
});

it("leaves a table's orders unpaid with the cash it gave, once although answers are lost", async () => {
  const page = await openPage();
  await page.order(10, 20);
  let deposits = 0;
  backEnd.faults.dropAnswer = ({ url }) => url === "/api/admin/cash/deposits" && deposits++ === 0;
  expect(await page.payAmount(15, "CASH")).toBe("part");
  await vi.waitFor(() => expect(taken()).toEqual({ DEPOSIT: 15 }));
  // Nobody would owe a dish that the server does not know.
  page.store().addLinesToTable(TABLE, [{ menuItemId: "custom-cafe", name: "Café", price: 2, quantity: 1 }]);
  const { deferTableAsUnpaid } = await import("../table/actions/closeTable");
  const defer = () => deferTableAsUnpaid(TABLE, { reason: "Paiera plus tard", customerName: "Ana" }, "");
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/defer");
  expect(await defer()).toBe(false);
  expect(page.session()?.items).toHaveLength(3);
  backEnd.faults.dropAnswer = () => false;
  expect(await defer()).toBe(true);
  // Staff who were told that it is missing would add it once more.
  expect(page.messages().filter((message) => message.includes("acompte"))).toEqual([]);
  expect(page.session()).toBeUndefined();
  expect(orders()).toMatchObject(
    Array(3).fill({ paymentDeferred: true, customerName: "Ana", paymentStatus: "PENDING" }),
  );
  expect(taken()).toEqual({ DEPOSIT: 15 });
});

it("counts what was paid elsewhere before it asks for anything", async () => {
  const page = await openPage();
  await page.order(30, 20);
  const { startCounterPayment, confirmCounterPayment } = await import("@/core/payments/counterPayments");
  const [first] = page.session()?.orders.map(({ id }) => id) ?? [];
  await startCounterPayment(first ?? "");
  await confirmCounterPayment(first ?? "", "CASH");
  // The dialog was open meanwhile: it shows too much, and nothing is taken.
  expect(await page.pay("rest", "COUNTER", 50)).toBe("refused");
  expect(page.messages().at(-1)).toMatch(/^Le montant a changé : 20,00\s€ au lieu de 50,00\s€/);
  expect(page.left()).toBe(20);
  expect(await page.pay("rest", "COUNTER", 20)).toBe("closed");
  expect(taken()).toEqual({ CASH: 30, COUNTER: 20 });
});

it("gives a table the receipt of its own money, without what another till was paid, also after a reload", async () => {
  const { COUNTER, openInShell } = await import("@/printing/testing/shell");
  const { close, tickets } = openInShell();

  const print = async () => {
    const { deviceSettingsStore } = await import("@/settings/device/deviceSettingsStore");
    deviceSettingsStore.setState({ printerCaisse: COUNTER, autoPrintMode: "detailed" });
  };

  const page = await openPage();
  await print();
  await page.order(30, 20, 10);
  const { startCounterPayment, confirmCounterPayment } = await import("@/core/payments/counterPayments");
  const [first] = page.session()?.orders.map(({ id }) => id) ?? [];
  await startCounterPayment(first ?? "");
  await confirmCounterPayment(first ?? "", "COUNTER");
  await page.readBill();
  expect(await page.pay([1], "CASH", 20)).toBe("part");
  // The last guest's money is written down, and the server is told after the reload.
  backEnd.faults.dropAnswer = ({ url }) => url.startsWith(CONFIRM);
  await page.pay("rest", "CASH", 10);
  backEnd.faults.dropAnswer = () => false;
  const reloaded = await openPage({ isReloaded: true });
  await print();
  await reloaded.resumeBookings();
  expect(reloaded.session()).toBeUndefined();
  await expect.poll(() => tickets(COUNTER).filter((ticket) => ticket.includes("TOTAL TTC"))).toHaveLength(1);
  const [receipt] = tickets(COUNTER).filter((ticket) => ticket.includes("TOTAL TTC"));
  expect(receipt).toMatch(/Plat 20[^]*Plat 10[^]*TOTAL TTC: +30\.00 €/);
  expect(receipt).not.toContain("Plat 30");
  close();
});

it("takes one payment at a time", async () => {
  const page = await openPage();
  await page.order(30);
  expect(
    await Promise.all([page.pay("rest", "CASH", 30), page.pay("rest", "CASH", 30), page.payAmount(10, "CASH")]),
  ).toEqual(["closed", "refused", "refused"]);
  expect(taken()).toEqual({ CASH: 30 });
});

it("takes nothing for the last guest while the server is away, and keeps the parts of the others", async () => {
  const page = await openPage();
  await page.order(30, 20);
  const { authStore } = await import("@/core/session/authStore");
  authStore.setState({ apiUrl: "http://127.0.0.1:9" });
  expect(await page.pay([0], "COUNTER", 30)).toBe("part");
  expect(await page.pay("rest", "CASH", 20)).toBe("refused");
  authStore.setState({ apiUrl: "" });
  expect(page.session()?.payments).toMatchObject([{ legs: [{ method: "COUNTER", amount: 30 }] }]);
  expect(await page.pay("rest", "CASH", 20)).toBe("closed");
  expect(taken()).toEqual({ CASH: 20, COUNTER: 30 });
});

it("closes a table of many orders though every fifth answer is lost", async () => {
  const page = await openPage();
  await page.order(30, 20, 10, 8, 5, 2);
  let reads = 0;
  backEnd.faults.dropAnswer = ({ method, url }) =>
    method === "GET" && /\/api\/admin\/(orders\/|cash\/deposits)/.test(url) && ++reads % 5 === 0;
  expect(await page.pay("rest", "COUNTER", 75)).toBe("closed");
  expect(reads).toBeGreaterThan(12);
  expect(taken()).toEqual({ COUNTER: 75 });
});

it("hands back what was taken for a dish that is cancelled since", async () => {
  const page = await openPage();
  await page.order(30, 20);
  expect(await page.payAmount(40, "CASH")).toBe("part");
  const [first] = page.session()?.orders.map(({ id }) => id) ?? [];
  const { rejectCounterPayment } = await import("@/core/payments/counterPayments");
  await rejectCounterPayment(first ?? "");
  await page.readBill();
  expect(page.left()).toBe(-20);
  // Whoever did not see it would keep the money.
  expect(await page.pay("rest", "COUNTER", 0)).toBe("refused");
  expect(await page.pay("rest", "COUNTER", -20)).toBe("closed");
  await vi.waitFor(() => expect(taken()).toEqual({ CASH: 20, DEPOSIT: 0 }));
});

const creditNotes = () => kinds(backEnd.context.store).creditNotes;
const issueNote = (amount: number) =>
  creditNotes().put(COMPTOIR.id, {
    id: "note",
    code: "AV-TABLE1",
    amount,
    remainingAmount: amount,
    status: "ACTIVE",
    expiresAt: null,
    usedAt: null,
    usedOnOrderNumber: null,
    orderId: "",
    orderNumber: "",
    reason: "",
    customer: null,
    itemIds: null,
    createdAt: new Date().toISOString(),
  });

it("pays what is left with a credit note, and gives none of it out in cash", async () => {
  const page = await openPage();
  await page.order(30, 16.5);
  const { code } = issueNote(30);
  await page.readBill();
  expect(await page.pay([0], "CASH", 30)).toBe("part");
  page.store().setSessionCreditNote(TABLE, { code, available: 30 });
  await page.readBill();
  expect(page.left()).toBe(0);
  expect(await page.pay("rest", "CASH", 0)).toBe("closed");
  expect(taken()).toMatchObject({ CASH: 30, CREDIT_NOTE: 16.5 });
  expect(creditNotes().get(COMPTOIR.id, "note")).toMatchObject({ remainingAmount: 13.5, status: "ACTIVE" });
});

it("shares a discount and a credit note among all guests, and gives points once the table is closed", async () => {
  const page = await openPage();
  await page.order(30, 20);
  const shared = kinds(backEnd.context.store);
  const note = issueNote(15);
  page.store().setSessionDiscount(TABLE, { type: "amount", value: 5 });
  page.store().setSessionCreditNote(TABLE, { code: note.code, available: 15 });
  await page.readBill();
  expect(page.left()).toBe(30);

  const payer = { phone: "06 99 88 77 66", name: "Nora" };
  const balance = () => shared.loyaltyAccounts.findByRef("0699887766", COMPTOIR.id)?.record.points ?? 0;
  // Two guests with one number: a couple, each paying their own.
  expect(await page.pay([0], "CASH", 18, { loyalty: { payer, shareKey: "nora-1" } })).toBe("part");
  expect(balance()).toBe(0);
  expect(
    await page.pay("rest", "COUNTER", 12, {
      legs: [
        { method: "CASH", amount: 2 },
        { method: "COUNTER", amount: 10 },
      ],
      loyalty: { payer, shareKey: "nora-2" },
    }),
  ).toBe("closed");
  expect(taken()).toMatchObject({ CASH: 20, COUNTER: 10, CREDIT_NOTE: 15 });
  expect(creditNotes().get(COMPTOIR.id, "note")).toMatchObject({ remainingAmount: 0, status: "USED" });
  expect(orders().reduce((sum, { total }) => sum + total, 0)).toBe(45);
  expect(balance()).toBe(30);
});

it("lets the last guest pay their dish with points and the tip with money, and gives no points for the tip", async () => {
  const page = await openPage();
  const { loyaltyAccounts } = kinds(backEnd.context.store);
  const account = {
    phone: "0612121212",
    customerName: "Ana",
    totalEarned: 0,
    totalRedeemed: 0,
    createdAt: "",
    updatedAt: "",
  };

  loyaltyAccounts.put(COMPTOIR.id, { ...account, id: "ana", points: 1000 });
  const points = () => loyaltyAccounts.get(COMPTOIR.id, "ana").points;
  const payer = { phone: account.phone };

  await page.order(30, 12);
  expect(await page.pay([0], "CASH", 30, { loyalty: { payer, shareKey: "ana-1" } })).toBe("part");
  page.store().setSessionTip(TABLE, 3);
  // Points for the tip as well would leave a table that no sum settles.
  expect(
    await page.pay("rest", "COUNTER", 0, { loyalty: { payer, redeem: { points: 300, value: 15 }, shareKey: "ana-2" } }),
  ).toBe("refused");
  expect(page.messages()).toContain("Points supérieurs à ce que la personne paie : rien n’a été encaissé.");
  expect(points()).toBe(1000);
  expect(
    await page.pay("rest", "COUNTER", 3, { loyalty: { payer, redeem: { points: 240, value: 12 }, shareKey: "ana-2" } }),
  ).toBe("closed");
  expect(taken()).toMatchObject({ CASH: 30, COUNTER: 3 });
  expect(points()).toBe(1000 - 240 + 30);
});

it("has a guest use their points once, though the server went away before it had the payment", async () => {
  const page = await openPage();
  const { loyaltyAccounts } = kinds(backEnd.context.store);
  const payer = { phone: "0613131313" };
  const account = { id: "lou", ...payer, customerName: "Lou", totalEarned: 0, totalRedeemed: 0 };
  loyaltyAccounts.put(COMPTOIR.id, { ...account, points: 1000, createdAt: "", updatedAt: "" });
  await page.order(30);
  const redeem = { points: 200, value: 10 };
  const pay = (shareKey: string) => page.pay("rest", "CASH", 20, { loyalty: { payer, redeem, shareKey } });

  const { tableStore } = await import("@/tables/store/tableStore");
  const stopListening = tableStore.subscribe(({ sessions }) => {
    if (!sessions[TABLE]?.loyaltyShares?.length) return;
    stopListening();
    void backEnd.stop();
  });

  expect(await pay("lou-1")).toBe("refused");
  await backEnd.restart();
  expect(await pay("lou-2")).toBe("closed");
  expect(taken()).toMatchObject({ CASH: 20 });
  expect(kinds(backEnd.context.store).loyaltyAccounts.get(COMPTOIR.id, "lou").points).toBe(1000 - 200 + 20);
});

it("tells the server of a guest who turns out to be the last, because the other dish was cancelled meanwhile", async () => {
  const page = await openPage();
  await page.order(30, 20);
  const { tableStore } = await import("@/tables/store/tableStore");
  const stop = tableStore.subscribe(({ sessions, releaseOrder }) => {
    if (!sessions[TABLE]?.loyaltyShares?.length) return;
    stop();
    releaseOrder(sessions[TABLE].orders[1]?.id ?? "");
  });

  expect(await page.pay([0], "CASH", 30, { loyalty: { payer: { phone: "0611111111" }, shareKey: "last" } })).toBe(
    "closed",
  );
  expect(taken()).toEqual({ CASH: 30 });
});

it("settles a table whose last unpaid dish was cancelled, and books only what was eaten", async () => {
  const page = await openPage();
  const { cancelTableLine } = await import("@/tables/server/cancelLine");

  const cancelLast = async () => {
    const line = page.session()?.items.at(-1);
    if (line) await cancelTableLine(TABLE, line, 1, "Erreur de saisie");
    await page.readBill();
  };

  await page.order(30, 20);
  expect(await page.pay([0], "CASH", 30)).toBe("part");
  await cancelLast();
  const { tableMainButton, tableProgress } = await import("../table/cart/mainButton");
  expect(tableMainButton(tableProgress(page.session()!), { isSending: false, canPay: true })).toMatchObject({
    action: "pay",
    disabled: false,
  });
  expect(page.left()).toBe(0);
  expect(await page.pay("rest", "COUNTER", 0)).toBe("closed");

  await page.order(10, 20);
  expect(await page.payAmount(25, "CASH")).toBe("part");
  await cancelLast();
  expect(page.left()).toBe(-15);
  expect(await page.pay("rest", "COUNTER", -15)).toBe("closed");
  await vi.waitFor(() => expect(taken()).toEqual({ CASH: 40, DEPOSIT: 0 }));
});

it("lets the cashier collect what the owner took off, and says in the server's words when that is refused", async () => {
  backEnd.knowAdditions();
  // A page that has met a plain server goes by what it has heard there.
  const page = await openPage({ isReloaded: true });
  const { authStore } = await import("@/core/session/authStore");
  const { getDeviceId } = await import("@/core/session/device");
  const { grantedNow } = await import("@/tables/store/staff");
  const { sessions } = backEnd.context;
  const signIn = (id: string) =>
    authStore.setState({
      // They change places by PIN.
      token: sessions.open(COMPTOIR.id, sessions.accounts.get(COMPTOIR.id, id), getDeviceId(), "sign-in"),
      user: { id, name: id, email: id, role: "CASHIER", restaurantId: COMPTOIR.id } as never,
    });

  sessions.accounts.patch(COMPTOIR.id, "lea", { overrides: { granted: [], revoked: ["apply_discount"] } });
  signIn("claire");
  await page.order(30, 20);
  page.store().setSessionDiscount(TABLE, grantedNow({ type: "amount", value: 5 }));
  signIn("lea");
  await page.readBill();
  expect(page.left()).toBe(45);
  expect(await page.pay("rest", "CASH", 45)).toBe("closed");

  await page.order(30);
  page.store().setSessionDiscount(TABLE, grantedNow({ type: "amount", value: 5 }));
  expect(await page.pay("rest", "CASH", 25)).toBe("refused");
  expect(page.messages().at(-1)).not.toContain("injoignable");
  expect(page.messages().at(-1)).toMatch(/droit|réservées/);
});

it("asks the next guest for all of their share, though the one before got a part of their money back", async () => {
  const page = await openPage();
  await page.order(30, 20);
  // A dish of 5 € was cancelled after both means were handed over.
  const legs = [
    { method: "COUNTER", amount: 30 },
    { method: "CASH", amount: 5 },
  ] as const;

  expect(await page.pay([0], "CASH", 30, { legs })).toBe("part");
  expect([page.session()?.guestPart, page.session()?.payments[0]?.legs]).toEqual([undefined, [legs[0]]]);
});

it("keeps what a guest has handed over until it is in the books, also when the page is loaded anew or the tables are joined", async () => {
  const page = await openPage();
  await page.order(30, 20);
  const [first] = page.session()!.items;
  const handedOver = { units: { [first!.id]: 1 }, legs: [{ method: "COUNTER", amount: 12 }] } as const;
  page.store().noteGuestPart(TABLE, handedOver);
  const { tableStore } = await import("@/tables/store/tableStore");
  const noted = new Set<number | undefined>();
  tableStore.subscribe(({ sessions }) => noted.add(sessions[TABLE]?.guestPart?.legs.length));
  const outcome = await page.pay([0], "CASH", 30, { legs: [...handedOver.legs, { method: "CASH", amount: 18 }] });
  expect(noted).toContain(2);
  expect([outcome, page.session()?.guestPart, page.session()?.payments[0]?.legs]).toEqual([
    "part",
    undefined,
    [
      { method: "COUNTER", amount: 12 },
      { method: "CASH", amount: 18 },
    ],
  ]);

  page.store().noteGuestPart(TABLE, handedOver);
  // Refused, it is still in the hands of the staff.
  expect(await page.pay([1], "CASH", 21)).toBe("refused");
  expect(page.session()?.guestPart?.legs).toEqual([{ method: "CASH", amount: 21 }]);
  const reloaded = await openPage({ isReloaded: true });
  expect(reloaded.session()?.guestPart?.legs).toEqual([{ method: "CASH", amount: 21 }]);
  reloaded.store().openSession("default-t2", 1);
  reloaded.store().mergeSessions(TABLE, "default-t2");
  expect(reloaded.store().sessions["default-t2"]?.guestPart?.legs).toEqual([{ method: "CASH", amount: 21 }]);
});
