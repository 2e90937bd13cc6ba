import type { Store } from "../kernel/store";
import type {
  DailySpecialRecord,
  FormulaRecord,
  MenuRecord,
  OfferRecord,
  OptionGroupRecord,
  ProductRecord,
} from "../model";

/** A price that the customer was told this long ago still holds: a deal may end while somebody looks for their card. */
export const SHOWN_PRICE_HOLDS_MINUTES = 15;

const PROMISED_MS = SHOWN_PRICE_HOLDS_MINUTES * 60_000;
/**
 * Kept for longer than they hold: a sale may ask for a price that was shown on a tile some time before its payment was
 * opened.
 */
const KEPT_MS = 4 * PROMISED_MS;

interface Priced {
  product: ProductRecord;
  menu: MenuRecord;
  formula: FormulaRecord;
  offer: OfferRecord;
  special: DailySpecialRecord;
  options: OptionGroupRecord;
}

/** A record of the menu as it was until somebody changed it. */
interface FormerRecord {
  id: string;
  until: string;
  record: Priced[keyof Priced];
}

const formerOf = (store: Store, kind: keyof Priced) =>
  store.kind<FormerRecord>(`former-${kind}`, { at: ({ until }) => until });

/**
 * Called before something that decides on prices is changed or deleted, with how it was: sales under way are paid at
 * the old price.
 */
export function keepFormerPrice<K extends keyof Priced>(
  store: Store,
  restaurantId: string,
  kind: K,
  record: Priced[K] | undefined,
  now: Date,
): void {
  if (!record) return;
  const former = formerOf(store, kind);
  for (const { id } of former.list(restaurantId, { to: new Date(now.getTime() - KEPT_MS).toISOString() }))
    former.remove(restaurantId, id);
  former.put(restaurantId, { id: `${record.id}@${now.toISOString()}`, until: now.toISOString(), record });
}

/**
 * What was changed since a moment, the latest first. A clock that ran ahead has changes of next month: they have not
 * happened yet.
 */
const changedSince = (store: Store, restaurantId: string, kind: keyof Priced, at: Date, now: Date): FormerRecord[] =>
  at < now
    ? formerOf(store, kind).list(restaurantId, {
        from: at.toISOString(),
        to: new Date(now.getTime() + 1).toISOString(),
        order: "newest",
      })
    : [];

/** A product as it was at a moment, if somebody has changed it since. */
export const formerProduct = (
  store: Store,
  restaurantId: string,
  id: string,
  at: Date,
  now: Date,
): ProductRecord | undefined =>
  changedSince(store, restaurantId, "product", at, now)
    .map(({ record }) => record as ProductRecord)
    .findLast((record) => record.id === id);

/** All of a kind as they were at a moment, with those that were deleted since. */
export function recordsAt<K extends Exclude<keyof Priced, "product">>(
  store: Store,
  restaurantId: string,
  kind: K,
  current: readonly Priced[K][],
  at: Date,
  now: Date,
): readonly Priced[K][] {
  const changed = changedSince(store, restaurantId, kind, at, now);
  if (changed.length === 0) return current;

  // Of several changes since, the first one ended what held then.
  const then = new Map(changed.map(({ record }) => [record.id, record as Priced[K]]));
  const isDeleted = ({ id }: Priced[K]) => !current.some((record) => record.id === id);
  return [...current.map((record) => then.get(record.id) ?? record), ...[...then.values()].filter(isDeleted)];
}

/**
 * The moment whose prices a sale gets: that at which the till showed them, unless it is too long ago or its clock is
 * far off.
 */
export function shownMoment(now: Date, shownAt: string | undefined): Date {
  const at = shownAt ? new Date(shownAt) : now;
  return Math.abs(now.getTime() - at.getTime()) <= PROMISED_MS ? at : now;
}
