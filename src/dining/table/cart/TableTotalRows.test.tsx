import { render } from "@testing-library/react";
import { expect, it } from "vitest";
import type { TableSession } from "@/tables/store/tableData";
import { totalsWith } from "../../shared/tableFormulas";
import { TableTotalRows } from "./TableTotalRows";

const line = (id: string, price: number, backendOrderId: string, paidQuantity = 0) => ({
  id,
  menuItemId: id,
  name: id,
  price,
  quantity: 1,
  sent: true,
  backendOrderId,
  paidQuantity,
});

it("leads from the dishes that are listed to what is left, whatever was paid at the counter", () => {
  const session: TableSession = {
    tableId: "table-7",
    couverts: 2,
    openedAt: "2026-12-31T20:00:00Z",
    items: [line("crepes", 7.5, "first", 1), line("expresso", 2.2, "second"), line("tarte", 7.9, "second")],
    orders: [{ id: "first", paid: "elsewhere" }, { id: "second" }],
    payments: [],
    discount: { type: "percent", value: 10 },
  };
  const part = (key: string, discount: number) => ({
    formulaId: "cafe",
    name: "Crêpes et café",
    saving: discount,
    allocations: [{ key, quantity: 1, discount }],
  });
  const formulas = {
    applications: [part("crepes", 0.4), part("expresso", 0.7)],
    total: 1.1,
    discount: session.discount ?? null,
    isFormulaEqual: false,
    savingsAlone: () => [],
    standing: [],
  };
  const totals = totalsWith(session, formulas);

  const { container } = render(
    <TableTotalRows session={session} totals={totals} formulas={formulas} onShowPayments={() => undefined} />,
  );

  // 10.10 in the list.
  expect(totals.remainingToPay).toBe(8.46);
  expect(container.textContent?.replace(/\s/g, " ")).toBe("Formule Crêpes et café-0,70 €Remise 10 %-0,94 €");
});
