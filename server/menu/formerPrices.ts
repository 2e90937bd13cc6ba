import type { Store } from "../kernel/store";
import type { FormulaRecord, MenuRecord, ProductRecord } from "../model";

/** A price that the customer was told this long ago still holds: a deal may end while somebody looks for their card. */
export const SHOWN_PRICE_HOLDS_MINUTES = 15;

const HELD_MS = SHOWN_PRICE_HOLDS_MINUTES * 60_000;
/** The tile and the payment may each have been looked at so long before. */
const KEPT_MS = 4 * HELD_MS;

interface Priced {
  product: ProductRecord;
  menu: MenuRecord;
  formula: FormulaRecord;
}

/** A record of the menu as it was until somebody changed it. */
interface FormerRecord {
  id: string;
  until: string;
  record: Priced[keyof Priced];
}

const formerOf = (store: Store, kind: keyof Priced) => store.kind<FormerRecord>(`former-${kind}`, { at: ({ until }) => until });

/** Called with what a product, a menu or a deal was before it is changed or deleted: sales under way are paid at that price. */
export function keepFormerPrice<K extends keyof Priced>(store: Store, restaurantId: string, kind: K, record: Priced[K], now: Date): void {
  const former = formerOf(store, kind);
  for (const { id } of former.list(restaurantId, { to: new Date(now.getTime() - KEPT_MS).toISOString() })) former.remove(restaurantId, id);
  former.put(restaurantId, { id: `${record.id}@${now.toISOString()}`, until: now.toISOString(), record });
}

/** Those of the records that were different at that moment, as they were then. */
export function formerRecords<K extends keyof Priced>(store: Store, restaurantId: string, kind: K, at: Date): Map<string, Priced[K]> {
  const later = formerOf(store, kind).list(restaurantId, { from: at.toISOString(), order: "newest" });
  // Of several changes since, the first one ended what held then.
  return new Map(later.map(({ record }) => [record.id, record as Priced[K]]));
}

/** Menus or deals as they were at that moment, with those that were deleted since. */
export function recordsAt<K extends "menu" | "formula">(store: Store, restaurantId: string, kind: K, current: readonly Priced[K][], at: Date): Priced[K][] {
  const former = formerRecords(store, restaurantId, kind, at);
  const isDeleted = ({ id }: Priced[K]) => !current.some((record) => record.id === id);
  return [...current.map((record) => former.get(record.id) ?? record), ...[...former.values()].filter(isDeleted)];
}

/** The moment whose prices a sale gets: that at which the till showed them, unless it is too long ago or its clock is far off. */
export function shownMoment(now: Date, shownAt: string | undefined): Date {
  const at = shownAt ? new Date(shownAt) : now;
  return Math.abs(now.getTime() - at.getTime()) <= HELD_MS ? at : now;
}
