import { parsePriceInput } from "@/back_office/shared/catalogue/prices";
import { tr } from "@/i18n";
import type { Offer, OfferPayload } from "./offers";

export interface OfferForm {
  name: string;
  description: string;
  image: string | null;
  badgeText: string;
  discountType: Offer["discountType"];
  discountValue: string;
  productIds: string[];
  categoryIds: string[];
  /** "YYYY-MM-DD", or empty. */
  startsOn: string;
  endsOn: string;
  availableFrom: string;
  availableTo: string;
  availableDays: number[];
  priority: string;
  active: boolean;
}

export const offerForm = (offer: Offer | undefined, today: string): OfferForm => ({
  name: offer?.name ?? "",
  description: offer?.description ?? "",
  image: offer?.image ?? null,
  badgeText: offer?.badgeText ?? "",
  discountType: offer?.discountType ?? null,
  discountValue: String(offer?.discountValue ?? ""),
  productIds: offer?.productIds ?? [],
  categoryIds: offer?.categoryIds ?? [],
  startsOn: offer?.startsAt.slice(0, 10) ?? today,
  endsOn: offer?.endsAt?.slice(0, 10) ?? "",
  availableFrom: offer?.availableFrom ?? "",
  availableTo: offer?.availableTo ?? "",
  availableDays: offer?.availableDays ?? [],
  priority: String(offer?.priority ?? 0),
  active: offer?.active ?? true,
});

const midnight = (day: string): string => `${day}T00:00:00.000Z`;

export const offerPayload = (form: OfferForm): OfferPayload => {
  const value = form.discountType && form.discountValue.trim() ? parsePriceInput(form.discountValue) : null;

  return {
    name: form.name.trim(),
    description: form.description.trim() || null,
    image: form.image || null,
    badgeText: form.badgeText.trim() || null,
    discountType: form.discountType,
    discountValue: value,
    productIds: form.productIds,
    categoryIds: form.categoryIds,
    startsAt: midnight(form.startsOn),
    endsAt: form.endsOn ? midnight(form.endsOn) : null,
    availableFrom: form.availableFrom || null,
    availableTo: form.availableTo || null,
    availableDays: form.availableDays,
    active: form.active,
    priority: Number.parseInt(form.priority, 10) || 0,
  };
};

/** What is wrong with the reduction. A blank one takes nothing off. */
export function discountFault({
  discountType,
  discountValue,
}: Pick<OfferForm, "discountType" | "discountValue">): string | undefined {
  if (!discountType || discountValue.trim() === "") return undefined;
  const value = parsePriceInput(discountValue);
  if (discountType === "PERCENT")
    return value >= 0 && value <= 100 ? undefined : tr("Indiquez un pourcentage entre 0 et 100.");
  return value >= 0 ? undefined : tr("Indiquez un montant, par exemple 2,50.");
}
