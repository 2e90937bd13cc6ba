import { z } from "zod";
import type { RouteFamily } from "../../kernel/api";
import { clock, days, id, ids, image, price } from "../../menu/fields";
import { keepFormerPrice } from "../../menu/formerPrices";
import { notePrices } from "../../menu/priceNotes";
import { kinds } from "../../model";

const count = z.number().int().min(1).max(100).nullable().default(null);
const percent = z.number().min(0).max(100).nullable().default(null);

const group = z.object({
  role: z.enum(["COMPONENT", "TRIGGER", "TARGET"]),
  name: z.string().trim().min(1).max(60),
  quantity: z.number().int().min(1).max(20),
  productIds: ids.default([]),
  categoryIds: ids.default([]),
  optional: z.boolean().optional(),
  addOnPrice: price.nullable().optional(),
});

const formula = z.object({
  name: z.string().trim().min(1).max(80),
  description: z.string().trim().max(500).nullable().default(null),
  image: image.default(null),
  kind: z.enum(["FIXED_PRICE", "BUY_X_GET_Y", "PERCENT"]),
  price: price.nullable().default(null),
  buyQuantity: count,
  getQuantity: count,
  getPercent: percent,
  percent,
  stackable: z.boolean().default(false),
  autoApply: z.boolean().default(true),
  active: z.boolean().default(true),
  availableFrom: clock.default(null),
  availableTo: clock.default(null),
  availableDays: days.default([]),
  categoryId: id.nullable().default(null),
  order: z.number().int().default(0),
  groups: z.array(group).min(1).max(20),
});

/** The deals that tills apply by themselves. On equal savings the first of the list wins, here as at the till. */
export const formulaRoutes: RouteFamily = (api, { store }) => {
  const { formulas } = kinds(store);
  const manages = { permission: "manage_menu" } as const;

  api.get("/api/admin/formulas", {}, ({ restaurantId }) => ({ data: formulas.list(restaurantId).sort((a, b) => a.order - b.order) }));

  api.post("/api/admin/formulas", { ...manages, body: formula }, ({ restaurantId, body, now, emit }) => {
    emit("menu:updated", {});
    return { data: formulas.create(restaurantId, { ...body, createdAt: now.toISOString() }) };
  });

  api.put("/api/admin/formulas/:id", { ...manages, body: formula }, ({ restaurantId, params, body, now, emit, session }) => {
    const before = formulas.get(restaurantId, params.id ?? "");
    keepFormerPrice(store, restaurantId, "formula", before, now);
    emit("menu:updated", {});
    const changed = formulas.patch(restaurantId, before.id, body);
    notePrices(store, { restaurantId, session, now }, before, changed);
    return { data: changed };
  });

  api.delete("/api/admin/formulas/:id", manages, ({ restaurantId, params, now, emit }) => {
    keepFormerPrice(store, restaurantId, "formula", formulas.find(restaurantId, params.id ?? ""), now);
    formulas.remove(restaurantId, params.id ?? "");
    emit("menu:updated", {});
    return { ok: true };
  });
};
