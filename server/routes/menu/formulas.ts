import { z } from "zod";
import { isSameJson } from "@/core/lib/json";
import { BLANK_FORMULA } from "@/pricing/blankFormula";
import type { RouteFamily } from "../../kernel/api";
import { editOf, overCurrent } from "../../kernel/edits";
import { ApiError } from "../../kernel/errors";
import { clock, days, id, ids, image, price } from "../../menu/fields";
import { keepFormerPrice } from "../../menu/formerPrices";
import { notePrices } from "../../menu/priceNotes";
import { kinds } from "../../model";

const count = z.number().int().min(1).max(100).nullable();
const percent = z.number().min(0).max(100).nullable();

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
  description: z.string().trim().max(500).nullable(),
  image,
  kind: z.enum(["FIXED_PRICE", "BUY_X_GET_Y", "PERCENT"]),
  price: price.nullable(),
  buyQuantity: count,
  getQuantity: count,
  getPercent: percent,
  percent,
  stackable: z.boolean(),
  autoApply: z.boolean(),
  active: z.boolean(),
  availableFrom: clock,
  availableTo: clock,
  availableDays: days,
  categoryId: id.nullable(),
  order: z.number().int(),
  groups: z.array(group).min(1).max(20),
});

/** The deals that tills apply by themselves. On equal savings the first of the list wins, here as at the till. */
export const formulaRoutes: RouteFamily = (api, { store }) => {
  const { formulas } = kinds(store);
  const manages = { permission: "manage_menu" } as const;

  api.get("/api/admin/formulas", { permission: "anybody" }, ({ restaurantId }) => ({
    data: formulas.list(restaurantId).sort((a, b) => a.order - b.order),
  }));

  api.post(
    "/api/admin/formulas",
    { ...manages, body: formula.partial().required({ name: true, kind: true, groups: true }) },
    ({ restaurantId, body, now, emit }) => {
      emit("menu:updated", {});
      return { data: formulas.create(restaurantId, { ...BLANK_FORMULA, ...body, createdAt: now.toISOString() }) };
    },
  );

  api.put(
    "/api/admin/formulas/:id",
    { ...manages, body: editOf(formula) },
    ({ restaurantId, params, body, now, emit, session }) => {
      const before = formulas.get(restaurantId, params.id ?? "");
      // Steps have nothing but their place to go by: two people's changes cannot be laid over each other.
      const steps = formula.shape.groups.parse(before.groups);
      const [wanted, seen] = [body.groups, body.startedFrom?.groups];
      const areChangedMeanwhile = seen && !isSameJson(steps, seen);

      if (wanted && areChangedMeanwhile && !isSameJson(steps, wanted)) {
        throw new ApiError(
          409,
          "STEPS_CHANGED",
          "Quelqu'un a changé les étapes de cette formule entre-temps. Enregistrez encore une fois pour les remplacer par les vôtres.",
          { groups: steps },
        );
      }

      keepFormerPrice(store, restaurantId, "formula", before, now);
      emit("menu:updated", {});
      const changed = formulas.patch(restaurantId, before.id, overCurrent(body, before));
      notePrices(store, { restaurantId, session, now }, before, changed);
      return { data: changed };
    },
  );

  api.delete("/api/admin/formulas/:id", manages, ({ restaurantId, params, now, emit }) => {
    keepFormerPrice(store, restaurantId, "formula", formulas.find(restaurantId, params.id ?? ""), now);
    formulas.remove(restaurantId, params.id ?? "");
    emit("menu:updated", {});
    return { ok: true };
  });
};
