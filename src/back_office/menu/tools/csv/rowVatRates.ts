import { tr } from "@/i18n";
import type { CatalogueIndex } from "../catalogueIndex";
import type { CsvMenuRow } from "./parseMenuCsv";

/**
 * The rate of each line, in their order: its own, else the one that the others of its category share, in the file or on
 * the menu, for a wine is not taxed as a dish. None for the restaurant's usual one. Where most lines of a category name
 * no rate, those that do are its exceptions.
 */
export function rowVatRates(rows: readonly CsvMenuRow[], index: CatalogueIndex | undefined): Array<number | undefined> {
  const categoryOf = (row: CsvMenuRow) => row.category.toLowerCase();

  const sharedRate = (category: string): number | undefined => {
    const rates = rows.filter((row) => categoryOf(row) === category).map(({ vatRate }) => vatRate);
    const named = rates.filter((rate) => rate !== undefined);
    const isShared = named.length * 2 > rates.length && new Set(named).size === 1;
    return isShared ? named[0] : index?.sharedVatRate(category);
  };

  const shared = new Map([...new Set(rows.map(categoryOf))].map((category) => [category, sharedRate(category)]));
  // What has no category has nothing in common.
  shared.delete(tr("Sans categorie").toLowerCase());
  return rows.map((row) => row.vatRate ?? shared.get(categoryOf(row)));
}
