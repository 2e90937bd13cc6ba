import { asRecord } from "@/core/lib/json";
import { BLANK_FORMULA } from "@/pricing/blankFormula";
import { ApiError } from "../../kernel/errors";
import { kinds } from "../../model";
import type { Difference, Differences } from "./difference";

/** Our back end lets a record be removed twice. */
const removedOnce = (
  at: string,
  kind: "products" | "categories" | "menus" | "optionGroups" | "optionCatalog" | "dailySpecials" | "suppliers",
): Difference => ({
  at: `DELETE /api/admin/${at}/:id`,
  before: (_body, { request, context }) => {
    const session = context.sessions.read(request.headers.authorization?.replace("Bearer ", ""));
    kinds(context.store)[kind].get(session.restaurantId, String(asRecord(request.params).id));
  },
});

export const MENU: Differences = [
  { event: "stock:counted", isMissing: true },
  { at: /^(POST|PUT) \/api\/admin\/formulas/, needs: ["name", "kind", "groups", ...Object.keys(BLANK_FORMULA)] },
  {
    at: "PUT /api/admin/upsell/:id",
    needs: ["name", "triggerProductId", "triggerCategoryIds", "suggestedProductIds", "priority"],
  },
  {
    at: /^(POST|PUT) \/api\/admin\/daily-specials/,
    needs: ["productId", "specialPrice", "discountPercent", "date", "dayOfWeek", "badge", "isActive"],
  },
  { at: /^(POST|PUT) \/api\/admin\/stock\/suppliers/, needs: ["name", "contactName", "email", "phone", "notes"] },
  { at: "PUT /api/admin/menus/:id/overrides", needs: ["productId", "priceOverride", "isVisible"] },
  // It makes no entries of them.
  { at: /^(POST|PUT) \/api\/admin\/menus(\/:id)?$/, ignores: ["productIds"] },
  // It writes no typed count down, and takes late sales off it.
  {
    at: "PUT /api/admin/stock/:id",
    after: (answer, { request, context }) => {
      const { restaurantId } = context.sessions.read(request.headers.authorization?.replace("Bearer ", ""));
      const { stockMovements } = kinds(context.store);
      const [last] = stockMovements.list(restaurantId, {
        state: String(asRecord(request.params).id),
        order: "newest",
        limit: 1,
      });

      if (last?.type === "ADJUSTMENT" && typeof asRecord(request.body).quantity === "number")
        stockMovements.remove(restaurantId, last.id);
      return answer;
    },
  },
  { at: "POST /api/admin/stock/:id/movements", lacks: ["stock"] },
  // Who counts the dishes does not see the options.
  {
    at: "GET /api/admin/option-catalog",
    before: (_body, { request, context }) => {
      const session = context.sessions.read(request.headers.authorization?.replace("Bearer ", ""));
      if (!context.sessions.can(session, "manage_menu"))
        throw new ApiError(403, "FORBIDDEN", "Vous n'avez pas le droit de faire cette action");
    },
  },
  { at: "GET /api/menu/:restaurantId", lacks: ["offerId", "catalogId"] },
  removedOnce("products", "products"),
  removedOnce("categories", "categories"),
  removedOnce("menus", "menus"),
  removedOnce("options", "optionGroups"),
  removedOnce("option-catalog", "optionCatalog"),
  removedOnce("daily-specials", "dailySpecials"),
  removedOnce("stock/suppliers", "suppliers"),
];
