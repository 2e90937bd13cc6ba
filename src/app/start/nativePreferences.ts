import { asTexts } from "@/core/lib/json";
import { isKept, keptNames, noteRestored, onStorageWrite, storage } from "@/core/lib/storage";
import { type NativePlugins, nativePlugin } from "@/core/platform/nativePlugins";
import { isNativePlatform } from "@/core/platform/platform";

/*
 * The second copy that a phone or tablet has of what must not be lost, since its system may empty a web view's storage
 * at any time. What that is, is said where each key is declared: see `keptKey`.
 */

/** The names of the copies: the device's own store cannot be asked what it holds. */
const NAMES_KEY = "caisse_kept_names";

/** Gone exactly when the system has emptied the storage: until then the storage is newer than its copy. */
const MARKER_KEY = "caisse_storage_kept";

/** Earlier versions kept these, and no list of names. */
const NAMES_OF_EARLIER_VERSIONS = [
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
];

type Preferences = NativePlugins["preferences"];

const preferences = () => (isNativePlatform() ? nativePlugin("preferences") : undefined);

async function readNames(plugin: Preferences): Promise<string[]> {
  const text = await plugin.get(NAMES_KEY).catch(() => null);
  try {
    return text === null ? [...NAMES_OF_EARLIER_VERSIONS] : asTexts(JSON.parse(text));
  } catch {
    return [...NAMES_OF_EARLIER_VERSIONS];
  }
}

/**
 * Brings the copies back into a storage that was emptied, and says whether it brought any. A storage that was not
 * emptied is left alone: its copy may miss the last sale made before the app was closed.
 */
export async function restoreNativePreferences(): Promise<boolean> {
  const plugin = preferences();
  if (!plugin || storage.get(MARKER_KEY) !== null) return false;
  const names = await readNames(plugin);
  const values = await Promise.all(names.map((name) => plugin.get(name).catch(() => null)));
  const restored = names.filter((name, index) => {
    const value = values[index];
    return typeof value === "string" && storage.set(name, value);
  });
  if (restored.length > 0) noteRestored(restored);
  return storage.set(MARKER_KEY, "1") && restored.length > 0;
}

/** Copies every later change of what must not be lost. */
export function mirrorKeptValues(): void {
  const plugin = preferences();
  if (!plugin) return;
  /** The latest value of each, in the order in which they changed first. */
  const waiting = new Map<string, string | null>();
  const known = readNames(plugin).then((names) => new Set(names));
  let isCopying = false;

  const copyNext = async ([name, value]: [string, string | null]) => {
    const names = await known;
    if (!names.has(name)) {
      if (value === null) return;
      // The name is written first: a copy whose name is not in the list can never be found again.
      await plugin.set(NAMES_KEY, JSON.stringify([...names, name]));
      names.add(name);
    }
    await (value === null ? plugin.remove(name) : plugin.set(name, value));
  };
  const copyWaiting = async () => {
    for (let [next] = waiting; next; [next] = waiting) {
      waiting.delete(next[0]);
      // What the device refused is copied again at its next change.
      await copyNext(next).catch(() => undefined);
    }
    isCopying = false;
  };
  const copy = (name: string, value: string | null) => {
    if (!isKept(name)) return;
    waiting.set(name, value);
    if (isCopying) return;
    isCopying = true;
    // Not within the tap that changed it: handing the text of a long bill to the device would delay the drawing.
    setTimeout(() => void copyWaiting());
  };
  onStorageWrite(copy);
  // The app may have been closed before its last copies were written, also that of a removal.
  for (const name of keptNames()) copy(name, storage.get(name));
}
