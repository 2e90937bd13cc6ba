import { toDatetimeLocalValue } from "@/core/menu/availability";
import { parsePrice } from "../catalogue/prices";
import type { StockRecord, StockUpdate } from "./records";

export interface StockForm {
  quantity: string;
  threshold: string;
  isAvailable: boolean;
  /** Local date and time. */
  until: string;
  reason: string;
}

export const stockForm = (stock: StockRecord | null | undefined): StockForm => ({
  quantity: String(stock?.quantity ?? ""),
  threshold: String(stock?.lowStockThreshold ?? ""),
  isAvailable: stock?.isAvailable ?? true,
  until: toDatetimeLocalValue(stock?.temporaryUnavailableUntil),
  reason: stock?.temporaryUnavailableReason ?? "",
});

/**
 * A count as typed, "1 200" too: null for none, undefined for what is no whole number. Nor is "1,000", which may be
 * thousands or decimals.
 */
export function parseStockInteger(text: string): number | null | undefined {
  const typed = text.trim();
  if (typed === "") return null;
  const count = /^(\d+|\d{1,3}(\s\d{3})+)([.,]\d{0,2})?$/.test(typed) ? parsePrice(typed) : Number.NaN;
  return Number.isSafeInteger(count) ? count : undefined;
}

/** What was edited and nothing else: a count that is sent back unchanged would undo the sales made meanwhile. */
export function stockChanges(form: StockForm, loaded: StockForm): StockUpdate {
  const isBack = form.isAvailable && !loaded.isAvailable;
  const quantity = parseStockInteger(form.quantity) ?? null;
  // It was sold out, and is saved as being on sale: it is sold again. Not when only the threshold was edited.
  const isSoldAgain = form.isAvailable && quantity === 0 && (isBack || form.threshold === loaded.threshold);
  const update: StockUpdate = {};
  // A product on sale of which there is nothing is one that nobody counts.
  if (form.quantity !== loaded.quantity || isSoldAgain)
    update.quantity = form.isAvailable && quantity === 0 ? null : quantity;
  if (form.threshold !== loaded.threshold) update.lowStockThreshold = parseStockInteger(form.threshold) ?? null;
  if (form.isAvailable !== loaded.isAvailable) update.isAvailable = form.isAvailable;
  if (form.isAvailable)
    return isBack ? { ...update, temporaryUnavailableUntil: null, temporaryUnavailableReason: null } : update;

  // Goods that come in would put it back on sale.
  if (update.quantity !== undefined) update.isAvailable = false;
  if (form.until !== loaded.until || loaded.isAvailable)
    update.temporaryUnavailableUntil = new Date(form.until).toISOString();
  if (form.reason !== loaded.reason || loaded.isAvailable)
    update.temporaryUnavailableReason = form.reason.trim() || null;
  return update;
}
