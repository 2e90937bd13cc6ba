import { expect, it } from "vitest";
import type { Order } from "@/core/orders/order";
import { buildTablePaymentRecord } from "@/tables/rules/paymentRecords";
import { amountForSelection, computeSessionTotals } from "@/tables/rules/totals";
import type { TableSession } from "@/tables/store/tableData";
import { billFigures, type ChargedOrder } from "./billFigures";

const line = (id: string, price: number, paidQuantity = 0, sent = true) => ({
  id,
  menuItemId: id,
  name: id,
  price,
  quantity: 1,
  paidQuantity,
  sent,
});
const table = (changes: Partial<TableSession>): TableSession => ({
  tableId: "t",
  couverts: 2,
  openedAt: "",
  orders: [],
  payments: [],
  items: [line("a", 30), line("b", 20)],
  ...changes,
});
const paid = (method: "CASH" | "COUNTER", amount: number, ...itemIds: string[]) =>
  buildTablePaymentRecord({
    legs: [{ method, amount }],
    selection: itemIds.map((itemId) => ({ itemId, quantity: 1 })),
  });
const charged = (total: number, tip = 0): ChargedOrder => ({ order: { id: String(total) } as Order, total, tip });
const figures = (session: TableSession, orders: ChargedOrder[] | null) =>
  billFigures(session, computeSessionTotals(session), orders);

it("asks for what the server charges, less what was taken", () => {
  const session = table({
    items: [line("a", 30, 1), line("b", 20)],
    payments: [paid("CASH", 30, "a")],
    tip: 5,
  });
  // The server found a cent more than the till.
  const bill = figures(session, [charged(30.01), charged(20)]);
  expect(bill).toMatchObject({ left: 25.01, totals: { ratio: 1 } });
  expect(amountForSelection(session, bill.totals, [{ itemId: "b", quantity: 1 }])).toEqual({
    amount: 25.01,
    settles: true,
  });
});

it("shares a price that the till does not know among the lines that are left", () => {
  const session = table({});
  const { totals } = figures(session, [charged(40)]);
  expect(amountForSelection(session, totals, [{ itemId: "a", quantity: 1 }])).toEqual({ amount: 24, settles: false });
});

it("takes a deposit that reached into the tip into account", () => {
  expect(figures(table({ payments: [paid("CASH", 52)], tip: 5 }), [charged(50)]).left).toBe(3);
});

it("says when more was taken than the table costs by now", () => {
  expect(figures(table({ payments: [paid("CASH", 30)] }), [charged(20)]).left).toBe(-10);
});

it("never asks again for money that was taken, with or without the server", () => {
  const taken = table({ payments: [paid("CASH", 50)] });
  expect(figures(taken, null).left).toBe(0);
  // One of two orders is paid with it.
  const half = table({ ...taken, orders: [{ id: "a", paid: "here", legs: [{ method: "CASH", amount: 30 }] }] });
  expect(figures(half, [charged(20)]).left).toBe(0);
  expect(figures({ ...table({}), booking: { orders: [] } }, null).left).toBe(0);
});

it("has money that was taken for an order paid elsewhere pay for the others, also before the server was asked", () => {
  const of = (orderId: string, ...paid: Parameters<typeof line>) => ({ ...line(...paid), backendOrderId: orderId });
  const elsewhere = table({
    items: [of("first", "a", 15.9, 1), of("first", "b", 15.9, 1), of("second", "c", 17.5)],
    orders: [{ id: "first", paid: "elsewhere" }],
  });
  const byCard = { ...elsewhere, payments: [paid("COUNTER", 15.9, "a")] };
  expect([figures(byCard, null).left, figures(byCard, [charged(17.5)]).left]).toEqual([1.6, 1.6]);
  expect(figures(elsewhere, null).left).toBe(17.5);
  // The card may be counted there.
  const orders: TableSession["orders"] = [{ id: "first", paid: "shared", legs: [{ method: "COUNTER", amount: 15.9 }] }];
  expect([figures({ ...byCard, orders }, null).left, figures({ ...byCard, orders }, [charged(17.5)]).left]).toEqual([
    17.5, 17.5,
  ]);
  // Paid with this table's own money, it frees none.
  const here = paid("COUNTER", 31.8, "a", "b");
  const paidHere: TableSession["orders"] = [{ id: "first", paid: "here", legs: here.legs }];
  expect(figures({ ...elsewhere, payments: [here], orders: paidHere }, null).left).toBe(17.5);
  // The deal has made the paid order cheaper, and not this one.
  expect(billFigures(elsewhere, { ...computeSessionTotals(elsewhere), formulaDiscount: 3 }, null).left).toBe(17.5);
});

it("does not trust the server's sum while something was not sent", () => {
  expect(figures(table({ items: [line("a", 30), line("b", 20, 0, false)] }), [charged(30)])).toMatchObject({
    left: 50,
  });
});

it("takes a whole credit note off what is left, also before the server has said what that is", () => {
  const session = table({
    items: [{ ...line("a", 30, 1), backendOrderId: "first" }, line("b", 20)],
    orders: [{ id: "first", paid: "elsewhere" }],
    creditNote: { code: "A", available: 10 },
  });

  expect([figures(session, null).left, figures(session, [charged(20)]).left]).toEqual([10, 10]);
});
