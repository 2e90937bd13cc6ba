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

interface FormulaUnit {
  /** A running number in line order: it settles every tie. */
  id: number;
  line: number;
  price: number;
}

/** A group with the units it could take, as the rounds go on. */
interface Candidates {
  group: FormulaGroup;
  /** The lines whose units it takes. */
  lines: readonly number[];
  /** Dearest first, or cheapest first for what must merely be bought. */
  units: readonly FormulaUnit[];
  /** Units before this one are used up: the search begins here. */
  start: number;
  free: number;
}

interface Taken {
  unit: FormulaUnit;
  discount: number;
}

/** What one formula would do to the units still free. */
interface Offer {
  saving: number;
  picks: Taken[];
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

/** One run of the engine: the units of a cart, and which of them are taken. */
class Rounds {
  private readonly gone: Uint8Array;
  /** Marks the units used by the evaluation under way, without clearing anything between two evaluations. */
  private readonly usedIn: Int32Array;
  private evaluation = 0;

  constructor(size: number) {
    this.gone = new Uint8Array(size);
    this.usedIn = new Int32Array(size);
  }

  begin(): void {
    this.evaluation += 1;
  }

  isGone(unit: FormulaUnit): boolean {
    return this.gone[unit.id] === 1;
  }

  remove(unit: FormulaUnit): void {
    this.gone[unit.id] = 1;
  }

  use(unit: FormulaUnit): void {
    this.usedIn[unit.id] = this.evaluation;
  }

  /** The first free units of the group in its order; null when there are fewer than asked. */
  pick(candidates: Candidates, count: number): FormulaUnit[] | null {
    const units = this.firstFree(candidates, count);
    if (units.length < count) return null;
    for (const unit of units) this.use(unit);
    return units;
  }

  firstFree(candidates: Candidates, count: number): FormulaUnit[] {
    const { units } = candidates;
    while (candidates.start < units.length && this.isGone(units[candidates.start] as FormulaUnit))
      candidates.start += 1;
    const found: FormulaUnit[] = [];

    for (let index = candidates.start; index < units.length && found.length < count; index += 1) {
      const unit = units[index] as FormulaUnit;
      if (!this.isGone(unit) && this.usedIn[unit.id] !== this.evaluation) found.push(unit);
    }

    return found;
  }
}

type Evaluate = (rounds: Rounds) => Offer | null;

const offerOf = (picks: Taken[]): Offer | null => {
  const saving = round2(picks.reduce((sum, pick) => sum + pick.discount, 0));
  return saving > 0 ? { saving, picks } : null;
};

const percentOff = (unit: FormulaUnit, percent: number): Taken => ({
  unit,
  discount: round2((unit.price * percent) / 100),
});

function fixedPrice(formula: Formula, groups: Candidates[]): Evaluate | null {
  const price = amountOf(formula.price);
  const steps = groups.filter(({ group }) => group.role === "COMPONENT" && takesSome(group));
  const mandatory = steps.filter(({ group }) => !group.optional);
  const optional = steps.filter(({ group }) => group.optional);
  if (mandatory.length === 0 || !(price >= 0) || mandatory.some(({ group, free }) => free < group.quantity))
    return null;

  return (rounds) => {
    // The step with the fewest candidates chooses first, or a wider step would take what only it can use.
    const scarcestFirst = mandatory.length > 1 ? [...mandatory].sort((a, b) => a.free - b.free) : mandatory;
    const units: FormulaUnit[] = [];

    for (const candidates of scarcestFirst) {
      const picked = rounds.pick(candidates, candidates.group.quantity);
      if (!picked) return null;
      units.push(...picked);
    }

    const saving = round2(units.reduce((sum, unit) => sum + unit.price, 0) - price);
    if (saving <= 0) return null;

    const portions = spreadFormulaSaving(
      units.map((unit) => unit.price),
      saving,
    );
    const picks = units.map((unit, index): Taken => ({ unit, discount: portions[index] ?? 0 }));

    for (const candidates of optional) {
      const addOn = Math.max(0, amountOf(candidates.group.addOnPrice) || 0);

      for (const unit of rounds.firstFree(candidates, candidates.group.quantity)) {
        if (unit.price <= addOn) continue;
        rounds.use(unit);
        picks.push({ unit, discount: round2(unit.price - addOn) });
      }
    }

    return offerOf(picks);
  };
}

function buyAndGet(formula: Formula, groups: Candidates[]): Evaluate | null {
  const candidates = groups.find(({ group }) => group.role === "COMPONENT");
  const buy = wholeOf(formula.buyQuantity);
  const get = wholeOf(formula.getQuantity);
  const percent = percentOf(formula.getPercent ?? 100);
  if (!candidates || buy < 1 || get < 1 || percent <= 0 || candidates.free < buy + get) return null;

  return (rounds) => {
    const units = rounds.pick(candidates, buy + get);

    return (
      units && offerOf(units.map((unit, index) => (index < buy ? { unit, discount: 0 } : percentOff(unit, percent))))
    );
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

  return (rounds) => {
    const picks: Taken[] = [];

    for (const candidates of triggers) {
      const units = rounds.pick(candidates, candidates.group.quantity);
      if (!units) return null;
      for (const unit of units) picks.push({ unit, discount: 0 });
    }

    for (const candidates of targets) {
      const units = rounds.pick(candidates, candidates.group.quantity);
      if (!units) return null;
      for (const unit of units) picks.push(percentOff(unit, percent));
    }

    return offerOf(picks);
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

const DEAREST_FIRST = (a: FormulaUnit, b: FormulaUnit) => b.price - a.price || a.id - b.id;
const CHEAPEST_FIRST = (a: FormulaUnit, b: FormulaUnit) => a.price - b.price || a.id - b.id;

/**
 * The units of a cart by where a group looks for them. Most groups take little of it, and asking every unit for each of
 * them would be felt at every tap at a large table.
 */
class Units {
  size = 0;
  private readonly ofLine: FormulaUnit[][];
  private readonly byProduct = new Map<string, number[]>();
  private readonly byCategory = new Map<string, number[]>();

  constructor(private readonly lines: readonly FormulaLineInput[]) {
    this.ofLine = lines.map((line, index) => {
      const units: FormulaUnit[] = [];
      if (line.locked || !(line.unitPrice > 0)) return units;

      const price = round2(line.unitPrice);
      for (let count = Math.floor(line.quantity); count > 0; count -= 1)
        units.push({ id: this.size++, line: index, price });
      if (line.productId !== null) Units.list(this.byProduct, line.productId, index);
      for (const id of line.categoryIds) Units.list(this.byCategory, id, index);
      return units;
    });
  }

  private static list(places: Map<string, number[]>, id: string, line: number): void {
    const known = places.get(id);
    if (!known) places.set(id, [line]);
    else if (known.at(-1) !== line) known.push(line);
  }

  /** The same lines as `matchesFormulaGroup` finds. */
  candidatesFor(group: FormulaGroup, formulaId: string): Candidates {
    let lines: readonly number[] = [];

    const add = (found: readonly number[] | undefined) => {
      if (found) lines = lines.length === 0 ? found : [...new Set([...lines, ...found])];
    };

    for (const id of group.productIds) add(this.byProduct.get(id));
    for (const id of group.categoryIds) add(this.byCategory.get(id));
    if (lines.some((line) => this.lines[line]?.closedFormulaIds))
      lines = lines.filter((line) => !this.lines[line]?.closedFormulaIds?.has(formulaId));
    const units: FormulaUnit[] = [];
    for (const line of lines) units.push(...(this.ofLine[line] ?? []));
    if (units.length > 1) units.sort(group.role === "TRIGGER" ? CHEAPEST_FIRST : DEAREST_FIRST);
    return { group, lines, units, start: 0, free: units.length };
  }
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
  { saving, picks }: Offer,
  lines: readonly FormulaLineInput[],
): FormulaApplication {
  const allocations = new Map<string, FormulaAllocation>();

  for (const { unit, discount } of picks) {
    const key = (lines[unit.line] as FormulaLineInput).key;
    const known = allocations.get(key) ?? { key, quantity: 0, discount: 0 };
    allocations.set(key, { key, quantity: known.quantity + 1, discount: round2(known.discount + discount) });
  }

  return { formulaId: formula.id, name: formula.name, saving, allocations: [...allocations.values()] };
}

/**
 * Finds which formulas apply: round after round, the one that saves the most on the units still free; on
 * equal savings the first of the list. The server does the same sum, so every rounding here is binding.
 */
export function runFormulaEngine(lines: readonly FormulaLineInput[], formulas: readonly Formula[]): FormulaResult {
  const units = new Units(formulas.length > 0 ? lines : []);
  if (units.size === 0) return EMPTY_FORMULA_RESULT;

  const contenders = formulas.map((formula) => toContender(formula, units)).filter((contender) => contender !== null);
  /** By line: who loses a candidate when one of its units is taken. */
  const takers = lines.map((): Array<{ contender: Contender; candidates: Candidates }> => []);

  for (const contender of contenders) {
    for (const candidates of contender.groups)
      for (const line of candidates.lines) takers[line]?.push({ contender, candidates });
  }

  const rounds = new Rounds(units.size);
  const applications: FormulaApplication[] = [];

  while (applications.length < MAX_FORMULA_ROUNDS) {
    let best: Contender | undefined;

    for (const contender of contenders) {
      if (contender.stale) {
        rounds.begin();
        contender.offer = contender.evaluate(rounds);
        contender.stale = false;
      }

      if (contender.offer && contender.offer.saving > (best?.offer?.saving ?? 0)) best = contender;
    }

    if (!best?.offer) break;

    const { offer } = best;
    applications.push(toApplication(best.formula, offer, lines));

    for (const { unit } of offer.picks) {
      rounds.remove(unit);

      for (const { contender, candidates } of takers[unit.line] ?? []) {
        candidates.free -= 1;
        contender.stale = true;
      }
    }
  }

  const lineDiscounts = new Map<string, number>();

  for (const { key, discount } of applications.flatMap((application) => application.allocations)) {
    if (discount > 0) lineDiscounts.set(key, round2((lineDiscounts.get(key) ?? 0) + discount));
  }

  return {
    applications,
    lineDiscounts,
    total: round2(applications.reduce((sum, application) => sum + application.saving, 0)),
  };
}
