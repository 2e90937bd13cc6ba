import { cleanup, render, screen, within } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import type { Order } from "@/core/orders/order";
import { cacheOrders } from "@/core/orders/service/orderCaches";
import { tableNote } from "@/core/orders/texts/tableNote";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { tableStore } from "@/tables/store/tableStore";
import { saveTableViewMode } from "@/tables/store/tableViewMode";
import { type TableMove, TableMoveDialog } from "./TableMoveDialog";
import { TransferItemsDialog } from "./TransferItemsDialog";

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
});
afterEach(cleanup);
afterAll(() => backEnd.dispose());

const order = (id: string, table: string, hoursAgo: number, more: Partial<Order> = {}) =>
  ({
    id,
    status: "PREPARING",
    paymentStatus: "PENDING",
    totalAmount: 12,
    items: [],
    createdAt: new Date(Date.now() - hoursAgo * 3600_000).toISOString(),
    kitchenNote: tableNote(table, ""),
    ...more,
  }) as Order;

const offered = (mode: TableMove) => {
  render(<TableMoveDialog mode={mode} sourceTableId="default-t1" onDone={() => undefined} onClose={() => undefined} />);
  const names = within(screen.getByRole("dialog"))
    .getAllByRole("button", { name: /^T\d/ })
    .map(({ textContent }) => textContent);

  cleanup();
  return names;
};

it("offers guests who change tables those where nobody sits, and those who join others the rest", () => {
  saveTableViewMode("list");
  const { openSession } = tableStore.getState();
  openSession("default-t1", 2);
  openSession("default-t2", 4);
  const all = tableStore.getState().tables.map(({ name }) => name);
  cacheOrders([
    order("elsewhere", "T3", 1),
    // Its guests have left long ago.
    order("debt", "T4", 7),
    order("paid", "T5", 1, { paymentStatus: "SUCCEEDED" }),
    order("both", "T2", 1),
  ]);
  expect(offered("transfer")).toEqual(all.filter((name) => !["T1", "T2", "T3"].includes(name)));
  expect(offered("merge")).toEqual(["T24", "T3"]);
});

it("tells dishes of one name apart where some of them go to another table", () => {
  const steak = { menuItemId: "steak", name: "Steak", price: 20, quantity: 1, paidQuantity: 0, sent: true };
  const rare = { ...steak, selectedOptions: [{ id: "rare", name: "Saignant", price: 0 }] };
  const lines = [
    { ...rare, id: "1" },
    { ...rare, id: "2", note: "sans sel" },
    { ...rare, id: "3", lineDiscount: { type: "free" as const, value: 0 } },
  ];

  const nothing = () => undefined;
  render(<TransferItemsDialog lines={lines} tables={[]} busy={false} onConfirm={nothing} onClose={nothing} />);
  const described = screen
    .getAllByRole("checkbox", { name: "Steak" })
    .map((box) => document.getElementById(box.getAttribute("aria-describedby") ?? "")?.textContent);

  expect(described).toEqual(["Saignant", "Saignantsans sel", "Saignant · Offert"]);
});
