import { createCategory } from "@/back_office/shared/catalogue/categories";
import { getDuplicateNameConflict } from "@/back_office/shared/catalogue/duplicateName";
import { createUnlisted, listCreated } from "@/back_office/shared/catalogue/products";
import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import { indexCatalogue } from "../catalogueIndex";
import type { CsvMenuRow } from "./parseMenuCsv";
import { rowVatRates } from "./rowVatRates";

export interface CsvImportResult {
  categories: number;
  products: number;
  /** Left as they are: there is one of that name already. */
  existing: number;
  failed: number;
}

const LISTED_TOGETHER = 100;

/** One after the other, so that what is queued for later is sent in the order in which one needs the other. */
export async function importMenuRows(
  rows: readonly CsvMenuRow[],
  onProgress: (done: number) => void = () => undefined,
): Promise<CsvImportResult> {
  const index = await indexCatalogue();
  const vatRates = rowVatRates(rows, index);
  const result: CsvImportResult = { categories: 0, products: 0, existing: 0, failed: 0 };

  for (const { category } of rows) {
    if (index.categoryId(category) !== undefined) continue;
    index.addCategory({ ...(await createCategory({ name: category })), name: category });
    result.categories += 1;
  }

  let unlisted: AdminProduct[] = [];

  const list = () => {
    listCreated(unlisted);
    unlisted = [];
  };

  for (const [done, { category, name, description, price }] of rows.entries()) {
    if (done % 10 === 0) onProgress(done);
    if (unlisted.length === LISTED_TOGETHER) list();
    const categoryId = index.categoryId(category);

    if (categoryId === undefined) result.failed += 1;
    else if (index.hasProduct(categoryId, name)) result.existing += 1;
    else {
      try {
        const vatRate = vatRates[done];
        unlisted.push(
          await createUnlisted({
            name,
            ...(description ? { description } : {}),
            price,
            ...(vatRate === undefined ? {} : { vatRate }),
            categoryId,
          }),
        );
        index.addProduct(categoryId, name);
        result.products += 1;
      } catch (error) {
        result[getDuplicateNameConflict(error) ? "existing" : "failed"] += 1;
      }
    }
  }

  list();
  return result;
}
