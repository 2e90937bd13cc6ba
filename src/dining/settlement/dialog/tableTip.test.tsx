import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { buildTablePaymentRecord } from "@/tables/rules/paymentRecords";
import { computeSessionTotals } from "@/tables/rules/totals";
import type { TableSession } from "@/tables/store/tableData";
import { billFigures } from "../rules/billFigures";
import { TablePaymentModal } from "./TablePaymentModal";

afterEach(cleanup);

const dish = { menuItemId: "a", quantity: 1, paidQuantity: 0, sent: true };

const session = {
  tableId: "t",
  tip: 5,
  orders: [],
  payments: [],
  items: [
    { ...dish, id: "1", name: "Soupe", price: 8 },
    { ...dish, id: "2", name: "Risotto", price: 17 },
  ],
} as unknown as TableSession;

const onTipChange = vi.fn();

function openBill(of: TableSession) {
  const { features } = businessStore.getState();
  businessStore.setState({ features: { ...features, splitBill: true } });
  const none = vi.fn();
  const figures = billFigures(of, computeSessionTotals(of), null);
  render(
    <TablePaymentModal
      session={of}
      tableName="5"
      bill={{ figures, state: "read", retry: none } as unknown as Parameters<typeof TablePaymentModal>[0]["bill"]}
      imageOf={() => null}
      categoryOf={() => undefined}
      onPay={none}
      onPayAmount={none}
      onTipChange={onTipChange}
      onSendKept={none}
      onShowPayments={none}
      payerLoyalty={null}
      onClose={none}
    />,
  );
}

const press = (name: string) =>
  fireEvent.click(screen.getAllByRole("button", { name: new RegExp(`^${name.slice(0, 7)}`) })[0] as HTMLElement);

it.each<[string, string[]]>([
  ["the first of two guests", ["Soupe"]],
  ["the last one", ["Soupe", "Risotto"]],
  ["guests who share by amount", ["Partager par montant (parts égales)"]],
])("%s: reads the tip where it is asked for", (_who, presses) => {
  openBill(session);
  presses.forEach(press);
  const told = [...screen.queryAllByRole("listitem"), ...screen.queryAllByText(/Total : /)];
  expect(told.filter(({ textContent }) => /pourboire.*5,00/i.test(textContent))).toHaveLength(1);
});

it("leaves the tip of a guest who has paid, whatever the next one gives", () => {
  openBill({ ...session, payments: [buildTablePaymentRecord({ legs: [{ method: "CASH", amount: 13, tip: 5 }] })] });
  expect(screen.getByRole("button", { name: "Aucun", pressed: true })).toBeTruthy();
  press("10");
  expect(onTipChange).toHaveBeenLastCalledWith(15);
});

it("asks whoever pays the last for a tip that stood on the bill of the waiters' app", () => {
  openBill({ ...session, tipFromApp: true });
  const tips = () => screen.queryAllByRole("listitem").filter(({ textContent }) => /pourboire/i.test(textContent));
  press("Soupe");
  expect(tips()).toHaveLength(0);
  press("Risotto");
  expect(tips()).toHaveLength(1);
});
