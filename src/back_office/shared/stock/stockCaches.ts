import { ADMIN_CACHES, readAdminCache, updateAdminCache, writeAdminCache } from "../catalogue/adminCache";
import type { AdminProduct } from "../catalogue/records";
import {
  computeLowStockAlerts,
  sortMovementsNewestFirst,
  type StockMovement,
  type StockProduct,
  type StockRecord,
  withStock,
} from "./records";

type MovementsByProduct = Record<string, StockMovement[]>;

/** Undefined before the stock was ever read: that is no empty stock. */
export const readCachedStockProducts = (): StockProduct[] | undefined =>
  readAdminCache<StockProduct[] | undefined>(ADMIN_CACHES.stockProducts, undefined);

export function writeCachedStockProducts(products: readonly StockProduct[]): void {
  writeAdminCache(ADMIN_CACHES.stockProducts, products);
  writeAdminCache(ADMIN_CACHES.stockAlerts, computeLowStockAlerts(products));
}

/** The stock of one product, on every list that shows it. */
export function patchCachedStockProduct(productId: string, change: (stock: StockRecord) => StockRecord): void {
  const counted = readCachedStockProducts();
  if (counted)
    writeCachedStockProducts(
      counted.map((product) => (product.id === productId ? withStock(product, change(stockOf(product))) : product)),
    );
  const menu = readAdminCache<AdminProduct[] | undefined>(ADMIN_CACHES.products, undefined);
  if (menu)
    writeAdminCache(
      ADMIN_CACHES.products,
      menu.map((product) => (product.id === productId ? { ...product, stock: change(product.stock ?? {}) } : product)),
    );
}

/** The part of a product that the server keeps as its stock. */
export const stockOf = ({
  quantity,
  isAvailable,
  temporaryUnavailableUntil,
  temporaryUnavailableReason,
  lowStockThreshold,
  lastRestockedAt,
  autoReorder,
  reorderQuantity,
}: StockProduct): StockRecord => ({
  quantity,
  isAvailable,
  temporaryUnavailableUntil,
  temporaryUnavailableReason,
  lowStockThreshold,
  lastRestockedAt,
  autoReorder,
  reorderQuantity,
});

export const readCachedStockMovements = (productId: string): StockMovement[] | undefined =>
  readAdminCache<MovementsByProduct>(ADMIN_CACHES.stockMovements, {})[productId];

export const cacheStockMovements = (productId: string, movements: readonly StockMovement[]): void =>
  updateAdminCache<MovementsByProduct>(ADMIN_CACHES.stockMovements, {}, (all) => ({
    ...all,
    [productId]: sortMovementsNewestFirst(movements),
  }));
