import { round2 } from "@/core/lib/money";
import type { FormulaApplication } from "@/pricing/formulaEngine";

export type CartLineEntry<Line> =
  | { kind: "item"; item: Line }
  | {
      kind: "formula";
      formulaId: string;
      name: string;
      /** How many times the formula applies. */
      count: number;
      items: Line[];
      /** What the lines cost without it. */
      regular: number;
      price: number;
    };

interface FormulaShare {
  name: string;
  count: number;
  saving: number;
  units: Map<string, number>;
}

function sharesOf(applications: readonly FormulaApplication[]): Map<string, FormulaShare> {
  const shares = new Map<string, FormulaShare>();

  for (const { formulaId, name, saving, allocations } of applications) {
    const share = shares.get(formulaId) ?? { name, count: 0, saving: 0, units: new Map<string, number>() };
    share.count += 1;
    share.saving += saving;
    for (const { key, quantity } of allocations) share.units.set(key, (share.units.get(key) ?? 0) + quantity);
    shares.set(formulaId, share);
  }

  return shares;
}

/**
 * Gathers the lines that one formula took whole. A line that two formulas share, or that one takes in part, stays
 * on its own: inside a frame its price would be wrong.
 */
export function groupCartLinesByFormula<Line extends { cartId: string; quantity: number }>(
  lines: readonly Line[],
  applications: readonly FormulaApplication[],
  lineTotal: (line: Line) => number,
): Array<CartLineEntry<Line>> {
  const shares = sharesOf(applications);
  const formulasOf = new Map<string, string[]>();
  for (const [formulaId, { units }] of shares)
    for (const cartId of units.keys()) formulasOf.set(cartId, [...(formulasOf.get(cartId) ?? []), formulaId]);

  const ownerOf = ({ cartId, quantity }: Line): string | undefined => {
    const [formulaId, ...others] = formulasOf.get(cartId) ?? [];

    return formulaId !== undefined && others.length === 0 && shares.get(formulaId)?.units.get(cartId) === quantity
      ? formulaId
      : undefined;
  };

  const owned = new Map<string, Line[]>();

  for (const line of lines) {
    const owner = ownerOf(line);
    if (owner !== undefined) owned.set(owner, [...(owned.get(owner) ?? []), line]);
  }

  return lines.flatMap((item): Array<CartLineEntry<Line>> => {
    const formulaId = ownerOf(item);
    const share = formulaId === undefined ? undefined : shares.get(formulaId);
    if (formulaId === undefined || !share) return [{ kind: "item", item }];

    const items = owned.get(formulaId) ?? [];
    if (items[0] !== item) return [];

    const regular = round2(items.reduce((sum, line) => sum + lineTotal(line), 0));
    // Part of the saving lies on lines outside the frame: it cannot be taken off what stands inside.
    const isComplete = items.length === share.units.size;
    const price = isComplete ? round2(regular - share.saving) : regular;
    return [{ kind: "formula", formulaId, name: share.name, count: share.count, items, regular, price }];
  });
}
