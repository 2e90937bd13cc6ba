import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { RouteFamily } from "../../kernel/api";
import { BLANK_DAILY_SPECIAL } from "../../menu/blankRecords";
import { id, image, price, text } from "../../menu/fields";
import { keepFormerPrice } from "../../menu/formerPrices";
import { type DailySpecialRecord, kinds } from "../../model";

const fields = z
  .object({
    productId: id.nullable(),
    customName: text(200).nullable(),
    customDescription: text(2000).nullable(),
    customImageUrl: image,
    customPrice: price.nullable(),
    specialPrice: price.nullable(),
    discountPercent: z.number().min(0).max(100).nullable(),
    date: z
      .string()
      .regex(/^\d{4}-\d{2}-\d{2}/)
      .nullable(),
    dayOfWeek: z.number().int().min(0).max(6).nullable(),
    badge: text(50).nullable(),
    highlightColor: text(50).nullable(),
    isActive: z.boolean(),
  })
  .partial();

/** The articles put forward on one date, or every week on one day. */
export const dailySpecialRoutes: RouteFamily = (api, { store }) => {
  const { dailySpecials, products, removedProducts } = kinds(store);
  const manages = { permission: "manage_menu" } as const;

  const answer = (restaurantId: string, special: DailySpecialRecord) => {
    // One that was taken off the menu still says what was planned for that day.
    const product = special.productId
      ? (products.find(restaurantId, special.productId) ?? removedProducts.find(restaurantId, special.productId))
      : undefined;

    return {
      ...special,
      product: product ? { id: product.id, name: product.name, price: product.price, image: product.image } : null,
    };
  };

  api.get("/api/admin/daily-specials", { permission: "anybody" }, ({ restaurantId }) => ({
    dailySpecials: dailySpecials.list(restaurantId).map((special) => answer(restaurantId, special)),
  }));

  api.post("/api/admin/daily-specials", { ...manages, body: fields }, ({ restaurantId, body, now, emit }) => {
    const at = now.toISOString();
    const special = dailySpecials.put(restaurantId, {
      id: randomUUID(),
      ...BLANK_DAILY_SPECIAL,
      ...body,
      createdAt: at,
      updatedAt: at,
    });

    emit("dailySpecial:updated", {});
    return { dailySpecial: answer(restaurantId, special) };
  });

  api.put(
    "/api/admin/daily-specials/:id",
    { ...manages, body: fields },
    ({ restaurantId, params, body, now, emit }) => {
      keepFormerPrice(store, restaurantId, "special", dailySpecials.get(restaurantId, params.id ?? ""), now);
      const special = dailySpecials.patch(restaurantId, params.id ?? "", { ...body, updatedAt: now.toISOString() });
      emit("dailySpecial:updated", {});
      return { dailySpecial: answer(restaurantId, special) };
    },
  );

  api.delete("/api/admin/daily-specials/:id", manages, ({ restaurantId, params, now, emit }) => {
    keepFormerPrice(store, restaurantId, "special", dailySpecials.find(restaurantId, params.id ?? ""), now);
    dailySpecials.remove(restaurantId, params.id ?? "");
    emit("dailySpecial:updated", {});
    return { success: true };
  });
};
