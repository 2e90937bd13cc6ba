import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { keptKey, onStorageWrite, storage } from "@/core/lib/storage";
import { storedRecords } from "@/core/lib/storedRecords";
import { mirrorKeptValues, restoreKeptCopies } from "./keptCopies";

const kept = new Map<string, string>();
/** How often the device fails to read each. */
const failures = new Map([["caisse_pos_id", Infinity]]);
const QUEUE = keptKey("caisse_offline_queue");
keptKey("caisse_cart");
keptKey("caisse_last_email");
const NAMES = "caisse_kept_names";
const STAMP = "caisse_kept_stamp";
const copies = () => Object.fromEntries([...kept].filter(([name]) => name !== NAMES && name !== STAMP));

beforeEach(() => {
  kept.clear();
  localStorage.clear();
  // A slow disk: the first write takes longest.
  let delay = 30;
  const slowly = () => new Promise<void>((resolve) => setTimeout(resolve, (delay /= 2)));
  const preferences = {
    get: async (key: string) => {
      const left = failures.get(key) ?? 0;
      failures.set(key, left - 1);
      if (left > 0) throw new Error("unreadable");
      return kept.get(key) ?? null;
    },
    set: async (key: string, value: string) => {
      await slowly();
      kept.set(key, value);
    },
    remove: async (key: string) => {
      await slowly();
      kept.delete(key);
    },
  };

  globalThis.varnoNative = { isNative: () => true, getPlatform: () => "android", plugins: { preferences } };
});
afterEach(() => {
  onStorageWrite(undefined);
  globalThis.varnoNative = undefined;
});

/** The copies are written in order: once the last one is there, all are. */
async function settle() {
  storage.set("caisse_last_email", "last");
  await vi.waitFor(() => expect(kept.get("caisse_last_email")).toBe("last"));
  storage.remove("caisse_last_email");
  await vi.waitFor(() => expect(kept.has("caisse_last_email")).toBe(false));
}

it("keeps a second copy of what a tablet must not lose, the latest value last", async () => {
  expect(await restoreKeptCopies()).toBe(false);
  mirrorKeptValues();
  storage.set(QUEUE, "[1]");
  storage.set(QUEUE, "[1,2]");
  storage.set("caisse-theme", "dark");
  storage.set("caisse_cart", "{}");
  storage.remove("caisse_cart");
  await settle();
  expect(copies()).toEqual({ caisse_offline_queue: "[1,2]" });
});

it("brings the copies back only into a storage that was emptied", async () => {
  // Without a list of their names.
  kept.set(QUEUE, "[1]");
  kept.set("caisse_cart", "{}");
  expect(await restoreKeptCopies()).toBe(true);
  expect(storage.get(QUEUE)).toBe("[1]");

  // The app was closed before the copy of its last sale was written.
  storage.set(QUEUE, "[1,2]");
  storage.remove("caisse_cart");
  expect(await restoreKeptCopies()).toBe(false);
  expect([storage.get(QUEUE), storage.get("caisse_cart")]).toEqual(["[1,2]", null]);
  mirrorKeptValues();
  await settle();
  expect(copies()).toEqual({ caisse_offline_queue: "[1,2]" });
});

it("asks again for a copy that could not be read, and never removes one that nobody has seen", async () => {
  kept.set(QUEUE, "[1]");
  kept.set("caisse_cart", "{}");
  failures.set(QUEUE, 1).set("caisse_cart", Infinity);
  expect(await restoreKeptCopies()).toBe(true);
  expect(storage.get(QUEUE)).toBe("[1]");
  // The page is loaded anew with what has come back.
  expect(await restoreKeptCopies()).toBe(false);
  mirrorKeptValues();
  await settle();
  expect(copies()).toEqual({ caisse_offline_queue: "[1]", caisse_cart: "{}" });
  failures.delete("caisse_cart");
  expect([await restoreKeptCopies(), storage.get("caisse_cart")]).toEqual([true, "{}"]);
});

it("brings back what a storage has lost of its last changes, and nothing that it knows better", async () => {
  await restoreKeptCopies();
  mirrorKeptValues();
  storage.set("caisse_cart", "{}");
  await settle();
  // What the disk has of the storage when the battery runs out.
  const onDisk = { ...localStorage };
  storage.set(QUEUE, "[1]");
  storage.remove("caisse_cart");
  await vi.waitFor(() => expect(kept.get(STAMP)).toBe(storage.get(STAMP)));

  const cutPower = () => {
    localStorage.clear();
    for (const [name, value] of Object.entries(onDisk)) localStorage.setItem(name, value);
  };

  const state = () => [storage.get(QUEUE), storage.get("caisse_cart")];

  cutPower();
  expect([await restoreKeptCopies(), state()]).toEqual([true, ["[1]", null]]);
  expect(await restoreKeptCopies()).toBe(false);
  // Closed in order, the storage is ahead of a copy that was not made any more.
  localStorage.setItem(QUEUE, "[1,2]");
  localStorage.setItem(STAMP, String(Number(storage.get(STAMP)) + 1));
  expect([await restoreKeptCopies(), state()]).toEqual([false, ["[1,2]", null]]);
});

it("copies what code declares that is loaded later, and another restaurant's part of it", async () => {
  await restoreKeptCopies();
  storage.set("caisse_test_work@restaurant:b", "theirs");
  mirrorKeptValues();
  const isWork = (value: unknown): value is { id: string; isDoubted?: boolean } => value !== null;
  const declare = () =>
    storedRecords("caisse_test_work", isWork, ({ id }) => id, {
      doubted: (record) => ({ ...record, isDoubted: true }),
    });

  declare().put({ id: "a" });
  await settle();
  expect(copies()).toEqual({ caisse_test_work: '[{"id":"a"}]', "caisse_test_work@restaurant:b": "theirs" });

  localStorage.clear();
  expect(await restoreKeptCopies()).toBe(true);
  expect(storage.get("caisse_test_work@restaurant:b")).toBe("theirs");
  // Its copy may be older than what was lost. What is written down from then on is not.
  expect(declare().read()).toEqual([{ id: "a", isDoubted: true }]);
  declare().put({ id: "b" });
  expect(declare().read()).toEqual([{ id: "a", isDoubted: true }, { id: "b" }]);
});

/**
 * What a device may lose: copies of what the server has, and what somebody sets again with a tap. Whatever holds unsent
 * work or money is declared with `keptKey`, or kept by `storedRecords`, and does not belong here.
 */
const MAY_BE_LOST = `
  caisse_active_orders_cache caisse_admin_categories_cache caisse_admin_daily_specials_cache
  caisse_admin_menu_settings_cache caisse_admin_menus_cache caisse_admin_option_catalog_cache
  caisse_admin_options_cache caisse_admin_products_cache caisse_assistant_button caisse_cart_taken_at
  caisse_cash_movements_cache caisse_cash_period_report_cache caisse_catalog_layout caisse_collect_view
  caisse_combos_cache caisse_customer_display_mode caisse_customer_display_tip caisse_customer_groups_cache
  caisse_customers_cache caisse_customers_cache_meta caisse_device_heartbeat_conflict_identifier caisse_display_options
  caisse_floor_overview_background caisse_formulas_cache caisse_handoffs_traced caisse_history_orders_cache
  caisse_keyboard_button caisse_kitchen_receipt_customization caisse_language_switcher caisse_last_heartbeat
  caisse_menu_cache caisse_offline_since caisse_order_number_settings caisse_printer_reminder_dismissed
  caisse_queue_board_id caisse_reservations_cache caisse_sales_rules caisse_server_clock caisse_show_product_images
  caisse_stock_alerts_cache caisse_stock_movements_cache caisse_stock_products_cache caisse_table_view_mode
  caisse_taken_here caisse_token caisse_tracking_tab caisse_update_tracking caisse_virtual_keyboard caisse_x_report_cache
  caisse_z_reminder_snoozed_until`
  .trim()
  .split(/\s+/);

it("has a word for every key of the till's storage: it is copied, or may be lost", () => {
  const src = join(import.meta.dirname, "../..");
  const files = readdirSync(src, { recursive: true, encoding: "utf8" }).filter(
    (name) => /\.tsx?$/.test(name) && !/\.test\.|testing\/|storage\.ts$|[cC]opies\.ts$/.test(name),
  );
  const texts = files.map((name) => readFileSync(join(src, name), "utf8")).join("\n");
  const declared = new Set([...texts.matchAll(/(?:keptKey|storedRecords)\(\s*"(caisse_\w+)"/g)].map(([, key]) => key));
  const used = new Set([...texts.matchAll(/"(caisse_\w+)"/g)].map(([, key = ""]) => key));
  expect([...used].filter((key) => !declared.has(key)).toSorted()).toEqual(MAY_BE_LOST);
  expect(declared).toContain("caisse_table_data");
});
