import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { demoClient } from "../../server/testing/demoClient";
import { openTillPage, TABLE } from "./testing/tillPage";

let backEnd: BackEnd;
/** What a waiter does just before the server hears of a payment. */
let beforeBooking: (() => Promise<void>) | undefined;
beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async ({ url }) => {
        if (url !== "/api/payments/counter/confirm") return;
        const act = beforeBooking;
        beforeBooking = undefined;
        await act?.();
      });
    },
  });
});
beforeEach(() => localStorage.clear());
afterAll(() => backEnd.dispose());

const percent = { type: "percent", value: 10 };
const amount = { type: "amount", value: 2 };

it.each([
  { what: "has the waiter's percentage too", discount: percent, isSeen: true, paid: 31.5, late: 3.78 },
  { what: "has the waiter's percentage too, on a table that was free already", discount: percent, isSeen: false, paid: 31.5, late: 3.78 },
  { what: "does not have the waiter's two euros once more", discount: amount, isSeen: true, paid: 33, late: 4.2 },
  { what: "does not have the waiter's two euros once more, on a table that was free already", discount: amount, isSeen: false, paid: 33, late: 4.2 },
])("asks for a dish that was ordered as the guests paid: it $what", async ({ discount, isSeen, paid, late }) => {
  const page = await openTillPage(backEnd);
  const [{ reconcileTableBills, adoptExternalBill }, { fetchActiveTableBills }] = await Promise.all([import("@/tables/sync/tableStatusSync"), import("@/tables/sync/tableBills")]);
  const waiter = demoClient(backEnd, "lea");
  const { bill } = (await waiter("POST", "/api/waiter/bills", { tableId: TABLE, covers: 2 })).body.data;
  const order = (productId: string, quantity: number) => waiter("POST", `/api/waiter/bills/${bill.id}/orders`, { items: [{ productId, quantity }], idempotencyKey: `${discount.type}-${productId}-${isSeen}` });
  await order("risotto", 2);
  await waiter("PATCH", `/api/waiter/bills/${bill.id}`, { discount });
  const takeOver = async () => {
    const [found] = await fetchActiveTableBills();
    if (found) adoptExternalBill(TABLE, found);
  };
  await takeOver();

  beforeBooking = async () => {
    await order("cola", 1);
    if (isSeen) await reconcileTableBills();
  };
  expect(await page.payUnits(TABLE, () => true, "COUNTER")).toEqual({ outcome: isSeen ? "part" : "closed", amount: paid });
  if (!isSeen) await takeOver();
  expect(await page.left()).toBe(late);
  await reconcileTableBills();
  expect(await page.payUnits(TABLE, () => true, "COUNTER")).toEqual({ outcome: "closed", amount: late });
});
