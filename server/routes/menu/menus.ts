/*
 * Serves the admin routes for menus: listing, creating, reordering, editing and deleting them, and
 * setting a product's price or visibility inside one. A menu stores its products as `overrides`,
 * one entry per product, while requests and edits speak of `productIds`; `entriesFor` turns the
 * second into the first. Menu records leave through `answer`, which joins in names and images from
 * the catalogue at reading time. Where an edit or a deletion can change prices, `keepFormerPrice`
 * gets the record as it stood, so it has to run before the patch or the removal. The writing
 * routes each emit "menu:updated".
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { RouteFamily } from "../../kernel/api";
import { editOf, overCurrent } from "../../kernel/edits";
import { clock, days, id, ids, image, price } from "../../menu/fields";
import { keepFormerPrice } from "../../menu/formerPrices";
import { notePrices } from "../../menu/priceNotes";
import { kinds, type MenuRecord } from "../../model";

const menu = z.object({
  name: z.string().trim().min(1).max(200),
  description: z.string().trim().max(2000).nullable(),
  image,
  position: z.number().int(),
  active: z.boolean(),
  scheduleEnabled: z.boolean(),
  scheduleFrom: clock,
  scheduleTo: clock,
  scheduleDays: days,
  categoryIds: ids,
  productIds: ids,
});
/**
 * An absent key leaves the stored value alone, while a `priceOverride` of null replaces it, so the
 * two must stay distinct.
 */
const entry = z.object({
  productId: id,
  priceOverride: price.nullable().optional(),
  isVisible: z.boolean().optional(),
});

type Entry = MenuRecord["overrides"][number];

/** Named selections of the catalogue, with prices of their own while they are in force. */
export const menusRoutes: RouteFamily = (api, { store }) => {
  const { menus, categories, products } = kinds(store);
  const manages = { permission: "manage_menu" } as const;

  // The nested `product.price` is the catalogue price; the menu's own price stays beside it as
  // `priceOverride`. An entry can outlive its product, and then the defaults fill the answer
  // instead of an error.
  const entryAnswer = (restaurantId: string, menuId: string, { productId, ...own }: Entry) => {
    const { name = "", price = 0, image = null, categoryId = "" } = products.find(restaurantId, productId) ?? {};
    return { ...own, menuId, productId, product: { id: productId, name, price, image, categoryId } };
  };

  // `overrides` and `categoryIds` are taken out of the record and sent as joined lists instead. A
  // link's id is composed here, not stored: menu "m1" with category "c2" gives "m1:c2". Its
  // `order` is the place in `categoryIds`.
  const answer = (restaurantId: string, { overrides, categoryIds, ...own }: MenuRecord) => ({
    ...own,
    restaurantId,
    categoryLinks: categoryIds.map((categoryId, order) => {
      const { name = "", image = null, parentId = null } = categories.find(restaurantId, categoryId) ?? {};

      return {
        id: `${own.id}:${categoryId}`,
        menuId: own.id,
        categoryId,
        order,
        category: { id: categoryId, name, image, parentId },
      };
    }),
    productOverrides: overrides.map((override) => entryAnswer(restaurantId, own.id, override)),
  });

  const newEntry = (productId: string): Entry => ({
    id: randomUUID(),
    productId,
    priceOverride: null,
    isVisible: true,
  });

  /**
   * A product keeps its price in the menu when the list of products is sent again. One that was hidden there and is
   * chosen anew is shown.
   */
  const entriesFor = (
    productIds: readonly string[],
    overrides: readonly Entry[],
    chosenAnew: ReadonlySet<string> = new Set(),
  ): Entry[] => {
    const known = new Map(overrides.map((override) => [override.productId, override]));

    // The result follows `productIds` alone, in that order. With entries for A and B and a request
    // for B and C, B keeps its id and price, C gets a new entry, and A's entry is dropped together
    // with its price.
    return productIds.map((productId) => ({
      ...(known.get(productId) ?? newEntry(productId)),
      ...(chosenAnew.has(productId) ? { isVisible: true } : {}),
    }));
  };

  const inOrder = (restaurantId: string) => menus.list(restaurantId).sort((a, b) => a.position - b.position);

  api.get("/api/admin/menus", { permission: "anybody" }, ({ restaurantId }) => ({
    menus: inOrder(restaurantId).map((record) => answer(restaurantId, record)),
  }));

  api.post(
    "/api/admin/menus",
    { ...manages, body: menu.partial().required({ name: true }) },
    ({ restaurantId, body: { productIds = [], ...fields }, now, emit }) => {
      const createdAt = now.toISOString();
      // The order of the keys matters: the defaults come first so that sent fields replace them,
      // and `overrides` and the dates come last so that nothing sent can. With three menus present
      // and no position sent, the new one gets 3.
      const record = menus.create(restaurantId, {
        description: null,
        image: null,
        position: menus.count(restaurantId),
        active: true,
        scheduleEnabled: false,
        scheduleFrom: null,
        scheduleTo: null,
        scheduleDays: [],
        categoryIds: [],
        ...fields,
        overrides: entriesFor(productIds, []),
        createdAt,
        updatedAt: createdAt,
      });

      emit("menu:updated", {});
      return { menu: answer(restaurantId, record) };
    },
  );

  api.put(
    "/api/admin/menus/reorder",
    { ...manages, body: z.object({ menuIds: ids }) },
    ({ restaurantId, body, emit }) => {
      // An unknown id is skipped but still uses up its index: for a, x, b with x unknown, a gets 0
      // and b gets 2. Menus left out of the list keep their position.
      body.menuIds.forEach((id, position) => {
        if (menus.find(restaurantId, id)) menus.patch(restaurantId, id, { position });
      });
      emit("menu:updated", {});
      return { ok: true };
    },
  );

  api.put("/api/admin/menus/:id", { ...manages, body: editOf(menu) }, ({ restaurantId, params, body, now, emit }) => {
    const before = menus.get(restaurantId, params.id ?? "");
    const { id, overrides } = before;
    keepFormerPrice(store, restaurantId, "menu", before, now);
    // The record holds entries rather than `productIds`, so the list is derived here to give
    // `overCurrent` a current state in the same shape as the request.
    const { productIds, ...fields } = overCurrent(body, {
      ...before,
      productIds: overrides.map((override) => override.productId),
    });
    // A product counts as chosen anew only if the request lists it and `startedFrom` did not: from
    // A, B to A, B, C that is C, which is then shown even if its entry was hidden. Without
    // `startedFrom` the request is compared with itself, so nothing is new and hidden products
    // stay hidden.
    const chosenBefore = new Set(body.startedFrom?.productIds ?? body.productIds);
    const entries = productIds
      ? entriesFor(productIds, overrides, new Set(body.productIds?.filter((productId) => !chosenBefore.has(productId))))
      : overrides;

    emit("menu:updated", {});

    return {
      menu: answer(
        restaurantId,
        menus.patch(restaurantId, id, { ...fields, overrides: entries, updatedAt: now.toISOString() }),
      ),
    };
  });

  api.delete("/api/admin/menus/:id", manages, ({ restaurantId, params, now, emit }) => {
    // `find` may give no record, and that is passed on as it is. The call has to come before
    // `remove`, while the menu can still be read.
    keepFormerPrice(store, restaurantId, "menu", menus.find(restaurantId, params.id ?? ""), now);
    menus.remove(restaurantId, params.id ?? "");
    emit("menu:updated", {});
    return { ok: true };
  });

  api.get("/api/admin/menus/:id/overrides", { permission: "anybody" }, ({ restaurantId, params }) => {
    const { id, overrides } = menus.get(restaurantId, params.id ?? "");
    return { overrides: overrides.map((override) => entryAnswer(restaurantId, id, override)) };
  });

  // Both routes that change single entries write through here, so the menu's former state is
  // handed over before the patch and `updatedAt` moves with every such change.
  const saveEntries = (restaurantId: string, id: string, overrides: Entry[], now: Date) => {
    keepFormerPrice(store, restaurantId, "menu", menus.get(restaurantId, id), now);
    return menus.patch(restaurantId, id, { overrides, updatedAt: now.toISOString() });
  };

  api.put(
    "/api/admin/menus/:id/overrides",
    { ...manages, body: entry },
    ({ restaurantId, params, body, now, emit, session }) => {
      const { id, name, overrides } = menus.get(restaurantId, params.id ?? "");
      const known = overrides.find(({ productId }) => productId === body.productId);
      // The request is laid over the stored entry, or over a fresh one if the product is not in
      // the menu yet. A stored price of 850 with a body of only `isVisible: false` stays 850 and
      // becomes hidden.
      const saved = { ...(known ?? newEntry(body.productId)), ...body };
      // A known entry is replaced in its place, which keeps the order of the products; a new one
      // goes to the end.
      saveEntries(
        restaurantId,
        id,
        known ? overrides.map((override) => (override === known ? saved : override)) : [...overrides, saved],
        now,
      );
      const label = [products.find(restaurantId, body.productId)?.name, name].filter(Boolean).join(", ");
      // An entry that did not exist has no earlier price, so the first argument then carries
      // undefined. The label drops a missing product name instead of leaving a stray comma.
      notePrices(
        store,
        { restaurantId, session, now },
        { name: label, price: known?.priceOverride },
        { name: label, price: saved.priceOverride },
      );
      emit("menu:updated", {});
      return { override: entryAnswer(restaurantId, id, saved) };
    },
  );

  api.delete("/api/admin/menus/:id/overrides/:productId", manages, ({ restaurantId, params, now, emit }) => {
    // The entry is also the product's membership, so removing it takes the product out of the
    // menu, not just its price. If none matches, the entries stay as they are but `updatedAt`
    // still moves.
    const { id, overrides } = menus.get(restaurantId, params.id ?? "");
    saveEntries(
      restaurantId,
      id,
      overrides.filter(({ productId }) => productId !== params.productId),
      now,
    );
    emit("menu:updated", {});
    return { ok: true };
  });
};
