/*
 * Lets the back office list, create and edit the promo codes of a restaurant. The schema checks
 * each field alone, and requireSound then checks the discount's type and value together. Both
 * writes run that check on the complete record before they store anything.
 */
import { z } from "zod";
import type { RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import { price, text } from "../../menu/fields";

interface PromoCodeRecord {
  id: string;
  code: string;
  description: string | null;
  discountType: "PERCENT" | "AMOUNT";
  discountValue: number;
  validFrom: string | null;
  validTo: string | null;
  maxUses: number | null;
  active: boolean;
  createdAt: string;
}

const moment = z.union([z.iso.date(), z.iso.datetime({ offset: true })]).nullable();
/**
 * Codes are turned to capitals while the body is parsed, so "summer10" is both looked up and
 * stored as "SUMMER10".
 */
const fields = z.object({
  code: text(40).min(1).toUpperCase(),
  description: text(500).nullable(),
  discountType: z.enum(["PERCENT", "AMOUNT"]),
  discountValue: price,
  validFrom: moment,
  validTo: moment,
  maxUses: z.int().min(1).nullable(),
  active: z.boolean(),
});
const MANAGES = { permission: "manage_offers" } as const;

/**
 * The limit hangs on two fields, so no single field's schema can hold it: 150 passes as an AMOUNT
 * and is refused as a PERCENT.
 */
const requireSound = ({ discountType, discountValue }: Pick<PromoCodeRecord, "discountType" | "discountValue">) => {
  if (discountType === "PERCENT" && discountValue > 100)
    throw new ApiError(400, "PERCENT_TOO_HIGH", "Une remise ne dépasse pas 100 %.");
};

/** The codes that customers type when they order online. */
export const promoCodeRoutes: RouteFamily = (api, { store }) => {
  // The code serves as the record's reference, which is what findByRef searches by.
  const promoCodes = store.kind<PromoCodeRecord>("promo-code", { ref: ({ code }) => code, label: "Code promo" });

  api.get("/api/admin/promo-codes", MANAGES, ({ restaurantId }) => ({ promoCodes: promoCodes.list(restaurantId) }));

  api.post(
    "/api/admin/promo-codes",
    { ...MANAGES, body: fields.partial().required({ code: true, discountValue: true }) },
    ({ restaurantId, body, now }) => {
      if (promoCodes.findByRef(body.code, restaurantId))
        throw new ApiError(409, "CODE_TAKEN", "Ce code promo existe déjà.");
      // What was sent replaces these defaults. A request without a type is therefore a percentage,
      // and a value of 150 is refused.
      const promoCode = {
        description: null,
        discountType: "PERCENT" as const,
        validFrom: null,
        validTo: null,
        maxUses: null,
        active: true,
        ...body,
        createdAt: now.toISOString(),
      };

      requireSound(promoCode);
      return { promoCode: promoCodes.create(restaurantId, promoCode) };
    },
  );

  api.put("/api/admin/promo-codes/:id", { ...MANAGES, body: fields.partial() }, ({ restaurantId, params, body }) => {
    // The edit is laid over the stored record before the check. Sending only the type PERCENT for
    // a code stored as AMOUNT 150 is refused, though the request itself holds no value.
    requireSound({ ...promoCodes.get(restaurantId, params.id ?? ""), ...body });
    return { promoCode: promoCodes.patch(restaurantId, params.id ?? "", body) };
  });
};
