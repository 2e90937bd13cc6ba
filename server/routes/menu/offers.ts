/*
 * Serves the admin routes that list, create, edit and delete offers. Bodies are checked against
 * one schema, loosened for creation and wrapped by `editOf` for edits. Edits and deletions hand
 * the offer as it stood to `keepFormerPrice` before touching the store, and each write emits
 * "menu:updated".
 */
import { z } from "zod";
import type { RouteFamily } from "../../kernel/api";
import { editOf, overCurrent } from "../../kernel/edits";
import { BLANK_OFFER } from "../../menu/blankRecords";
import { clock, days, ids, image } from "../../menu/fields";
import { keepFormerPrice } from "../../menu/formerPrices";
import { kinds } from "../../model";

/**
 * Accepts whatever `Date.parse` can read and keeps the string as it was sent, without bringing it
 * to one format.
 */
const moment = z.string().refine((value) => !Number.isNaN(Date.parse(value)), "date invalide");

const offer = z.object({
  name: z.string().trim().min(1).max(200),
  description: z.string().trim().max(2000).nullable(),
  image,
  badgeText: z.string().trim().max(50).nullable(),
  discountType: z.enum(["PERCENT", "FIXED"]).nullable(),
  discountValue: z.number().min(0).nullable(),
  productIds: ids,
  categoryIds: ids,
  startsAt: moment,
  endsAt: moment.nullable(),
  availableFrom: clock,
  availableTo: clock,
  availableDays: days,
  active: z.boolean(),
  priority: z.number().int(),
});

/** Promotions. The menu already shows the reduced prices: this list is what the screens say about them. */
export const offerRoutes: RouteFamily = (api, { store }) => {
  const { offers } = kinds(store);
  const manages = { permission: "manage_offers" } as const;

  // The highest priority comes first: 10 stands before 2.
  api.get("/api/admin/offers", { permission: "anybody" }, ({ restaurantId }) => ({
    offers: offers.list(restaurantId).sort((a, b) => b.priority - a.priority),
  }));

  api.post(
    "/api/admin/offers",
    { ...manages, body: offer.partial().required({ name: true }) },
    ({ restaurantId, body, now, emit }) => {
      const createdAt = now.toISOString();
      emit("menu:updated", {});

      // Later spreads win: the blank offer, then a start of now, then the request. An offer sent
      // without `startsAt` therefore starts at its creation, while `createdAt` cannot be set by
      // the request.
      return {
        offer: offers.create(restaurantId, {
          ...BLANK_OFFER,
          startsAt: createdAt,
          ...body,
          createdAt,
        }),
      };
    },
  );

  api.put("/api/admin/offers/:id", { ...manages, body: editOf(offer) }, ({ restaurantId, params, body, now, emit }) => {
    const before = offers.get(restaurantId, params.id ?? "");
    // Must precede the patch, since it needs the offer with its old values.
    keepFormerPrice(store, restaurantId, "offer", before, now);
    emit("menu:updated", {});
    return { offer: offers.patch(restaurantId, before.id, overCurrent(body, before)) };
  });

  api.delete("/api/admin/offers/:id", manages, ({ restaurantId, params, now, emit }) => {
    // Reads the offer while it still exists; `find` may give none.
    keepFormerPrice(store, restaurantId, "offer", offers.find(restaurantId, params.id ?? ""), now);
    offers.remove(restaurantId, params.id ?? "");
    emit("menu:updated", {});
    return { ok: true };
  });
};
