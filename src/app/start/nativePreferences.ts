import { onStorageWrite, storage } from "@/core/lib/storage";
import { nativePlugin } from "@/core/platform/nativePlugins";
import { isNativePlatform } from "@/core/platform/platform";

/** What a phone or tablet keeps a second copy of, since its system may empty a web view's storage at any time. */
export const PERSISTED_KEYS = [
  "caisse_user",
  "caisse_restaurant_info",
  "caisse_api_url",
  "caisse_last_email",
  "caisse_update_last_notified_version",
  "caisse_printer_caisse",
  "caisse_printer_kitchen",
  "caisse_auto_print_mode",
  "caisse_auto_print_kitchen",
  "caisse_kitchen_printer_routes",
  "caisse_cash_drawer_mode",
  "caisse_cash_drawer_path",
  "caisse_receipt_customization",
  "caisse_device_settings_by_scope",
  "caisse_pos_id",
  "caisse_cart",
  "caisse_cart_draft",
  "caisse_cash_session",
  "caisse_offline_queue",
  "caisse_offline_rejected",
] as const;

/** Gone exactly when the system has emptied the storage: until then the storage is newer than its copy. */
const MARKER_KEY = "caisse_storage_kept";

const preferences = () => (isNativePlatform() ? nativePlugin("preferences") : undefined);

/**
 * Brings the copies back into a storage that was emptied, and says whether it brought any. A storage that was not
 * emptied is left alone: its copy may miss the last sale made before the app was closed.
 */
export async function restoreNativePreferences(keys: readonly string[]): Promise<boolean> {
  const plugin = preferences();
  if (!plugin || storage.get(MARKER_KEY) !== null) return false;
  const restored = await Promise.all(
    keys.map(async (key) => {
      try {
        const value = await plugin.get(key);
        return typeof value === "string" && storage.set(key, value);
      } catch {
        return false;
      }
    }),
  );
  return storage.set(MARKER_KEY, "1") && restored.includes(true);
}

/** Copies every later change of the keys, in the order in which it was made. */
export function mirrorPersistedKeys(): void {
  const plugin = preferences();
  if (!plugin) return;
  const mirrored = new Set<string>(PERSISTED_KEYS);
  let last = Promise.resolve();
  const copy = (key: string, value: string | null) => {
    if (!mirrored.has(key)) return;
    last = last.then(() => (value === null ? plugin.remove(key) : plugin.set(key, value))).catch(() => undefined);
  };
  // The app may have been closed before its last copies were written.
  for (const key of PERSISTED_KEYS) copy(key, storage.get(key));
  onStorageWrite(copy);
}
