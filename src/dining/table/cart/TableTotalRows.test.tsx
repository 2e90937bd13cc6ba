import { cleanup, render } from "@testing-library/react";
import { afterEach, expect, it } from "vitest";
import { buildTablePaymentRecord } from "@/tables/rules/paymentRecords";
import type { TableSession } from "@/tables/store/tableData";
import { type TableDeals, totalsWith } from "../../shared/tableFormulas";
import { TableTotalRows } from "./TableTotalRows";

afterEach(cleanup);

const line = (id: string, price: number, backendOrderId: string, paidQuantity = 0, quantity = 1) => ({
  id,
  menuItemId: id,
  name: id,
  price,
  quantity,
  sent: true,
  backendOrderId,
  paidQuantity,
});

/** `deals`: what each takes off its dishes. */
function rowsOf(known: Pick<TableSession, "items" | "orders" | "payments" | "discount">, deals: object[]) {
  const session: TableSession = { tableId: "table-7", couverts: 2, openedAt: "2026-12-31T20:00:00Z", ...known };
  const applications = deals.map((discounts) => {
    const allocations = Object.entries(discounts).map(([key, discount]) => ({ key, quantity: 1, discount }));

    return {
      formulaId: "midi",
      name: "Midi",
      saving: allocations.reduce((sum, { discount }) => sum + discount, 0),
      allocations,
    };
  });
  const formulas: TableDeals = {
    applications,
    total: applications.reduce((sum, { saving }) => sum + saving, 0),
    discount: session.discount ?? null,
    isFormulaEqual: false,
    savingsAlone: () => [],
  };
  const totals = totalsWith(session, formulas);

  const { container } = render(
    <TableTotalRows session={session} totals={totals} formulas={formulas} onShowPayments={() => undefined} />,
  );

  return [container.textContent?.replace(/\s/g, " "), totals.remainingToPay];
}

it("leads from the dishes that are listed to what is left, whatever was paid at the counter", () => {
  const session: Parameters<typeof rowsOf>[0] = {
    items: [line("crepes", 7.5, "first", 1), line("expresso", 2.2, "second"), line("tarte", 7.9, "second")],
    orders: [{ id: "first", paid: "elsewhere" }, { id: "second" }],
    payments: [],
    discount: { type: "percent", value: 10 },
  };

  // 10.10 in the list.
  expect(rowsOf(session, [{ crepes: 0.4 }, { expresso: 0.7 }])).toEqual([
    "Formule Midi-0,70 €Remise 10 %-0,94 €",
    8.46,
  ]);
});

it.each([
  {
    had: "a coffee besides the deal",
    curries: 0,
    amount: 2.2,
    rows: "1 part payée2,20 €Formule Midi-2,00 €",
    left: 16.1,
  },
  { had: "the dishes of the deal", curries: 1, amount: 16.1, rows: "1 part payée16,10 €", left: 2.2 },
])("says what a deal takes off the rest once a guest has paid for $had", ({ curries, amount, rows, left }) => {
  const selection = [
    { itemId: "curry", quantity: curries },
    { itemId: "coffee", quantity: 1 },
  ];
  const session = {
    items: [line("curry", 15.9, "first", curries), line("coffee", 2.2, "first", 1, 2)],
    orders: [{ id: "first" }],
    payments: [buildTablePaymentRecord({ legs: [{ method: "CASH", amount }], selection, by: null })],
  };

  expect(rowsOf(session, [{ curry: 1, coffee: 1 }])).toEqual([rows, left]);
});

it("names as paid what a friend gave for their beer before there were four", () => {
  const beers = ["first", "second", "third", "fourth"];
  const session = {
    items: beers.map((id, index) => line(id, 4, id, index === 0 ? 1 : 0)),
    orders: beers.map((id) => ({ id })),
    payments: [
      buildTablePaymentRecord({
        legs: [{ method: "CASH", amount: 4 }],
        selection: [{ itemId: "first", quantity: 1 }],
        by: null,
      }),
    ],
  };

  expect(rowsOf(session, [{ first: 1, second: 1, third: 1, fourth: 1 }])).toEqual([
    "1 part payée4,00 €Formule Midi-3,00 €Acompte déjà payé-1,00 €",
    8,
  ]);
});

it("leaves a deal what a friend has not had of it, though dearer beers have joined it since", () => {
  const beers = { first: 4, second: 4, third: 5, fourth: 5 };
  const session = {
    items: Object.entries(beers).map(([id, price]) => line(id, price, id, id === "first" ? 1 : 0)),
    orders: Object.keys(beers).map((id) => ({ id })),
    payments: [
      buildTablePaymentRecord({
        legs: [{ method: "CASH", amount: 3 }],
        selection: [{ itemId: "first", quantity: 1 }],
        by: null,
      }),
    ],
  };

  // 14.00 in the list.
  expect(rowsOf(session, [{ first: 0.4, second: 0.8, third: 1.4, fourth: 1.4 }])).toEqual([
    "1 part payée3,00 €Formule Midi-3,00 €",
    11,
  ]);
});
