import { randomUUID } from "node:crypto";
import { renderHook, waitFor } from "@testing-library/react";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { useStore } from "zustand";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import type { TableSession } from "@/tables/store/tableData";
import { demoClient } from "../../server/testing/demoClient";
import { openTillPage, TABLE } from "./testing/tillPage";

let backEnd: BackEnd;
/** What a waiter does just before the server hears something of the till. */
let interruption: { url: string; act: () => Promise<unknown> } | undefined;
beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async ({ url }) => {
        if (url !== interruption?.url) return;
        const { act } = interruption;
        interruption = undefined;
        await act();
      });
    },
  });
});
beforeEach(() => localStorage.clear());
afterAll(() => backEnd.dispose());

/** A table that a waiter serves with the app, on this till. */
async function serveTable(discount: object | null) {
  const page = await openTillPage(backEnd);
  const [{ reconcileTableBills, adoptExternalBill }, { fetchActiveTableBills }] = await Promise.all([
    import("@/tables/sync/tableStatusSync"),
    import("@/tables/sync/tableBills"),
  ]);
  const waiter = demoClient(backEnd, "lea");
  const { bill } = (await waiter("POST", "/api/waiter/bills", { tableId: TABLE, covers: 2 })).body.data;
  const order = async (productId: string, quantity: number) =>
    (
      await waiter("POST", `/api/waiter/bills/${bill.id}/orders`, {
        items: [{ productId, quantity }],
        idempotencyKey: randomUUID(),
      })
    ).body.order;

  const takeOver = async () => {
    const [found] = await fetchActiveTableBills();
    if (found) adoptExternalBill(TABLE, found);
  };

  await order("risotto", 2);
  if (discount) await waiter("PATCH", `/api/waiter/bills/${bill.id}`, { discount });
  const cancel = ({ id, items }: { id: string; items: Array<{ id: string }> }) =>
    waiter("POST", `/api/waiter/bills/${bill.id}/orders/${id}/items/${items[0]?.id}/cancel`, { quantity: 1 });
  const giveOff = () => waiter("PATCH", `/api/waiter/bills/${bill.id}`, { discount: percent });

  return {
    page,
    order,
    cancel,
    giveOff,
    takeOver,
    reconcileTableBills,
    payAll: () => page.payUnits(TABLE, () => true, "COUNTER"),
  };
}

const percent = { type: "percent", value: 10 };
const amount = { type: "amount", value: 2 };

it.each([
  { what: "has the waiter's percentage too", discount: percent, isSeen: true, paid: 31.5, late: 3.78 },
  {
    what: "has the waiter's percentage too, on a table that was free already",
    discount: percent,
    isSeen: false,
    paid: 31.5,
    late: 3.78,
  },
  { what: "does not have the waiter's two euros once more", discount: amount, isSeen: true, paid: 33, late: 4.2 },
  {
    what: "does not have the waiter's two euros once more, on a table that was free already",
    discount: amount,
    isSeen: false,
    paid: 33,
    late: 4.2,
  },
])("asks for a dish that was ordered as the guests paid: it $what", async ({ discount, isSeen, paid, late }) => {
  const { page, order, takeOver, reconcileTableBills, payAll } = await serveTable(discount);
  await takeOver();

  const act = async () => {
    await order("cola", 1);
    if (isSeen) await reconcileTableBills();
  };

  interruption = { url: "/api/payments/counter/confirm", act };
  expect(await payAll()).toEqual({ outcome: isSeen ? "part" : "closed", amount: paid });
  if (!isSeen) await takeOver();
  expect(await page.left()).toBe(late);
  await reconcileTableBills();
  expect(await payAll()).toEqual({ outcome: "closed", amount: late });
});

it("reads the bill once more when a waiter takes a dish off it meanwhile", async () => {
  const { order, cancel, takeOver, payAll } = await serveTable(percent);
  const late = await order("cola", 1);
  await takeOver();
  interruption = { url: `/api/orders/${late.id}/discount`, act: () => cancel(late) };
  // The guests were told the former sum.
  expect(await payAll()).toEqual({ outcome: "refused", amount: 35.28 });
  expect(await payAll()).toEqual({ outcome: "closed", amount: 31.5 });
});

it("tells the guests the right sum at once where the server knows the table's discount", async () => {
  backEnd.knowAdditions();
  const { order, cancel, takeOver, payAll } = await serveTable(percent);
  const late = await order("cola", 1);
  await takeOver();
  interruption = { url: `/api/orders/${late.id}/table-discount`, act: () => cancel(late) };
  expect(await payAll()).toEqual({ outcome: "closed", amount: 31.5 });
});

it("leaves the guests a discount that a waiter gives just before the bill is opened", async () => {
  const { giveOff, takeOver, payAll } = await serveTable(null);
  await takeOver();
  await giveOff();
  expect(await payAll()).toEqual({ outcome: "closed", amount: 31.5 });
});

it("shows on an open bill that another till has taken a dish off a waiter's order", async () => {
  const { page, order, takeOver } = await serveTable(null);
  const drinks = await order("cola", 2);
  await takeOver();
  const [{ useTableBill }, { tableStore }, { ordersStore }, { fetchOrder }] = await Promise.all([
    import("./settlement/dialog/useTableBill"),
    import("@/tables/store/tableStore"),
    import("@/orders/ordersStore"),
    import("@/core/orders/service/orderService"),
  ]);
  const opened = page.session() as TableSession;
  const { result, unmount } = renderHook(() =>
    useTableBill(useStore(tableStore, ({ sessions }) => sessions[TABLE] ?? opened)),
  );

  await waitFor(() => expect(result.current.state).toBe("read"));
  const { left } = result.current.figures;
  await demoClient(backEnd, "claire")("POST", `/api/orders/${drinks.id}/items/${drinks.items[0].id}/cancel`, {
    quantity: 1,
    reason: "Erreur",
  });
  ordersStore.getState().onOrderUpdated(await fetchOrder(drinks.id));
  await waitFor(() =>
    expect([result.current.state, result.current.figures.left]).toEqual(["read", expect.closeTo(left - 4.2)]),
  );
  expect(page.lineOf(drinks.items[0].productName).quantity).toBe(1);
  unmount();
});
