import type { CartLine } from "@/pricing/cartLine";
import type { Formula, FormulaGroup } from "@/pricing/formulaEngine";
import { computeOrderTotals, type OrderTotalsInput, type PricingContext } from "@/pricing/orderTotals";
import { type Figures, percentile } from "./figures";

const LINES = 60;
const FORMULAS = 40;
const CATEGORIES = 12;
const RUNS = 400;

const ids = (prefix: string, count: number) => Array.from({ length: count }, (_, index) => `${prefix}${index}`);
const group = (role: FormulaGroup["role"], category: number, quantity = 1): FormulaGroup => ({
  role,
  name: "",
  quantity,
  productIds: [],
  categoryIds: [`c${category % CATEGORIES}`],
});

const lines = ids("p", LINES).map((id, index): CartLine => ({
  cartId: id,
  menuItemId: id,
  name: id,
  price: 2 + ((index * 37) % 170) / 10,
  quantity: 1 + (index % 3),
  image: null,
}));

// The three kinds in turn, overlapping on the same categories: every round leaves many of them to look at again.
const formulas = ids("f", FORMULAS).map((id, index): Formula => {
  const common = { id, name: id, stackable: true, autoApply: true, active: true, availableDays: [] };
  if (index % 3 === 0)
    return {
      ...common,
      kind: "FIXED_PRICE",
      price: 9 + (index % 7),
      groups: [0, 1, 2].map((step) => group("COMPONENT", index + step)),
    };
  if (index % 3 === 1)
    return { ...common, kind: "BUY_X_GET_Y", buyQuantity: 2, getQuantity: 1, groups: [group("COMPONENT", index)] };

  return {
    ...common,
    kind: "PERCENT",
    percent: 10 + (index % 30),
    groups: [group("TRIGGER", index), group("TARGET", index + 4)],
  };
});

const context: PricingContext = {
  formulas,
  now: new Date("2026-03-02T11:00:00Z"),
  timeZone: "Europe/Paris",
  categoryIndex: new Map(lines.map((line, index) => [line.menuItemId, [`c${index % CATEGORIES}`]])),
  groupCategoryIndex: new Map(),
  excludedProductIds: new Set(),
};
const order: OrderTotalsInput = {
  lines,
  discount: { type: "percent", value: 10 },
  customerGroup: { discountPercent: 5, scope: "ALL", categoryIds: [], productIds: [] },
  tip: 2,
};

export function measurePricing(): Figures {
  for (let run = 0; run < RUNS; run += 1) computeOrderTotals(order, context);
  const times = Array.from({ length: RUNS }, () => {
    const start = performance.now();
    computeOrderTotals(order, context);
    return performance.now() - start;
  });

  return {
    "pricing a cart of 60 lines against 40 formulas, in Node, unslowed": {
      amount: percentile(times, 0.95),
      unit: "ms",
    },
  };
}
