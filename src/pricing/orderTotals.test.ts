import fc from "fast-check";
import { describe, expect, it } from "vitest";
import type { CartLine } from "./cartLine";
import type { Formula } from "./formulaEngine";
import { computeOrderTotals, type OrderTotalsInput, type PricingContext } from "./orderTotals";

const line = (id: string, price: number, changes: Partial<CartLine> = {}): CartLine => ({
  cartId: id,
  menuItemId: id,
  name: id,
  price,
  quantity: 1,
  image: null,
  ...changes,
});
const menu: Formula = {
  id: "menu",
  name: "Menu",
  kind: "FIXED_PRICE",
  price: 10,
  stackable: false,
  autoApply: true,
  active: true,
  availableDays: [],
  groups: ["plat", "boisson"].map((id) => ({
    role: "COMPONENT",
    name: id,
    quantity: 1,
    productIds: [id],
    categoryIds: [],
  })),
};
const context: PricingContext = {
  formulas: [menu],
  now: new Date("2026-03-02T11:00:00Z"),
  timeZone: "Europe/Paris",
  categoryIndex: new Map(),
  groupCategoryIndex: new Map(),
  excludedProductIds: new Set(["promo"]),
};
const everyone = { discountPercent: 10, scope: "ALL" as const, categoryIds: [], productIds: [] };
const meal = [line("plat", 8), line("boisson", 4)];

describe("what an order costs", () => {
  it.each<[string, OrderTotalsInput, Partial<ReturnType<typeof computeOrderTotals>>]>([
    ["a set", { lines: meal }, { subtotal: 12, formulaDiscountAmount: 2, total: 10 }],
    [
      "a set that stands alone, beside a discount",
      { lines: meal, discount: { type: "percent", value: 25 } },
      { formulaDiscountAmount: 0, discountAmount: 3, total: 9 },
    ],
    [
      "a set that is worth more than the discount",
      { lines: meal, discount: { type: "percent", value: 5 } },
      { formulaDiscountAmount: 2, discountAmount: 0, total: 10 },
    ],
    [
      "a set that is worth more than the customer's group",
      { lines: meal, customerGroup: everyone },
      { formulaDiscountAmount: 2, groupDiscountAmount: 0, total: 10 },
    ],
    [
      "the group that an order was taken with",
      { lines: meal, customerGroup: everyone, keepsGroup: true },
      { formulaDiscountAmount: 0, groupDiscountAmount: 1.2, total: 10.8 },
    ],
    [
      "a discount of nothing",
      { lines: meal, discount: { type: "percent", value: 0 } },
      { formulaDiscountAmount: 2, total: 10 },
    ],
    [
      "a percentage above all",
      { lines: meal, discount: { type: "percent", value: 150 } },
      { discountAmount: 12, total: 0 },
    ],
    ["an amount above all", { lines: meal, discount: { type: "amount", value: 50 } }, { discountAmount: 12, total: 0 }],
    [
      "a group before the discount",
      { lines: meal, customerGroup: everyone, discount: { type: "percent", value: 50 } },
      { groupDiscountAmount: 1.2, discountAmount: 5.4, total: 5.4 },
    ],
    [
      "options stay outside the set",
      { lines: [line("plat", 9.5, { selectedOptions: [{ id: "o", name: "O", price: 1.5 }] }), line("boisson", 4)] },
      { subtotal: 13.5, formulaDiscountAmount: 2, total: 11.5 },
    ],
    [
      "a discounted line takes no part",
      { lines: [line("plat", 8, { lineDiscount: { type: "amount", value: 3 } }), line("boisson", 4)] },
      { subtotal: 9, formulaDiscountAmount: 0, total: 9 },
    ],
    [
      "a set that is worth more than the discounts of its lines, beside one that is not",
      {
        lines: [
          line("plat", 8, { lineDiscount: { type: "percent", value: 5 } }),
          line("boisson", 4, { lineDiscount: { type: "amount", value: 1 } }),
          line("plat", 8, { cartId: "b", lineDiscount: { type: "free", value: 0 } }),
          line("boisson", 4, { cartId: "c" }),
        ],
      },
      { formulaDiscountAmount: 2, total: 14, isFormulaBetter: true },
    ],
    ["a tip", { lines: meal, tip: 1 }, { total: 11 }],
    [
      "a tip smaller than what loyalty gives too much",
      { lines: meal, loyalty: { redemptionEuros: 8 }, lockedLoyaltyDiscount: 5, tip: 2 },
      { total: 0 },
    ],
    [
      "an empty cart",
      { lines: [], discount: { type: "amount", value: 5 } },
      { subtotal: 0, discountAmount: 0, total: 0 },
    ],
  ])("%s", (_name, order, expected) => {
    const totals = computeOrderTotals(order, context);
    for (const [key, value] of Object.entries(expected))
      expect(totals[key as "total"], key).toBeCloseTo(value as number, 9);
  });

  it("leaves products on offer out of sets", () => {
    const excludedProductIds = new Set(["plat"]);
    expect(computeOrderTotals({ lines: meal }, { ...context, excludedProductIds }).total).toBe(12);
  });
});

const round: Formula = {
  ...menu,
  id: "tournee",
  name: "Tournée",
  kind: "BUY_X_GET_Y",
  price: null,
  buyQuantity: 3,
  getQuantity: 1,
  getPercent: 100,
  groups: [{ role: "COMPONENT", name: "Bières", quantity: 1, productIds: ["biere"], categoryIds: [] }],
};
const beers = (quantity: number, changes: Partial<CartLine> = {}) =>
  line("biere", 5, { cartId: `${quantity}-${JSON.stringify(changes)}`, quantity, ...changes });
const offered = { lineDiscount: { type: "free" as const, value: 0 } };

it.each<[string, OrderTotalsInput, total: number, isEqual: boolean]>([
  ["one of four beers", { lines: [beers(3), beers(1, offered)] }, 15, true],
  ["two of four beers", { lines: [beers(2), beers(2, offered)] }, 10, false],
  [
    "two of four beers, one by one",
    { lines: [beers(2), beers(1, offered), beers(1, { ...offered, note: "b" })] },
    10,
    false,
  ],
  ["one of five beers", { lines: [beers(4), beers(1, offered)] }, 15, false],
  ["one of four beers and a dish", { lines: [beers(3), beers(1, offered), line("plat", 8, offered)] }, 15, true],
  ["bread that costs nothing", { lines: [beers(4), line("pain", 0, offered)] }, 15, false],
  ["as much as the set saves", { lines: meal, discount: { type: "amount", value: 2 } }, 10, true],
])("says whether a discount takes nothing off beside the formulas: %s", (_name, order, total, isFormulaEqual) => {
  expect(computeOrderTotals(order, { ...context, formulas: [menu, round] })).toMatchObject({
    total,
    isFormulaEqual,
    isFormulaBetter: false,
  });
});

const cents = (max: number) => fc.integer({ min: 0, max }).map((amount) => amount / 100);
const anyDiscount = fc.record({ type: fc.constantFrom("percent" as const, "amount" as const), value: cents(15_000) });
const anyOrder: fc.Arbitrary<OrderTotalsInput> = fc.record({
  lines: fc
    .array(
      fc.record({
        id: fc.constantFrom("plat", "boisson", "promo", "autre"),
        price: cents(3000),
        quantity: fc.integer({ min: 1, max: 5 }),
        lineDiscount: fc.option(anyDiscount, { nil: undefined }),
      }),
      { maxLength: 8 },
    )
    .map((lines) =>
      lines.map(({ id, price, quantity, lineDiscount }, index) =>
        line(id, price, { cartId: `${index}`, quantity, ...(lineDiscount ? { lineDiscount } : {}) }),
      ),
    ),
  discount: fc.option(anyDiscount),
  customerGroup: fc.option(
    fc.record({
      ...Object.fromEntries(Object.entries(everyone).map(([key, value]) => [key, fc.constant(value)])),
      discountPercent: cents(10_000),
    }) as fc.Arbitrary<typeof everyone>,
  ),
  loyalty: fc.option(fc.record({ redemptionEuros: cents(2000) })),
  tip: cents(500),
});

it("is never negative, is in whole cents, and is what its parts come to", () => {
  fc.assert(
    fc.property(anyOrder, (order) => {
      const totals = computeOrderTotals(order, context);
      expect(totals.total).toBeGreaterThanOrEqual(0);
      expect(Math.abs(totals.total * 100 - Math.round(totals.total * 100))).toBeLessThan(1e-6);
      const parts =
        totals.subtotal -
        totals.formulaDiscountAmount -
        totals.groupDiscountAmount -
        totals.discountAmount -
        (order.loyalty?.redemptionEuros ?? 0) +
        (order.tip ?? 0);

      expect(totals.total).toBeCloseTo(Math.max(0, parts), 6);
      for (const amount of [
        totals.formulaDiscountAmount,
        totals.groupDiscountAmount,
        totals.discountAmount,
        totals.loyaltyBaseAmount,
      ])
        expect(amount).toBeGreaterThanOrEqual(0);
    }),
  );
});

it("is never dearer for a reduction", () => {
  fc.assert(
    fc.property(anyOrder, (order) => {
      const lines = order.lines.map(({ lineDiscount: _discount, ...plain }) => plain);
      const plain = { ...order, lines, discount: null, customerGroup: null, loyalty: null };
      const { total } = computeOrderTotals(order, context);
      const without = [plain, { ...plain, lines: order.lines }, { ...order, lines }];
      for (const less of without) expect(total).toBeLessThanOrEqual(computeOrderTotals(less, context).total + 0.0051);
    }),
    { numRuns: 500 },
  );
});

it("does not depend on the order in which lines were added, when no two prices tie", () => {
  fc.assert(
    fc.property(
      fc.shuffledSubarray(
        [
          line("plat", 9.1),
          line("boisson", 3.2),
          line("plat", 8.4, { cartId: "b" }),
          line("boisson", 4.7, { cartId: "c" }),
          line("autre", 6),
        ],
        { minLength: 5 },
      ),
      (lines) => {
        expect(computeOrderTotals({ lines, tip: 1 }, context).total).toBe(27);
      },
    ),
  );
});
