import { z } from "zod";
import type { RouteFamily } from "../../kernel/api";
import { text } from "../../menu/fields";
import { kinds, type StockState } from "../../model";

const count = z.number().int().min(-100_000).max(1_000_000).nullable();
const stockUpdate = z
  .object({
    quantity: count,
    isAvailable: z.boolean(),
    temporaryUnavailableUntil: z.iso.datetime({ offset: true }).nullable(),
    temporaryUnavailableReason: text(500).nullable(),
    lowStockThreshold: count,
    autoReorder: z.boolean(),
    reorderQuantity: count,
  })
  .partial();

const UNCOUNTED: StockState = { quantity: null, isAvailable: true, temporaryUnavailableUntil: null };

/** What is left of each product. */
export const stockRoutes: RouteFamily = (api, { store }) => {
  const { products } = kinds(store);

  /** Only the fields that are named change: what was sold since the screen was read stays counted. */
  api.put("/api/admin/stock/:id", { permission: ["manage_menu", "manage_stock"], body: stockUpdate }, ({ restaurantId, params, body, now, emit }) => {
    const product = products.get(restaurantId, params.id ?? "");
    const { lowStockThreshold, ...changes } = body;
    const stock: StockState = {
      ...UNCOUNTED,
      ...product.stock,
      ...changes,
      ...(body.isAvailable ? { temporaryUnavailableUntil: null, temporaryUnavailableReason: null } : {}),
      ...("quantity" in body ? { lastRestockedAt: now.toISOString() } : {}),
    };
    if (lowStockThreshold === null) delete stock.lowStockThreshold;
    else if (lowStockThreshold !== undefined) stock.lowStockThreshold = lowStockThreshold;
    products.put(restaurantId, { ...product, stock });
    emit("stock:updated", { productId: product.id });
    return { stock };
  });
};
