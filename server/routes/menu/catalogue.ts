/*
 * Serves the back office's products and categories, along with menu counts and menu settings.
 * Product and category changes are written through the kinds of the store, then announced with
 * menu:updated once the records are in place; menu settings are saved without that event. Requests
 * name extra categories by id, and toRecord turns these into the links that the record keeps.
 * Product answers go the other way, with a Catalogue supplying the names of the category and
 * option groups.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { foldText } from "@/core/lib/text";
import type { RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import { Catalogue } from "../../menu/catalogue";
import { clock, days, id, ids, image, price, text } from "../../menu/fields";
import { type CategoryRecord, kinds, type ProductRecord } from "../../model";

/**
 * The full shape of an editable product, from which the create and edit bodies are derived. In
 * imageUrls, null entries count towards the limit of 20 and are then dropped: [a, null, b] becomes
 * [a, b], while null for the whole list stays null.
 */
const productFields = z.object({
  name: text(200).min(1),
  description: text(2000).nullable(),
  price,
  categoryId: id,
  vatRate: z.number().min(0).max(100),
  pricingType: z.enum(["UNIT", "WEIGHT"]),
  image,
  active: z.boolean(),
  order: z.number().int(),
  allergens: z.array(text(100)).max(50),
  optionGroupIds: ids,
  additionalCategoryIds: ids,
  takeawayPrice: price.nullable(),
  isVegetarian: z.boolean(),
  isVegan: z.boolean(),
  isGlutenFree: z.boolean(),
  isSpicy: z.boolean(),
  isNew: z.boolean(),
  isPopular: z.boolean(),
  isPromo: z.boolean(),
  promoPrice: price.nullable(),
  visibleOnKiosk: z.boolean(),
  visibleOnline: z.boolean(),
  happyHourEnabled: z.boolean(),
  happyHourPrice: price.nullable(),
  happyHourFrom: clock,
  happyHourTo: clock,
  happyHourDays: days,
  happyHourLabel: text(100).nullable(),
  availableFrom: clock,
  availableTo: clock,
  availableDays: days,
  imageUrls: z
    .array(image)
    .max(20)
    .transform((urls) => urls.filter((url) => url !== null))
    .nullable(),
  translations: z.record(z.string().max(10), z.object({ name: text(200).nullish(), description: text(2000).nullish() })).nullable(),
  tieredPricing: z.array(z.object({ minQty: z.number().positive(), price })).max(50).nullable(),
  barcode: text(100).nullable(),
});
/**
 * Everything is optional except name, price and categoryId; the create handler fills in the rest.
 * The force flag belongs to the request and is taken out before the record is built.
 */
const newProduct = productFields.partial().required({ name: true, price: true, categoryId: true }).extend({ force: z.boolean().optional() });
type ProductFields = Partial<z.infer<typeof productFields>>;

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
  translations: z.record(z.string().max(10), z.object({ name: text(200).nullish(), description: text(2000).nullish() })).nullable(),
});

const MENU_SETTINGS = "menu";
/**
 * Used for a restaurant that has saved no menu settings. The cast keeps autoRestock from being
 * typed as a plain string, so it matches the two values the schema accepts.
 */
const DEFAULT_MENU_SETTINGS = { vatRates: [5.5, 10, 20], defaultVatRate: 10, country: "FR", autoRestock: "OFF" as "OFF" | "DAILY" };
const menuSettings = z.object({
  vatRates: z.array(z.number().min(0).max(100)).min(1).max(20),
  defaultVatRate: z.number().min(0).max(100),
  country: text(10).optional(),
  autoRestock: z.enum(["OFF", "DAILY"]).optional(),
});

const MANAGES = { permission: "manage_menu" } as const;

/** The products and categories as the back office edits them. */
export const adminMenuRoutes: RouteFamily = (api, { store }) => {
  const { products, removedProducts, categories, optionGroups, formulas, menus, offers, dailySpecials, upsellRules } = kinds(store);

  // ── Products ──

  const productAnswer = (catalogue: Catalogue, product: ProductRecord) => {
    // A product whose category is not in the catalogue is still shown, with null for its category.
    const category = catalogue.categories.get(product.categoryId);
    // The raw ids are left out of the answer, because the optionGroups list below carries them
    // with their names.
    const { optionGroupIds, ...shown } = product;
    return {
      ...shown,
      category: category ? { id: category.id, name: category.name } : null,
      optionGroups: optionGroupIds.flatMap((groupId) => {
        // An id without a group yields an empty array, which flatMap removes, so the client gets
        // no holes in the list.
        const group = catalogue.optionGroups.get(groupId);
        return group ? [{ id: group.id, name: group.name }] : [];
      }),
    };
  };
  // Called after the write with a newly built Catalogue, so the names in the answer do not come
  // from one made before the change.
  const answerFor = (restaurantId: string, product: ProductRecord) => ({ product: productAnswer(new Catalogue(store, kinds(store), restaurantId), product) });

  /** The request's fields as the record keeps them. */
  const toRecord = ({ additionalCategoryIds, ...fields }: ProductFields, before?: ProductRecord): Partial<ProductRecord> => ({
    ...fields,
    ...(additionalCategoryIds
      ? {
          categoryLinks: additionalCategoryIds.map((categoryId) => before?.categoryLinks.find((link) => link.categoryId === categoryId) ?? { categoryId }),
        }
      : {}),
  });

  const requireCategory = (restaurantId: string, categoryId: string | undefined) => {
    // Undefined means that the request did not touch the category. The result of get is dropped:
    // the check rests wholly on get failing for an id it cannot resolve.
    if (categoryId !== undefined) categories.get(restaurantId, categoryId);
  };

  // Gives the first free place after the list, despite the name: orders 0, 4 and 2 give 5, and an
  // empty list gives 0.
  const lastOrder = (list: readonly { order: number }[]) => list.reduce((last, { order }) => Math.max(last, order + 1), 0);

  api.get("/api/admin/products", {}, ({ restaurantId, query }) => {
    const catalogue = new Catalogue(store, kinds(store), restaurantId);
    // System products stay hidden unless the query says exactly "true". The filter also yields a
    // new array, so the sort below does not reorder the one that list returned.
    const shown = products.list(restaurantId).filter((product) => !product.isSystem || query.includeSystem === "true");
    return { products: shown.sort((a, b) => a.order - b.order).map((product) => productAnswer(catalogue, product)) };
  });

  api.post("/api/admin/products", { ...MANAGES, body: newProduct }, ({ restaurantId, body: { force, ...fields }, now, emit }) => {
    requireCategory(restaurantId, fields.categoryId);
    const siblings = products.list(restaurantId, { state: fields.categoryId });
    // Names are compared in folded form, and within the chosen category alone. With force the
    // search is skipped, so a deliberate second product of the same name goes through.
    const twin = force ? undefined : siblings.find(({ name }) => foldText(name) === foldText(fields.name));
    if (twin) {
      // The twin's id and name travel with the error, so the client can show which product is in
      // the way and offer to send again with force.
      throw new ApiError(409, "DUPLICATE_NAME", "Un article de ce nom existe déjà dans cette catégorie.", { error: "DUPLICATE_NAME", product: { id: twin.id, name: twin.name } });
    }
    // Order matters in this object: defaults come first, then the fields that were sent. Name,
    // price and categoryId are repeated last because toRecord returns a Partial, which would leave
    // them optional for the type checker. With siblings at 0, 1 and 2 and no order sent, the
    // product gets 3.
    const product = products.create(restaurantId, {
      description: null,
      takeawayPrice: null,
      vatRate: store.setting(restaurantId, MENU_SETTINGS, DEFAULT_MENU_SETTINGS).defaultVatRate,
      image: null,
      categoryLinks: [],
      optionGroupIds: [],
      active: true,
      order: lastOrder(siblings),
      allergens: [],
      pricingType: "UNIT",
      tieredPricing: null,
      visibleOnKiosk: true,
      visibleOnline: true,
      ...toRecord(fields),
      name: fields.name,
      price: fields.price,
      categoryId: fields.categoryId,
      createdAt: now.toISOString(),
    });
    emit("menu:updated", {});
    return answerFor(restaurantId, product);
  });

  api.put("/api/admin/products/:id", { ...MANAGES, body: productFields.partial() }, ({ restaurantId, params, body, now, emit }) => {
    requireCategory(restaurantId, body.categoryId);
    const before = products.get(restaurantId, params.id ?? "");
    // The old record goes to toRecord so that links which remain keep their place. If a is linked
    // with order 3 and the request sends [a, b], the result is a with order 3 and b with none. An
    // empty list removes the links; leaving the field out keeps them.
    const product = products.put(restaurantId, { ...before, ...toRecord(body, before), updatedAt: now.toISOString() });
    emit("menu:updated", {});
    return answerFor(restaurantId, product);
  });

  // The copy is stored in removedProducts before the product is removed, so a failure between the
  // two steps leaves it in both places rather than in neither. An unknown id returns quietly,
  // which is what makes repeated deletes harmless.
  const removeProduct = (restaurantId: string, productId: string) => {
    const product = products.find(restaurantId, productId);
    if (!product) return;
    removedProducts.put(restaurantId, product);
    products.remove(restaurantId, productId);
  };

  // Deleting twice is fine: a till may repeat what it queued offline.
  api.delete("/api/admin/products/:id", MANAGES, ({ restaurantId, params, emit }) => {
    removeProduct(restaurantId, params.id ?? "");
    emit("menu:updated", {});
    return { success: true };
  });

  const bulk = z.object({ action: z.enum(["delete", "toggle", "move", "category"]), productIds: ids, active: z.boolean().nullish(), categoryId: id.nullish() });
  api.post("/api/admin/products/bulk", { ...MANAGES, body: bulk }, ({ restaurantId, body, emit }) => {
    const { action, active, categoryId } = body;
    // The schema lets active be absent or null because the other actions do not need it. This
    // check stops a toggle without a value before any product changes.
    if (action === "toggle" && typeof active !== "boolean") throw new ApiError(400, "VALIDATION_ERROR", "Données invalides");
    // Both action names mean the same here. The target category is looked up once, before the
    // loop, so a bad id cannot leave half of the products moved.
    if (action === "move" || action === "category") categories.get(restaurantId, categoryId ?? "");
    // Repeated ids are collapsed and unknown ones dropped, and affected counts what remains: [a,
    // a, x] with x unknown gives 1.
    const known = [...new Set(body.productIds)].flatMap((productId) => products.find(restaurantId, productId) ?? []);
    for (const product of known) {
      if (action === "delete") removeProduct(restaurantId, product.id);
      else products.put(restaurantId, action === "toggle" ? { ...product, active: active === true } : { ...product, categoryId: categoryId ?? product.categoryId });
    }
    emit("menu:updated", {});
    return { success: true, affected: known.length };
  });

  // ── Categories ──

  /** Every category, and below each one its subcategories again. */
  const categoryAnswer = (category: CategoryRecord, all: readonly CategoryRecord[], productsOf?: (categoryId: string) => unknown[]): CategoryRecord => ({
    ...category,
    ...(productsOf ? { products: productsOf(category.id) } : {}),
    children: all.filter(({ parentId }) => parentId === category.id).map((child) => categoryAnswer(child, all, productsOf)),
  });

  api.get("/api/admin/categories", {}, ({ restaurantId }) => {
    // Sorted before the tree is built: categoryAnswer filters this list at each level, and a
    // filter keeps the order, so children come out sorted as well.
    const all = categories.list(restaurantId).sort((a, b) => a.order - b.order);
    // Products are grouped in one pass, under their main categoryId. Those shown elsewhere through
    // categoryLinks are not repeated there.
    const byCategory = new Map<string, Array<{ id: string; name: string; price: number }>>();
    for (const { id: productId, name, price: amount, categoryId, isSystem } of products.list(restaurantId)) {
      if (!isSystem) byCategory.set(categoryId, [...(byCategory.get(categoryId) ?? []), { id: productId, name, price: amount }]);
    }
    return { categories: all.map((category) => categoryAnswer(category, all, (categoryId) => byCategory.get(categoryId) ?? [])) };
  });

  /** A category below itself would hide everything in it from every till. */
  const requireParent = (restaurantId: string, categoryId: string | null, parentId: string | null | undefined) => {
    // Walks from the proposed parent up to the root. If B lies below A, moving A under B visits B,
    // then A, and is refused. A new category passes null, which matches no id, and an absent or
    // null parent skips the loop.
    for (let above = parentId; above; above = categories.find(restaurantId, above)?.parentId) {
      if (above === categoryId) throw new ApiError(400, "CATEGORY_LOOP", "Une catégorie ne peut pas être rangée dans elle-même.");
      categories.get(restaurantId, above);
    }
  };

  api.post("/api/admin/categories", { ...MANAGES, body: categoryFields.partial().required({ name: true }) }, ({ restaurantId, body, now, emit }) => {
    requireParent(restaurantId, null, body.parentId);
    // The defaults stand before the body, so a field that was sent wins, including an explicit
    // order or parentId. The creation time comes last and cannot be overridden.
    const category = categories.put(restaurantId, {
      id: randomUUID(),
      description: null,
      image: null,
      order: lastOrder(categories.list(restaurantId)),
      active: true,
      parentId: null,
      availableFrom: null,
      availableTo: null,
      availableDays: [],
      ...body,
      createdAt: now.toISOString(),
    });
    emit("menu:updated", {});
    return { category: { ...category, children: [] } };
  });

  // This path also fits /categories/:id, so it is registered first; a router that takes the first
  // match would otherwise read "reorder" as an id.
  api.put("/api/admin/categories/reorder", { ...MANAGES, body: z.object({ categoryIds: ids }) }, ({ restaurantId, body, emit }) => {
    // The position in the list becomes the order. Unknown ids are skipped but still use up a
    // number: [c, x, a] gives c 0 and a 2. Categories not listed keep their order.
    body.categoryIds.forEach((categoryId, order) => {
      const category = categories.find(restaurantId, categoryId);
      if (category) categories.put(restaurantId, { ...category, order });
    });
    emit("menu:updated", {});
    return { success: true };
  });

  api.put("/api/admin/categories/:id", { ...MANAGES, body: categoryFields.partial() }, ({ restaurantId, params, body, emit }) => {
    requireParent(restaurantId, params.id ?? "", body.parentId);
    const category = categories.patch(restaurantId, params.id ?? "", body);
    emit("menu:updated", {});
    // The list is read again after the patch, so the children are current. No productsOf is
    // passed, hence the answer has no products.
    return { category: categoryAnswer(category, categories.list(restaurantId)) };
  });

  api.put("/api/admin/categories/:id/products/reorder", { ...MANAGES, body: z.object({ productIds: ids }) }, ({ restaurantId, params, body, emit }) => {
    const category = categories.get(restaurantId, params.id ?? "");
    body.productIds.forEach((productId, order) => {
      const product = products.find(restaurantId, productId);
      if (!product) return;
      // A product has one order in its main category and another on each link. Reordering a
      // category where it is merely linked must change that link, or the product would move in its
      // main category too. A product with no link here keeps its links unchanged.
      if (product.categoryId === category.id) products.put(restaurantId, { ...product, order });
      else products.put(restaurantId, { ...product, categoryLinks: product.categoryLinks.map((link) => (link.categoryId === category.id ? { ...link, order } : link)) });
    });
    emit("menu:updated", {});
    return { success: true };
  });

  api.delete("/api/admin/categories/:id", MANAGES, ({ restaurantId, params, emit }) => {
    const categoryId = params.id ?? "";
    // Products go through removeProduct, so deleting a category still leaves a copy of each in
    // removedProducts. The category itself is removed last, once nothing is left below it.
    for (const product of products.list(restaurantId, { state: categoryId })) removeProduct(restaurantId, product.id);
    // Subcategories were not part of the question: they move up rather than vanish with their products.
    for (const child of categories.list(restaurantId, { state: categoryId })) categories.put(restaurantId, { ...child, parentId: null });
    categories.remove(restaurantId, categoryId);
    emit("menu:updated", {});
    return { success: true };
  });

  // ── Counts and settings ──

  api.get("/api/admin/menu/counts", {}, ({ restaurantId }) => {
    const all = categories.list(restaurantId);
    const groups = optionGroups.list(restaurantId);
    // Options counts the groups and items the entries inside them: two groups of 3 and 2 entries
    // give 2 and 5. Categories and subcategories split the same list by parentId, so together they
    // make up its length.
    return {
      articles: products.list(restaurantId).filter((product) => !product.isSystem).length,
      items: groups.reduce((sum, group) => sum + group.items.length, 0),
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

  api.get("/api/admin/settings/menu", {}, ({ restaurantId }) => store.setting(restaurantId, MENU_SETTINGS, DEFAULT_MENU_SETTINGS));

  // The body is laid over the stored settings, so country and autoRestock keep their values when
  // left out.
  api.put("/api/admin/settings/menu", { ...MANAGES, body: menuSettings }, ({ restaurantId, body }) =>
    store.saveSetting(restaurantId, MENU_SETTINGS, { ...store.setting(restaurantId, MENU_SETTINGS, DEFAULT_MENU_SETTINGS), ...body }),
  );
};
