import { sendOrQueueAdminMutation } from "@/core/adminQueue/adminMutations";
import { asRecord } from "@/core/lib/json";
import { ADMIN_CACHES, readAdminCache, updateAdminCache } from "./adminCache";
import type { AdminProduct } from "./records";

/** Only the fields that are named change: a quantity that is sent without need would undo the sales made meanwhile. */
export interface StockUpdate {
  /** Null: no longer followed. */
  quantity?: number | null;
  isAvailable?: boolean;
  temporaryUnavailableUntil?: string | null;
  temporaryUnavailableReason?: string | null;
  lowStockThreshold?: number | null;
}
export type AdminStock = NonNullable<AdminProduct["stock"]>;

const SALE_STOP_OVER = { temporaryUnavailableUntil: null, temporaryUnavailableReason: null };

export async function updateStockQuantity(productId: string, update: StockUpdate): Promise<{ data: AdminStock }> {
  const known = readAdminCache<AdminProduct[]>(ADMIN_CACHES.products, []).find(({ id }) => id === productId)?.stock;
  const optimistic: AdminStock = { quantity: null, isAvailable: true, ...SALE_STOP_OVER, ...known, ...update, ...(update.isAvailable ? SALE_STOP_OVER : {}) };
  const answer = asRecord(await sendOrQueueAdminMutation<unknown>("put", `/api/admin/stock/${productId}`, update, { data: optimistic }, { entityKind: "stock" }));
  const stock = (answer.stock ?? answer.data ?? optimistic) as AdminStock;
  updateAdminCache<AdminProduct[]>(ADMIN_CACHES.products, [], (products) => products.map((product) => (product.id === productId ? { ...product, stock } : product)));
  return { data: stock };
}

/** Back on sale. A count of nothing would keep it off all the same, so it is no longer followed; any other count goes on. */
export const backOnSale = (stock: AdminProduct["stock"]): StockUpdate => ({ isAvailable: true, ...(typeof stock?.quantity === "number" && stock.quantity <= 0 ? { quantity: null } : {}) });

/** Off sale until somebody says otherwise. What was counted is still there when it comes back. */
export const OFF_SALE: StockUpdate = { isAvailable: false, ...SALE_STOP_OVER };

export const offSaleUntil = (until: string, reason: string | null): StockUpdate => ({ isAvailable: false, temporaryUnavailableUntil: until, temporaryUnavailableReason: reason });
