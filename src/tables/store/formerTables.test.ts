import { expect, it } from "vitest";

/** Two soups and a fondant: the first soup was paid in cash, the fondant by card with its own order. */
const FORMER = {
  tableId: "default-t1",
  couverts: 2,
  openedAt: "2026-12-31T11:00:00.000Z",
  status: "bill_requested",
  billRequestedAt: "2026-12-31T12:00:00.000Z",
  items: [
    {
      id: "soup",
      menuItemId: "s",
      name: "Soupe",
      price: 7,
      quantity: 2,
      paidQuantity: 1,
      sent: true,
      backendOrderId: "o1",
    },
    {
      id: "cake",
      menuItemId: "f",
      name: "Fondant",
      price: 8,
      quantity: 1,
      paidQuantity: 1,
      sent: true,
      backendOrderId: "o2",
    },
  ],
  backendOrderIds: ["o1", "o2"],
  confirmedBackendOrderIds: ["o2"],
  pendingPayments: [
    { method: "CASH", amount: 7 },
    { method: "COUNTER", amount: 8 },
  ],
  paymentLog: [
    {
      id: "p1",
      at: "2026-12-31T12:10:00.000Z",
      legs: [{ method: "CASH", amount: 7 }],
      items: [],
      by: "Léa",
      selection: [{ itemId: "soup", quantity: 1 }],
      receiptPrinted: true,
    },
  ],
  settledLegs: [{ method: "COUNTER", amount: 8 }],
};

it("goes on with tables that were open when the till was updated", async () => {
  localStorage.setItem(
    "caisse_table_data",
    JSON.stringify({
      rooms: [],
      tables: [],
      decor: [],
      currentRoomId: null,
      history: [],
      sessions: { "default-t1": FORMER },
    }),
  );
  const { tableStore } = await import("./tableStore");
  const { legsInHand, unpaidOrderIds } = await import("../rules/money");
  tableStore.getState().setSessionTip("default-t1", 1);
  const session = tableStore.getState().sessions["default-t1"];
  if (!session) throw new Error("The table is gone");

  expect(session.items.map(({ paidQuantity }) => paidQuantity)).toEqual([1, 1]);
  expect(session.payments).toMatchObject([
    { id: "p1", receipt: "printed" },
    { legs: [{ method: "COUNTER", amount: 8 }] },
  ]);
  expect(legsInHand(session)).toEqual([{ method: "CASH", amount: 7 }]);
  expect(unpaidOrderIds(session)).toEqual(["o1"]);
  expect(session.billRequestedAt).toBe(FORMER.billRequestedAt);
});
