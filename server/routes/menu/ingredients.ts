import { randomUUID } from "node:crypto";
import { z } from "zod";
import { isOptionsCategoryName } from "@/core/menu/optionItemKey";
import { saleAfter } from "@/core/menu/stockRules";
import { optionItemPrice } from "@/pricing/options";
import type { Call, RouteFamily } from "../../kernel/api";
import { id, ids, image, price, text } from "../../menu/fields";
import { keepFormerPrice } from "../../menu/formerPrices";
import { notePrices } from "../../menu/priceNotes";
import { kinds, type OptionCatalogRecord } from "../../model";
import { leftOfCount, madeAt } from "../../stock/lateCounts";
import { searchMovements } from "../../stock/movements";

const stock = z.number().int().min(-100_000).max(1_000_000).nullable();
const entryFields = z
  .object({
    name: text(200).min(1),
    price,
    image,
    stock,
    lowStockThreshold: stock,
    isAvailable: z.boolean(),
    temporaryUnavailableUntil: z.iso.datetime({ offset: true }).nullable(),
    temporaryUnavailableReason: text(500).nullable(),
    active: z.boolean(),
  })
  .partial();

/**
 * The groups that offer the ingredient, all of them, each at its price. Those that are as the person found them are
 * left to whoever has changed them since.
 */
const groupAssignments = z
  .array(z.object({ groupId: id, price }))
  .max(1000)
  .optional();

type Assignments = z.infer<typeof groupAssignments>;
const pricesOf = (assignments: Assignments) =>
  assignments && new Map(assignments.map((assignment) => [assignment.groupId, assignment.price]));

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

  api.get("/api/admin/option-catalog", COUNTS, ({ restaurantId }) => ({
    entries: optionCatalog.list(restaurantId),
  }));

  /**
   * A group that is no longer named loses the ingredient. A new one gets it by an option of its own, which the editor
   * adds.
   */
  const carryOver = (
    call: Pick<Call, "restaurantId" | "session" | "now">,
    before: OptionCatalogRecord,
    after: OptionCatalogRecord,
    assignments: Assignments,
    found: Assignments,
  ) => {
    const { restaurantId } = call;
    const [prices, pricesFound] = [pricesOf(assignments), pricesOf(found)];
    const looks = {
      ...(after.name !== before.name ? { name: after.name } : {}),
      ...(after.image !== before.image ? { image: after.image } : {}),
    };

    if (!prices && Object.keys(looks).length === 0) return;

    for (const group of optionGroups.list(restaurantId)) {
      if (!group.items.some((item) => item.catalogId === after.id)) continue;

      const asFound = pricesFound !== undefined && prices?.get(group.id) === pricesFound.get(group.id);
      const amount = asFound ? undefined : prices?.get(group.id);
      const isGone = prices !== undefined && !asFound && amount === undefined;
      const items = group.items.flatMap((item) => {
        if (item.catalogId !== after.id) return [item];
        if (isGone) return [];

        const changed = { ...item, ...looks, ...(amount === undefined ? {} : { price: amount }) };
        notePrices(store, call, item, { ...changed, name: `${changed.name}, ${group.name}` });
        return [changed];
      });

      keepFormerPrice(store, restaurantId, "options", group, call.now);
      optionGroups.put(restaurantId, { ...group, items });
    }
  };

  // `groupAssignments` is left aside for a new entry: no option is linked to it yet.
  api.post(
    "/api/admin/option-catalog",
    { ...COUNTS, body: entryFields.required({ name: true }) },
    ({ restaurantId, body, now, emit }) => {
      emit("menu:updated", {});
      return { entry: optionCatalog.put(restaurantId, { ...newEntry(now.toISOString()), ...body }) };
    },
  );

  api.put(
    "/api/admin/option-catalog/:id",
    {
      ...COUNTS,
      body: entryFields.extend({ groupAssignments, startedFrom: z.object({ groupAssignments }).optional() }),
    },
    (call) => {
      const { restaurantId, params, session, require, now, emit } = call;
      const { groupAssignments: assignments, startedFrom, ...body } = call.body;
      if (assignments) require("manage_menu");
      const before = optionCatalog.get(restaurantId, params.id ?? "");
      const countedAt = madeAt(call);
      const counted = body.stock;
      const left =
        typeof counted === "number"
          ? { stock: leftOfCount(optionMovements, restaurantId, before.id, counted, countedAt) }
          : {};
      const entry = optionCatalog.put(restaurantId, {
        ...before,
        ...body,
        ...left,
        ...saleAfter({ quantity: body.stock, isAvailable: body.isAvailable }),
        updatedAt: now.toISOString(),
      });

      if (typeof counted === "number" && entry.stock !== before.stock) {
        optionMovements.put(restaurantId, {
          id: randomUUID(),
          catalogId: entry.id,
          itemName: entry.name,
          type: "ADJUSTMENT",
          quantity: counted,
          reason: "",
          createdAt: countedAt,
          createdBy: session.account.name,
        });
      }

      carryOver({ restaurantId, session, now }, before, entry, assignments, startedFrom?.groupAssignments);
      emit("stock:updated", {});
      return { entry };
    },
  );

  const promotion = z.object({
    name: text(200).min(1),
    price: price.default(0),
    image: image.optional(),
    optionItemIds: ids,
    productId: id.nullish(),
  });

  api.post("/api/admin/option-catalog/promote", { ...COUNTS, body: promotion }, ({ restaurantId, body, now, emit }) => {
    const { optionItemIds, productId: _product, ...fields } = body;
    const entry = optionCatalog.put(restaurantId, {
      ...newEntry(now.toISOString()),
      ...fields,
      image: fields.image ?? null,
    });

    for (const group of optionGroups.list(restaurantId)) {
      if (!group.items.some((item) => optionItemIds.includes(item.id))) continue;
      optionGroups.put(restaurantId, {
        ...group,
        items: group.items.map((item) => (optionItemIds.includes(item.id) ? { ...item, catalogId: entry.id } : item)),
      });
    }

    emit("menu:updated", {});
    return { entry };
  });

  api.delete("/api/admin/option-catalog/:id", COUNTS, ({ restaurantId, params, emit }) => {
    optionCatalog.remove(restaurantId, params.id ?? "");

    for (const group of optionGroups.list(restaurantId)) {
      if (group.items.some((item) => item.catalogId === params.id)) {
        optionGroups.put(restaurantId, {
          ...group,
          items: group.items.map((item) => (item.catalogId === params.id ? { ...item, catalogId: null } : item)),
        });
      }
    }

    emit("menu:updated", {});
    return { success: true };
  });

  /** One row an item in use; the screen merges those that are the same thing. */
  api.get("/api/admin/option-catalog/items-flat", COUNTS, ({ restaurantId }) => {
    const entries = new Map(optionCatalog.list(restaurantId).map((entry) => [entry.id, entry]));
    const items = optionGroups.list(restaurantId).flatMap((group) =>
      group.items.map((item) => {
        const entry = item.catalogId ? entries.get(item.catalogId) : undefined;
        const product = item.productId ? products.find(restaurantId, item.productId) : undefined;
        const price = optionItemPrice(item, product);

        return {
          sampleId: item.id,
          name: item.name,
          // An option that is an article costs what that does; for any other one its reference price is that of the
          // ingredient.
          price: item.productId ? price : (entry?.price ?? price),
          image: item.image,
          catalogId: item.catalogId,
          productId: item.productId,
          optionItemIds: [item.id],
          usedInGroups: [{ id: group.id, name: group.name, price }],
          productInOptionsCategory: isOptionsCategoryName(
            product && categories.find(restaurantId, product.categoryId)?.name,
          ),
          isAvailable: entry?.isAvailable ?? item.isAvailable ?? true,
          temporaryUnavailableUntil: entry?.temporaryUnavailableUntil ?? null,
        };
      }),
    );

    return { items };
  });

  api.get("/api/admin/option-catalog/movements", COUNTS, ({ restaurantId, query }) =>
    searchMovements(optionMovements, ({ itemName }) => itemName, restaurantId, query),
  );
};
