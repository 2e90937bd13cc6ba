/*
 * Checks that a bill split among guests gives each a fair amount and adds up to the whole. The
 * first half writes lines, deals and guests as short strings, or draws them at random, and hands
 * them straight to `worthOfParts`. The second half simulates a table: the formula engine finds the
 * deals, `sharedDeals` turns them into allocations, and `shareOf` prices one guest after another.
 * That table keeps its orders and payments between calls, so the dishes of a guest must be ordered
 * before that guest pays.
 */
import fc from "fast-check";
import { describe, expect, it } from "vitest";
import { round2 } from "@/core/lib/money";
import { type BillPart, type SharedDeal, sharedDeals, type SharedLine, shareOf, worthOfParts } from "./billParts";
import { BLANK_FORMULA } from "./blankFormula";
import { type Formula, type FormulaGroup, runFormulaEngine } from "./formulaEngine";

/** "menu:10x2" is a line of two units that cost ten each. */
const line = (text: string): SharedLine => {
  // The split is on every colon and every "x", so an id with an "x" in it would be cut apart.
  // "drink:4x2" gives quantity 2 and amount 8: the amount is that of the line, not of one unit.
  const [id = "", price = "", quantity = "1"] = text.split(/[:x]/);
  return { id, quantity: Number(quantity), amount: Number(price) * Number(quantity) };
};

/** "main-2" is one unit with two off. */
function deal(...units: string[]): SharedDeal {
  // Each string is one unit, so a line that gives two units to a deal is named twice, as "lager-0"
  // is in the round below.
  const allocations = units.map((text) => {
    const [key = "", discount = ""] = text.split("-");
    return { key, quantity: 1, discount: Number(discount) };
  });

  return { allocations, saving: allocations.reduce((sum, { discount }) => sum + discount, 0), isRound: false };
}

/**
 * Same allocations, but the saving is spread over all units by price instead of staying with the
 * unit that carries the discount.
 */
const round = (...units: string[]): SharedDeal => ({ ...deal(...units), isRound: true });

/** "main+drink" is what one guest pays for. */
const part = (text: string): BillPart => {
  // Repeated ids add up: "beer:4+beer:4" becomes a count of 2 under one key.
  const units: Record<string, number> = {};
  for (const id of text.split("+")) units[id] = (units[id] ?? 0) + 1;
  return units;
};

/**
 * Comes to 31 in full; the deal of 3 used with it below leaves 28, which is 13 + 15 in whichever
 * order the guests stand.
 */
const lunch = [line("main:12"), line("pasta:11"), line("drink:4x2")];

// In the round, four units worth 24 save 4, so each costs five sixths of its price: stout 6.67,
// lager 5. One ale is in it at 3.33 and one is outside at 4, and alike units cost the same, hence
// 3.67 for either.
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
  // Expected amounts are matched by position, in the order in which the guests are written. Each
  // is rounded by itself, so a row may add up to a cent more than its bill: the round gives 24.01
  // for 24.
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
      // Counts the units that no deal has taken yet, shared by all deals of the bill, so that no
      // unit is discounted twice.
      const free = new Map(lines.map(({ id, quantity }) => [id, quantity]));

      return chosen.flatMap(([set, isRound]) => {
        const allocations = set
          .filter(({ id }) => (free.get(id) ?? 0) > 0)
          .map(({ id, amount, quantity }) => {
            free.set(id, (free.get(id) ?? 0) - 1);
            // A third of the unit price, so a discount never exceeds what its unit costs: 5.00
            // gives 1.67.
            return { key: id, quantity: 1, discount: round2(amount / quantity / 3) };
          });

        // A set whose units were all taken by earlier deals is dropped rather than passed on
        // empty.
        return allocations.length > 0
          ? [{ allocations, saving: allocations.reduce((sum, { discount }) => sum + discount, 0), isRound }]
          : [];
      });
    });
    // One owner for each unit: at most 6 lines of 4 units make 24. Raising either limit means
    // raising this one; owners beyond the last unit go unused.
    const owners = fc.array(fc.integer({ min: 0, max: 3 }), { minLength: 24, maxLength: 24 });
    return fc.record({ lines: fc.constant(lines), deals, owners });
  });

it("comes to the whole bill, however its guests share it", () => {
  fc.assert(
    fc.property(sharedBills, ({ lines, deals, owners }) => {
      // A guest who draws no unit stays as an empty part, which must be worth nothing and not
      // upset the sum.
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
      // The margin is for floating point: worths are compared unrounded here.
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

  // The price is part of the id, so two dishes of the same category and price are one line with a
  // higher count.
  const priceOf = (id: string) => Number(id.split(":")[1]);

  /** A table whose guests pay one after the other; in between they may order again. "main:17.5" is a dish. */
  function openTable(formulas: readonly Formula[]) {
    const ordered: string[] = [];
    const paid: Array<{ part: BillPart; amount: number }> = [];

    // Runs the engine on any set of units: the whole table, one guest alone, or with a shorter
    // list of formulas.
    const dealsOf = (units: BillPart, some = formulas) =>
      runFormulaEngine(
        Object.entries(units).map(([key, quantity]) => {
          const [category = ""] = key.split(":");
          return { key, productId: null, categoryIds: [category], unitPrice: priceOf(key), quantity };
        }),
        some,
      );

    const costOf = (units: BillPart, deals = dealsOf(units)) => {
      const full = Object.entries(units).reduce((sum, [id, count]) => sum + priceOf(id) * count, 0);
      return round2(full - deals.total);
    };

    return {
      order: (guest: string): BillPart => {
        ordered.push(...guest.split("+"));
        return part(guest);
      },
      pay: (own: BillPart) => {
        const all = part(ordered.join("+"));
        // What the table costs as ordered so far, less what was paid. It is worked out anew each
        // time, since a later order can change the deals.
        const left = round2(costOf(all) - paid.reduce((sum, { amount }) => sum + amount, 0));
        const taken = (id: string) => [...paid.map((earlier) => earlier.part), own].map((units) => units[id] ?? 0);
        // True when earlier payments and this one together cover every unit ordered so far.
        const isLast = Object.entries(all).every(([id, count]) => taken(id).reduce((sum, n) => sum + n, 0) === count);
        const bill = {
          lines: Object.entries(all).map(([id, quantity]) => ({ id, quantity, amount: priceOf(id) * quantity })),
          deals: sharedDeals(dealsOf(all).applications, formulas),
          savingsAlone: (units: BillPart) => sharedDeals(dealsOf(units).applications, formulas),
          paid: paid.map((earlier) => earlier.part),
          left,
          ratio: 1,
        };
        // The last guest pays the remainder instead of a computed share, so cents lost in rounding
        // end up there and the bill closes at zero.
        const amount = isLast ? left : shareOf(bill, own);
        paid.push({ part: own, amount });
        // The free beer of a round is everybody's.
        const sets = formulas.filter(({ kind }) => kind !== "BUY_X_GET_Y");
        return { amount, alone: costOf(own, dealsOf(own, sets)), left: round2(left - amount) };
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
    // Paying in either order must give the same amounts. In the first case the dearer main makes
    // the formula save 30.4 - 22 = 8.4, so 39.5 is due: 22 for the guest with the dessert, 17.5
    // for the other.
    for (const inOrder of [Object.entries(guests), Object.entries(guests).toReversed()]) {
      const table = openTable([mainAndDessert, child]);
      const parts = inOrder.map(([guest]) => table.order(guest));
      expect(parts.map((part) => table.pay(part).amount)).toEqual(inOrder.map(([, amount]) => amount));
    }
  });

  // Five beers at 4 cost 16 with one free, so each comes to 3.2, including the fifth that
  // completes no round.
  const fourForThree = formula("round", {
    kind: "BUY_X_GET_Y",
    buyQuantity: 3,
    getQuantity: 1,
    groups: [step("beer")],
  });

  it.each([
    { name: "alone", guests: Array.from({ length: 5 }, () => ["beer:4", 3.2] as const) },
    {
      name: "beside a formula and a coffee",
      guests: [
        ["beer:4", 3.2],
        ["main:17.5+dessert:8.5", 22],
        ["main:21.9+beer:4", 20.7],
        ["beer:4", 3.2],
        ["coffee:2.2", 2.2],
        ["beer:4+beer:4", 6.4],
      ] as const,
    },
  ])("share what four beers for three take off: $name", ({ guests }) => {
    for (const inOrder of [guests, guests.toReversed()]) {
      const table = openTable([mainAndDessert, fourForThree]);
      const parts = inOrder.map(([guest]) => table.order(guest));
      expect(parts.map((part) => table.pay(part).amount)).toEqual(inOrder.map(([, amount]) => amount));
    }
  });

  const dish = fc
    .tuple(fc.constantFrom("starter", "main", "dessert", "kid", "juice", "beer"), fc.integer({ min: 150, max: 3000 }))
    .map(([category, cents]) => `${category}:${cents / 100}`);
  const guests = fc.array(fc.array(dish, { minLength: 1, maxLength: 4 }), { minLength: 2, maxLength: 5 });
  const menu = fc.subarray(
    [
      mainAndDessert,
      child,
      fourForThree,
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
        const parts = ordered.map((guest) => table.order(guest.join("+")));
        // Runs in the order of the guests. All dishes were ordered above, so the final payment is
        // the one that takes the remainder.
        const payments = parts.map(table.pay);
        // A cent of each share of a round may be left for the last one.
        for (const { amount, alone } of payments) expect(amount).toBeLessThanOrEqual(alone + 0.03);
        for (const { amount } of payments) expect(amount).toBeGreaterThanOrEqual(0);
        expect(payments.at(-1)?.left).toBe(0);
      }),
      { numRuns: 500 },
    );
  });
});
