/*
 * Lets the back office read, create, edit, reorder and delete categories, which form a tree of at
 * most two levels when changed through these routes. Creating and editing go through requireParent
 * before anything is written, and changes are announced with menu:updated afterwards. Deleting
 * reaches further than the category: its products are removed, its subcategories move to the top
 * level, and menus that listed it are rewritten.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { RouteFamily } from "../../kernel/api";
import { editOf, patchOver } from "../../kernel/edits";
import { ApiError } from "../../kernel/errors";
import { BLANK_CATEGORY } from "../../menu/blankRecords";
import { nextOrder, removeProduct } from "../../menu/changes";
import { clock, days, id, ids, image, text } from "../../menu/fields";
import { type CategoryRecord, kinds } from "../../model";

const categoryFields = z.object({
  name: text(200).min(1),
  description: text(2000).nullable(),
  image,
  order: z.number().int(),
  active: z.boolean(),
  parentId: id.nullable(),
  availableFrom: clock,
  availableTo: clock,
  availableDays: days,
  translations: z
    .record(z.string().max(10), z.object({ name: text(200).nullish(), description: text(2000).nullish() }))
    .nullable(),
});

const MANAGES = { permission: "manage_menu" } as const;

/** The categories as the back office edits them. */
export const categoryRoutes: RouteFamily = (api, { store }) => {
  // Kept whole as well as taken apart, because removeProduct needs the full set of kinds.
  const shared = kinds(store);
  const { products, categories, menus } = shared;

  /** Every category, and below each one its subcategories again. */
  const categoryAnswer = (
    category: CategoryRecord,
    all: readonly CategoryRecord[],
    productsOf?: (categoryId: string) => unknown[],
  ): CategoryRecord => ({
    ...category,
    ...(productsOf ? { products: productsOf(category.id) } : {}),
    children: all
      .filter(({ parentId }) => parentId === category.id)
      .map((child) => categoryAnswer(child, all, productsOf)),
  });

  api.get("/api/admin/categories", { permission: "anybody" }, ({ restaurantId }) => {
    // Sorting once is enough for both levels, since categoryAnswer picks children out of this list
    // by filtering, which keeps their order.
    const all = categories.list(restaurantId).sort((a, b) => a.order - b.order);
    const byCategory = new Map<string, Array<{ id: string; name: string; price: number; active: boolean }>>();

    for (const { id: productId, name, price: amount, active, categoryId, isSystem } of products.list(restaurantId)) {
      // System products are left out, so a category holding nothing else gets an empty list.
      if (!isSystem)
        byCategory.set(categoryId, [
          ...(byCategory.get(categoryId) ?? []),
          { id: productId, name, price: amount, active },
        ]);
    }

    return {
      categories: all.map((category) =>
        categoryAnswer(category, all, (categoryId) => byCategory.get(categoryId) ?? []),
      ),
    };
  });

  /** A category below itself would hide everything in it from every till. */
  const requireParent = (restaurantId: string, categoryId: string | null, parentId: string | null | undefined) => {
    // Climbs from the proposed parent to the root, looking for the category being moved. A
    // category set as its own parent is caught on the first step. On creation categoryId is null
    // and matches nothing.
    for (let above = parentId; above; above = categories.find(restaurantId, above)?.parentId) {
      if (above === categoryId)
        throw new ApiError(400, "CATEGORY_LOOP", "Une catégorie ne peut pas être rangée dans elle-même.");
      categories.get(restaurantId, above);
    }

    // Guards the depth from above: with Drinks > Wines, nothing can be placed under Wines.
    if (parentId && categories.get(restaurantId, parentId).parentId)
      throw new ApiError(400, "CATEGORY_TOO_DEEP", "Une sous-catégorie ne peut pas avoir de sous-catégories.");

    // Guards the depth from below: Drinks cannot go under another category while it holds Wines,
    // which would then sit on a third level. A new category has no children yet, so the null id
    // skips this.
    if (parentId && categoryId && categories.list(restaurantId, { state: categoryId }).length > 0) {
      throw new ApiError(
        400,
        "CATEGORY_TOO_DEEP",
        "Une catégorie qui a des sous-catégories reste une catégorie principale.",
      );
    }
  };

  api.post(
    "/api/admin/categories",
    { ...MANAGES, body: categoryFields.partial().required({ name: true }) },
    ({ restaurantId, body, now, emit }) => {
      requireParent(restaurantId, null, body.parentId);
      // Later spreads win: the blank values come first, then the next free order, then what was
      // sent.
      const category = categories.put(restaurantId, {
        id: randomUUID(),
        ...BLANK_CATEGORY,
        order: nextOrder(categories.list(restaurantId)),
        ...body,
        createdAt: now.toISOString(),
      });

      emit("menu:updated", {});
      return { category: { ...category, children: [] } };
    },
  );

  api.put(
    "/api/admin/categories/reorder",
    { ...MANAGES, body: z.object({ categoryIds: ids }) },
    ({ restaurantId, body, emit }) => {
      // Each category takes its index as order. An unknown id leaves a gap in the numbering, which
      // does not disturb the sort.
      body.categoryIds.forEach((categoryId, order) => {
        const category = categories.find(restaurantId, categoryId);
        if (category) categories.put(restaurantId, { ...category, order });
      });
      emit("menu:updated", {});
      return { success: true };
    },
  );

  api.put(
    "/api/admin/categories/:id",
    { ...MANAGES, body: editOf(categoryFields) },
    ({ restaurantId, params, body, emit }) => {
      // Without parentId in the body, all of the parent checks are skipped and the edit goes
      // straight to patchOver.
      requireParent(restaurantId, params.id ?? "", body.parentId);
      const category = patchOver(categories, restaurantId, params.id, body);
      emit("menu:updated", {});
      return { category: categoryAnswer(category, categories.list(restaurantId)) };
    },
  );

  api.put(
    "/api/admin/categories/:id/products/reorder",
    { ...MANAGES, body: z.object({ productIds: ids }) },
    ({ restaurantId, params, body, emit }) => {
      const category = categories.get(restaurantId, params.id ?? "");
      body.productIds.forEach((productId, order) => {
        const product = products.find(restaurantId, productId);
        if (!product) return;
        // The order belongs to the pair of product and category. In its main category it sits on
        // the product; elsewhere it sits on the matching link, so the main order is left alone.
        if (product.categoryId === category.id) products.put(restaurantId, { ...product, order });
        else
          products.put(restaurantId, {
            ...product,
            categoryLinks: product.categoryLinks.map((link) =>
              link.categoryId === category.id ? { ...link, order } : link,
            ),
          });
      });
      emit("menu:updated", {});
      return { success: true };
    },
  );

  api.delete("/api/admin/categories/:id", MANAGES, ({ restaurantId, params, now, emit }) => {
    const categoryId = params.id ?? "";
    for (const product of products.list(restaurantId, { state: categoryId }))
      removeProduct(shared, restaurantId, product.id);
    // Subcategories were not part of the question: they move up rather than vanish with their products.
    const children = categories.list(restaurantId, { state: categoryId }).sort((a, b) => a.order - b.order);
    // The children were collected beforehand because clearing parentId takes them out of that
    // lookup, and the menus below still need them.
    for (const child of children) categories.put(restaurantId, { ...child, parentId: null });

    // And they stay in the menus that showed them with it.
    for (const menu of menus.list(restaurantId)) {
      // Menus that do not name the category are not written, so their updatedAt stays as it was.
      if (!menu.categoryIds.includes(categoryId)) continue;
      // The children take the deleted category's place, in their own order. For a menu [a, x, b]
      // where x held c and a, this gives [a, c, a, b], and the Set below reduces it to [a, c, b].
      // Without children the id simply disappears.
      const linked = menu.categoryIds.flatMap((id) => (id === categoryId ? children.map((child) => child.id) : [id]));
      menus.put(restaurantId, { ...menu, categoryIds: [...new Set(linked)], updatedAt: now.toISOString() });
    }

    categories.remove(restaurantId, categoryId);
    emit("menu:updated", {});
    return { success: true };
  });
};
