import { round2 } from "@/core/lib/money";

export type FormulaKind = "FIXED_PRICE" | "BUY_X_GET_Y" | "PERCENT";

export interface FormulaGroup {
  /**
   * COMPONENT: a step of a set, or what a buy-and-get deal is about. TRIGGER: must be bought. TARGET: gets the
   * percentage.
   */
  role: "COMPONENT" | "TRIGGER" | "TARGET";
  name: string;
  quantity: number;
  optional?: boolean;
  /** What an article of an optional step costs inside the set. */
  addOnPrice?: number | null;
  productIds: string[];
  /** With everything below them. */
  categoryIds: string[];
}

/** A deal that applies by itself to the articles of an order. */
export interface Formula {
  id: string;
  name: string;
  description?: string | null;
  image?: string | null;
  kind: FormulaKind;
  price?: number | null;
  buyQuantity?: number | null;
  getQuantity?: number | null;
  /** Absent: the further articles are free. */
  getPercent?: number | null;
  percent?: number | null;
  /** Whether it holds beside a discount on the whole order. */
  stackable: boolean;
  autoApply: boolean;
  active: boolean;
  /** "HH:MM" in the restaurant's time zone. */
  availableFrom?: string | null;
  availableTo?: string | null;
  /** 0 is Sunday; empty means every day. */
  availableDays: number[];
  /** The category that shows its tile. */
  categoryId?: string | null;
  order?: number;
  groups: FormulaGroup[];
}

export interface FormulaLineInput {
  /** The line's identity, given back in the result. */
  key: string;
  productId: string | null;
  /** The product's categories with all their ancestors. */
  categoryIds: readonly string[];
  unitPrice: number;
  quantity: number;
  /** A locked line takes no part. */
  locked?: boolean;
  /** The formulas whose hours the line was not ordered in. */
  closedFormulaIds?: ReadonlySet<string>;
}

export interface FormulaAllocation {
  key: string;
  /** How many units of the line the formula took. */
  quantity: number;
  /** The line's share of the saving. */
  discount: number;
}

export interface FormulaApplication {
  formulaId: string;
  name: string;
  saving: number;
  allocations: FormulaAllocation[];
}

export interface FormulaResult {
  /** In the order in which the engine chose them. */
  applications: FormulaApplication[];
  /** Line key → what the line saves over all applications. */
  lineDiscounts: ReadonlyMap<string, number>;
  total: number;
}

export const EMPTY_FORMULA_RESULT: FormulaResult = { applications: [], lineDiscounts: new Map(), total: 0 };

/** Bounds the work on a cart that a deal could cut into hundreds of sets. */
const MAX_FORMULA_ROUNDS = 200;

/** A group with the lines that it could take, as the rounds go on. */
interface Candidates {
  group: FormulaGroup;
  /** Dearest first, or cheapest first for what must merely be bought. Of alike ones, the first in the cart. */
  lines: readonly number[];
  /** Lines before this one are used up: the search begins here. */
  start: number;
  /** So many units of them are left. */
  free: number;
}

/** What one formula would do to the units still free. */
interface Offer {
  saving: number;
  /** The line of each unit. */
  units: number[];
  /** Each unit's share of the saving. Most offers lose, and theirs are never asked for. */
  discounts: () => number[];
}

export const matchesFormulaGroup = (
  unit: { productId: string | null; categoryIds: readonly string[] },
  group: Pick<FormulaGroup, "productIds" | "categoryIds">,
): boolean =>
  (unit.productId !== null && group.productIds.includes(unit.productId)) ||
  unit.categoryIds.some((id) => group.categoryIds.includes(id));

// Amounts of a formula may be decimal texts; what is missing or unreadable is not a zero.
const amountOf = (value: unknown): number =>
  value === null || value === undefined || value === "" ? Number.NaN : Number(value);
const wholeOf = (value: unknown): number => Math.max(0, Math.floor(amountOf(value) || 0));
const percentOf = (value: unknown): number => Math.min(100, Math.max(0, amountOf(value) || 0));
const takesSome = (group: FormulaGroup): boolean => group.quantity > 0;

/**
 * Spreads the saving of a set over its units by price. The cents that rounding leaves go to the dearest
 * unit; when that would push its share below nothing or above its price, the next dearest takes the rest,
 * so that the shares always add up to the saving.
 */
export function spreadFormulaSaving(prices: readonly number[], saving: number): number[] {
  const sum = prices.reduce((total, price) => total + price, 0);
  const portions = prices.map((price) => round2((saving * price) / sum));
  let rest = round2(saving - portions.reduce((total, portion) => total + portion, 0));
  if (rest === 0) return portions;

  const dearestFirst = prices.map((_, index) => index).sort((a, b) => (prices[b] ?? 0) - (prices[a] ?? 0) || a - b);

  for (const index of dearestFirst) {
    const portion = portions[index] ?? 0;
    const share = Math.min(prices[index] ?? 0, Math.max(0, round2(portion + rest)));
    portions[index] = share;
    rest = round2(rest - (share - portion));
    if (rest === 0) break;
  }

  return portions;
}

const timesIn = (picked: readonly number[], line: number): number => {
  let times = 0;
  for (let index = 0; index < picked.length; index += 1) if (picked[index] === line) times += 1;
  return times;
};

/**
 * What is left of a cart, and where a group looks for it. The units of a line are alike, so that it is counted and not
 * taken apart: a tap at a large table asks for all of this, and would make thousands of things to clear away.
 */
class Units {
  private readonly prices: readonly number[];
  private readonly left: number[];
  private readonly byProduct = new Map<string, number[]>();
  private readonly byCategory = new Map<string, number[]>();

  constructor(private readonly lines: readonly FormulaLineInput[]) {
    this.prices = lines.map(({ unitPrice }) => round2(unitPrice));
    this.left = lines.map(({ locked, unitPrice, quantity }) =>
      locked || !(unitPrice > 0) ? 0 : Math.max(0, Math.floor(quantity) || 0),
    );

    // Sorted once for all groups.
    const sorted = lines.map((_, line) => line).filter((line) => this.leftOf(line) > 0);

    sorted.sort(this.dearestFirst).forEach((line) => {
      const { productId, categoryIds } = lines[line] as FormulaLineInput;
      if (productId !== null) Units.list(this.byProduct, productId, line);
      categoryIds.forEach((id) => Units.list(this.byCategory, id, line));
    });
  }

  readonly priceOf = (line: number): number => this.prices[line] ?? 0;
  private readonly leftOf = (line: number) => this.left[line] ?? 0;
  private readonly cheapestFirst = (a: number, b: number) => this.priceOf(a) - this.priceOf(b) || a - b;
  private readonly dearestFirst = (a: number, b: number) => this.priceOf(b) - this.priceOf(a) || a - b;

  private static list(places: Map<string, number[]>, id: string, line: number): void {
    const known = places.get(id);
    if (!known) places.set(id, [line]);
    else if (known.at(-1) !== line) known.push(line);
  }

  /** The same lines as `matchesFormulaGroup` finds. */
  candidatesFor(group: FormulaGroup, formulaId: string): Candidates {
    const found: number[][] = [];
    const add = (lines: number[] | undefined) => lines && found.push(lines);
    group.productIds.forEach((id) => add(this.byProduct.get(id)));
    group.categoryIds.forEach((id) => add(this.byCategory.get(id)));

    let lines = found.length > 1 ? [...new Set(found.flat())].sort(this.dearestFirst) : (found[0] ?? []);
    if (lines.some((line) => this.lines[line]?.closedFormulaIds))
      lines = lines.filter((line) => !this.lines[line]?.closedFormulaIds?.has(formulaId));
    if (group.role === "TRIGGER") lines = [...lines].sort(this.cheapestFirst);
    return { group, lines, start: 0, free: lines.reduce((sum, line) => sum + this.leftOf(line), 0) };
  }

  /** Adds the first free units of the group, in its order. False when there are fewer than asked. */
  pick(candidates: Candidates, picked: number[], count = candidates.group.quantity, dearerThan = -1): boolean {
    const { lines } = candidates;
    while (candidates.start < lines.length && this.leftOf(lines[candidates.start] as number) === 0)
      candidates.start += 1;
    let missing = count;

    for (let index = candidates.start; index < lines.length && missing > 0; index += 1) {
      const line = lines[index] as number;
      if (this.priceOf(line) <= dearerThan) break;

      for (let free = this.leftOf(line) - timesIn(picked, line); free > 0 && missing > 0; free -= 1) {
        picked.push(line);
        missing -= 1;
      }
    }

    return missing <= 0;
  }

  remove(line: number): void {
    this.left[line] = this.leftOf(line) - 1;
  }
}

type Evaluate = (cart: Units) => Offer | null;

/**
 * The step with the fewest candidates chooses first, or a wider step would take what only it can use. There are two or
 * three of them, and a tap at a large table asks hundreds of times: the browser's own sort would make lists each time.
 */
function scarcestFirst(steps: readonly Candidates[]): Candidates[] {
  const sorted = [...steps];

  for (let index = 1; index < sorted.length; index += 1) {
    const step = sorted[index] as Candidates;
    let place = index;
    for (; place > 0 && (sorted[place - 1] as Candidates).free > step.free; place -= 1)
      sorted[place] = sorted[place - 1] as Candidates;
    sorted[place] = step;
  }

  return sorted;
}

/** A percentage off all of them but the first, which are merely bought. */
function percentOff({ priceOf }: Units, units: number[], bought: number, percent: number): Offer | null {
  const discountOf = (line: number, index: number) => (index < bought ? 0 : round2((priceOf(line) * percent) / 100));
  const saving = round2(units.reduce((sum, line, index) => sum + discountOf(line, index), 0));
  return saving > 0 ? { saving, units, discounts: () => units.map(discountOf) } : null;
}

function fixedPrice(formula: Formula, groups: Candidates[]): Evaluate | null {
  const price = amountOf(formula.price);
  const steps = groups.filter(({ group }) => group.role === "COMPONENT" && takesSome(group));
  const mandatory = steps.filter(({ group }) => !group.optional);
  const optional = steps.filter(({ group }) => group.optional);
  if (mandatory.length === 0 || !(price >= 0) || mandatory.some(({ group, free }) => free < group.quantity))
    return null;

  return (cart) => {
    const units: number[] = [];
    if (!scarcestFirst(mandatory).every((candidates) => cart.pick(candidates, units))) return null;

    const setSaving = round2(units.reduce((sum, line) => sum + cart.priceOf(line), 0) - price);
    if (setSaving <= 0) return null;

    const inSet = units.length;
    const extras: number[] = [];

    optional.forEach((candidates) => {
      const addOn = Math.max(0, amountOf(candidates.group.addOnPrice) || 0);
      cart.pick(candidates, units, candidates.group.quantity, addOn);
      units.slice(inSet + extras.length).forEach((line) => extras.push(round2(cart.priceOf(line) - addOn)));
    });

    return {
      saving: round2(extras.reduce((sum, extra) => sum + extra, setSaving)),
      units,
      discounts: () => [...spreadFormulaSaving(units.slice(0, inSet).map(cart.priceOf), setSaving), ...extras],
    };
  };
}

function buyAndGet(formula: Formula, groups: Candidates[]): Evaluate | null {
  const candidates = groups.find(({ group }) => group.role === "COMPONENT");
  const buy = wholeOf(formula.buyQuantity);
  const get = wholeOf(formula.getQuantity);
  const percent = percentOf(formula.getPercent ?? 100);
  if (!candidates || buy < 1 || get < 1 || percent <= 0 || candidates.free < buy + get) return null;

  return (cart) => {
    const units: number[] = [];
    return cart.pick(candidates, units, buy + get) ? percentOff(cart, units, buy, percent) : null;
  };
}

function percentOnTargets(formula: Formula, groups: Candidates[]): Evaluate | null {
  const percent = percentOf(formula.percent);
  const triggers = groups.filter(({ group }) => group.role === "TRIGGER" && takesSome(group));
  const targets = groups.filter(({ group }) => group.role === "TARGET" && takesSome(group));
  if (
    targets.length === 0 ||
    percent <= 0 ||
    [...triggers, ...targets].some(({ group, free }) => free < group.quantity)
  )
    return null;

  return (cart) => {
    const units: number[] = [];
    if (!triggers.every((candidates) => cart.pick(candidates, units))) return null;
    const bought = units.length;

    return targets.every((candidates) => cart.pick(candidates, units))
      ? percentOff(cart, units, bought, percent)
      : null;
  };
}

const EVALUATIONS: Partial<Record<string, (formula: Formula, groups: Candidates[]) => Evaluate | null>> = {
  FIXED_PRICE: fixedPrice,
  BUY_X_GET_Y: buyAndGet,
  PERCENT: percentOnTargets,
};

/** One formula with what it found last; that stays true until one of the units it looks at is gone. */
interface Contender {
  formula: Formula;
  groups: Candidates[];
  evaluate: Evaluate;
  offer: Offer | null;
  stale: boolean;
}

function toContender(formula: Formula, units: Units): Contender | null {
  const build = EVALUATIONS[formula.kind];
  if (!build) return null;

  const groups = formula.groups.map((group) => units.candidatesFor(group, formula.id));
  const evaluate = build(formula, groups);
  return evaluate && { formula, groups, evaluate, offer: null, stale: true };
}

function toApplication(
  formula: Formula,
  { saving, units, discounts }: Offer,
  lines: readonly FormulaLineInput[],
): FormulaApplication {
  const allocations: FormulaAllocation[] = [];

  discounts().forEach((discount, index) => {
    const { key } = lines[units[index] as number] as FormulaLineInput;
    let part = allocations.find((known) => known.key === key);
    if (!part) allocations.push((part = { key, quantity: 0, discount: 0 }));
    part.quantity += 1;
    part.discount = round2(part.discount + discount);
  });

  return { formulaId: formula.id, name: formula.name, saving, allocations };
}

function discountsByLine(applications: readonly FormulaApplication[]): ReadonlyMap<string, number> {
  const discounts = new Map<string, number>();
  for (const { allocations } of applications)
    for (const { key, discount } of allocations)
      if (discount > 0) discounts.set(key, round2((discounts.get(key) ?? 0) + discount));
  return discounts;
}

/**
 * Finds which formulas apply: round after round, the one that saves the most on the units still free; on
 * equal savings the first of the list. The server does the same sum, so every rounding here is binding.
 *
 * Every tap at a table asks it, mostly before the browser has compiled it. Until then `for … of` makes an object for
 * each step, thousands at a large table, hence `forEach`.
 */
export function runFormulaEngine(lines: readonly FormulaLineInput[], formulas: readonly Formula[]): FormulaResult {
  if (lines.length === 0 || formulas.length === 0) return EMPTY_FORMULA_RESULT;

  const cart = new Units(lines);
  const contenders = formulas.map((formula) => toContender(formula, cart)).filter((contender) => contender !== null);
  /** By line: who loses a candidate when one of its units is taken. */
  const takers = lines.map((): Array<{ contender: Contender; candidates: Candidates }> => []);

  contenders.forEach((contender) =>
    contender.groups.forEach((candidates) => {
      const taker = { contender, candidates };
      candidates.lines.forEach((line) => takers[line]?.push(taker));
    }),
  );

  const applications: FormulaApplication[] = [];

  while (applications.length < MAX_FORMULA_ROUNDS) {
    let best: Contender | undefined;
    let most = 0;

    contenders.forEach((contender) => {
      if (contender.stale) {
        contender.offer = contender.evaluate(cart);
        contender.stale = false;
      }

      if (contender.offer && contender.offer.saving > most) {
        best = contender;
        most = contender.offer.saving;
      }
    });

    if (!best?.offer) break;

    const { offer } = best;
    applications.push(toApplication(best.formula, offer, lines));

    offer.units.forEach((line) => {
      cart.remove(line);

      takers[line]?.forEach(({ contender, candidates }) => {
        candidates.free -= 1;
        contender.stale = true;
      });
    });
  }

  let lineDiscounts: ReadonlyMap<string, number> | undefined;

  return {
    applications,
    // A tap at a table never asks for them.
    get lineDiscounts() {
      return (lineDiscounts ??= discountsByLine(applications));
    },
    total: round2(applications.reduce((sum, application) => sum + application.saving, 0)),
  };
}
