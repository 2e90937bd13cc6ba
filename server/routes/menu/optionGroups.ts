/*
 * Serves the admin routes for option groups and the items inside them. Items live within their
 * group's record, so changing one means putting the whole group back. Which products offer a group
 * is stored the other way round, in each product's `optionGroupIds`: `offering` reads those links
 * and `attach` rewrites them. Creating, editing and duplicating a group all end in `save`, which
 * stores the group first and its links second. Each write emits "menu:updated".
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { foldText } from "@/core/lib/text";
import type { RouteFamily } from "../../kernel/api";
import { editOf, overCurrent } from "../../kernel/edits";
import { ApiError, notFound } from "../../kernel/errors";
import { id, ids, image, price, text } from "../../menu/fields";
import { keepFormerPrice } from "../../menu/formerPrices";
import { notePrices } from "../../menu/priceNotes";
import { kinds, type OptionGroupRecord, type OptionItemRecord } from "../../model";

const count = z.number().int().min(0).max(1000);
/**
 * `productIds` is accepted here but is not part of the stored group; `save` splits it off and
 * passes it to `attach`.
 */
const groupFields = z.object({
  name: text(200).min(1),
  description: text(2000).nullable(),
  notes: text(2000).nullable(),
  type: z.enum(["SINGLE", "MULTIPLE", "QUANTITY", "INGREDIENT"]),
  minSelect: count,
  maxSelect: count.nullable(),
  freeCount: count,
  maxQtyPerItem: count.nullable(),
  translations: z.record(z.string().max(10), z.unknown()).nullable(),
  categoryIds: ids,
  productIds: ids,
});

type GroupFields = Partial<z.infer<typeof groupFields>>;

/**
 * All fields are optional for an edit; the creating route makes `name` required again.
 */
const itemFields = z
  .object({
    name: text(200).min(1),
    price,
    image,
    isDefault: z.boolean(),
    includedFree: z.boolean(),
    active: z.boolean(),
    productId: id.nullable(),
    maxQuantity: count.nullable(),
    catalogId: id.nullable(),
  })
  .partial();

const MANAGES = { permission: "manage_menu" } as const;

/** Option groups with their items. */
export const optionGroupRoutes: RouteFamily = (api, { store }) => {
  const { optionGroups, products } = kinds(store);

  // Goes through all products on each call, which is fine for one group; the listing route builds
  // its own index instead.
  const offering = (restaurantId: string, groupId: string): string[] =>
    products
      .list(restaurantId)
      .filter((product) => product.optionGroupIds.includes(groupId))
      .map((product) => product.id);

  // The product ids are passed in so that the caller decides how to find them. The items are
  // copied before sorting, because `sort` would otherwise reorder the array inside the record.
  const groupAnswer = (group: OptionGroupRecord, productIds: readonly string[]) => {
    const { categoryIds, ...shown } = group;

    return {
      ...shown,
      items: [...group.items].sort((a, b) => a.order - b.order),
      categories: categoryIds.map((categoryId) => ({ categoryId })),
      products: productIds.map((productId) => ({ productId })),
    };
  };

  /** The products name their groups themselves, in the order in which the till asks. */
  const attach = (restaurantId: string, groupId: string, productIds: readonly string[] | undefined, now: Date) => {
    // Undefined means the request did not speak of products, so the links stay. An empty list is
    // different: it detaches the group from every product.
    if (!productIds) return;

    for (const product of products.list(restaurantId)) {
      const has = product.optionGroupIds.includes(groupId);
      // Products whose link is already right are not written. If A and B offer the group and the
      // request names B and C, A loses it, B is skipped and C gains it.
      if (has === productIds.includes(product.id)) continue;
      // Only a product that loses the group is handed over, and before the put, while it still
      // names the group.
      if (has) keepFormerPrice(store, restaurantId, "product", product, now);
      // A gained group goes to the end of the list, so the order of the product's other groups is
      // unchanged.
      products.put(restaurantId, {
        ...product,
        optionGroupIds: has
          ? product.optionGroupIds.filter((other) => other !== groupId)
          : [...product.optionGroupIds, groupId],
      });
    }
  };

  // The answer reads the links back after `attach`, so it shows what the products now hold, also
  // when the request named none.
  const save = (restaurantId: string, group: OptionGroupRecord, { productIds, ...fields }: GroupFields, now: Date) => {
    const saved = optionGroups.put(restaurantId, { ...group, ...fields });
    attach(restaurantId, saved.id, productIds, now);
    return { group: groupAnswer(saved, offering(restaurantId, saved.id)) };
  };

  // A base for creation only: `save` lays the request over it, and the route requires a name, so
  // the one given here is replaced.
  const emptyGroup = (order: number, createdAt: string): OptionGroupRecord => ({
    id: randomUUID(),
    name: "",
    description: null,
    type: "SINGLE",
    minSelect: 0,
    maxSelect: null,
    freeCount: 0,
    maxQtyPerItem: null,
    items: [],
    categoryIds: [],
    order,
    createdAt,
  });

  api.get("/api/admin/options", { permission: "anybody" }, ({ restaurantId }) => {
    // Each product is read once, however many groups there are: other tills wait for this answer.
    const productIds = new Map<string, string[]>();

    for (const { id: productId, optionGroupIds } of products.list(restaurantId)) {
      // Turns the links round: P1 with g1 and g2, and P2 with g1, give g1 → P1, P2 and g2 → P1. A
      // group that no product names has no key, hence the empty list further down.
      for (const groupId of optionGroupIds) productIds.set(groupId, [...(productIds.get(groupId) ?? []), productId]);
    }

    const groups = optionGroups.list(restaurantId).sort((a, b) => a.order - b.order);
    return { groups: groups.map((group) => groupAnswer(group, productIds.get(group.id) ?? [])) };
  });

  api.post(
    "/api/admin/options",
    { ...MANAGES, body: groupFields.partial().required({ name: true }) },
    ({ restaurantId, body, now, emit }) => {
      emit("menu:updated", {});
      return save(restaurantId, emptyGroup(optionGroups.count(restaurantId), now.toISOString()), body, now);
    },
  );

  api.put(
    "/api/admin/options/:id",
    { ...MANAGES, body: editOf(groupFields) },
    ({ restaurantId, params, body, now, emit }) => {
      const before = optionGroups.get(restaurantId, params.id ?? "");
      keepFormerPrice(store, restaurantId, "options", before, now);
      emit("menu:updated", {});

      // The current links are looked up only when the request names products; otherwise the pass
      // over all products is spared.
      return save(
        restaurantId,
        before,
        overCurrent(body, { ...before, ...(body.productIds ? { productIds: offering(restaurantId, before.id) } : {}) }),
        now,
      );
    },
  );

  api.delete("/api/admin/options/:id", MANAGES, ({ restaurantId, params, now, emit }) => {
    // The order counts: the group's former state is taken first, then the products let go of it,
    // and only then is it removed, so that no product is left naming a group that is gone.
    keepFormerPrice(store, restaurantId, "options", optionGroups.find(restaurantId, params.id ?? ""), now);
    attach(restaurantId, params.id ?? "", [], now);
    optionGroups.remove(restaurantId, params.id ?? "");
    emit("menu:updated", {});
    return { success: true };
  });

  api.post(
    "/api/admin/options/:id/duplicate",
    { ...MANAGES, body: z.object({ copyAssignments: z.boolean().default(false) }) },
    ({ restaurantId, params, body, now, emit }) => {
      const source = optionGroups.get(restaurantId, params.id ?? "");
      // The items need new ids as well as the group. `groupOfItem` takes the first group that
      // holds an item id, so a shared id could send an edit of the copy to the source.
      const copy = {
        ...source,
        id: randomUUID(),
        name: `${source.name} (copie)`,
        items: source.items.map((item) => ({ ...item, id: randomUUID() })),
        categoryIds: body.copyAssignments ? source.categoryIds : [],
        order: optionGroups.count(restaurantId),
        createdAt: now.toISOString(),
      };

      emit("menu:updated", {});

      // Without `copyAssignments` no `productIds` are passed and `attach` does nothing; with it,
      // the source's products gain the copy as a further group and keep the source.
      return save(
        restaurantId,
        copy,
        body.copyAssignments ? { productIds: offering(restaurantId, source.id) } : {},
        now,
      );
    },
  );

  // ── Items ──

  const groupOfItem = (restaurantId: string, itemId: string | undefined) => {
    // The item route carries only the item's id, so its group has to be searched for among all
    // groups. This relies on item ids being unique across groups.
    const group = optionGroups.list(restaurantId).find(({ items }) => items.some((item) => item.id === itemId));
    if (!group) throw notFound("Option");
    return group;
  };

  api.post(
    "/api/admin/options/:id/items",
    { ...MANAGES, body: itemFields.required({ name: true }).extend({ force: z.boolean().optional() }) },
    ({ restaurantId, params, body, emit }) => {
      const { force, ...fields } = body;
      const group = optionGroups.get(restaurantId, params.id ?? "");
      // Names are compared in their folded form rather than letter for letter. `force` skips the
      // search, which lets a second item of the same name in; otherwise the 409 carries the id and
      // name of the item already there.
      const twin = force ? undefined : group.items.find(({ name }) => foldText(name) === foldText(fields.name));
      if (twin)
        throw new ApiError(409, "DUPLICATE_NAME", "Une option de ce nom existe déjà dans ce groupe.", {
          error: "DUPLICATE_NAME",
          item: { id: twin.id, name: twin.name },
        });

      // Sent fields replace the defaults. The order is one above the highest in use, not the
      // number of items: orders 0, 1 and 4 give 5, where counting would give 3 and put the item
      // before the last. An empty group starts at 0.
      const item: OptionItemRecord = {
        id: randomUUID(),
        price: 0,
        image: null,
        isDefault: false,
        active: true,
        order: group.items.reduce((last, { order }) => Math.max(last, order + 1), 0),
        productId: null,
        maxQuantity: null,
        catalogId: null,
        ...fields,
      };

      optionGroups.put(restaurantId, { ...group, items: [...group.items, item] });
      emit("menu:updated", {});
      return { item };
    },
  );

  api.put(
    "/api/admin/options/:id/items/reorder",
    { ...MANAGES, body: z.object({ itemIds: ids }) },
    ({ restaurantId, params, body, emit }) => {
      const group = optionGroups.get(restaurantId, params.id ?? "");
      // A listed item takes its index in the request, and one left out keeps its old order. Ids
      // that are not in this group have no effect, though they still use up an index.
      const place = (item: OptionItemRecord) =>
        body.itemIds.includes(item.id) ? body.itemIds.indexOf(item.id) : item.order;

      optionGroups.put(restaurantId, { ...group, items: group.items.map((item) => ({ ...item, order: place(item) })) });
      emit("menu:updated", {});
      return { success: true };
    },
  );

  api.put(
    "/api/admin/options/items/:id",
    { ...MANAGES, body: itemFields },
    ({ restaurantId, params, body, emit, session, now }) => {
      const group = groupOfItem(restaurantId, params.id);
      // Has to come before the put, which replaces the group together with the item's old price.
      keepFormerPrice(store, restaurantId, "options", group, now);
      // Of a single choice only one can be made beforehand.
      const endsDefaults = body.isDefault === true && group.type === "SINGLE";
      // When B becomes the default of a SINGLE group where A was, A is cleared in the same write.
      // Setting `isDefault` to false, or editing a group of another type, leaves the other items
      // alone.
      const items = group.items.map((item) => {
        if (item.id === params.id) return { ...item, ...body };
        return endsDefaults ? { ...item, isDefault: false } : item;
      });

      optionGroups.put(restaurantId, { ...group, items });
      // Picks the same item out of the old and the new list, so that `notePrices` can compare its
      // name and price before and after.
      const [before, item] = [group.items, items].map((list) => list.find(({ id }) => id === params.id));
      if (before && item) notePrices(store, { restaurantId, session, now }, before, item);
      emit("menu:updated", {});
      return { item };
    },
  );

  api.delete("/api/admin/options/items/:id", MANAGES, ({ restaurantId, params, now, emit }) => {
    // Searches by itself instead of calling `groupOfItem`, which would throw: an item that is
    // already gone leaves `group` undefined and nothing is put.
    const group = optionGroups.list(restaurantId).find(({ items }) => items.some((item) => item.id === params.id));
    keepFormerPrice(store, restaurantId, "options", group, now);
    if (group) optionGroups.put(restaurantId, { ...group, items: group.items.filter((item) => item.id !== params.id) });
    emit("menu:updated", {});
    return { success: true };
  });
};
