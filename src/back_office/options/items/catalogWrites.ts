import type { FlatOptionItem } from "@/back_office/shared/catalogue/flatOptionItems";
import {
  deleteCatalogEntry,
  type OptionCatalogEntry,
  promoteToCatalog,
} from "@/back_office/shared/catalogue/optionCatalog";
import { deleteOptionItem, updateOptionItem } from "@/back_office/shared/catalogue/optionGroups";
import { deleteProduct } from "@/back_office/shared/catalogue/products";
import { eachOf } from "@/core/lib/eachOf";
import { resolveCatalogEntryId } from "./catalogRows";

/**
 * The entry that carries the stock of a row. Its options are linked to it: a shortage would not reach them otherwise.
 */
export async function ensureCatalogEntryId(
  row: FlatOptionItem,
  entries: readonly OptionCatalogEntry[],
): Promise<string> {
  if (row.catalogId) return row.catalogId;

  const known = resolveCatalogEntryId(row, entries);

  if (known) {
    await eachOf(row.optionItemIds, (id) => updateOptionItem(id, { catalogId: known }));
    return known;
  }

  const { name, price, image, optionItemIds, productId, productInOptionsCategory } = row;

  return (
    await promoteToCatalog({
      name,
      price,
      image,
      optionItemIds,
      productId: productInOptionsCategory ? productId : null,
    })
  ).id;
}

/** Everything that the row stands for. The first failure stops it. */
export async function deleteItemCascade({
  optionItemIds,
  productId,
  productInOptionsCategory,
  catalogId,
}: FlatOptionItem): Promise<void> {
  for (const id of optionItemIds) await deleteOptionItem(id);
  if (productId && productInOptionsCategory) await deleteProduct(productId);
  if (catalogId) await deleteCatalogEntry(catalogId);
}
