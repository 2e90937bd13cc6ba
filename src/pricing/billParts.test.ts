import fc from "fast-check";
import { describe, expect, it } from "vitest";
import { round2 } from "@/core/lib/money";
import { BLANK_FORMULA } from "./blankFormula";
import { type BillPart, type SharedDeal, sharedDeals, type SharedLine, shareOf, worthOfParts } from "./billParts";
import { type Formula, type FormulaGroup, runFormulaEngine } from "./formulaEngine";

/** "menu:10x2" is a line of two units that cost ten each. */
const line = (text: string): SharedLine => {
  const [id = "", price = "", quantity = "1"] = text.split(/[:x]/);
  return { id, quantity: Number(quantity), amount: Number(price) * Number(quantity) };
};

/** "main-2" is one unit with two off. */
function deal(...units: string[]): SharedDeal {
  const allocations = units.map((text) => {
    const [key = "", discount = ""] = text.split("-");
    return { key, quantity: 1, discount: Number(discount) };
  });

  return { allocations, saving: allocations.reduce((sum, { discount }) => sum + discount, 0), isRound: false };
}

const round = (...units: string[]): SharedDeal => ({ ...deal(...units), isRound: true });

/** "main+drink" is what one guest pays for. */
const part = (text: string): BillPart => {
  const units: Record<string, number> = {};
  for (const id of text.split("+")) units[id] = (units[id] ?? 0) + 1;
  return units;
};

const lunch = [line("main:12"), line("pasta:11"), line("drink:4x2")];

it.each<{ name: string; lines: SharedLine[]; deals: SharedDeal[]; guests: Record<string, number> }>([
  {
    name: "a guest pays the price of their formula, and the other one that of their dish",
    lines: [line("burger:9"), line("juice:4"), line("steak:26.5")],
    deals: [deal("burger-1.45", "juice-0.65")],
    guests: { "burger+juice": 10.9, steak: 26.5 },
  },
  {
    name: "of two alike drinks the one in the deal goes with its main",
    lines: lunch,
    deals: [deal("main-2", "drink-1")],
    guests: { "main+drink": 13, "pasta+drink": 15 },
  },
  {
    name: "whoever has the other drink may pay first",
    lines: lunch,
    deals: [deal("main-2", "drink-1")],
    guests: { "pasta+drink": 15, "main+drink": 13 },
  },
  {
    name: "guests who share a deal share its price",
    lines: [line("main:12"), line("drink:4")],
    deals: [deal("main-2", "drink-1")],
    guests: { main: 10, drink: 3 },
  },
  {
    name: "the free beer of a round is everybody's",
    lines: [line("lager:6x2"), line("stout:8"), line("ale:4x2")],
    deals: [round("stout-0", "lager-0", "lager-0", "ale-4")],
    guests: { stout: 6.67, lager: 5, "lager+ale": 8.67, ale: 3.67 },
  },
  {
    name: "what a customer group takes off goes with its dishes, after the deal",
    lines: [{ ...line("main:12"), reduction: 1 }, line("drink:4"), line("wine:5")],
    deals: [deal("main-2", "drink-1")],
    guests: { "main+drink": 12, wine: 5 },
  },
  {
    name: "an offered dish costs nobody anything",
    lines: [line("a:0"), line("b:5")],
    deals: [],
    guests: { a: 0, b: 5 },
  },
])("$name", ({ lines, deals, guests }) => {
  const worths = worthOfParts(lines, deals, Object.keys(guests).map(part));
  expect(worths.map(round2)).toEqual(Object.values(guests));
});

/** A bill with deals of any kind, and guests who take its units as they like. */
const sharedBills = fc
  .array(fc.record({ cents: fc.integer({ min: 0, max: 5000 }), quantity: fc.integer({ min: 1, max: 4 }) }), {
    minLength: 1,
    maxLength: 6,
  })
  .chain((drawn) => {
    const lines = drawn.map(({ cents, quantity }, index) => ({
      id: `${index}`,
      quantity,
      amount: (cents * quantity) / 100,
    }));
    const sets = fc.array(fc.tuple(fc.subarray(lines, { minLength: 1 }), fc.boolean()), { maxLength: 3 });
    const deals = sets.map((chosen) => {
      const free = new Map(lines.map(({ id, quantity }) => [id, quantity]));

      return chosen.flatMap(([set, isRound]) => {
        const allocations = set
          .filter(({ id }) => (free.get(id) ?? 0) > 0)
          .map(({ id, amount, quantity }) => {
            free.set(id, (free.get(id) ?? 0) - 1);
            return { key: id, quantity: 1, discount: round2(amount / quantity / 3) };
          });

        return allocations.length > 0
          ? [{ allocations, saving: allocations.reduce((sum, { discount }) => sum + discount, 0), isRound }]
          : [];
      });
    });
    const owners = fc.array(fc.integer({ min: 0, max: 3 }), { minLength: 24, maxLength: 24 });
    return fc.record({ lines: fc.constant(lines), deals, owners });
  });

it("comes to the whole bill, however its guests share it", () => {
  fc.assert(
    fc.property(sharedBills, ({ lines, deals, owners }) => {
      const guests: Array<Record<string, number>> = [{}, {}, {}, {}];
      let unit = 0;

      for (const { id, quantity } of lines) {
        for (let count = 0; count < quantity; count += 1, unit += 1) {
          const guest = guests[owners[unit] ?? 0] ?? {};
          guest[id] = (guest[id] ?? 0) + 1;
        }
      }

      const worths = worthOfParts(lines, deals, guests);
      const saved = deals.flatMap(({ allocations }) => allocations).reduce((sum, { discount }) => sum + discount, 0);
      const all = lines.reduce((sum, { amount }) => sum + amount, 0) - saved;
      expect(worths.every((worth) => worth >= -0.001)).toBe(true);
      expect(worths.reduce((sum, worth) => sum + worth, 0)).toBeCloseTo(all, 6);
    }),
  );
});

describe("guests who pay apart", () => {
  const step = (category: string, changes: Partial<FormulaGroup> = {}): FormulaGroup => ({
    role: "COMPONENT",
    name: "",
    quantity: 1,
    productIds: [],
    categoryIds: [category],
    ...changes,
  });
  const formula = (id: string, changes: Partial<Formula>): Formula => ({
    ...BLANK_FORMULA,
    id,
    name: id,
    kind: "FIXED_PRICE",
    groups: [],
    ...changes,
  });
  const mainAndDessert = formula("main and dessert", { price: 22, groups: [step("main"), step("dessert")] });
  const child = formula("child", { price: 10.9, groups: [step("kid"), step("juice")] });

  interface Dish {
    category: string;
    price: number;
  }

  /** "main:17.5+dessert:8.5" is what one guest had. */
  const dishesOf = (guest: string): Dish[] =>
    guest.split("+").map((text) => {
      const [category = "", price = ""] = text.split(":");
      return { category, price: Number(price) };
    });

  /** A table whose guests pay one after the other; in between they may order again. */
  function openTable(formulas: readonly Formula[]) {
    const dishes: Dish[] = [];
    const paid: Array<{ part: BillPart; amount: number }> = [];

    const costOf = (units: BillPart) => {
      const lines = dishes.flatMap(({ category, price }, index) =>
        units[index]
          ? [{ key: `${index}`, productId: null, categoryIds: [category], unitPrice: price, quantity: 1 }]
          : [],
      );
      const result = runFormulaEngine(lines, formulas);
      return { ...result, cost: round2(lines.reduce((sum, { unitPrice }) => sum + unitPrice, 0) - result.total) };
    };

    const unitsWhere = (isWanted: (id: string) => boolean): BillPart =>
      Object.fromEntries(dishes.flatMap((_, index) => (isWanted(`${index}`) ? [[`${index}`, 1]] : [])));

    return {
      order: (more: readonly Dish[]): BillPart => {
        const part = Object.fromEntries(more.map((_, index) => [`${dishes.length + index}`, 1]));
        dishes.push(...more);
        return part;
      },
      pay: (part: BillPart) => {
        const { applications, cost } = costOf(unitsWhere(() => true));
        const left = round2(cost - paid.reduce((sum, { amount }) => sum + amount, 0));
        const isPaid = (id: string) => paid.some((earlier) => earlier.part[id]);
        const others = unitsWhere((id) => !isPaid(id) && !part[id]);
        const bill = {
          lines: dishes.map(({ price }, index) => ({ id: `${index}`, quantity: 1, amount: price })),
          deals: sharedDeals(applications, formulas),
          savingsAlone: (units: BillPart) => costOf(units).lineDiscounts,
          paid: paid.map((earlier) => earlier.part),
          left,
          ratio: 1,
        };
        const amount = Object.keys(others).length > 0 ? shareOf(bill, part) : left;
        paid.push({ part, amount });
        return { amount, alone: costOf(part).cost, left: round2(left - amount), othersAlone: costOf(others).cost };
      },
    };
  }

  it.each([
    {
      name: "a neighbour's dearer main leaves the dessert in one's own formula",
      guests: { "main:17.5+dessert:8.5": 22, "main:21.9": 17.5 },
    },
    {
      name: "two children's menus cost the same, whatever is dearer in which",
      guests: { "kid:9.5+juice:3": 10.9, "kid:8.9+juice:4": 10.9 },
    },
    {
      name: "guests who share a formula share its price",
      guests: { "main:20": 16, "dessert:7.5": 6 },
    },
  ])("$name", ({ guests }) => {
    for (const inOrder of [Object.entries(guests), Object.entries(guests).toReversed()]) {
      const table = openTable([mainAndDessert, child]);
      const parts = inOrder.map(([guest]) => table.order(dishesOf(guest)));
      expect(parts.map((part) => table.pay(part).amount)).toEqual(inOrder.map(([, amount]) => amount));
    }
  });

  const dish = fc.record({
    category: fc.constantFrom("starter", "main", "dessert", "kid", "juice", "beer"),
    price: fc.integer({ min: 150, max: 3000 }).map((cents) => cents / 100),
  });
  const guests = fc.array(fc.array(dish, { minLength: 1, maxLength: 4 }), { minLength: 2, maxLength: 5 });
  const menu = fc.subarray(
    [
      mainAndDessert,
      child,
      formula("round", { kind: "BUY_X_GET_Y", buyQuantity: 3, getQuantity: 1, groups: [step("beer")] }),
      formula("half", {
        kind: "PERCENT",
        percent: 50,
        groups: [step("main", { role: "TRIGGER" }), step("starter", { role: "TARGET" })],
      }),
    ],
    { minLength: 1 },
  );

  it("pay no more than their dishes would cost alone, and together the whole bill", () => {
    fc.assert(
      fc.property(menu, guests, (formulas, ordered) => {
        const table = openTable(formulas);
        const parts = ordered.map(table.order);
        const payments = parts.map(table.pay);
        for (const { amount, alone } of payments) expect(amount).toBeLessThanOrEqual(alone);
        for (const { amount } of payments) expect(amount).toBeGreaterThanOrEqual(0);
        expect(payments.at(-1)?.left).toBe(0);
      }),
      { numRuns: 500 },
    );
  });
});
