/*
 * Seals one order, puts a fixed digest and hash in place of those just computed, and verifies the
 * journal against them. The verification computes both again, so the test fails as soon as a
 * change to the sealed fields or to the form of the hash would make existing journals unreadable.
 * Then the order is altered twice, once in a way that must add no row and once in a way that must.
 * Each step builds on the rows left by the one before.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import type { Row } from "../kernel/row";
import { kinds, type OrderRecord } from "../model";
import { startTestServer, type TestServer } from "../testing/testServer";
import { sealOrder, verifyJournal } from "./journal";

let server: TestServer;
beforeAll(async () => {
  // Starts without demo data: the journal and the records used here are those the test writes
  // itself.
  server = await startTestServer({ demo: "none" });
});
afterAll(() => server.dispose());

const AT = "2026-03-02T12:00:00.000Z";

/** With every field that a stored order can have. */
const ORDER: OrderRecord = {
  id: "order-1",
  orderNumber: "20260302-0001",
  displayOrderNumber: "1",
  status: "PAID",
  source: "POS",
  serviceMode: "DELIVERY",
  items: [
    {
      id: "line-1",
      productId: "steak",
      productName: "Steak",
      categoryId: "plats",
      quantity: 2,
      grossUnitPrice: 12.5,
      offerUnitAmount: 1,
      offerId: "offer-1",
      offerName: "Midi",
      unitPrice: 11.25,
      subtotal: 20,
      taxRate: 10,
      selectedOptions: [{ id: "frites", name: "Frites", price: 0 }],
      ingredients: [{ productId: "boeuf" }],
      comboMenuId: "combo-1",
      lineDiscount: { type: "percent", value: 10, grantedBy: "ana" },
      discountAmount: 5,
      formulaName: "Duo",
      formulaAmount: 1.5,
      groupAmount: 1,
      isHeld: true,
      holdDelayMinutes: 10,
      firedAt: AT,
      courseNumber: 2,
      note: "Saignant",
    },
  ],
  total: 18,
  tip: 1,
  tipUserId: "ana",
  deliveryFee: 2,
  discountType: "amount",
  discountValue: 1,
  discountGrantedBy: "ana",
  isDiscountOfTable: true,
  discountAmount: 1,
  applyFormulas: true,
  customerGroupId: "group-1",
  customerGroupName: "Voisins",
  groupDiscountPercent: 5,
  groupDiscountAmount: 1,
  loyaltyRedeem: { phone: "0600000000", points: 100 },
  loyaltyDiscountAmount: 1,
  loyaltyPointsRedeemed: 100,
  loyaltyRewardName: "Café",
  hasLoyaltyShares: true,
  promoCode: "MIDI",
  promoDiscountAmount: 1,
  kitchenNote: "Sans sel",
  paymentMethod: "CASH",
  paymentStatus: "SUCCEEDED",
  paidAt: AT,
  paymentLines: [{ method: "CASH", amount: 19 }],
  cashReceived: 20,
  cashChange: 1,
  paymentDeferred: false,
  deferReason: "Habitué",
  fiscalNumber: 1,
  isFinalized: true,
  refundedAmount: 1,
  refundedItemIds: ["line-1"],
  edition: 3,
  editedBy: { editId: "edit-1", from: 2 },
  soldBefore: [],
  preparingAt: AT,
  readyAt: AT,
  kioskId: "kiosk-1",
  kioskName: "Entrée",
  posId: "till-1",
  userId: "ana",
  user: { id: "ana", name: "Ana" },
  customerId: "zoe",
  customerName: "Zoé",
  customerPhone: "0600000000",
  customerEmail: "zoe@example.test",
  deliveryZoneId: "zone-1",
  deliveryAddress: "1 rue Haute",
  deliveryAddressComplement: "2e",
  deliveryPostalCode: "75001",
  deliveryCity: "Paris",
  deliveryInstructions: "Sonner",
  externalTableBillId: "bill-1",
  tableName: "8",
  table: { id: "table-8", covers: 2 },
  autoClosedAt: AT,
  idempotencyKey: "key-1",
  askedFor: "2 Steak",
  createdAt: AT,
  pricedAt: AT,
  updatedAt: AT,
  receivedAt: AT,
  offlineBy: "ana",
};

/** The row of the first release for that order. It stands in data files: no later version may read it as broken. */
const ROW = {
  digest: "cba21f8c5b4f908c4f27b2c806d38b3b56d22985c4f8bbf5265a701a3b94e46d",
  hash: "4751a99427ecc82f28c8e812685e43d93106f9de82cd3eaa22d378afe44b6fd2",
};

it("a sale that was sealed holds, and only what was sold and paid of it", async () => {
  const restaurant = "first";
  const { store } = server.context;
  const { orders } = kinds(store);
  // Creates the row and moves the counter to 1. Inserting a row by hand would leave the counter
  // behind, and the verification would fail on that.
  sealOrder(store, restaurant, ORDER);
  // The hash covers the row's number and the hash before it, so these values fit only the first
  // row of a journal.
  store.db
    .prepare("UPDATE fiscal_journal SET digest = ?, hash = ? WHERE restaurant_id = ?")
    .run(ROW.digest, ROW.hash, restaurant);
  const rows = () =>
    store.db
      .prepare("SELECT digest FROM fiscal_journal WHERE restaurant_id = ? ORDER BY number")
      .all(restaurant) as Row[];

  // The status, the time of the update and the hold on the line differ, and none of them is part
  // of what is sealed. Of the status only whether the order is cancelled counts.
  const collected: OrderRecord = {
    ...ORDER,
    status: "COMPLETED",
    updatedAt: "2026-03-02T13:00:00.000Z",
    items: ORDER.items.map(({ isHeld: _held, ...line }) => line),
  };

  // The verification reads the stored record, which does not exist until here, as sealing alone
  // does not store the order.
  orders.put(restaurant, collected);
  sealOrder(store, restaurant, collected);
  // The digest still equals the fixed one, so no second row is written.
  expect(rows()).toHaveLength(1);
  expect(await verifyJournal(store, restaurant)).toEqual({ valid: true, totalOrders: 1 });

  // 17 instead of 18, stored without being sealed: just what a change in the data file looks like.
  const cheaper = { ...collected, total: 17 };
  orders.put(restaurant, cheaper);
  expect((await verifyJournal(store, restaurant)).valid).toBe(false);
  // Sealing the new total adds a row. The first one no longer has to match the record, only the
  // chain.
  sealOrder(store, restaurant, cheaper);
  expect(rows()).toHaveLength(2);
  // Two rows, but one order: it is counted at its last row.
  expect(await verifyJournal(store, restaurant)).toEqual({ valid: true, totalOrders: 1 });
});
