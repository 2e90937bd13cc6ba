import { getAvailabilityStatus } from "@/core/menu/availability";
import type { Product } from "@/core/menu/menu";
import { tr } from "@/i18n";

interface Chosen {
  /** Not every option stands for a product. */
  productId?: string | null | undefined;
  removed?: boolean | null;
  selectedOptions?: readonly Chosen[] | undefined;
}

/** A line of a cart, a table or an order, as far as it takes something out of the stock. */
export interface Taken {
  menuItemId: string;
  productId?: string | undefined;
  quantity: number;
  comboSelections?: readonly Chosen[] | undefined;
  selectedOptions?: readonly Chosen[] | undefined;
  /** Those of an order's line, the dishes of a combo among them. */
  options?: readonly Chosen[] | undefined;
}

function addChosen(ids: string[], entries: readonly Chosen[] = []): void {
  for (const { productId, removed, selectedOptions } of entries) {
    if (removed) continue;
    if (productId) ids.push(productId);
    addChosen(ids, selectedOptions);
  }
}

function productsOf({ menuItemId, productId, comboSelections, selectedOptions, options }: Taken): string[] {
  const ids = [productId ?? menuItemId];
  addChosen(ids, comboSelections);
  addChosen(ids, selectedOptions);
  addChosen(ids, options);
  return ids;
}

export function unitsOf(lines: readonly Taken[]): ReadonlyMap<string, number> {
  const units = new Map<string, number>();
  for (const line of lines) for (const id of productsOf(line)) units.set(id, (units.get(id) ?? 0) + line.quantity);
  return units;
}

/** Whether these lines take something of which there are only so many. */
export const takesCounted = (lines: readonly Taken[], menu: ReadonlyMap<string, Product>): boolean =>
  [...unitsOf(lines).keys()].some((id) => typeof menu.get(id)?.stock?.quantity === "number");

export interface Shortage {
  name: string;
  /** So many can be sold. */
  most: number;
}

/** By product. */
export type Shortages = ReadonlyMap<string, Shortage>;

/** Always the same one: what shows the lines is not drawn again for it. */
const NO_SHORTAGES: Shortages = new Map();

/**
 * The dishes of which these lines take more than is left: the server would refuse them. `ordered` is what their order
 * has taken out of the stock already.
 */
export function shortagesOf(
  lines: readonly Taken[],
  ordered: readonly Taken[],
  menu: ReadonlyMap<string, Product>,
): Shortages {
  const had = unitsOf(ordered);

  const short = [...unitsOf(lines)].flatMap(([id, units]): Array<[string, Shortage]> => {
    const product = menu.get(id);
    if (!product) return [];

    const left = getAvailabilityStatus(product) === "available" ? (product.stock?.quantity ?? Infinity) : 0;
    const most = left + (had.get(id) ?? 0);
    return units > most ? [[id, { name: product.name, most }]] : [];
  });

  return short.length > 0 ? new Map(short) : NO_SHORTAGES;
}

export const shortageText = (most: number): string => (most > 0 ? tr("Plus que {{p0}}", { p0: most }) : tr("Rupture"));

/** What a line says of it. */
export function shortageIn(line: Taken, shortages: Shortages): string | undefined {
  if (shortages.size === 0) return undefined;
  const short = productsOf(line).flatMap((id) => shortages.get(id)?.most ?? []);
  return short.length > 0 ? shortageText(Math.min(...short)) : undefined;
}
