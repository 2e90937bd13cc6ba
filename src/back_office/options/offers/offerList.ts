import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { searchMatcher } from "@/back_office/shared/catalogue/search";
import { currencySymbol, dateLocale, tr } from "@/i18n";
import { formatDay } from "@/ui/date";
import type { Offer } from "./offers";

export const WEEKDAY_LETTERS: ReadonlyArray<readonly [day: number, letter: string]> = [
  [1, "L"],
  [2, "M"],
  [3, "M"],
  [4, "J"],
  [5, "V"],
  [6, "S"],
  [0, "D"],
];

const namesOf = (ids: readonly string[], records: ReadonlyArray<{ id: string; name: string }>): string[] =>
  records.filter(({ id }) => ids.includes(id)).map(({ name }) => name);

export function filterOffers(
  offers: readonly Offer[],
  products: readonly AdminProduct[],
  categories: readonly AdminCategory[],
  search: string,
): Offer[] {
  const matches = searchMatcher(search.trim());

  return offers.filter(({ name, description, badgeText, discountType, productIds, categoryIds }) =>
    matches([
      name,
      description,
      badgeText,
      discountType,
      ...namesOf(productIds, products),
      ...namesOf(categoryIds, categories),
    ]),
  );
}

/** The days of an offer are counted, and written, in UTC. */
const shortDay = (time: string): string =>
  new Date(time).toLocaleDateString(dateLocale(), { day: "2-digit", month: "short", timeZone: "UTC" });

export const formatOfferDates = ({ startsAt, endsAt }: Pick<Offer, "startsAt" | "endsAt">): string =>
  endsAt ? `${shortDay(startsAt)} → ${shortDay(endsAt)}` : tr("Depuis le {{p0}}", { p0: shortDay(startsAt) });

export function formatOfferSlot({
  availableFrom,
  availableTo,
  availableDays,
}: Pick<Offer, "availableFrom" | "availableTo" | "availableDays">): string {
  const isEveryDay = availableDays.length === 0 || new Set(availableDays).size === 7;
  const letters = new Map(WEEKDAY_LETTERS);
  if (availableFrom && availableTo)
    return `${availableFrom}-${availableTo} (${isEveryDay ? tr("tous les jours") : availableDays.map((day) => letters.get(day) ?? "").join("")})`;
  // A letter alone does not tell Tuesday from Wednesday. The first of 2024 was a Monday.
  return isEveryDay ? "" : availableDays.map((day) => formatDay(`2024-01-0${day || 7}`, "weekdayName")).join(", ");
}

export const countOfferTargets = (
  { productIds, categoryIds }: Pick<Offer, "productIds" | "categoryIds">,
  products: readonly AdminProduct[],
  categories: readonly AdminCategory[],
) => ({
  products: namesOf(productIds, products).length,
  categories: namesOf(categoryIds, categories).length,
});

/** "-30%"; nothing for an offer that takes nothing off. */
export const discountBadge = ({ discountType, discountValue }: Pick<Offer, "discountType" | "discountValue">): string =>
  discountType && discountValue ? `-${discountValue}${discountType === "PERCENT" ? "%" : currencySymbol()}` : "";

export const offerEmptyState = (search: string): { title: string; description: string } =>
  search.trim()
    ? {
        title: tr("Aucune offre ne correspond a la recherche."),
        description: tr("Essayez un nom, un badge, une categorie ou un produit cible."),
      }
    : {
        title: tr("Aucune offre configuree."),
        description: tr(
          "Cree une offre pour mettre en avant un plat du jour, une promo flash, ou une reduction recurrente.",
        ),
      };
