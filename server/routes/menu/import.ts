import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import { BLANK_CATEGORY, BLANK_PRODUCT } from "../../menu/blankRecords";
import { nextOrder, removeProduct } from "../../menu/changes";
import { id, text } from "../../menu/fields";
import { keepFormerPrice } from "../../menu/formerPrices";
import {
  analysisOf,
  createdBy,
  type ImportPlan,
  type PlannedCategory,
  type PlannedGroup,
  planImport,
} from "../../menu/importPlan";
import { menuSettings } from "../../menu/settings";
import { kinds } from "../../model";

const rate = z.number().min(0).max(100);
const importBody = z.object({
  catalog: z.object({
    version: z.number(),
    source: text(200).optional(),
    categories: z.array(z.unknown()).max(5000),
    formulas: z.array(z.unknown()).max(5000).optional(),
  }),
  mode: z.enum(["merge", "replace"]),
  vatRateByCategory: z.record(z.string(), rate).optional(),
  defaultVatRate: rate.optional(),
  requireVat: z.boolean().default(true),
  dryRun: z.boolean().default(false),
});

type ImportBody = z.infer<typeof importBody>;

/** A file may have ten mebibytes; some of its letters take more room on their way. */
const MAX_BYTES = 16 * 1024 * 1024;
const OPTIONS = { permission: "manage_menu", body: importBody, maxBytes: MAX_BYTES } as const;

const translation = z.object({
  items: z
    .array(z.object({ id, type: z.enum(["product", "category"]), name: text(200), description: text(2000).nullish() }))
    .max(100),
  targetLangs: z.array(z.string().max(10)).max(20),
});

/** Menus taken over from elsewhere. */
export const menuImportRoutes: RouteFamily = (api, { store }) => {
  const shared = kinds(store);
  const { products, categories, optionGroups, menus } = shared;

  const planFor = (restaurantId: string, body: ImportBody) =>
    planImport(
      { ...body, restaurantVatRate: menuSettings(store, restaurantId).defaultVatRate },
      {
        categories: categories.list(restaurantId),
        products: products.list(restaurantId).filter(({ isSystem }) => !isSystem),
        optionGroups: optionGroups.list(restaurantId),
      },
    );

  /**
   * What was sold keeps its name and its price: the old menu is archived with the products. The timed menus were made
   * of them alone.
   */
  const archiveMenu = (restaurantId: string, now: Date) => {
    for (const { id: productId, isSystem } of products.list(restaurantId))
      if (!isSystem) removeProduct(shared, restaurantId, productId);
    for (const category of categories.list(restaurantId)) categories.remove(restaurantId, category.id);

    for (const menu of menus.list(restaurantId)) {
      keepFormerPrice(store, restaurantId, "menu", menu, now);
      menus.remove(restaurantId, menu.id);
    }
  };

  const apply = (restaurantId: string, plan: ImportPlan, createdAt: string) => {
    let order = nextOrder(categories.list(restaurantId));
    const categoryIds = new Map<PlannedCategory, string>();

    for (const category of plan.categories) {
      const { name, description, parent, existingId } = category;
      const categoryId = existingId ?? randomUUID();
      categoryIds.set(category, categoryId);
      if (existingId) continue;

      const parentId = (parent && categoryIds.get(parent)) ?? null;
      categories.put(restaurantId, {
        ...BLANK_CATEGORY,
        id: categoryId,
        name,
        description,
        order: order++,
        parentId,
        createdAt,
      });
    }

    const groupIds = new Map<PlannedGroup, string>();

    for (const group of plan.optionGroups) {
      const groupId = group.existingId ?? randomUUID();
      groupIds.set(group, groupId);
      if (group.existingId) continue;

      const items = group.items.map((item, place) => ({
        ...item,
        id: randomUUID(),
        image: null,
        isDefault: false,
        active: true,
        order: place,
        productId: null,
        maxQuantity: null,
        catalogId: null,
      }));

      optionGroups.put(restaurantId, {
        id: groupId,
        ...group.fields,
        description: null,
        maxQtyPerItem: null,
        items,
        categoryIds: [],
        order: optionGroups.count(restaurantId),
        createdAt,
      });
    }

    const places = new Map<string, number>();

    for (const { category, fields, optionGroups: groups } of plan.products) {
      const categoryId = categoryIds.get(category) ?? "";
      const place = places.get(categoryId) ?? nextOrder(products.list(restaurantId, { state: categoryId }));
      places.set(categoryId, place + 1);
      products.put(restaurantId, {
        ...BLANK_PRODUCT,
        id: randomUUID(),
        ...fields,
        categoryId,
        optionGroupIds: [...new Set(groups.map((group) => groupIds.get(group) ?? ""))],
        order: place,
        visibleOnKiosk: true,
        visibleOnline: true,
        createdAt,
      });
    }
  };

  api.post("/api/admin/menu/import/analyze", OPTIONS, ({ restaurantId, body }) => ({
    data: { analysis: analysisOf(planFor(restaurantId, body)) },
  }));

  api.post("/api/admin/menu/import", OPTIONS, ({ restaurantId, body, now, emit }) => {
    const plan = planFor(restaurantId, body);
    const analysis = analysisOf(plan);

    if (!body.dryRun) {
      if (!analysis.ok)
        throw new ApiError(
          400,
          "IMPORT_BLOCKED",
          "Ce fichier a des points à corriger : vérifiez-le avant de l'importer.",
        );
      if (body.mode === "replace") archiveMenu(restaurantId, now);
      apply(restaurantId, plan, now.toISOString());
      emit("menu:updated", {});
    }

    return { data: { dryRun: body.dryRun, created: createdBy(plan), notImported: plan.notImported, analysis } };
  });

  /** Needs a service that this server does not have. To say so is better than to give back French as English. */
  api.post("/api/admin/translate-batch", { permission: "manage_menu", body: translation }, () => {
    throw new ApiError(
      501,
      "TRANSLATION_UNAVAILABLE",
      "Ce serveur n'a pas de service de traduction : saisissez les traductions dans chaque fiche.",
    );
  });
};
