import { expect, it } from "vitest";
import type { Order } from "@/core/orders/order";
import { depositsStore } from "./deposits";
import { owedBy } from "./useOwedElsewhere";

const order = (id: string, totalAmount: number) => ({ id, totalAmount, status: "PREPARING" }) as Order;
const table = (tableName: string, ...orders: Order[]) => ({ tableId: tableName, tableName, orders });

it("asks guests at the counter for what they had, and nobody for the cent that a deposit leaves", () => {
  depositsStore.setState({ friend: 14.99, paid: 4.19, own: 0, a: 0, b: 2 });
  const tables = [table("5", order("friend", 15), order("own", 9)), table("6", order("paid", 4.2))];
  expect(owedBy(tables).map(({ tableName, left, orders }) => [tableName, left, orders.map(({ id }) => id)])).toEqual([
    ["5", 9, ["own"]],
  ]);
  expect(owedBy([table("7", order("a", 0.01), order("b", 5))])).toMatchObject([{ left: 3.01 }]);
  // Its guests may have paid a part of it already.
  expect(owedBy([table("8", order("a", 12), order("unknown", 5))])).toMatchObject([{ left: undefined }]);
});
