import { beforeEach, expect, it, vi } from "vitest";

/** What an earlier version has stored of a table: two soups and a fondant, and the first soup is paid. */
const line = (id: string, price: number, quantity: number, paidQuantity: number, backendOrderId: string) => ({
  id,
  menuItemId: id,
  name: id,
  price,
  quantity,
  paidQuantity,
  sent: true,
  backendOrderId,
});
const table = {
  tableId: "default-t1",
  couverts: 2,
  openedAt: "2026-12-31T11:00:00.000Z",
  status: "open",
  items: [line("soup", 7, 2, 1, "o1"), line("cake", 8, 1, 0, "o2")],
  backendOrderIds: ["o1", "o2"],
};
const logged = (id: string, method: string, amount: number, more: object = {}) => ({
  id,
  at: "2026-12-31T12:10:00.000Z",
  legs: amount > 0 ? [{ method, amount }] : [],
  items: [],
  by: "Léa",
  ...more,
});
const soup = { selection: [{ itemId: "soup", quantity: 1 }] };
const cash = (amount: number) => ({ method: "CASH", amount });
const card = (amount: number) => ({ method: "COUNTER", amount });

beforeEach(() => vi.resetModules());

async function read(session: object) {
  localStorage.setItem("caisse_table_data", JSON.stringify({ sessions: { "default-t1": session } }));
  const { tableStore } = await import("./tableStore");
  // Every change of a table works its dishes out anew.
  tableStore.getState().setSessionCustomer("default-t1", null);
  const read = tableStore.getState().sessions["default-t1"];
  if (!read) throw new Error("The table is gone");
  return read;
}

it.each([
  ["a dish that was paid", { pendingPayments: [cash(7)], paymentLog: [logged("p1", "CASH", 7, soup)] }, 15, [cash(7)]],
  [
    "a discount, a dish and a sum for no dish",
    {
      discount: { type: "percent", value: 10 },
      pendingPayments: [cash(6.3), card(5)],
      amountPaid: 5,
      paymentLog: [logged("p1", "CASH", 6.3, soup), logged("p2", "COUNTER", 5)],
    },
    8.5,
    [cash(6.3), card(5)],
  ],
  [
    "the same without a log",
    { discount: { type: "percent", value: 10 }, pendingPayments: [cash(6.3), card(5)], amountPaid: 5 },
    8.5,
    [cash(6.3), card(5)],
  ],
  [
    "a credit note",
    {
      creditNote: { code: "AV-1", available: 11 },
      pendingPayments: [cash(3.5)],
      paymentLog: [logged("p1", "CASH", 3.5, soup)],
    },
    7.5,
    [cash(3.5)],
  ],
  [
    "a dish that was paid with points alone",
    {
      loyaltyShares: [{ id: "s", shareKey: "k", phone: "06", pointsRedeemed: 70, redeemValue: 7, rewardName: null }],
      paymentLog: [
        logged("p1", "CASH", 0, {
          ...soup,
          loyalty: { phone: "06", pointsRedeemed: 70, redeemValue: 7, rewardName: null },
        }),
      ],
    },
    15,
    [],
  ],
  [
    "a settlement that has reached one of two orders",
    {
      pendingPayments: [cash(7)],
      paymentLog: [logged("p1", "CASH", 7, soup)],
      confirmedBackendOrderIds: ["o2"],
      settledLegs: [cash(7), card(1)],
    },
    7,
    [],
  ],
  [
    "an order that was paid at the counter",
    { confirmedBackendOrderIds: ["o2"], items: [line("soup", 7, 2, 0, "o1"), line("cake", 8, 1, 0, "o2")] },
    14,
    [],
  ],
])("asks the guests of an earlier version's table for what is left: %s", async (_case, money, left, inHand) => {
  const session = await read({ ...table, tip: 2, ...money });
  const { legsInHand } = await import("../rules/money");
  const { computeSessionTotals } = await import("../rules/totals");
  expect(computeSessionTotals(session).remainingToPay).toBe(left);
  expect(legsInHand(session)).toEqual(inHand);
  expect(session.tip).toBe(2);
});

it("knows what was paid when, and what nobody has noted", async () => {
  const { payments, billRequestedAt, takesNoDeposit } = await read({
    ...table,
    status: "bill_requested",
    billRequestedAt: "2026-12-31T12:00:00.000Z",
    pendingPayments: [card(3), cash(7)],
    paymentLog: [logged("p1", "CASH", 7, { ...soup, receiptPrinted: true })],
  });

  expect(payments).toMatchObject([
    { at: "", legs: [card(3)], receipt: "off" },
    { id: "p1", at: "2026-12-31T12:10:00.000Z", receipt: "printed" },
  ]);
  expect(billRequestedAt).toBe("2026-12-31T12:00:00.000Z");
  // The drawer's figures have its cash already.
  expect(takesNoDeposit).toBe(true);
});

it("takes money that it has told the waiters' bill for its own, and lets the app take its discount back", async () => {
  const session = await read({
    ...table,
    externalBillIds: ["b1"],
    discount: { type: "amount", value: 2 },
    discountFromApp: true,
    pendingPayments: [cash(7)],
    paymentLog: [logged("p1", "CASH", 7, soup)],
  });
  const { withMoneyOfBill } = await import("../rules/billMoney");
  const { discountFromBill } = await import("../rules/externalLines");
  const bill = {
    id: "b1",
    tableId: "default-t1",
    tableName: "T1",
    status: "OPEN" as const,
    orders: [{ id: "o1", status: "PREPARING", total: 22, items: [] }],
    paidAmount: 7,
    remainingAmount: 15,
  };

  expect(withMoneyOfBill(session, bill as never, new Date())?.payments).toEqual(session.payments);
  expect(discountFromBill(session, { id: "b1" })).toBeNull();
});

it("adds to dishes whose stored options are null", async () => {
  const items = [
    { ...line("soup", 7, 1, 0, "o1"), selectedOptions: null },
    { ...line("cake", 8, 1, 0, ""), sent: false, selectedOptions: null },
  ];

  await read({ ...table, items });
  const { tableStore } = await import("./tableStore");
  for (const [id, price] of [["soup", 7] as const, ["cake", 8] as const])
    tableStore.getState().addItem("default-t1", { menuItemId: id, name: id, price });

  expect(tableStore.getState().sessions["default-t1"]?.items).toMatchObject([
    { menuItemId: "soup", quantity: 1, sent: true },
    { menuItemId: "cake", quantity: 2 },
    { menuItemId: "soup", quantity: 1, sent: false },
  ]);
});
