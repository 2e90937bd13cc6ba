/** What happens to a count, for the back end and for a till that goes on without it. */

/** `IN` adds, `OUT` and `WASTE` take away, `ADJUSTMENT` says how many were counted. */
export const MOVEMENT_TYPES = ["IN", "OUT", "WASTE", "ADJUSTMENT"] as const;
export type MovementType = (typeof MOVEMENT_TYPES)[number];

/** At or below it a product is low, where nobody said otherwise. */
export const DEFAULT_LOW_STOCK_THRESHOLD = 5;

interface Watched {
  /** Null: nobody counts them. */
  quantity?: number | null | undefined;
  lowStockThreshold?: number | null | undefined;
}

/**
 * Whether it is time to order more: everything that is counted and at its threshold or below it, also what has run out.
 */
export const isAtThreshold = <T extends Watched>(stock: T): stock is T & { quantity: number } =>
  typeof stock.quantity === "number" && stock.quantity <= (stock.lowStockThreshold ?? DEFAULT_LOW_STOCK_THRESHOLD);

export interface Moved {
  type: MovementType;
  quantity: number;
}

interface CountedStock {
  /** Null: nobody counts them. */
  quantity?: number | null | undefined;
}

interface StockEdit extends CountedStock {
  isAvailable?: boolean | undefined;
}

const ON_SALE = { isAvailable: true, temporaryUnavailableUntil: null, temporaryUnavailableReason: null };

/**
 * There is something to sell again, or nobody counts it any more: whatever had stopped the sale is over, unless the
 * same edit keeps it off sale.
 */
export function saleAfter({ quantity, isAvailable }: StockEdit): Partial<typeof ON_SALE> {
  const hasSome = quantity === null || (quantity ?? 0) > 0;
  return (isAvailable ?? hasSome) ? ON_SALE : {};
}

export function editedStock<Stock extends CountedStock, Edit extends StockEdit>(stock: Stock, edit: Edit, at: string) {
  return { ...stock, ...edit, ...saleAfter(edit), ...(edit.quantity === undefined ? {} : { lastRestockedAt: at }) };
}

/** More may have been sold than was counted; what is thrown away then brings nothing back. */
export function countAfter(count: number, { type, quantity }: Moved): number {
  if (type === "ADJUSTMENT") return quantity;
  return type === "IN" ? count + quantity : Math.min(count, Math.max(0, count - quantity));
}

/** What is taken out of the stock leaves a shortage as it is: "until 18:00" stays until 18:00. */
export function movedStock<Stock extends CountedStock>(stock: Stock, movement: Moved, at: string) {
  if (typeof stock.quantity !== "number") return stock;
  const quantity = countAfter(stock.quantity, movement);
  const addsSome = movement.type === "IN" || movement.type === "ADJUSTMENT";

  return {
    ...stock,
    quantity,
    ...(addsSome ? saleAfter({ quantity }) : {}),
    ...(movement.type === "IN" ? { lastRestockedAt: at } : {}),
  };
}
