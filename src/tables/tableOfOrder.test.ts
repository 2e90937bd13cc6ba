import { expect, it } from "vitest";
import type { Order } from "@/core/orders/order";
import { tableNote } from "@/core/orders/texts/tableNote";
import { tableStore } from "./store/tableStore";
import { tableOfOrder } from "./tableOfOrder";

it.each<[plan: string, Partial<Order>, tableName: string | undefined, said: string]>([
  ["7", { kitchenNote: tableNote("7", "sans sel") }, "7", "sans sel"],
  ["7", { kitchenNote: tableNote("7", "") }, "7", ""],
  ["Table 7", { kitchenNote: tableNote("Table 7", "Table pressée") }, "7", "Table pressée"],
  ["Terrasse — nord", { kitchenNote: tableNote("Terrasse — nord", "sans sel") }, "Terrasse - nord", "sans sel"],
  // What a cashier says of customers at the counter.
  ["7", { kitchenNote: "Table pressée" }, undefined, "Table pressée"],
  ["7", { kitchenNote: "Sans sel" }, undefined, "Sans sel"],
  ["7", { kitchenNote: null }, undefined, ""],
  // The guests have changed tables: the till that serves them knows, and with our back end every till.
  ["7", { id: "served", kitchenNote: tableNote("3", "sans sel") }, "7", "sans sel"],
  ["7", { kitchenNote: tableNote("3", ""), due: { payAt: { tableName: "5" } } as Order["due"] }, "5", ""],
  ["7", { kitchenNote: tableNote("3", ""), tableName: "3" }, "3", ""],
])("on a plan with %s, %j is for the table %s, and says %j", (plan, order, tableName, said) => {
  tableStore.setState({
    tables: [
      { id: "t", name: plan },
      { id: "t3", name: "3" },
    ],
    sessions: { t: { tableId: "t", orders: [{ id: "served" }] } },
  } as never);
  expect(tableOfOrder({ id: "o", kitchenNote: null, ...order })).toEqual({ tableName, said });
});
