import { randomUUID } from "node:crypto";
import { ApiError } from "../kernel/errors";
import type { KeptIngredient, OrderComboSelection, OrderLine, OrderOption, OrderRecord } from "../model";
import { isCountedSince, isFoundMissing } from "../stock/lateCounts";
import type { Desk } from "./rights/desk";

const isStep = (entry: OrderOption | OrderComboSelection): entry is OrderComboSelection => "stepId" in entry;

interface Use {
  products: Map<string, number>;
  ingredients: Map<string, number>;
}

/** Whether what a dish is always made with counts as well. */
type Which = "chosen" | "everything";

const add = (map: Map<string, number>, id: string | null | undefined, quantity: number) => {
  if (id) map.set(id, (map.get(id) ?? 0) + quantity);
};

function useOfLine(line: OrderLine, use: Use, which: Which): void {
  const made = (ingredients: readonly KeptIngredient[] = []) => {
    if (which === "chosen") return;

    for (const { productId, catalogId } of ingredients) {
      add(use.products, productId, line.quantity);
      add(use.ingredients, catalogId, line.quantity);
    }
  };

  const options = (entries: readonly OrderOption[]) => {
    for (const option of entries) {
      if (option.removed) continue;
      add(use.products, option.productId, line.quantity);
      add(use.ingredients, option.catalogId, line.quantity);
    }
  };

  made(line.ingredients);
  if (!line.comboMenuId) add(use.products, line.productId, line.quantity);

  for (const entry of line.selectedOptions ?? []) {
    if (!isStep(entry)) options([entry]);
    else {
      add(use.products, entry.productId, line.quantity);
      options(entry.options);
      made(entry.ingredients);
    }
  }
}

/**
 * What an order takes out of the stock, signed. A cancelled order takes nothing, nor does a dish that was paid back.
 */
function addUse(use: Use, order: OrderRecord | null, sign: 1 | -1, which: Which): void {
  if (!order || order.status === "CANCELLED") return;
  for (const line of order.items)
    if (!order.refundedItemIds?.includes(line.id)) useOfLine({ ...line, quantity: line.quantity * sign }, use, which);
}

function useBetween(before: OrderRecord | null, after: OrderRecord, which: Which): Use {
  const use: Use = { products: new Map(), ingredients: new Map() };
  addUse(use, after, 1, which);
  addUse(use, before, -1, which);
  return use;
}

/**
 * Refuses an order that takes more than is left: two tills that show the last portion must not both sell it. What was
 * sold without the server is on the plate already, and never comes here. Nor does what a dish is always made with: with
 * the last slice of cheese gone, the till still sells the burger.
 */
export function requireStock(
  { catalogue, kinds, restaurantId }: Desk,
  before: OrderRecord | null,
  after: OrderRecord,
): void {
  const use = useBetween(before, after, "chosen");
  const missing: string[] = [];

  const check = (name: string | undefined, left: number | null | undefined, wanted: number) => {
    if (name && typeof left === "number" && wanted > 0 && wanted > left) missing.push(`${name} : ${Math.max(0, left)}`);
  };

  for (const [id, wanted] of use.products)
    check(catalogue.product(id)?.name, catalogue.product(id)?.stock?.quantity, wanted);

  for (const [id, wanted] of use.ingredients) {
    const entry = kinds.optionCatalog.find(restaurantId, id);
    check(entry?.name, entry?.stock, wanted);
  }

  if (missing.length > 0) throw new ApiError(409, "OUT_OF_STOCK", "Il n'en reste pas assez", { errors: missing });
}

/**
 * Brings the followed stocks in step with an order that was made, changed or cancelled. `isMoved`: what leaves it is in
 * another order already.
 */
export function moveStock(desk: Desk, before: OrderRecord | null, after: OrderRecord, isMoved: boolean): void {
  const use = useBetween(before, after, "everything");
  // What was handed over is eaten, whoever got their money back.
  const isGone = (quantity: number) => quantity === 0 || (quantity < 0 && before?.status === "COMPLETED");
  const cancelledIn = (quantity: number) => (quantity < 0 && !isMoved ? before : null);
  const { kinds, restaurantId, now } = desk;
  // Sold without the server, and told now.
  const soldAt = before === null && after.offlineBy !== undefined ? after.createdAt : undefined;
  const movement = (quantity: number) => ({
    id: randomUUID(),
    type: quantity > 0 ? ("OUT" as const) : ("IN" as const),
    quantity: Math.abs(quantity),
    reason: `${quantity > 0 ? "Vente" : "Annulation"} #${after.displayOrderNumber}`,
    createdAt: soldAt ?? now.toISOString(),
    createdBy: desk.actor?.name ?? null,
    orderId: after.id,
  });

  let sellableChanged = false;
  let countsChanged = false;

  for (const [id, quantity] of use.products) {
    if (isGone(quantity) || typeof desk.catalogue.product(id)?.stock?.quantity !== "number") continue;

    const source = cancelledIn(quantity);
    if (source && isFoundMissing(kinds.stockMovements, restaurantId, id, source)) continue;

    const product = kinds.products.find(restaurantId, id);
    const stock = product?.stock;
    if (!product || typeof stock?.quantity !== "number") continue;

    // Who counted the shelf after that sale did not find the dish there any more.
    const left =
      soldAt !== undefined && isCountedSince(kinds.stockMovements, restaurantId, id, soldAt)
        ? stock.quantity
        : stock.quantity - quantity;

    sellableChanged ||= left > 0 !== stock.quantity > 0;
    countsChanged = true;
    kinds.products.put(restaurantId, { ...product, stock: { ...stock, quantity: left } });
    kinds.stockMovements.put(restaurantId, { ...movement(quantity), productId: id, productName: product.name });
  }

  for (const [id, quantity] of use.ingredients) {
    const entry = isGone(quantity) ? undefined : kinds.optionCatalog.find(restaurantId, id);
    if (typeof entry?.stock !== "number") continue;

    const source = cancelledIn(quantity);
    if (source && isFoundMissing(kinds.optionMovements, restaurantId, id, source)) continue;

    const left =
      soldAt !== undefined && isCountedSince(kinds.optionMovements, restaurantId, id, soldAt)
        ? entry.stock
        : entry.stock - quantity;

    sellableChanged ||= left > 0 !== entry.stock > 0;
    countsChanged = true;
    kinds.optionCatalog.put(restaurantId, { ...entry, stock: left, updatedAt: now.toISOString() });
    kinds.optionMovements.put(restaurantId, { ...movement(quantity), catalogId: id, itemName: entry.name });
  }

  // Every till reloads its menu on the first event: only a product that comes or goes is worth it.
  if (countsChanged) desk.emit(sellableChanged ? "stock:updated" : "stock:counted", {});
}
