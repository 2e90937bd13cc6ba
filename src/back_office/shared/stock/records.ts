import { asList, asRecord, asText, isRecord, toNumber } from "@/core/lib/json";
import { isProductAvailable } from "@/core/menu/availability";
import type { ProductStock } from "@/core/menu/menu";
import { DEFAULT_LOW_STOCK_THRESHOLD, isAtThreshold, type MovementType } from "@/core/menu/stockRules";

export interface StockVariant {
  id: string;
  name: string;
  sku: string | null;
  price: number;
  stock: number | null;
  active: boolean;
  order: number;
}

/** A product as the stock screens see it. */
export interface StockProduct {
  id: string;
  name: string;
  categoryName: string;
  /** Null: nobody counts them, they are always there. */
  quantity: number | null;
  /** Whether it can be sold now. */
  isAvailable: boolean;
  temporaryUnavailableUntil: string | null;
  temporaryUnavailableReason: string | null;
  lowStockThreshold: number;
  barcode: string | null;
  lastRestockedAt: string | null;
  autoReorder: boolean;
  reorderQuantity: number | null;
  supplier: unknown;
  supplierId: string | null;
  supplierName: string | null;
  variants: StockVariant[];
}

/** Only the fields that are named change: a quantity that is sent without need would undo the sales made meanwhile. */
export interface StockUpdate {
  /** Null: no longer counted. */
  quantity?: number | null;
  /** True ends a shortage. */
  isAvailable?: boolean;
  temporaryUnavailableUntil?: string | null;
  temporaryUnavailableReason?: string | null;
  lowStockThreshold?: number | null;
  autoReorder?: boolean;
  reorderQuantity?: number | null;
  supplier?: string | null;
}

/** The stock of a product as the server keeps it. */
export type StockRecord = Partial<ProductStock> & StockUpdate & { lastRestockedAt?: string | null };

export interface StockMovement {
  id: string;
  productId: string;
  productName?: string;
  type: MovementType;
  /** How many were moved; for an `ADJUSTMENT`, how many were counted. */
  quantity: number;
  reason: string;
  createdAt: string;
  createdBy: string | null;
}
export type NewStockMovement = Pick<StockMovement, "type" | "quantity" | "reason">;

export interface StockAlert {
  productId: string;
  productName: string;
  quantity: number;
  lowStockThreshold: number;
}

const textOrNull = (value: unknown): string | null => asText(value) ?? null;
const numberOrNull = (value: unknown): number | null => (typeof value === "number" ? value : null);

function stockVariant(value: unknown): StockVariant {
  const variant = asRecord(value);

  return {
    id: asText(variant.id) ?? "",
    name: asText(variant.name) ?? "",
    sku: textOrNull(variant.sku),
    price: toNumber(variant.price),
    stock: numberOrNull(variant.stock),
    active: variant.active !== false,
    order: toNumber(variant.order),
  };
}

function stockProduct(value: unknown): StockProduct {
  const product = asRecord(value);
  const stock = asRecord(product.stock);
  const supplier = asRecord(stock.supplierRef);
  const sale = {
    quantity: numberOrNull(stock.quantity),
    isAvailable: stock.isAvailable !== false,
    temporaryUnavailableUntil: textOrNull(stock.temporaryUnavailableUntil),
  };

  return {
    id: asText(product.id) ?? "",
    name: asText(product.name) ?? "",
    categoryName: asText(asRecord(product.category).name) ?? "",
    ...sale,
    isAvailable: isProductAvailable({ stock: sale }),
    temporaryUnavailableReason: textOrNull(stock.temporaryUnavailableReason),
    lowStockThreshold: numberOrNull(stock.lowStockThreshold) ?? DEFAULT_LOW_STOCK_THRESHOLD,
    barcode: textOrNull(product.barcode),
    lastRestockedAt: textOrNull(stock.lastRestockedAt ?? stock.lastRestocked),
    autoReorder: stock.autoReorder === true,
    reorderQuantity: numberOrNull(stock.reorderQuantity),
    supplier: stock.supplier ?? null,
    supplierId: textOrNull(supplier.id ?? stock.supplierId),
    supplierName: textOrNull(supplier.name),
    variants: asList(product.variants).map(stockVariant),
  };
}

/**
 * The list as the server made it ready, else made of its products. What is neither is a failure, and no empty stock.
 */
export function normalizeStockProducts(body: unknown): StockProduct[] {
  const { data, products } = asRecord(body);
  // Many a server leaves out what is null. Taken for a count, it would be one of none.
  if (Array.isArray(data))
    return (data as StockProduct[]).map((ready) => ({ ...ready, quantity: ready.quantity ?? null }));
  if (!Array.isArray(products)) throw new Error("The stock was answered without products");
  return products.map(stockProduct);
}

export function normalizeStockAlerts(body: unknown): StockAlert[] {
  const { data, alerts } = asRecord(body);
  if (Array.isArray(data)) return data as StockAlert[];
  if (!Array.isArray(alerts)) throw new Error("The stock was answered without alerts");

  return alerts.filter(isRecord).map((alert) => {
    const product = asRecord(alert.product);

    return {
      productId: asText(product.id ?? alert.productId) ?? "",
      productName: asText(product.name ?? alert.productName) ?? "",
      quantity: toNumber(alert.quantity),
      lowStockThreshold: toNumber(alert.lowStockThreshold, DEFAULT_LOW_STOCK_THRESHOLD),
    };
  });
}

/** Everything that is counted and at its threshold or below it. */
export const computeLowStockAlerts = (products: readonly StockProduct[]): StockAlert[] =>
  products.filter(isAtThreshold).map(({ id: productId, name: productName, quantity, lowStockThreshold }) => ({
    productId,
    productName,
    quantity,
    lowStockThreshold,
  }));

const timeOf = ({ createdAt }: { createdAt: string }) => Date.parse(createdAt) || 0;

export const sortMovementsNewestFirst = <Movement extends { createdAt: string }>(
  movements: readonly Movement[],
): Movement[] => [...movements].sort((a, b) => timeOf(b) - timeOf(a));

/** What the server keeps of a stock, as the screens show it. */
export const shownStock = (stock: StockRecord) => ({
  quantity: stock.quantity ?? null,
  isAvailable: isProductAvailable({ stock }),
  temporaryUnavailableUntil: stock.temporaryUnavailableUntil ?? null,
  temporaryUnavailableReason: stock.temporaryUnavailableReason ?? null,
  lowStockThreshold: stock.lowStockThreshold ?? DEFAULT_LOW_STOCK_THRESHOLD,
  lastRestockedAt: stock.lastRestockedAt ?? null,
  autoReorder: stock.autoReorder ?? false,
  reorderQuantity: stock.reorderQuantity ?? null,
});

export const withStock = (product: StockProduct, stock: StockRecord): StockProduct => ({
  ...product,
  ...shownStock(stock),
});
