import { expect, it } from "vitest";
import type { GuestPart, TableLine, TableSession } from "@/tables/store/tableData";
import { mergedSession } from "./sessions";
import { restOf, together, withoutJoined } from "./takeOver";

const session = (tableId: string, fields: Partial<TableSession> = {}): TableSession => ({
  tableId,
  couverts: 2,
  items: [
    {
      id: `dish-${tableId}`,
      menuItemId: "burger",
      name: "Burger",
      price: 10,
      quantity: 1,
      paidQuantity: 0,
      sent: true,
    } as TableLine,
  ],
  openedAt: "2026-03-02T19:00:00.000Z",
  orders: [],
  payments: [],
  ...fields,
});
const guestPart: GuestPart = { units: { "dish-2": 1 }, legs: [{ method: "CASH", amount: 4 }] };

it("nothing happened since: no rest", () => {
  const [first, second] = [session("1"), session("2", { guestPart })];
  expect(restOf(together([first, second]), mergedSession(first, second))).toBe(null);
});

it("without the joined table the first is as it was", () => {
  const [first, second] = [session("1"), session("2", { guestPart })];
  expect(withoutJoined(mergedSession(first, second), second).guestPart).toBeUndefined();
});
