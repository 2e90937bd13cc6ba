import { randomUUID } from "node:crypto";
import { z } from "zod";
import { foldText } from "@/core/lib/text";
import { saleAfter } from "@/core/menu/stockRules";
import type { RouteFamily } from "../../kernel/api";
import { id, ids, image, price, text } from "../../menu/fields";
import { kinds, type OptionCatalogRecord } from "../../model";
import { searchMovements } from "../../stock/journal";

const stock = z.number().int().min(-100_000).max(1_000_000).nullable();
const entryFields = z
  .object({
    name: text(200).min(1),
    price,
    image,
    stock,
    lowStockThreshold: stock,
    isAvailable: z.boolean(),
    temporaryUnavailableUntil: z.string().max(40).nullable(),
    temporaryUnavailableReason: text(500).nullable(),
    active: z.boolean(),
  })
  .partial();

/** The stock screens change an ingredient too. */
const COUNTS = { permission: ["manage_menu", "manage_stock"] } as const;

/** The ingredients that several option groups share, with their stock. */
export const ingredientRoutes: RouteFamily = (api, { store }) => {
  const { optionGroups, optionCatalog, optionMovements, products, categories } = kinds(store);

  const newEntry = (now: string): OptionCatalogRecord => ({
    id: randomUUID(),
    name: "",
    price: 0,
    image: null,
    stock: null,
    lowStockThreshold: null,
    isAvailable: true,
    temporaryUnavailableUntil: null,
    temporaryUnavailableReason: null,
    active: true,
    createdAt: now,
    updatedAt: now,
  });

  api.get("/api/admin/option-catalog", {}, ({ restaurantId }) => ({ entries: optionCatalog.list(restaurantId) }));

  api.post("/api/admin/option-catalog", { ...COUNTS, body: entryFields.required({ name: true }) }, ({ restaurantId, body, now, emit }) => {
    emit("menu:updated", {});
    return { entry: optionCatalog.put(restaurantId, { ...newEntry(now.toISOString()), ...body }) };
  });

  api.put("/api/admin/option-catalog/:id", { ...COUNTS, body: entryFields }, ({ restaurantId, params, body, session, now, emit }) => {
    const before = optionCatalog.get(restaurantId, params.id ?? "");
    const at = now.toISOString();
    const entry = optionCatalog.put(restaurantId, { ...before, ...body, ...saleAfter({ quantity: body.stock, isAvailable: body.isAvailable }), updatedAt: at });
    if (typeof entry.stock === "number" && entry.stock !== before.stock) {
      optionMovements.put(restaurantId, { id: randomUUID(), catalogId: entry.id, itemName: entry.name, type: "ADJUSTMENT", quantity: entry.stock, reason: "", createdAt: at, createdBy: session.account.name });
    }
    emit("stock:updated", {});
    return { entry };
  });

  const promotion = z.object({ name: text(200).min(1), price: price.default(0), image: image.optional(), optionItemIds: ids, productId: id.nullish() });
  api.post("/api/admin/option-catalog/promote", { ...COUNTS, body: promotion }, ({ restaurantId, body, now, emit }) => {
    const { optionItemIds, productId: _product, ...fields } = body;
    const entry = optionCatalog.put(restaurantId, { ...newEntry(now.toISOString()), ...fields, image: fields.image ?? null });
    for (const group of optionGroups.list(restaurantId)) {
      if (!group.items.some((item) => optionItemIds.includes(item.id))) continue;
      optionGroups.put(restaurantId, { ...group, items: group.items.map((item) => (optionItemIds.includes(item.id) ? { ...item, catalogId: entry.id } : item)) });
    }
    emit("menu:updated", {});
    return { entry };
  });

  api.delete("/api/admin/option-catalog/:id", COUNTS, ({ restaurantId, params, emit }) => {
    optionCatalog.remove(restaurantId, params.id ?? "");
    for (const group of optionGroups.list(restaurantId)) {
      if (group.items.some((item) => item.catalogId === params.id)) {
        optionGroups.put(restaurantId, { ...group, items: group.items.map((item) => (item.catalogId === params.id ? { ...item, catalogId: null } : item)) });
      }
    }
    emit("menu:updated", {});
    return { success: true };
  });

  /** One row an item in use; the screen merges those that are the same thing. */
  api.get("/api/admin/option-catalog/items-flat", {}, ({ restaurantId }) => {
    const entries = new Map(optionCatalog.list(restaurantId).map((entry) => [entry.id, entry]));
    const isOptionsCategory = (categoryId: string | undefined) => /^options?\b/.test(foldText((categoryId && categories.find(restaurantId, categoryId)?.name) || ""));
    return {
      items: optionGroups.list(restaurantId).flatMap((group) =>
        group.items.map((item) => {
          const entry = item.catalogId ? entries.get(item.catalogId) : undefined;
          const product = item.productId ? products.find(restaurantId, item.productId) : undefined;
          return {
            sampleId: item.id,
            name: item.name,
            price: item.price,
            image: item.image,
            catalogId: item.catalogId,
            productId: item.productId,
            optionItemIds: [item.id],
            usedInGroups: [{ id: group.id, name: group.name, price: item.price }],
            productInOptionsCategory: isOptionsCategory(product?.categoryId),
            isAvailable: entry?.isAvailable ?? item.isAvailable ?? true,
            temporaryUnavailableUntil: entry?.temporaryUnavailableUntil ?? null,
          };
        }),
      ),
    };
  });

  api.get("/api/admin/option-catalog/movements", {}, ({ restaurantId, query }) => searchMovements(optionMovements, ({ itemName }) => itemName, restaurantId, query));
};
