import { reportError } from "@/core/errors/reportError";
import { isRecord } from "@/core/lib/json";
import { keptKey, leaveOutdated, storage } from "@/core/lib/storage";
import { windowRole } from "@/core/lib/windowRole";

/** Removed at every logout and at every change of restaurant. */
export const SESSION_RESET_KEYS = [
  "caisse_device_heartbeat_conflict_identifier",
  "business_config",
  "business_auto_preparation",
  "caisse_restaurant_info",
  "caisse_customers_cache",
  "caisse_customers_cache_meta",
  "caisse_customer_groups_cache",
  "caisse_active_orders_cache",
  "caisse_history_orders_cache",
  "caisse_menu_cache",
  "caisse_combos_cache",
  "caisse_formulas_cache",
  "caisse_admin_categories_cache",
  "caisse_admin_products_cache",
  "caisse_admin_menus_cache",
  "caisse_admin_menu_settings_cache",
  "caisse_admin_options_cache",
  "caisse_admin_option_catalog_cache",
  "caisse_admin_daily_specials_cache",
  "caisse_stock_products_cache",
  "caisse_stock_alerts_cache",
  "caisse_stock_movements_cache",
  "caisse_reservations_cache",
  "caisse_x_report_cache",
  "caisse_cash_period_report_cache",
  "caisse_cash_movements_cache",
  "caisse_cash_session",
  "caisse_cart",
  "caisse_cart_draft",
  "caisse_editing_order",
  "caisse_service_mode",
  "caisse_training_mode",
  "caisse_owner_access_unlock_until",
] as const;

/** Put aside when another restaurant signs in on this device, and brought back when the first one returns. */
export const RESTAURANT_SCOPED_KEYS = [
  "caisse_table_data",
  "caisse_table_holds",
  "caisse_table_rests",
  "caisse_money_in_hand",
  "caisse_debts",
  "caisse_sale_keys",
  "caisse_to_see_to",
  "caisse_floor_room_photos",
  "caisse_floor_own_plan",
  "caisse_owner_access_enabled",
  "caisse_owner_access_pin_hash",
  "caisse_owner_access_pin_salt",
  "caisse_owner_access_failed_attempts",
  "caisse_owner_access_lock_until",
  "caisse_receipt_customization",
  "caisse_kitchen_receipt_customization",
  "caisse_order_number_settings",
  "caisse_kitchen_printer_routes",
  "caisse_sales_rules",
  "caisse_sold_unopened",
] as const;

const LAST_RESTAURANT_KEY = keptKey("caisse_last_restaurant_id");

const resetCallbacks: Array<() => void> = [];
const reloadCallbacks: Array<() => void> = [];

/** Runs at every logout and change of restaurant, while storage still holds what the session leaves behind. */
export const onLogout = (callback: () => void): void => void resetCallbacks.push(callback);

/** Runs after a logout or change of restaurant, once storage holds the data of the restaurant in force. */
export const onRestaurantReload = (callback: () => void): void => void reloadCallbacks.push(callback);

function runAll(callbacks: ReadonlyArray<() => void>, context: string) {
  for (const callback of callbacks) {
    try {
      callback();
    } catch (error) {
      reportError(context, error);
    }
  }
}

/** Whether queued work may be sent now. Work made before anyone was signed in belongs to whoever is. */
export const isSameRestaurant = (
  entryRestaurantId: string | null | undefined,
  currentRestaurantId: string | null,
): boolean => currentRestaurantId === null || entryRestaurantId === currentRestaurantId;

function storedRestaurantId(key: string): string | null {
  const value = storage.getJson(key);
  const id = isRecord(value) ? value.restaurantId : undefined;
  return typeof id === "string" && id !== "" ? id : null;
}

/** Whose data the device's storage holds now. */
const lastKnownRestaurantId = (): string | null =>
  storage.get(LAST_RESTAURANT_KEY) || (storedRestaurantId("caisse_user") ?? storedRestaurantId("caisse_menu_cache"));

/** The paper and the cutter belong to the device, not to the restaurant whose layout was in force. */
const DEVICE_FIELDS: Readonly<Record<string, readonly string[]>> = {
  caisse_receipt_customization: ["paperWidth", "cutFeedLines"],
  caisse_kitchen_receipt_customization: ["cutFeedLines"],
};

function deviceFieldsCarriedOver(key: string, previousValue: string | null): string | null {
  const fields = DEVICE_FIELDS[key];
  if (!fields || previousValue === null) return null;

  try {
    const layout = JSON.parse(previousValue) as unknown;
    if (!isRecord(layout)) return null;
    const carried = fields.filter((field) => field in layout).map((field) => [field, layout[field]] as const);
    return carried.length > 0 ? JSON.stringify(Object.fromEntries(carried)) : null;
  } catch {
    return null;
  }
}

/** The restaurant whose data this window holds in memory. */
let restaurantHere = storage.get(LAST_RESTAURANT_KEY);

function rememberRestaurant(id: string) {
  restaurantHere = id;
  storage.set(LAST_RESTAURANT_KEY, id);
}

/**
 * Another window has signed another restaurant in: the storage is that one's now. What this window still holds must
 * not be written into it, so it starts again from what is there.
 */
globalThis.addEventListener?.("storage", ({ key, newValue }) => {
  if (key !== LAST_RESTAURANT_KEY || newValue === null || newValue === restaurantHere || windowRole === "display")
    return;
  leaveOutdated();
  globalThis.location.reload();
});

const parkedKey = (key: string, restaurantId: string) => `${key}@restaurant:${restaurantId}`;

function park(key: string, value: string, restaurantId: string) {
  if (storage.set(parkedKey(key, restaurantId), value)) return;
  // A nearly full storage has no room for the value twice.
  storage.remove(key);
  if (!storage.set(parkedKey(key, restaurantId), value))
    reportError("restaurantSession:park", new Error(`No room to keep ${key}`));
}

function swapRestaurantScopedKeys(previousId: string, nextId: string) {
  if (previousId === nextId) return;

  for (const key of RESTAURANT_SCOPED_KEYS) {
    const current = storage.get(key);
    if (current === null) storage.remove(parkedKey(key, previousId));
    else park(key, current, previousId);
    const returning = storage.get(parkedKey(key, nextId)) ?? deviceFieldsCarriedOver(key, current);
    storage.remove(parkedKey(key, nextId));
    if (returning === null) storage.remove(key);
    else storage.set(key, returning);
  }
}

export function switchRestaurantSession(previousId: string | null, nextId: string | null): void {
  runAll(resetCallbacks, "restaurantSession:reset");
  for (const key of SESSION_RESET_KEYS) storage.remove(key);
  if (previousId && nextId) swapRestaurantScopedKeys(previousId, nextId);
  if (nextId) rememberRestaurant(nextId);
  runAll(reloadCallbacks, "restaurantSession:reload");
}

/** Makes the device's storage that of the restaurant about to sign in. */
export function ensureRestaurantSession(nextId: string, currentId: string | null): void {
  const previous = currentId ?? lastKnownRestaurantId();
  if (previous === nextId) rememberRestaurant(nextId);
  else switchRestaurantSession(previous, nextId);
}
