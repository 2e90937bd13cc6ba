/*
 * Registers the back-office routes that count what a restaurant's menu holds, and that read and
 * save its menu settings. It also hooks the daily restock onto server start. The handlers share
 * one set of record kinds, built from the store when the routes are registered. Saving a country
 * reaches beyond the menu settings, because the tax country and tax label are part of the business
 * settings.
 */
import { z } from "zod";
import { optionItemKey } from "@/core/menu/optionItemKey";
import { findVatCountry } from "@/pricing/vatCountries";
import type { RouteFamily } from "../../kernel/api";
import { startDailyRestock } from "../../menu/dailyRestock";
import { text } from "../../menu/fields";
import { menuSettings, saveMenuSettings } from "../../menu/settings";
import { kinds } from "../../model";
import { saveBusinessSettings, tellConfig } from "../../settings/business";

const changes = z
  .object({
    vatRates: z.array(z.number().min(0).max(100)).min(1).max(20),
    defaultVatRate: z.number().min(0).max(100),
    country: text(10),
    autoRestock: z.enum(["OFF", "DAILY"]),
  })
  .partial();

/** What the menu screens of the back office show around their lists. */
export const menuOverviewRoutes: RouteFamily = (api, context) => {
  const { store } = context;
  const shared = kinds(store);
  const { products, categories, optionGroups, optionCatalog, formulas, menus, offers, dailySpecials, upsellRules } =
    shared;

  api.atStart(() => startDailyRestock(context, shared));

  api.get("/api/admin/menu/counts", { permission: "anybody" }, ({ restaurantId }) => {
    const all = categories.list(restaurantId);
    const groups = optionGroups.list(restaurantId);

    // An option found in several groups and in the catalogue counts once, since the Set holds one
    // entry per key: groups with keys a, b and b, c plus a catalogue entry with key c give 3
    // items. Categories split on parentId, so the two category numbers add up to the whole list.
    return {
      articles: products.list(restaurantId).filter((product) => !product.isSystem).length,
      items: new Set([
        ...groups.flatMap((group) => group.items.map(optionItemKey)),
        ...optionCatalog
          .list(restaurantId)
          .map((entry) => optionItemKey({ ...entry, catalogId: entry.id, productId: null })),
      ]).size,
      menus: menus.count(restaurantId),
      formulas: formulas.count(restaurantId),
      specials: dailySpecials.count(restaurantId),
      categories: all.filter(({ parentId }) => !parentId).length,
      subcategories: all.filter(({ parentId }) => parentId).length,
      options: groups.length,
      offers: offers.count(restaurantId),
      upsellRules: upsellRules.count(restaurantId),
    };
  });

  api.get("/api/admin/settings/menu", { permission: "anybody" }, ({ restaurantId }) =>
    menuSettings(store, restaurantId),
  );

  api.put("/api/admin/settings/menu", { permission: "manage_menu", body: changes }, ({ restaurantId, body, emit }) => {
    // An absent or empty country leaves the business settings alone. Otherwise the code and the
    // label come from the same country entry and are saved together, so they cannot disagree.
    if (body.country) {
      const { code, taxIdLabel } = findVatCountry(body.country);
      tellConfig(emit, saveBusinessSettings(store, restaurantId, { taxCountry: code, taxIdLabel }));
    }

    return saveMenuSettings(store, restaurantId, body);
  });
};
