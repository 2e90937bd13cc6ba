import { loadSaleQueues } from "@/core/connection/offlineQueues";
import { getClient } from "@/core/http/client";
import { asList, asRecord, asTexts, isSameJson, type JsonRecord } from "@/core/lib/json";
import { entryChanges } from "@/core/menu/menuEntries";
import type { AdminMutation } from "./adminOfflineDb";

// What our back end works out by itself of a write that has waited, and a plain server must be told.

type Write = Pick<AdminMutation, "method" | "path" | "data">;

const COUNTED = /^.+\/(stock|option-catalog)\/[^/]+/;

/** The product or ingredient whose stock is written. */
export const countedRecord = ({ path }: Pick<Write, "path">): string | undefined => COUNTED.exec(path)?.[0];

/**
 * Whether somebody counted the shelf after sales that the server has not heard of. A plain server takes them off
 * whatever stands there when they arrive, so they go first. With later sales among them, the count must not come after
 * those.
 */
export function isCountAfterSales(write: Write, countedAt = new Date().toISOString()): boolean {
  const { quantity, stock, type } = asRecord(write.data);
  const isAdjustment = type === undefined || type === "ADJUSTMENT";
  const isCount = isAdjustment && countedRecord(write) !== undefined && typeof (quantity ?? stock) === "number";
  const sales = isCount ? loadSaleQueues().offlineQueue : [];
  return sales.length > 0 && sales.every(({ createdAt }) => createdAt < countedAt);
}

const read = async (path: string, list: string): Promise<JsonRecord[]> =>
  asList(asRecord((await getClient().get<unknown>(path)).data)[list]).map(asRecord);

/** After a menu was saved with its products: its entries, which could not be read while the server was away. */
export async function writeMenuEntries({ path, data }: Write, answer: unknown): Promise<void> {
  const { productIds, ours } = asRecord(data);
  const before = asRecord(asRecord(ours).startedFrom).productIds;
  if (!/\/menus(\/[^/]+)?$/.test(path) || !productIds || isSameJson(productIds, before)) return;

  const entries = `/api/admin/menus/${String(asRecord(asRecord(answer).menu).id)}/overrides`;
  const { written, removed } = entryChanges(await read(entries, "overrides"), asTexts(before), asTexts(productIds));
  for (const entry of written) await getClient().put(entries, entry);
  for (const productId of removed) await getClient().delete(`${entries}/${productId}`);
}
