/*
 * Gives the tills the menu that can be sold right now and the suggestions that go with it, and
 * lets the back office manage those suggestions and read the combos. The open routes take the
 * restaurant from the path, whereas the admin routes get it from the call. Products are priced
 * through a Catalogue for a given moment, in the menu as in the combos. Suggestion rules go
 * through one sorted list, so tills and back office see them in the same order.
 */
import { z } from "zod";
import type { RouteFamily } from "../../kernel/api";
import { editOf, patchOver } from "../../kernel/edits";
import { Catalogue } from "../../menu/catalogue";
import { id, ids } from "../../menu/fields";
import { kinds, type UpsellRuleRecord } from "../../model";
import { kioskConfig } from "../../settings/kioskConfig";
import { restaurantInfo } from "../../settings/restaurantInfo";

/**
 * The message is trimmed first, so one made of spaces ends up as null and is stored like no
 * message at all. A rule always needs at least one product to suggest, also when
 * suggestedProductIds is sent in an edit.
 */
const upsellRule = z.object({
  name: z.string().trim().min(1).max(200),
  triggerProductId: id.nullable(),
  triggerCategoryIds: ids,
  suggestedProductIds: ids.min(1),
  message: z
    .string()
    .trim()
    .max(500)
    .nullable()
    .transform((message) => message || null),
  priority: z.number().int(),
});
/**
 * Only the name and the suggestions must be sent; the creating handler supplies the values for the
 * rest.
 */
const newUpsellRule = upsellRule.partial().required({ name: true, suggestedProductIds: true });

/** What the tills sell from: the menu at its prices of the moment, the combos and the suggestions. */
export const menuRoutes: RouteFamily = (api, { store, now }) => {
  const shared = kinds(store);

  api.open("GET", "/api/menu/:restaurantId", {}, ({ params }) => {
    const restaurantId = params.restaurantId ?? "";
    // Taken once for the whole answer, so that opening times and prices are judged at the same
    // instant. Asking again for each product could mix two price periods in one menu.
    const at = now();
    const catalogue = new Catalogue(store, shared, restaurantId);
    const categories = [...catalogue.categories.values()]
      .filter((category) => category.active && catalogue.isOpen(category, at))
      .sort((a, b) => a.order - b.order);
    // A product must be switched on, must not be a system product and must be open at this moment.
    // Inactive and system products are left out before any price is worked out.
    const products = shared.products
      .list(restaurantId)
      .filter((product) => product.active && !product.isSystem && catalogue.isOpen(product, at));
    // The logo falls back to null when there is none, because an undefined value would drop the
    // field from the JSON.
    const { name, logo = null } = restaurantInfo(store, restaurantId);

    // Categories are copied field by field, so a field added to the category record does not reach
    // the tills until it is named here.
    return {
      restaurant: { id: restaurantId, name, logo },
      config: kioskConfig(store, restaurantId),
      categories: categories.map(({ id, name, description, image, parentId, order }) => ({
        id,
        name,
        description,
        image,
        parentId,
        order,
      })),
      products: products.sort((a, b) => a.order - b.order).map((product) => catalogue.sold(product, at)),
    };
  });

  /** The highest priority first: the till takes the first rule that matches. */
  const upsellRules = (restaurantId: string): UpsellRuleRecord[] =>
    shared.upsellRules.list(restaurantId).sort((a, b) => b.priority - a.priority);

  // The priority itself is not sent: the order of the rules carries it, so a till must keep the
  // list as it comes.
  api.open("GET", "/api/menu/:restaurantId/upsell", {}, ({ params }) => ({
    rules: upsellRules(params.restaurantId ?? "").map(
      ({ id, triggerProductId, triggerCategoryIds, suggestedProductIds, message }) => ({
        id,
        triggerProductId,
        triggerCategoryIds,
        suggestedProductIds,
        message,
      }),
    ),
  }));

  // Adds readable names beside the stored ids, for the screen only. The ids stay in the answer,
  // and triggerProduct is absent when the rule has no trigger product.
  const ruleAnswer = (restaurantId: string, rule: UpsellRuleRecord) => {
    // Looks among the current products first and then among the removed ones, so a rule still
    // shows the name of a product that was deleted. If neither has it, the name is empty and the
    // entry stays in the list.
    const name = (id: string) => ({
      id,
      name: (shared.products.find(restaurantId, id) ?? shared.removedProducts.find(restaurantId, id))?.name ?? "",
    });

    return {
      ...rule,
      ...(rule.triggerProductId ? { triggerProduct: name(rule.triggerProductId) } : {}),
      suggestedProducts: rule.suggestedProductIds.map(name),
    };
  };

  api.get("/api/admin/upsell", { permission: "anybody" }, ({ restaurantId }) => ({
    rules: upsellRules(restaurantId).map((rule) => ruleAnswer(restaurantId, rule)),
  }));

  const offers = { permission: "manage_offers" } as const;
  api.post("/api/admin/upsell", { ...offers, body: newUpsellRule }, ({ restaurantId, body, now: at, emit }) => {
    emit("menu:updated", {});

    // These values stand in for what was not sent. A rule with just a name and its suggestions is
    // stored with priority 0 and no trigger, behind the rules of a higher priority.
    return {
      rule: ruleAnswer(
        restaurantId,
        shared.upsellRules.create(restaurantId, {
          triggerProductId: null,
          triggerCategoryIds: [],
          message: null,
          priority: 0,
          ...body,
          createdAt: at.toISOString(),
        }),
      ),
    };
  });
  api.put("/api/admin/upsell/:id", { ...offers, body: editOf(upsellRule) }, ({ restaurantId, params, body, emit }) => {
    emit("menu:updated", {});
    return { rule: ruleAnswer(restaurantId, patchOver(shared.upsellRules, restaurantId, params.id, body)) };
  });
  api.delete("/api/admin/upsell/:id", offers, ({ restaurantId, params, emit }) => {
    shared.upsellRules.remove(restaurantId, params.id ?? "");
    emit("menu:updated", {});
    return { ok: true };
  });

  // Reads combos with their products filled in at the prices of the call's own time, through the
  // same sold method as the public menu.
  api.get("/api/admin/combos", { permission: "anybody" }, ({ restaurantId, now: at }) => {
    const catalogue = new Catalogue(store, shared, restaurantId);
    const combos = shared.combos.list(restaurantId).sort((a, b) => a.order - b.order);

    return {
      combos: combos.map((combo) => ({
        ...combo,
        steps: combo.steps.map((step) => ({
          ...step,
          products: step.products.flatMap((entry) => {
            // A product that is gone or switched off drops out of its step. The step itself stays,
            // so it can come back with an empty list.
            const product = shared.products.find(restaurantId, entry.productId);
            return product?.active ? [{ ...entry, product: catalogue.sold(product, at) }] : [];
          }),
        })),
      })),
    };
  });
};
