import { expect, it } from "vitest";
import type { Order } from "@/core/orders/order";
import { tableNote } from "@/core/orders/texts/tableNote";
import type { Floor } from "@/tables/tableOfOrder";
import { orderedElsewhere } from "./orderedElsewhere";

const NOW = new Date("2027-03-12T20:00:00Z");
const FLOOR = {
  tables: [
    { id: "t7", name: "7" },
    { id: "t9", name: "Table 9" },
  ],
  sessions: { t9: { tableId: "t9", orders: [{ id: "served-here" }] } },
} as unknown as Floor;

const order = (id: string, table: string | null, more: Partial<Order> = {}) =>
  ({
    id,
    status: "PREPARING",
    paymentStatus: "PENDING",
    createdAt: "2027-03-12T19:00:00Z",
    items: [],
    kitchenNote: table === null ? null : tableNote(table, "sans sel"),
    ...more,
  }) as Order;
const found = (...orders: Order[]) =>
  orderedElsewhere(orders, FLOOR, NOW).map(({ tableId, tableName, orders: unpaid }) => [
    tableId,
    tableName,
    ...unpaid.map(({ id }) => id),
  ]);

it("gathers what a table owes, the oldest order first, also what was handed over and what this plan has no table for", () => {
  expect(
    found(
      order("dessert", "7", { createdAt: "2027-03-12T19:40:00Z", kitchenNote: tableNote("7", "", ["1"]) }),
      order("starter", "7", { status: "COMPLETED", displayOrderNumber: "1" }),
      order("drinks", "9"),
      order("terrace", "Terrasse 2"),
      order("veranda", null, { kitchenNote: tableNote("Véranda", "") }),
    ),
  ).toEqual([
    ["t7", "7", "starter", "dessert"],
    ["t9", "Table 9", "drinks"],
    [undefined, "Terrasse 2", "terrace"],
    [undefined, "Véranda", "veranda"],
  ]);
});

it("keeps what was ordered at a table before its guests left it for another apart from what its new guests owe", () => {
  const evening = [
    order("left", "7", { displayOrderNumber: "1" }),
    order("new starter", "7", { displayOrderNumber: "2", createdAt: "2027-03-12T19:30:00Z" }),
    order("new dessert", "7", { createdAt: "2027-03-12T19:50:00Z", kitchenNote: tableNote("7", "", ["2"]) }),
  ];

  expect(found(...evening)).toEqual([
    ["t7", "7", "left"],
    ["t7", "7", "new starter", "new dessert"],
  ]);
});

it("has the orders of guests who changed tables together as soon as they order again, apart from those of who sits there now", () => {
  const moved = [
    order("starter", "7", { displayOrderNumber: "4" }),
    order("new guests", "7", { displayOrderNumber: "5" }),
    order("dessert", null, { displayOrderNumber: "6", kitchenNote: tableNote("9", "sans sel", ["4", "3"]) }),
  ];

  expect(found(...moved)).toEqual([
    ["t9", "Table 9", "starter", "dessert"],
    ["t7", "7", "new guests"],
  ]);
  expect(moved.at(-1)?.kitchenNote).toBe("Table 9 — (#4, #3) sans sel");
});

it("has guests who stay from happy hour to closing pay all of it", () => {
  const rounds = [
    order("pints", "7", { displayOrderNumber: "1", createdAt: "2027-03-12T12:45:00Z" }),
    order("last round", "7", { displayOrderNumber: "9", kitchenNote: tableNote("7", "", ["1"]) }),
  ];

  expect(found(...rounds)).toEqual([["t7", "7", "pints", "last round"]]);
});

it("leaves each table its own order where two tills call theirs by the same number", () => {
  const numbered = (orderNumber: string, minute: string) => ({
    orderNumber: `20270312-${orderNumber}`,
    displayOrderNumber: "1",
    createdAt: `2027-03-12T19:${minute}:00Z`,
  });

  expect(
    found(
      order("theirs", "9", numbered("0012", "05")),
      order("forgotten the day before", "7", { ...numbered("0011", "00"), createdAt: "2027-03-11T20:00:00Z" }),
      order("starter", "7", numbered("0011", "00")),
      order("dessert", "7", { ...numbered("0013", "40"), kitchenNote: tableNote("7", "", ["11"]) }),
      order("after it", "9", numbered("0011", "50")),
    ),
  ).toEqual([
    ["t7", "7", "starter", "dessert"],
    ["t9", "Table 9", "theirs"],
    ["t9", "Table 9", "after it"],
  ]);
});

it("has nobody pay after midnight for what has the same number since the evening", () => {
  const numbered = (day: string, number: string, createdAt: string) => ({
    orderNumber: `202703${day}-${number}`,
    createdAt: `2027-03-12T${createdAt}:00Z`,
  });

  expect(
    found(
      order("never fetched", null, numbered("12", "0001", "15:00")),
      order("theirs", "9", numbered("12", "0002", "15:05")),
      order("starter", "7", numbered("13", "0001", "19:10")),
      order("main", "7", { ...numbered("13", "0002", "19:20"), kitchenNote: tableNote("7", "", ["1"]) }),
      order("dessert", "7", { ...numbered("13", "0003", "19:40"), kitchenNote: tableNote("7", "", ["1", "2"]) }),
    ),
  ).toEqual([
    ["t9", "Table 9", "theirs"],
    ["t7", "7", "starter", "main", "dessert"],
  ]);
});

it("has dishes that have moved to a table as one sum, apart from what was ordered there, however quickly", () => {
  const sent = (id: string, second: string, firedAt = `2027-03-12T19:20:${second}Z`, note: string[] = []) =>
    order(id, "7", {
      createdAt: `2027-03-12T19:20:${second}Z`,
      displayOrderNumber: second,
      kitchenNote: tableNote("7", "", note),
      items: [{ id, firedAt }] as Order["items"],
    });
  const moved = (id: string, second: string) => sent(id, second, "2027-03-12T19:02:00Z");
  const evening = [sent("left", "01"), moved("curry", "03"), sent("new", "05"), moved("risotto", "09")];

  expect(found(...evening)).toEqual([
    ["t7", "7", "left"],
    ["t7", "7", "curry", "risotto"],
    ["t7", "7", "new"],
  ]);
  expect(found(...evening, sent("coffee", "20", undefined, ["03", "05", "09"]))).toEqual([
    ["t7", "7", "left"],
    ["t7", "7", "curry", "new", "risotto", "coffee"],
  ]);
});

it.each<[string, Order]>([
  ["is paid", order("o", "7", { paymentStatus: "SUCCEEDED" })],
  ["was sold without the server", order("o", "7", { paymentStatus: "OFFLINE_PENDING_SYNC" })],
  ["was cancelled", order("o", "7", { status: "CANCELLED" })],
  ["is to be paid another day", order("o", "7", { paymentDeferred: true })],
  ["is open at a table here", order("served-here", "7")],
  ["stands on a bill of the waiters' app", order("o", "7", { externalTableBillId: "bill" })],
  ["has its table shared by our back end", order("o", "7", { due: { payAt: { tableName: "7" } } as Order["due"] })],
  ["is from lunch", order("o", "7", { createdAt: "2027-03-12T12:00:00Z" })],
  ["is of no table", order("o", null)],
  ["was noted at the counter", order("o", null, { kitchenNote: "Table pressée" })],
])("leaves out an order that %s", (_why, left) => {
  expect(found(left)).toEqual([]);
});
