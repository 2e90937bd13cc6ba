/*
 * Keeps a restaurant's selling rules and looks up scanned codes for the till. Reading and saving
 * the rules both go through rulesOf, so a change is laid over the rules as they stand at that
 * moment, and the saved result is both announced and returned. A scanned code is resolved to one
 * product record, from which both halves of the answer are built.
 */
import { z } from "zod";
import { DISCOUNT_ROLE_OPTIONS, readSalesRules } from "@/pricing/salesRules/salesRules";
import type { RouteFamily } from "../kernel/api";
import { notFound } from "../kernel/errors";
import { Catalogue } from "../menu/catalogue";
import { kinds } from "../model";
import { stockOf } from "../stock/products";

const salesRules = z
  .object({
    askCustomerFirstName: z.boolean(),
    discountRoles: z.enum(DISCOUNT_ROLE_OPTIONS.map(({ value }) => value)),
    changeCalculation: z.boolean(),
    mealVoucherDailyCap: z.number().min(0).max(1000),
    directPayment: z.boolean(),
  })
  .partial();

const SALES_RULES = "sales-rules";

/** What the register asks beside the menu: how the restaurant sells, and whose code was scanned. */
export const registerRoutes: RouteFamily = (api, { store }) => {
  const shared = kinds(store);
  const rulesOf = (restaurantId: string) => readSalesRules(store.setting(restaurantId, SALES_RULES, {}));

  api.get("/api/admin/settings/sales-rules", { permission: "anybody" }, ({ restaurantId }) => rulesOf(restaurantId));

  api.put(
    "/api/admin/settings/sales-rules",
    { permission: "access_settings", isForManagers: true, body: salesRules },
    (call) => {
      const { restaurantId, body, emit } = call;
      // A body of { directPayment: true } changes that rule alone: the spread of the present rules
      // comes first and supplies whatever was not sent.
      const rules = store.saveSetting(restaurantId, SALES_RULES, { ...rulesOf(restaurantId), ...body });
      emit("config:updated", { salesRules: rules });
      return rules;
    },
  );

  api.get("/api/admin/stock/barcode/:code", { permission: "anybody" }, ({ restaurantId, params, now }) => {
    const found = shared.products.findByRef(params.code ?? "", restaurantId);
    // This stops an unknown code before found.record is read below.
    if (!found) throw notFound("Produit");

    // The stock screens ask too, and read the other half.
    return {
      product: new Catalogue(store, shared, restaurantId).sold(found.record, now),
      data: stockOf(shared, restaurantId, found.record, now),
    };
  });
};
