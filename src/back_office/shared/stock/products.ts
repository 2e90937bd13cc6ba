import { sendOrQueueAdminMutation } from "@/core/adminQueue/adminMutations";
import { getClient } from "@/core/http/client";
import { failedAnswer, isNetworkError } from "@/core/http/failures";
import { asRecord, isRecord } from "@/core/lib/json";
import { createTurns } from "@/core/lib/turns";
import { editedStock } from "@/core/menu/stockRules";
import { sameRestaurant } from "@/core/session/sameRestaurant";
import { ADMIN_CACHES, readAdminCache, writeAdminCache } from "../catalogue/adminCache";
import type { AdminProduct } from "../catalogue/records";
import {
  computeLowStockAlerts,
  normalizeStockAlerts,
  normalizeStockProducts,
  type StockAlert,
  type StockProduct,
  type StockRecord,
  type StockUpdate,
} from "./records";
import { patchCachedStockProduct, readCachedStockProducts, stockOf, writeCachedStockProducts } from "./stockCaches";

export const stockPath = (productId: string): string => `/api/admin/stock/${productId}`;

/** Changes of one product's stock arrive in the order in which they were made, and so do their answers. */
export const { inTurn: inStockTurn } = createTurns();

export interface Seen<T> {
  value: T;
  isLastSeen: boolean;
}

/** What the server says, else what was last seen while it cannot be reached. With neither it fails. */
export async function readOrLastSeen<T>(
  path: string,
  read: (body: unknown) => T,
  keep: (value: T) => void,
  lastSeen: () => T | undefined,
  params?: object,
): Promise<Seen<T>> {
  const isOurs = sameRestaurant();

  try {
    const value = read((await getClient().get<unknown>(path, { params })).data);
    if (isOurs()) keep(value);
    return { value, isLastSeen: false };
  } catch (error) {
    const known = isOurs() && isNetworkError(error) ? lastSeen() : undefined;
    if (known === undefined) throw error;
    return { value: known, isLastSeen: true };
  }
}

export async function fetchStockProducts(): Promise<{ data: StockProduct[]; isLastSeen: boolean }> {
  const { value: data, isLastSeen } = await readOrLastSeen(
    "/api/admin/stock/products",
    normalizeStockProducts,
    writeCachedStockProducts,
    readCachedStockProducts,
  );

  return { data, isLastSeen };
}

export async function fetchStockAlerts(): Promise<{ data: StockAlert[] }> {
  const { value: data } = await readOrLastSeen(
    "/api/admin/stock/alerts",
    normalizeStockAlerts,
    (alerts) => writeAdminCache(ADMIN_CACHES.stockAlerts, alerts),
    () => {
      const products = readCachedStockProducts();
      const alerts = readAdminCache<StockAlert[]>(ADMIN_CACHES.stockAlerts, []);
      return alerts.length > 0 ? alerts : products && computeLowStockAlerts(products);
    },
  );

  return { data };
}

/** The product with this barcode; null when there is none. */
export async function lookupStockBarcode(code: string): Promise<{ data: StockProduct | null }> {
  const keep = (found: StockProduct | null) => {
    const known = readCachedStockProducts();
    if (!found || !known) return;
    writeCachedStockProducts(
      known.some(({ id }) => id === found.id)
        ? known.map((product) => (product.id === found.id ? found : product))
        : [found, ...known],
    );
  };

  const read = (body: unknown) => {
    const { data } = asRecord(body);
    return isRecord(data) ? (data as unknown as StockProduct) : null;
  };

  const lastSeen = () => readCachedStockProducts()?.find(({ barcode }) => barcode === code) ?? null;

  try {
    const path = `/api/admin/stock/barcode/${encodeURIComponent(code)}`;
    return { data: (await readOrLastSeen(path, read, keep, lastSeen)).value };
  } catch (error) {
    if (failedAnswer(error).status === 404) return { data: null };
    throw error;
  }
}

/** The stock as this till knows it: the stock screens and the menu each keep what they read. */
export function lastSeenStock(productId: string): StockRecord {
  const counted = readCachedStockProducts()?.find(({ id }) => id === productId);
  if (counted) return stockOf(counted);
  return readAdminCache<AdminProduct[]>(ADMIN_CACHES.products, []).find(({ id }) => id === productId)?.stock ?? {};
}

export const NEVER_COUNTED: StockRecord = {
  quantity: null,
  isAvailable: true,
  temporaryUnavailableUntil: null,
  temporaryUnavailableReason: null,
};

export const updateStockQuantity = (productId: string, update: StockUpdate): Promise<{ data: StockRecord }> =>
  inStockTurn(productId, async () => {
    const isOurs = sameRestaurant();
    const at = new Date().toISOString();
    const edit = (stock: StockRecord): StockRecord => editedStock({ ...NEVER_COUNTED, ...stock }, update, at);
    const answer = asRecord(
      await sendOrQueueAdminMutation<unknown>("put", stockPath(productId), update, null, {
        entityKind: "stock",
        follows: stockPath(productId),
      }),
    );
    const saved = (answer.stock ?? answer.data) as StockRecord | undefined;
    const data = saved ?? edit(lastSeenStock(productId));
    if (isOurs()) patchCachedStockProduct(productId, saved ? () => saved : edit);
    return { data };
  });

/** Off sale until somebody says otherwise. What was counted is still there when it comes back. */
export const OFF_SALE = { isAvailable: false, temporaryUnavailableUntil: null, temporaryUnavailableReason: null };

/** A count of nothing keeps it off sale, whatever else is said of it. */
export const hasRunOut = (count: number | null | undefined): boolean => typeof count === "number" && count <= 0;

/** Back on sale. A count of nothing becomes `insteadOfNone`, null for no longer counted; any other count goes on. */
export const backOnSale = (
  stock: Pick<StockRecord, "quantity"> | null | undefined,
  insteadOfNone: number | null = null,
): StockUpdate => ({ isAvailable: true, ...(hasRunOut(stock?.quantity) ? { quantity: insteadOfNone } : {}) });

export const offSaleUntil = (until: string, reason: string | null): StockUpdate => ({
  isAvailable: false,
  temporaryUnavailableUntil: until,
  temporaryUnavailableReason: reason,
});
