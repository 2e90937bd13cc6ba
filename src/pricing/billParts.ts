import type { Formula, FormulaApplication } from "./formulaEngine";

/** Units of a bill's lines, by line. */
export type BillPart = Readonly<Record<string, number>>;

/** A line of a bill that guests share. */
export interface SharedLine {
  id: string;
  quantity: number;
  /** What all its units cost together, after the line's own discount. */
  amount: number;
  /** What a customer group or a reward takes off all its units, besides the deals. */
  reduction?: number | undefined;
}

/** A formula that applies to a bill, as guests share it. */
export interface SharedDeal extends Pick<FormulaApplication, "saving" | "allocations"> {
  /** Four beers for the price of three: nobody's beer is the free one. */
  isRound: boolean;
}

/** Alike units of one line, and what the deals take off them together. */
interface Units {
  quantity: number;
  discount: number;
}

const sum = (amounts: readonly number[]): number => amounts.reduce((total, amount) => total + amount, 0);
const priceOf = (line: SharedLine | undefined): number => (line && line.quantity > 0 ? line.amount / line.quantity : 0);

export const sharedDeals = (
  applications: readonly FormulaApplication[],
  formulas: ReadonlyArray<Pick<Formula, "id" | "kind">>,
): SharedDeal[] =>
  applications.map(({ formulaId, saving, allocations }) => ({
    saving,
    allocations,
    isRound: allocations.length === 1 || formulas.find(({ id }) => id === formulaId)?.kind === "BUY_X_GET_Y",
  }));

/** The units of a bill: those that make a set with others, set by set, and the rest. */
function unitsOf(lines: ReadonlyMap<string, SharedLine>, deals: readonly SharedDeal[]) {
  const rest = new Map([...lines].map(([id, { quantity }]): [string, Units] => [id, { quantity, discount: 0 }]));
  const sets: Array<Map<string, Units>> = [];

  for (const { isRound, saving, allocations } of deals) {
    if (!isRound) sets.push(new Map(allocations.map(({ key, quantity, discount }) => [key, { quantity, discount }])));
    const full = sum(allocations.map(({ key, quantity }) => priceOf(lines.get(key)) * quantity));

    for (const { key, quantity } of allocations) {
      const units = rest.get(key);
      if (!units) continue;
      if (!isRound) units.quantity -= quantity;
      else if (full > 0) units.discount += (saving * priceOf(lines.get(key)) * quantity) / full;
    }
  }

  return { sets, rest };
}

/**
 * What each of these parts of a bill is worth, in the order in which they are paid; no unit is paid twice. What a deal
 * takes off belongs to its dishes: of two alike drinks, the one in the lunch deal goes to whoever also has its main.
 */
export function worthOfParts(
  shared: readonly SharedLine[],
  deals: readonly SharedDeal[],
  parts: readonly BillPart[],
): number[] {
  const lines = new Map(shared.map((line) => [line.id, line]));
  const { sets, rest } = unitsOf(lines, deals);
  /** What the line's reduction leaves of each euro. */
  const kept = new Map(
    shared.map(({ id, amount, reduction = 0 }) => {
      const net = amount - sum([rest, ...sets].map((units) => units.get(id)?.discount ?? 0));
      return [id, net > 0 ? Math.max(0, 1 - reduction / net) : 1];
    }),
  );
  const broken = new Set<ReadonlyMap<string, Units>>();

  return parts.map((part) => {
    const wanted = new Map(Object.entries(part));
    let worth = 0;

    const take = (from: ReadonlyMap<string, Units>): boolean => {
      const before = worth;

      for (const [id, units] of from) {
        const count = Math.min(units.quantity, wanted.get(id) ?? 0);
        if (count <= 0) continue;
        const discount = (units.discount * count) / units.quantity;
        worth += (priceOf(lines.get(id)) * count - discount) * (kept.get(id) ?? 1);
        units.quantity -= count;
        units.discount -= discount;
        wanted.set(id, (wanted.get(id) ?? 0) - count);
      }

      return worth > before;
    };

    for (const set of sets) {
      const isAllHere = [...set].every(([id, { quantity }]) => (wanted.get(id) ?? 0) >= quantity);
      if (isAllHere && !broken.has(set)) take(set);
    }

    take(rest);
    for (const set of sets) if (take(set)) broken.add(set);
    return worth;
  });
}
