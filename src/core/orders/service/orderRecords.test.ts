import { expect, it } from "vitest";
import { applyDiscount, formatDiscountLabel } from "../discount";
import { noteForTable, readTableNote, tableNote } from "../texts/tableNote";
import { normalizeOrder } from "./normalizeOrder";
import { buildCreateOrderPayload, buildOrderEditPayload, type RequestLine } from "./orderRequest";
import { parseOrderListResponse, parseOrderResponse } from "./parseOrder";

const line = { id: "L7", quantity: 1, unitPrice: "4.50" };
const serverOrder = {
  id: "o1",
  orderNumber: "20260302-0001",
  status: "PAID",
  createdAt: "2026-03-02T10:00:00Z",
  updatedAt: "2026-03-02T10:00:00Z",
};
const itemOf = (fields: object) => normalizeOrder({ ...serverOrder, items: [{ ...line, ...fields }] }).items[0];

it("reads amounts as numbers or texts, and leaves out what the server did not say", () => {
  const totals = [{ total: "12.50" }, { total: null, totalAmount: 9 }, { total: "douze" }, { total: " " }].map(
    (fields) => normalizeOrder({ ...serverOrder, ...fields }).totalAmount,
  );

  expect(totals).toEqual([12.5, 9, 0, 0]);
  const bare = normalizeOrder({ id: "o1" });
  expect(bare).toMatchObject({
    status: "PENDING",
    items: [],
    discountAmount: null,
    paymentDeferred: false,
    isFinalized: false,
  });
  expect(["tip", "source", "paymentStatus"].filter((field) => field in bare)).toEqual([]);
  expect(normalizeOrder({ ...serverOrder, tip: "x" }).tip).toBe(0);
});

it("knows free-price lines, offered lines, deals and notes", () => {
  expect(
    [{ productId: null }, { productId: "custom" }, { menuItemId: "p1" }, { productId: "p2", menuItemId: "p1" }].map(
      (fields) => itemOf(fields)?.menuItemId,
    ),
  ).toEqual(["custom-L7", "custom-L7", "p1", "p2"]);
  expect(
    itemOf({ lineDiscountType: "percent", lineDiscountValue: "100", lineDiscountAmount: "4.5" })?.lineDiscount,
  ).toEqual({ type: "free", value: 100, amount: 4.5, originalUnitPrice: 4.5 });
  expect(itemOf({ lineDiscountType: "formula", lineDiscountAmount: 2 })).toMatchObject({
    lineDiscount: null,
    formula: { name: "", amount: 2 },
  });
  expect([itemOf({ note: "  " })?.note, itemOf({ note: " sans sel " })?.note]).toEqual([undefined, " sans sel "]);
});

it("lists a combo's choices as options of its line", () => {
  const selectedOptions = [
    { stepName: "Boisson", productName: "Cola", extraPrice: "0.50", options: [{ name: "Sans glace" }] },
  ];

  expect(itemOf({ comboMenuId: "c1", selectedOptions })?.options).toEqual([
    { name: "Cola", price: 0.5, groupName: "Boisson" },
    { name: "Sans glace", price: 0, groupName: "Boisson" },
  ]);
  expect(itemOf({ selectedOptions: null })).not.toHaveProperty("options");
  expect(
    itemOf({ selectedOptions: [{ name: "Sauce", price: "1", groupName: "Extras", color: "red" }] })?.options,
  ).toEqual([{ name: "Sauce", price: 1, groupName: "Extras", color: "red" }]);
});

it("says what is wrong with an answer, and where", () => {
  const broken = { ...serverOrder, items: [{ ...line, quantity: "2" }] };
  expect(() => parseOrderResponse(broken)).toThrow(
    /^(Reponse commande invalide|Invalid order answer): items\.0\.quantity: /,
  );
  expect(() => parseOrderListResponse([serverOrder, broken])).toThrow(/: 1\.items\.0\.quantity: /);
  expect(parseOrderResponse({ ...serverOrder, loyaltyRewardName: "Café" }).loyaltyRewardName).toBe("Café");
});

it.each([
  [8, { type: "percent", value: 150 }, 0, "Offert"],
  [8, { type: "amount", value: 10 }, 0, "-10.00 €"],
  [9.99, { type: "percent", value: 10 }, 8.99, "-10%"],
  [10, { type: "percent", value: 12.5 }, 8.75, "-12.5%"],
  [5, { type: "free", value: 0 }, 0, "Offert"],
] as const)("takes a discount off %s", (price, discount, rest, label) => {
  expect(applyDiscount(price, discount)).toBe(rest);
  expect(formatDiscountLabel(discount, { currency: "€" })).toBe(label);
});

it("sends an order without what the server works out by itself", () => {
  const items: RequestLine[] = [
    {
      menuItemId: "custom-1",
      price: 10,
      quantity: 1,
      lineDiscount: { type: "percent", value: 50 },
      note: ` ${"n".repeat(250)}`,
    },
    { menuItemId: "c1", comboMenuId: "c1", quantity: 1, isHeld: true, holdDelayMinutes: 0 },
    {
      menuItemId: "p1",
      quantity: 2,
      holdDelayMinutes: 5,
      selectedOptions: [
        { id: "a", name: "Sauce", price: 1, groupName: "Extras", isDefault: true },
        { id: "b", name: "Sans oignon", price: 0, removed: true, subOptions: [{ id: "s", name: "S", price: 1 }] },
      ],
    },
  ];
  const input = {
    restaurantId: "r",
    items,
    tip: 0,
    kitchenNote: "",
    deferReason: "d".repeat(150),
    loyaltyRedeem: { phone: "1", points: 0 },
    deliveryCity: "Lyon",
  };

  expect(buildCreateOrderPayload(input)).toEqual({
    restaurantId: "r",
    items: [
      { productId: "c1", quantity: 1, comboMenuId: "c1", comboSelections: [], isHeld: true },
      {
        productId: "p1",
        quantity: 2,
        selectedOptions: [
          { id: "a", name: "Sauce" },
          { id: "b", name: "Sans oignon", removed: true, subOptions: [{ id: "s", name: "S" }] },
        ],
      },
    ],
    customItems: [{ name: expect.any(String), price: 5, quantity: 1, note: "n".repeat(200) }],
    deliveryCity: "Lyon",
  });
  expect(buildCreateOrderPayload({ ...input, paymentDeferred: true })).toMatchObject({
    paymentDeferred: true,
    deferReason: "d".repeat(120),
  });
  expect(Object.keys(buildOrderEditPayload({ ...input, customerId: "c", idempotencyKey: "k" }))).toEqual([
    "items",
    "customItems",
    "tip",
  ]);
  const {
    items: _items,
    customItems: _custom,
    ...address
  } = buildOrderEditPayload({ ...input, deliveryAddress: "1 rue X" });

  expect(address).toEqual({ tip: 0, deliveryAddress: "1 rue X", deliveryCity: "Lyon" });
});

it.each([
  [undefined, "Table Terrasse 2 —"],
  ["Table 3", "Table Terrasse 2 —"],
  ["Table 3 — sans sel — bien cuit", "Table Terrasse 2 — sans sel — bien cuit"],
  ["Table 3\nsans sel", "Table Terrasse 2 — sans sel"],
  ["Sans sel", "Table Terrasse 2 — Sans sel"],
])("moves the note %j to another table", (note, moved) => {
  expect(noteForTable(note, "Terrasse 2")).toBe(moved);
  expect(readTableNote(moved).tableName).toBe("Terrasse 2");
});

it("finds the table in its note, and what its guests have ordered before", () => {
  const note = tableNote("Terrasse 2", "sans sel", ["4", "7"]);
  expect(note).toBe("Table Terrasse 2 — (#4, #7) sans sel");
  expect(readTableNote(note)).toEqual({ tableName: "Terrasse 2", formerOrders: ["4", "7"], rest: "sans sel" });
});
