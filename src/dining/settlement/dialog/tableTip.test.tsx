import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { computeSessionTotals } from "@/tables/rules/totals";
import type { TableSession } from "@/tables/store/tableData";
import { billFigures } from "../rules/billFigures";
import { TablePaymentModal } from "./TablePaymentModal";

afterEach(cleanup);

const dish = { menuItemId: "a", quantity: 1, paidQuantity: 0, sent: true };

it.each<[string, string[], boolean]>([
  ["the first of two guests", ["Soupe"], false],
  ["the last one", ["Soupe", "Risotto"], true],
  ["guests who share by amount", ["Partager par montant (parts égales)"], true],
])("%s: reads the table's tip where it is asked for", (_who, presses, isTold) => {
  const { features } = businessStore.getState();
  businessStore.setState({ features: { ...features, splitBill: true } });
  const session = {
    tableId: "t",
    tip: 5,
    items: [
      { ...dish, id: "1", name: "Soupe", price: 8 },
      { ...dish, id: "2", name: "Risotto", price: 17 },
    ],
  } as unknown as TableSession;

  const none = vi.fn();
  const figures = billFigures(session, computeSessionTotals(session), null);
  render(
    <TablePaymentModal
      session={session}
      tableName="5"
      bill={{ figures, state: "read", retry: none } as unknown as Parameters<typeof TablePaymentModal>[0]["bill"]}
      imageOf={() => null}
      categoryOf={() => undefined}
      onPay={none}
      onPayAmount={none}
      onTipChange={none}
      onSendKept={none}
      onShowPayments={none}
      payerLoyalty={null}
      onClose={none}
    />,
  );
  for (const name of presses)
    fireEvent.click(screen.getAllByRole("button", { name: new RegExp(`^${name.slice(0, 7)}`) })[0] as HTMLElement);
  expect(screen.queryAllByText(/Pourboire de la table|dont pourboire : 5,00/)).toHaveLength(isTold ? 1 : 0);
});
