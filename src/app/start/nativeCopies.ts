import { asTexts } from "@/core/lib/json";
import { retry } from "@/core/lib/retry";
import type { NativePlugins } from "@/core/platform/nativePlugins";
import { type Copies, NAMES_KEY, STAMP_KEY } from "./copies";

/** Looked for also where no list says which copies there are. */
const PERSISTED_KEYS = [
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

const PATIENCE = { attempts: 3, delayMs: (attempt: number) => 50 * attempt };

/** The second copy on phones and tablets: their system may empty a page's storage at any time. */
export function nativeCopies(preferences: NativePlugins["preferences"]): Copies {
  let known: string[] | undefined;

  const names = async () => {
    if (known) return known;
    const text = await retry(() => preferences.get(NAMES_KEY), PATIENCE).catch(() => null);

    try {
      known = text === null ? [...PERSISTED_KEYS] : asTexts(JSON.parse(text));
    } catch {
      known = [...PERSISTED_KEYS];
    }

    return known;
  };

  const write = async (name: string, value: string | null) => {
    const list = await names();

    if (!list.includes(name)) {
      if (value === null) return;
      // The name is written first: a copy whose name is not in the list can never be found again.
      await preferences.set(NAMES_KEY, JSON.stringify([...list, name]));
      known = [...list, name];
    }

    await (value === null ? preferences.remove(name) : preferences.set(name, value));
  };

  return {
    names,
    get: (name) => preferences.get(name),
    write: async (changes, stamp) => {
      const refused: string[] = [];
      for (const [name, value] of changes) await write(name, value).catch(() => refused.push(name));
      if (stamp !== undefined && refused.length === 0) await write(STAMP_KEY, stamp).catch(() => undefined);
      return refused;
    },
  };
}
