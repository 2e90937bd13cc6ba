import { asTexts } from "@/core/lib/json";
import { retry } from "@/core/lib/retry";
import { isKept, keptNames, noteRestored, onStorageWrite, storage } from "@/core/lib/storage";
import { wait } from "@/core/lib/wait";
import { type NativePlugins, nativePlugin } from "@/core/platform/nativePlugins";
import { isNativePlatform } from "@/core/platform/platform";
import { openBrowserCopies } from "./browserCopies";

/*
 * The second copy of what must not be lost. The system of a phone or tablet may empty a page's storage at any time, and
 * every browser writes it to the disk up to a minute late: a battery that runs out takes the last sales along. What is
 * copied is said where each key is declared: see `keptKey`.
 */

/** The names of the copies: the device's own store cannot be asked what it holds. */
const NAMES_KEY = "caisse_kept_names";

/** Gone exactly when the system has emptied the storage. Holds the names of the copies that could not be read since. */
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

type Copies = NativePlugins["preferences"];

/** Counts the changes: a storage that has lost its last ones is behind its copy. */
const STAMP_KEY = "caisse_kept_stamp";

const OPENING_PATIENCE_MS = 3000;

const openCopies = async (): Promise<Copies | undefined> => {
  if (isNativePlatform()) return nativePlugin("preferences");

  try {
    // Some browsers never open it after an update: the till does not wait for that.
    return await Promise.race([openBrowserCopies(STAMP_KEY), wait(OPENING_PATIENCE_MS).then(() => undefined)]);
  } catch {
    // A private window, or a browser without such a store.
    return undefined;
  }
};

/** Copies that the device has not given back yet. What they hold may be unsent sales. */
const unreadNames = (): string[] => asTexts(storage.getJson(MARKER_KEY));

/** Null for none, undefined for one that could not be read. */
const readCopy = (copies: Copies, name: string): Promise<string | null | undefined> =>
  retry(() => copies.get(name), { attempts: 3, delayMs: (attempt) => 50 * attempt }).catch(() => undefined);

async function readNames(copies: Copies): Promise<string[]> {
  const text = await readCopy(copies, NAMES_KEY);

  try {
    return typeof text !== "string" ? [...NAMES_OF_EARLIER_VERSIONS] : asTexts(JSON.parse(text));
  } catch {
    return [...NAMES_OF_EARLIER_VERSIONS];
  }
}

const stampOf = (text: string | null): number => Number(text) || 0;

/**
 * Brings the copies back into a storage that was emptied, or that misses its last changes because the power went. Says
 * whether it brought any. Any other storage is left alone: its copy may miss the last sale made before it was closed.
 */
export async function restoreKeptCopies(): Promise<boolean> {
  const isEmptied = storage.get(MARKER_KEY) === null;
  const left = unreadNames().filter((name) => storage.get(name) === null);
  const copies = await openCopies();
  if (!copies) return false;
  const stamp = (await readCopy(copies, STAMP_KEY)) ?? null;
  const isWhole = !isEmptied && stampOf(stamp) <= stampOf(storage.get(STAMP_KEY));
  if (isWhole && left.length === 0) return false;
  const names = isWhole ? left : await readNames(copies);
  const values = await Promise.all(names.map((name) => readCopy(copies, name)));
  const restored = names.filter((name, index) => {
    const value = values[index];
    if (value === undefined || value === storage.get(name)) return false;
    if (value !== null) return storage.set(name, value);
    // What stands in a storage without the marker was never copied: an earlier version kept no copies in a browser.
    if (isEmptied) return false;
    storage.remove(name);
    return true;
  });

  if (restored.length > 0) noteRestored(restored);
  if (stamp !== null && !isWhole) storage.set(STAMP_KEY, stamp);

  return (
    storage.setJson(
      MARKER_KEY,
      names.filter((_name, index) => values[index] === undefined),
    ) && restored.length > 0
  );
}

/** Copies every later change of what must not be lost. */
export function mirrorKeptValues(): void {
  /** The latest value of each, in the order in which they changed first. */
  const waiting = new Map<string, string | null>();
  /** What the device refused is copied again at its next change. */
  const refused = new Set<string>();
  const opening = openCopies();
  const known = opening.then(async (copies) => new Set(copies ? await readNames(copies) : []));
  let isCopying = false;

  const copyNext = async (copies: Copies, [name, value]: [string, string | null]) => {
    const names = await known;

    if (!names.has(name)) {
      if (value === null) return;
      // The name is written first: a copy whose name is not in the list can never be found again.
      await copies.set(NAMES_KEY, JSON.stringify([...names, name]));
      names.add(name);
    }

    await (value === null ? copies.remove(name) : copies.set(name, value));
  };

  const copyWaiting = async () => {
    const copies = await opening;
    if (!copies) return onStorageWrite(undefined);

    for (let [next] = waiting; next; [next] = waiting) {
      const [name] = next;
      waiting.delete(name);
      refused.delete(name);
      await copyNext(copies, next).catch(() => refused.add(name));
      // All that has changed so far is there.
      if (waiting.size + refused.size === 0)
        await copies.set(STAMP_KEY, storage.get(STAMP_KEY) ?? "0").catch(() => undefined);
    }

    isCopying = false;
  };

  const copy = (name: string, value: string | null) => {
    if (!isKept(name)) return;
    storage.set(STAMP_KEY, String(stampOf(storage.get(STAMP_KEY)) + 1));
    waiting.set(name, value);
    if (isCopying) return;
    isCopying = true;
    // Not within the tap that changed it: handing the text of a long bill to the device would delay the drawing.
    setTimeout(() => void copyWaiting());
  };

  onStorageWrite(copy);
  // The app may have been closed before its last copies were written, also that of a removal.
  const unread = unreadNames();
  for (const name of keptNames())
    if (storage.get(name) !== null || !unread.includes(name)) copy(name, storage.get(name));
}
