/*
 * Checks how formulas discount a cart and when they hold. Hand-worked carts, written as short
 * texts and turned into engine input by small builders, pin single rules to exact amounts. Random
 * carts then go through both runFormulaEngine and plainEngine, a second and slower telling of the
 * same rules, and the two must agree on applications and total. Further properties bound the
 * discounts by what the lines cost. The last block covers opening hours, time zones and which
 * formulas are eligible, with fixed instants instead of the real clock.
 */
import fc from "fast-check";
import { describe, expect, it } from "vitest";
import { round2 } from "@/core/lib/money";
import {
  type Formula,
  type FormulaGroup,
  type FormulaLineInput,
  type FormulaResult,
  runFormulaEngine,
  spreadFormulaSaving,
} from "./formulaEngine";
import { eligibleFormulas, isFormulaAvailableAt, zonedDayTime } from "./formulas";

/**
 * The changes are spread last, so a test can replace even the category: group("", { categoryIds:
 * ["main", "drink"] }) accepts both.
 */
const group = (categoryId: string, changes: Partial<FormulaGroup> = {}): FormulaGroup => ({
  role: "COMPONENT",
  name: "",
  quantity: 1,
  productIds: [],
  categoryIds: [categoryId],
  ...changes,
});
/**
 * No price is set here, so a fixed-price test has to bring its own. Empty availableDays means no
 * limit on the day.
 */
const formula = (changes: Partial<Formula>): Formula => ({
  id: "f",
  name: "F",
  kind: "FIXED_PRICE",
  stackable: true,
  autoApply: true,
  active: true,
  availableDays: [],
  groups: [],
  ...changes,
});
/** "main:8" is one unit of a product in the category main; "main:8x3" is three. */
const lines = (...texts: string[]): FormulaLineInput[] =>
  texts.map((text, index) => {
    // Splits at every colon and every x, so a category name in these texts must not contain an
    // "x". "main:8x3" becomes "main", "8" and "3".
    const [category = "", price = "0", quantity = "1"] = text.split(/[:x]/);

    // The key is the position in the cart, which is what the saves tables below refer to; the
    // product ids p0, p1 and so on follow the same count.
    return {
      key: `${index}`,
      productId: `p${index}`,
      categoryIds: [category],
      unitPrice: Number(price),
      quantity: Number(quantity),
    };
  });

describe("formula engine", () => {
  // With "main:8" and "drink:4", a price of 10 saves 2 on 12. The main carries 8/12 of that, 1.33,
  // and the drink 4/12, 0.67.
  const mainAndDrink = (price: number, changes: Partial<Formula> = {}) =>
    formula({ price, groups: [group("main"), group("drink")], ...changes });
  const buyTwoGetOne = formula({ kind: "BUY_X_GET_Y", buyQuantity: 2, getQuantity: 1, groups: [group("main")] });

  // The keys of saves are cart positions, and a line without a discount is left out. Buy two get
  // one on 5, 4, 3, 2 takes the three dearest and gives away the 3, leaving the 2 alone. With the
  // optional dessert, the 6 costs its supplement of 2.5 and saves 3.5, while the dessert at 2
  // stays out because the supplement would be dearer. Where a step accepts main or drink, the
  // main-only step goes first; otherwise the open step would take the only main. The saving of 5
  // on 14 then splits into 3.57 and 1.43.
  it.each<{ name: string; cart: string[]; formulas: Formula[]; saves: Record<string, number> }>([
    {
      name: "shares the saving by price",
      cart: ["main:8", "drink:4"],
      formulas: [mainAndDrink(10)],
      saves: { 0: 1.33, 1: 0.67 },
    },
    {
      name: "gives the odd cent to the first of the dearest",
      cart: ["main:5", "main:5", "main:5"],
      formulas: [formula({ price: 14, groups: [group("main", { quantity: 3 })] })],
      saves: { 0: 0.34, 1: 0.33, 2: 0.33 },
    },
    {
      name: "takes the dearest drink",
      cart: ["main:8", "drink:3", "drink:4"],
      formulas: [mainAndDrink(10)],
      saves: { 0: 1.33, 2: 0.67 },
    },
    { name: "never makes a cart dearer", cart: ["main:5", "drink:3"], formulas: [mainAndDrink(10)], saves: {} },
    {
      name: "applies as often as it can",
      cart: ["main:8x3", "drink:4x2"],
      formulas: [mainAndDrink(10)],
      saves: { 0: 2.66, 1: 1.34 },
    },
    {
      name: "offers the cheapest of three and uses up all three",
      cart: ["main:5", "main:4", "main:3", "main:2"],
      formulas: [buyTwoGetOne],
      saves: { 2: 3 },
    },
    {
      name: "takes half off the further article",
      cart: ["main:5x2"],
      formulas: [
        formula({ kind: "BUY_X_GET_Y", buyQuantity: 1, getQuantity: 1, getPercent: 50, groups: [group("main")] }),
      ],
      saves: { 0: 2.5 },
    },
    {
      name: "asks for the cheapest trigger and discounts the dearest target",
      cart: ["main:9", "main:7", "drink:4", "drink:3"],
      formulas: [
        formula({
          kind: "PERCENT",
          percent: 50,
          groups: [group("drink", { role: "TARGET" }), group("main", { role: "TRIGGER" })],
        }),
      ],
      saves: { 2: 2, 3: 1.5 },
    },
    {
      name: "adds the optional step at its supplement, when that is cheaper",
      cart: ["main:12", "dessert:6", "dessert:2"],
      formulas: [
        formula({
          price: 10,
          groups: [group("main"), group("dessert", { optional: true, addOnPrice: 2.5, quantity: 2 })],
        }),
      ],
      saves: { 0: 2, 1: 3.5 },
    },
    {
      name: "lets the step with the fewest candidates choose first",
      cart: ["main:10", "drink:4"],
      formulas: [formula({ price: 9, groups: [group("", { categoryIds: ["main", "drink"] }), group("main")] })],
      saves: { 0: 3.57, 1: 1.43 },
    },
    {
      name: "prefers the greater saving",
      cart: ["main:8", "drink:4"],
      formulas: [mainAndDrink(10), mainAndDrink(9, { id: "better" })],
      saves: { 0: 2, 1: 1 },
    },
    {
      name: "reads a price that comes as text",
      cart: ["main:8", "drink:4"],
      formulas: [mainAndDrink("10.00" as unknown as number)],
      saves: { 0: 1.33, 1: 0.67 },
    },
    {
      name: "ignores a set without a price",
      cart: ["main:8", "drink:4"],
      formulas: [mainAndDrink(0, { price: null })],
      saves: {},
    },
    { name: "counts whole units only", cart: ["main:5x2.5"], formulas: [buyTwoGetOne], saves: {} },
  ])("$name", ({ cart, formulas, saves }) => {
    const result = runFormulaEngine(lines(...cart), formulas);
    // The comparison is exact, so a line that saves nothing must be absent from lineDiscounts
    // rather than present with 0.
    expect(Object.fromEntries(result.lineDiscounts)).toEqual(saves);
    // Adding the expected amounts in floating point can leave a tiny remainder, hence the
    // closeness instead of equality.
    expect(result.total).toBeCloseTo(
      Object.values(saves).reduce((sum, saving) => sum + saving, 0),
      6,
    );
  });

  it("takes the first of the list on equal savings, and leaves locked lines alone", () => {
    const formulas = [mainAndDrink(10, { id: "a" }), mainAndDrink(10, { id: "b" })];
    expect(
      runFormulaEngine(lines("main:8", "drink:4"), formulas).applications.map((application) => application.formulaId),
    ).toEqual(["a"]);
    // Locking the drink leaves the main without a partner, so neither formula can be completed and
    // nothing is saved.
    const locked = lines("main:8", "drink:4").map((line, index) => ({ ...line, locked: index === 1 }));
    expect(runFormulaEngine(locked, formulas).total).toBe(0);
  });

  it("stops after 200 applications", () => {
    // Each application takes one unit at 2 and saves 1. The cart has 500 units, so the total of
    // 200 shows that the limit ended the run and not a lack of units.
    const result = runFormulaEngine(lines("main:2x500"), [
      formula({ kind: "PERCENT", percent: 50, groups: [group("main", { role: "TARGET" })] }),
    ]);

    expect(result.applications).toHaveLength(200);
    expect(result.total).toBe(200);
  });

  // What the form of a formula advises.
  it("asks a table for what its guests pay apart, when one formula has the starter and the dessert as extras", () => {
    // Apart, the guests save 4.5, 4 and 11.5, which makes 20. Together, the dearest main goes with
    // a starter and a dessert for 11.5, the next main with the other two extras for 7, and the
    // last main alone for 1.5, again 20. The first two guests by themselves save 8.5 either way.
    const extra = { optional: true, addOnPrice: 6 };
    const courses = formula({ price: 16, groups: [group("main"), group("starter", extra), group("dessert", extra)] });
    const guests = [
      ["main:17.5", "starter:9"],
      ["main:17.5", "dessert:8.5"],
      ["main:22", "starter:9", "dessert:8.5"],
    ];
    const saved = (cart: string[]) => runFormulaEngine(lines(...cart), [courses]).total;
    expect(saved(guests.flat())).toBe(round2(guests.reduce((sum, guest) => sum + saved(guest), 0)));
    expect(saved(guests.slice(0, 2).flat())).toBe(8.5);
  });
});

/** The rules as they are told, step by step and without any short cut. */
function plainEngine(
  input: readonly FormulaLineInput[],
  formulas: readonly Formula[],
): Pick<FormulaResult, "applications" | "total"> {
  // One piece of a line, so that a quantity of 3 gives three units that deals can take separately.
  // The id follows cart order and settles equal prices.
  interface Unit {
    id: number;
    key: string;
    line: FormulaLineInput;
    price: number;
  }
  // The units no deal has taken yet. Evaluating a deal only reads this list; it shrinks when a
  // deal is applied.
  let free: Unit[] = [];

  for (const line of input) {
    if (line.locked || line.unitPrice <= 0) continue;
    // Rounding down drops a part unit: 2.5 gives two units.
    for (let count = 0; count < Math.floor(line.quantity); count += 1)
      free.push({ id: free.length, key: line.key, line, price: round2(line.unitPrice) });
  }

  const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);

  // Tries a deal once on the free units and returns the units it would take with the discount on
  // each, or null when it cannot be completed or saves nothing. The used set belongs to this one
  // try, so a losing deal leaves no trace.
  const evaluate = (deal: Formula): Array<[Unit, number]> | null => {
    const used = new Set<Unit>();
    // A unit fits by product or by category. Equal prices fall back on the id, which keeps the
    // choice the same from run to run and comparable with the engine.
    const matching = (g: FormulaGroup, cheapest = false) =>
      free
        .filter(
          (unit) =>
            !used.has(unit) &&
            (g.productIds.includes(unit.line.productId ?? "") ||
              unit.line.categoryIds.some((id) => g.categoryIds.includes(id))),
        )
        .sort((a, b) => (cheapest ? a.price - b.price : b.price - a.price) || a.id - b.id);

    // Units are marked as used even when there are too few; the callers then return null, and the
    // marks go with the abandoned try.
    const pick = (g: FormulaGroup, count: number, cheapest = false) => {
      const units = matching(g, cheapest).slice(0, count);
      units.forEach((unit) => used.add(unit));
      return units.length === count ? units : null;
    };

    const picks: Array<[Unit, number]> = [];

    if (deal.kind === "FIXED_PRICE") {
      // The candidates are counted before any step has picked, so the order is fixed by all free
      // units. Steps with equal counts keep the order of the deal, as the sort is stable.
      const steps = deal.groups.filter((g) => !g.optional).sort((a, b) => matching(a).length - matching(b).length);
      const units: Unit[] = [];

      for (const step of steps) {
        const picked = pick(step, step.quantity);
        if (!picked) return null;
        units.push(...picked);
      }

      const prices = units.map((unit) => unit.price);
      const saving = round2(sum(prices) - (deal.price ?? 0));
      // The required steps must save something by themselves. Optional extras are looked at only
      // afterwards, so they cannot rescue a deal that is dearer than its dishes.
      if (steps.length === 0 || saving <= 0) return null;

      // Uses the same function as the tested code, so a comparison of the two engines says little
      // about the spreading itself; the last property of the next block checks that separately.
      const portions = spreadFormulaSaving(prices, saving);
      units.forEach((unit, index) => picks.push([unit, portions[index] ?? 0]));

      for (const step of deal.groups.filter((g) => g.optional)) {
        for (const unit of matching(step).slice(0, step.quantity)) {
          // A unit that costs no more than its supplement is passed over without being marked, and
          // stays available to other steps and deals.
          if (unit.price <= (step.addOnPrice ?? 0)) continue;
          used.add(unit);
          picks.push([unit, round2(unit.price - (step.addOnPrice ?? 0))]);
        }
      }
    } else if (deal.kind === "BUY_X_GET_Y") {
      const buy = deal.buyQuantity ?? 0;
      // Takes the dearest units first, so the free ones at the end are the cheapest of the set.
      // With buy 2, get 1 on 5, 4, 3, the first two are recorded with 0 and the third with 3. The
      // paid units are recorded too because the deal uses them up.
      const units = pick(deal.groups[0] as FormulaGroup, buy + (deal.getQuantity ?? 0));
      if (!units) return null;
      units.forEach((unit, index) => picks.push([unit, index < buy ? 0 : unit.price]));
    } else {
      // Triggers pick before targets, whatever the order of the groups. They take the cheapest
      // units, which leaves the dearer ones for the percentage when both roles accept the same
      // dishes.
      for (const role of ["TRIGGER", "TARGET"]) {
        for (const g of deal.groups.filter((candidate) => candidate.role === role)) {
          const units = pick(g, g.quantity, role === "TRIGGER");
          if (!units) return null;
          units.forEach((unit) =>
            picks.push([unit, role === "TRIGGER" ? 0 : round2((unit.price * (deal.percent ?? 0)) / 100)]),
          );
        }
      }
    }

    // Cents can round away: 1 percent of 0.10 is 0, and such a deal must not use up units.
    return sum(picks.map(([, discount]) => discount)) > 0 ? picks : null;
  };

  const applications: FormulaResult["applications"] = [];

  // Each round tries all formulas on what is left and applies the one that saves most. It ends
  // because an applied deal removes at least one unit.
  for (;;) {
    let best: { deal: Formula; picks: Array<[Unit, number]>; saving: number } | undefined;

    for (const deal of formulas) {
      const picks = evaluate(deal);
      const saving = picks ? round2(sum(picks.map(([, discount]) => discount))) : 0;
      // Strictly greater, so on equal savings the formula that comes first in the list stays.
      if (picks && saving > (best?.saving ?? 0)) best = { deal, picks, saving };
    }

    if (!best) break;

    const { deal, picks, saving } = best;
    // Keys stand in the order the units were picked. The comparison with the engine is sensitive
    // to that order, and quantity also counts units taken at full price.
    const keys = [...new Set(picks.map(([unit]) => unit.key))];
    const allocations = keys.map((key) => {
      const own = picks.filter(([unit]) => unit.key === key);
      return { key, quantity: own.length, discount: own.reduce((total, [, discount]) => round2(total + discount), 0) };
    });

    applications.push({ formulaId: deal.id, name: deal.name, saving, allocations });
    free = free.filter((unit) => !picks.some(([taken]) => taken === unit));
  }

  return { applications, total: round2(sum(applications.map((application) => application.saving))) };
}

describe("formula engine on any cart", () => {
  const category = fc.constantFrom("a", "b", "c", "d");
  const cents = (min: number, max: number) => fc.integer({ min, max }).map((amount) => amount / 100);
  const anyLine = fc.record({
    categoryIds: fc.uniqueArray(category, { maxLength: 2 }),
    unitPrice: cents(0, 2000),
    quantity: fc.integer({ min: 1, max: 4 }),
    locked: fc.constantFrom(false, false, false, true),
  });
  // Keys and product ids are given after the array is made, so they are unique. Ids p0 to p2,
  // which groups may name, are the first three lines.
  const anyCart = fc
    .array(anyLine, { maxLength: 10 })
    .map((cart) => cart.map((line, index): FormulaLineInput => ({ ...line, key: `${index}`, productId: `p${index}` })));
  // Both id lists can come out empty, which makes a group that nothing fits; a deal that requires
  // it must then not apply.
  const anyGroup = (role: FormulaGroup["role"], optional: fc.Arbitrary<boolean> = fc.constant(false)) =>
    fc.record({
      role: fc.constant(role),
      name: fc.constant(""),
      quantity: fc.integer({ min: 1, max: 2 }),
      productIds: fc.subarray(["p0", "p1", "p2"]),
      categoryIds: fc.subarray(["a", "b", "c", "d"]),
      optional,
      addOnPrice: cents(0, 500),
    });
  const anyFormula: fc.Arbitrary<Formula> = fc.oneof(
    fc
      .record({
        price: cents(0, 3000),
        groups: fc.array(anyGroup("COMPONENT", fc.boolean()), { minLength: 1, maxLength: 3 }),
      })
      .map((fields) => formula({ ...fields })),
    fc
      .record({
        buyQuantity: fc.integer({ min: 1, max: 2 }),
        getQuantity: fc.integer({ min: 1, max: 2 }),
        groups: anyGroup("COMPONENT").map((g) => [g]),
      })
      .map((fields) => formula({ kind: "BUY_X_GET_Y", ...fields })),
    fc
      .record({
        percent: fc.integer({ min: 1, max: 100 }),
        triggers: fc.array(anyGroup("TRIGGER"), { maxLength: 1 }),
        targets: fc.array(anyGroup("TARGET"), { minLength: 1, maxLength: 2 }),
      })
      .map(({ percent, triggers, targets }) =>
        formula({ kind: "PERCENT", percent, groups: [...triggers, ...targets] }),
      ),
  );
  // Distinct ids make it visible which of two otherwise equal deals was applied.
  const anyFormulas = fc
    .array(anyFormula, { maxLength: 5 })
    .map((deals) => deals.map((deal, index) => ({ ...deal, id: `f${index}` })));

  it("finds what the plain rules find", () => {
    // A cart here has at most 10 lines of 4 units, so 40 applications at the very most. The
    // engine's limit of 200 is out of reach, which is why plainEngine needs none.
    fc.assert(
      fc.property(anyCart, anyFormulas, (cart, formulas) => {
        const { applications, total } = runFormulaEngine(cart, formulas);
        expect({ applications, total }).toEqual(plainEngine(cart, formulas));
      }),
      { numRuns: 400 },
    );
  });

  it("saves no more on a line than the line costs, and its shares add up to the total", () => {
    fc.assert(
      fc.property(anyCart, anyFormulas, (cart, formulas) => {
        const { applications, lineDiscounts, total } = runFormulaEngine(cart, formulas);
        // The margin of 1e-9 absorbs floating-point error in price times quantity; it is far below
        // a cent.
        for (const line of cart)
          expect(lineDiscounts.get(line.key) ?? 0).toBeLessThanOrEqual(line.unitPrice * line.quantity + 1e-9);
        for (const { saving, allocations } of applications)
          expect(round2(allocations.reduce((sum, part) => sum + part.discount, 0))).toBe(saving);
        expect(round2([...lineDiscounts.values()].reduce((sum, discount) => sum + discount, 0))).toBe(total);
      }),
      { numRuns: 400 },
    );
  });

  it("spreads a saving over many cheap units without a share below nothing", () => {
    fc.assert(
      fc.property(
        fc.array(cents(1, 300), { minLength: 1, maxLength: 20 }),
        fc.double({ min: 0, max: 1, noNaN: true }),
        (prices, part) => {
          // The part runs from 0 to 1, so the saving reaches from nothing to the full price. A
          // saving of 0.01 on twenty units at 0.01 shows the difficulty: proportional shares of
          // 0.0005 would each round to 0, yet the sum must still be 0.01.
          const saving = round2(prices.reduce((sum, price) => sum + price, 0) * part);
          const shares = spreadFormulaSaving(prices, saving);
          expect(round2(shares.reduce((sum, share) => sum + share, 0))).toBe(saving);
          shares.forEach((share, index) => {
            expect(share).toBeGreaterThanOrEqual(0);
            expect(share).toBeLessThanOrEqual(prices[index] ?? 0);
          });
        },
      ),
    );
  });
});

describe("when formulas hold", () => {
  // The start counts and the end does not. An end before the start runs past midnight, so 01:00
  // lies within 22:00 to 02:00. Equal times mean the whole day, and a missing time leaves that
  // side open.
  it.each([
    ["22:00", "02:00", "23:30", true],
    ["22:00", "02:00", "01:00", true],
    ["22:00", "02:00", "12:00", false],
    ["22:00", "02:00", "02:00", false],
    ["18:00", null, "18:00", true],
    ["18:00", null, "17:59", false],
    [null, "14:00", "14:00", false],
    ["12:00", "12:00", "03:00", true],
    [null, null, "03:00", true],
  ])("from %s to %s at %s: %s", (availableFrom, availableTo, time, expected) => {
    expect(isFormulaAvailableAt({ availableDays: [], availableFrom, availableTo }, 1, time)).toBe(expected);
    // Day 1 is not among the days 2 and 3, so the answer is no even where the hours fit.
    expect(isFormulaAvailableAt({ availableDays: [2, 3], availableFrom, availableTo }, 1, time)).toBe(false);
  });

  it("goes by the restaurant's clock", () => {
    // The instant is a Sunday evening in UTC: already Monday in Paris, still Sunday in Montreal.
    // Both calls ask about the same minute, so an answer remembered without its time zone would
    // fail the second one.
    expect(zonedDayTime(new Date("2026-03-01T23:30:00Z"), "Europe/Paris")).toEqual({ day: 1, time: "00:30" });
    expect(zonedDayTime(new Date("2026-03-01T23:30:00Z"), "America/Montreal")).toEqual({ day: 0, time: "18:30" });
  });

  it("keeps what applies by itself now, and what does not stack only without a discount on the order", () => {
    const formulas = [
      formula({ id: "on" }),
      formula({ id: "off", active: false }),
      formula({ id: "by hand", autoApply: false }),
      formula({ id: "evening", availableFrom: "18:00" }),
      formula({ id: "alone", stackable: false }),
    ];
    // The instant is noon in Paris, before the evening formula begins.
    const at = (orderLevelDiscount: boolean, overrideIds: string[] = []) =>
      eligibleFormulas(formulas, {
        now: new Date("2026-03-02T11:00:00Z"),
        timeZone: "Europe/Paris",
        orderLevelDiscount,
        overrideIds,
      }).map(({ id }) => id);

    expect(at(false)).toEqual(["on", "alone"]);
    // The override lifts only the hours. The discount on the order removes "alone", and neither
    // "off" nor "by hand" comes back.
    expect(at(true, ["evening"])).toEqual(["on", "evening"]);
  });
});
