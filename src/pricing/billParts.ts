import { round2 } from "@/core/lib/money";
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

/** The deals that these units make where there are no others. */
export type SavingsAlone = (part: BillPart) => readonly SharedDeal[];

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

/** What the reduction of each line leaves of each euro; nothing for a line that keeps all of it. */
function keptOf(shared: readonly SharedLine[], deals: readonly SharedDeal[]): Map<string, number> {
  // Most bills have none, and a large table is worked out at every tap.
  if (shared.every(({ reduction }) => !reduction)) return new Map();

  const { sets, rest } = unitsOf(new Map(shared.map((line) => [line.id, line])), deals);

  return new Map(
    shared.map(({ id, amount, reduction = 0 }) => {
      const net = amount - sum([rest, ...sets].map((units) => units.get(id)?.discount ?? 0));
      return [id, net > 0 ? Math.max(0, 1 - reduction / net) : 1];
    }),
  );
}

/**
 * What each line is worth in each of these parts of a bill, in the order in which they are paid; no unit is paid twice.
 * What a deal takes off belongs to its dishes: of two alike drinks, the one in the lunch deal goes to whoever also has
 * its main.
 */
export function worthOfLines(
  shared: readonly SharedLine[],
  deals: readonly SharedDeal[],
  parts: readonly BillPart[],
  kept = keptOf(shared, deals),
): Array<ReadonlyMap<string, number>> {
  const lines = new Map(shared.map((line) => [line.id, line]));
  const { sets, rest } = unitsOf(lines, deals);
  const broken = new Set<ReadonlyMap<string, Units>>();

  return parts.map((part) => {
    const wanted = new Map(Object.entries(part));
    const worths = new Map<string, number>();

    const take = (from: ReadonlyMap<string, Units>): boolean => {
      let taken = 0;

      for (const [id, units] of from) {
        const count = Math.min(units.quantity, wanted.get(id) ?? 0);
        if (count <= 0) continue;

        const discount = (units.discount * count) / units.quantity;
        const worth = (priceOf(lines.get(id)) * count - discount) * (kept.get(id) ?? 1);
        taken += worth;
        worths.set(id, (worths.get(id) ?? 0) + worth);
        units.quantity -= count;
        units.discount -= discount;
        wanted.set(id, (wanted.get(id) ?? 0) - count);
      }

      return taken > 0;
    };

    for (const set of sets) {
      const isAllHere = [...set].every(([id, { quantity }]) => (wanted.get(id) ?? 0) >= quantity);
      if (isAllHere && !broken.has(set)) take(set);
    }

    take(rest);
    for (const set of sets) if (take(set)) broken.add(set);
    return worths;
  });
}

/** The same of each part as a whole. */
export const worthOfParts = (...bill: Parameters<typeof worthOfLines>): number[] =>
  worthOfLines(...bill).map((worths) => sum([...worths.values()]));

/** A bill that guests pay one after the other. */
export interface OpenBill {
  lines: readonly SharedLine[];
  deals: readonly SharedDeal[];
  savingsAlone?: SavingsAlone | undefined;
  /** What others have paid for, in their order. */
  paid: readonly BillPart[];
  /** What is still to be paid for the rest. */
  left: number;
  /** What is asked of each euro of a line after its deals. */
  ratio: number;
  /** The same for what is left, where others have paid more or less than is now asked for theirs. */
  ratioLeft?: number;
}

const middleOf = (...three: [number, number, number]): number => three.toSorted((a, b) => a - b)[1] ?? 0;

/**
 * What a guest pays: their share of the deals that the whole bill makes, held between two bounds. Nobody pays more than
 * their dishes would cost alone, or leaves more to the others than theirs would. Without these, a neighbour's dearer
 * main takes one's dessert out of one's formula. What a round takes off is everybody's, alone too.
 */
export function shareOf(bill: OpenBill, part: BillPart): number {
  const { lines, deals, savingsAlone, paid, left, ratio, ratioLeft = ratio } = bill;
  const share = Math.min(left, round2((worthOfParts(lines, deals, [...paid, part]).at(-1) ?? 0) * ratioLeft));
  if (deals.length === 0 || !savingsAlone) return share;

  const kept = keptOf(lines, deals);
  const rounds = deals.filter(({ isRound }) => isRound);

  const priceAlone = (units: BillPart) => {
    const sets = savingsAlone(units).filter(({ isRound }) => !isRound);
    return round2(sum(worthOfParts(lines, [...sets, ...rounds], [units], kept)) * ratio);
  };

  const others = Object.fromEntries(
    lines.map(({ id, quantity }) => [id, quantity - sum([...paid, part].map((units) => units[id] ?? 0))]),
  );
  const fullPrice = (units: BillPart) => round2(sum(worthOfParts(lines, [], [units], kept)) * ratio);
  // Some formulas cost guests more together than apart, and then the bounds have changed places.
  const held = middleOf(share, priceAlone(part), round2(left - priceAlone(others)));
  // Dearer beers that came after a payment change whose the free one is: that costs nobody more than their dishes.
  return middleOf(held, fullPrice(part), round2(left - fullPrice(others)));
}
