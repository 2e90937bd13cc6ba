/*
 * Serves the product screens of the back office: listing, creating, editing, deleting and changing
 * many products at once. Requests speak of additionalCategoryIds while records keep categoryLinks,
 * so writes pass through toRecord and single answers through answerFor. A product that changes
 * category gets its new place from moved, whether it was edited alone or in bulk. Each write ends
 * by emitting menu:updated, after the store has been changed.
 */
import { z } from "zod";
import { foldText } from "@/core/lib/text";
import type { RouteFamily } from "../../kernel/api";
import { editOf, overCurrent } from "../../kernel/edits";
import { ApiError } from "../../kernel/errors";
import { BLANK_PRODUCT } from "../../menu/blankRecords";
import { Catalogue } from "../../menu/catalogue";
import { nextOrder, removeProduct } from "../../menu/changes";
import { clock, days, id, ids, image, price, text } from "../../menu/fields";
import { keepFormerPrice } from "../../menu/formerPrices";
import { notePrices } from "../../menu/priceNotes";
import { menuSettings } from "../../menu/settings";
import { kinds, type ProductRecord } from "../../model";

/**
 * The one list of editable fields, from which the bodies for creating and for editing are both
 * derived. A field added here is accepted by both, and toRecord passes it on to the record under
 * the same name unless it is renamed there.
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
  translations: z
    .record(z.string().max(10), z.object({ name: text(200).nullish(), description: text(2000).nullish() }))
    .nullable(),
  tieredPricing: z
    .array(z.object({ minQty: z.number().positive(), price }))
    .max(50)
    .nullable(),
  barcode: text(100).nullable(),
});
/**
 * Three fields must be sent; the creating handler fills in the others. The force flag is taken out
 * of the body there and never reaches the record.
 */
const newProduct = productFields
  .partial()
  .required({ name: true, price: true, categoryId: true })
  .extend({ force: z.boolean().optional() });

type ProductFields = Partial<z.infer<typeof productFields>>;

const MANAGES = { permission: "manage_menu" } as const;

/** The products as the back office edits them. */
export const productRoutes: RouteFamily = (api, { store }) => {
  const shared = kinds(store);
  const { products, categories } = shared;

  // Swaps the bare ids for id and name pairs, looked up in the catalogue. A category that is not
  // found becomes null, while an option group that is not found is dropped from the list.
  const productAnswer = (catalogue: Catalogue, product: ProductRecord) => {
    const category = catalogue.categories.get(product.categoryId);
    const { optionGroupIds, ...shown } = product;

    return {
      ...shown,
      category: category ? { id: category.id, name: category.name } : null,
      optionGroups: optionGroupIds.flatMap((groupId) => {
        const group = catalogue.optionGroups.get(groupId);
        return group ? [{ id: group.id, name: group.name }] : [];
      }),
    };
  };

  // Builds a new Catalogue for the answer, so the handlers call it after their write rather than
  // before.
  const answerFor = (restaurantId: string, product: ProductRecord) => ({
    product: productAnswer(new Catalogue(store, shared, restaurantId), product),
  });

  /** The request's fields as the record keeps them. */
  const toRecord = (
    { additionalCategoryIds, ...fields }: ProductFields,
    before?: ProductRecord,
  ): Partial<ProductRecord> => ({
    ...fields,
    ...(additionalCategoryIds
      ? {
          categoryLinks: additionalCategoryIds.map(
            (categoryId) => before?.categoryLinks.find((link) => link.categoryId === categoryId) ?? { categoryId },
          ),
        }
      : {}),
  });

  // The record found is not used: the lookup is there to refuse an id that leads to no category.
  // Undefined passes, because an edit may leave the category out.
  const requireCategory = (restaurantId: string, categoryId: string | undefined) => {
    if (categoryId !== undefined) categories.get(restaurantId, categoryId);
  };

  /** Behind what is there already: its old place would put it anywhere among dishes that were sorted without it. */
  const moved = (
    restaurantId: string,
    product: ProductRecord,
    categoryId: string | undefined,
  ): Partial<ProductRecord> =>
    categoryId === undefined || categoryId === product.categoryId
      ? {}
      : { categoryId, order: nextOrder(products.list(restaurantId, { state: categoryId })) };

  api.get("/api/admin/products", { permission: "anybody" }, ({ restaurantId, query }) => {
    const catalogue = new Catalogue(store, shared, restaurantId);
    // System products show only when includeSystem is exactly the string "true"; a value such as
    // "1" leaves them out.
    const shown = products.list(restaurantId).filter((product) => !product.isSystem || query.includeSystem === "true");
    return { products: shown.sort((a, b) => a.order - b.order).map((product) => productAnswer(catalogue, product)) };
  });

  api.post(
    "/api/admin/products",
    { ...MANAGES, body: newProduct },
    ({ restaurantId, body: { force, ...fields }, now, emit }) => {
      requireCategory(restaurantId, fields.categoryId);
      // Read once and used twice: to look for a product of the same name, and to place the new one
      // behind the others of its category.
      const siblings = products.list(restaurantId, { state: fields.categoryId });
      // Both names are folded before they are compared, so the match does not depend on the exact
      // spelling. The same name in another category is no twin, as only siblings are searched.
      const twin = force ? undefined : siblings.find(({ name }) => foldText(name) === foldText(fields.name));

      // The answer names the product already there, so the screen can show it. Sending the same
      // request with force set to true skips the search and creates the second product.
      if (twin) {
        throw new ApiError(409, "DUPLICATE_NAME", "Un article de ce nom existe déjà dans cette catégorie.", {
          error: "DUPLICATE_NAME",
          product: { id: twin.id, name: twin.name },
        });
      }

      // Later lines win: blank values first, then the restaurant's defaults, then what was sent.
      // With a default VAT rate of 10, a request that sends 5.5 is stored with 5.5. Name, price
      // and category are repeated because toRecord returns a Partial, whose type no longer
      // promises them.
      const product = products.create(restaurantId, {
        ...BLANK_PRODUCT,
        vatRate: menuSettings(store, restaurantId).defaultVatRate,
        order: nextOrder(siblings),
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
    },
  );

  api.put(
    "/api/admin/products/:id",
    { ...MANAGES, body: editOf(productFields) },
    ({ restaurantId, params, body, now, emit, session }) => {
      requireCategory(restaurantId, body.categoryId);
      const before = products.get(restaurantId, params.id ?? "");
      // The current record is given the request's own shape first, with categoryLinks turned back
      // into additionalCategoryIds, so that both sides of the edit can be set against each other
      // field by field.
      const changes = overCurrent(body, {
        ...before,
        additionalCategoryIds: before.categoryLinks.map((link) => link.categoryId),
      });

      // Takes the record as it stood, so it belongs before the put, while the former price is
      // still the current one.
      keepFormerPrice(store, restaurantId, "product", before, now);
      // Starts from the whole record, so fields that nobody sent survive. The place given by moved
      // replaces the old order, and what toRecord returns is laid over both. Passing before lets
      // toRecord reuse the existing category links with whatever else they hold.
      const product = products.put(restaurantId, {
        ...before,
        ...moved(restaurantId, before, body.categoryId),
        ...toRecord(changes, before),
        updatedAt: now.toISOString(),
      });

      // Needs the record from both sides of the write, hence its place after the put.
      notePrices(store, { restaurantId, session, now }, before, product);
      emit("menu:updated", {});
      return answerFor(restaurantId, product);
    },
  );

  // Deleting twice is fine: a till may repeat what it queued offline.
  api.delete("/api/admin/products/:id", MANAGES, ({ restaurantId, params, emit }) => {
    removeProduct(shared, restaurantId, params.id ?? "");
    emit("menu:updated", {});
    return { success: true };
  });

  // One body serves four actions: active matters to toggle alone, and categoryId to move and
  // category. The schema leaves both optional, so the handler checks them against the action.
  const bulk = z.object({
    action: z.enum(["delete", "toggle", "move", "category"]),
    productIds: ids,
    active: z.boolean().nullish(),
    categoryId: id.nullish(),
  });

  api.post("/api/admin/products/bulk", { ...MANAGES, body: bulk }, ({ restaurantId, body, emit }) => {
    const { action, active, categoryId } = body;
    if (action === "toggle" && typeof active !== "boolean")
      throw new ApiError(400, "VALIDATION_ERROR", "Données invalides");

    // A missing category becomes an empty id and goes through the same lookup. This happens before
    // the loop, so a refused category leaves every product as it was.
    if (action === "move" || action === "category") categories.get(restaurantId, categoryId ?? "");
    // Repeated ids are merged and unknown ones dropped without an error. Sent a, a and x, where x
    // does not exist, the loop sees a once and affected is 1.
    const known = [...new Set(body.productIds)].flatMap((productId) => products.find(restaurantId, productId) ?? []);

    // For a move, moved lists the target category again for each product, so every newcomer is
    // placed behind the ones moved before it. A product already in that category gets no change
    // and keeps its place, yet still counts as affected.
    for (const product of known) {
      if (action === "delete") removeProduct(shared, restaurantId, product.id);
      else
        products.put(
          restaurantId,
          action === "toggle"
            ? { ...product, active: active === true }
            : { ...product, ...moved(restaurantId, product, categoryId ?? undefined) },
        );
    }

    emit("menu:updated", {});
    return { success: true, affected: known.length };
  });
};
