import { isProductAvailable } from "@/core/menu/availability";
import { DEFAULT_LOW_STOCK_THRESHOLD } from "@/core/menu/stockRules";
import type { Kinds, ProductRecord, SupplierRecord } from "../model";

/** The products with what is left of them, as the stock screens show them. */
export function stockList({ products, categories, suppliers }: Kinds, restaurantId: string, at: Date) {
  const categoryNames = new Map(categories.list(restaurantId).map(({ id, name }) => [id, name]));
  const supplierById = new Map(suppliers.list(restaurantId).map((supplier) => [supplier.id, supplier]));

  return products
    .list(restaurantId)
    .filter((product) => !product.isSystem)
    .sort((a, b) => a.order - b.order)
    .map((product) =>
      stockView(product, categoryNames.get(product.categoryId), supplierById.get(product.stock?.supplierId ?? ""), at),
    );
}

/** One of them. */
export const stockOf = ({ categories, suppliers }: Kinds, restaurantId: string, product: ProductRecord, at: Date) =>
  stockView(
    product,
    categories.find(restaurantId, product.categoryId)?.name,
    product.stock?.supplierId ? suppliers.find(restaurantId, product.stock.supplierId) : undefined,
    at,
  );

function stockView(
  { id, name, barcode, stock }: ProductRecord,
  categoryName: string | undefined,
  supplier: SupplierRecord | undefined,
  at: Date,
) {
  return {
    id,
    name,
    categoryName: categoryName ?? "",
    quantity: stock?.quantity ?? null,
    isAvailable: isProductAvailable({ stock }, at),
    temporaryUnavailableUntil: stock?.temporaryUnavailableUntil ?? null,
    temporaryUnavailableReason: stock?.temporaryUnavailableReason ?? null,
    lowStockThreshold: stock?.lowStockThreshold ?? DEFAULT_LOW_STOCK_THRESHOLD,
    barcode: barcode ?? null,
    lastRestockedAt: stock?.lastRestockedAt ?? null,
    autoReorder: stock?.autoReorder ?? false,
    reorderQuantity: stock?.reorderQuantity ?? null,
    supplier: stock?.supplier ?? null,
    supplierId: supplier?.id ?? null,
    supplierName: supplier?.name ?? null,
    variants: [],
  };
}
