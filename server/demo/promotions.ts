/*
 * Puts the demonstration restaurant's offers, daily specials and stocked option articles into the
 * store. Both functions write under COMPTOIR.id and take the time from their caller instead of
 * reading a clock. The offers and specials go through small local helpers that lay the given
 * fields over a blank record. The ingredients build on option groups that are already stored: a
 * group that holds a matching item is read, that item is linked to the new catalogue entry, and
 * the group is written back.
 */
import { BLANK_DAILY_SPECIAL, BLANK_OFFER } from "../menu/blankRecords";
import type { Kinds, OfferRecord } from "../model";
import { COMPTOIR } from "./signIn";

const DAY_MS = 86_400_000;

/**
 * What the restaurant puts forward. Nothing of it lowers a price of today: a demonstration gives the same total every
 * day.
 */
export function seedPromotions({ offers, dailySpecials }: Kinds, now: Date, createdAt: string): void {
  // Days are UTC calendar days: at 23:30 UTC on the 10th, dayFromNow(9) gives the 19th, whatever
  // the zone of the machine.
  const dayFromNow = (days: number) => new Date(now.getTime() + days * DAY_MS).toISOString().slice(0, 10);
  const midnight = (days: number) => `${dayFromNow(days)}T00:00:00.000Z`;
  // The fields are spread last, so the salad fortnight's start of 20 days ago replaces the usual
  // 30.
  const offer = (id: string, name: string, fields: Partial<OfferRecord>) =>
    offers.put(COMPTOIR.id, {
      id,
      name,
      ...BLANK_OFFER,
      startsAt: midnight(-30),
      createdAt,
      ...fields,
    });

  // It was on while the past weeks were sold: the statistics show what it cost and what it brought.
  offer("quinzaine-salades", "Quinzaine des salades", {
    description: "Les salades à prix doux",
    discountType: "PERCENT",
    discountValue: 10,
    badgeText: "Fraîcheur",
    categoryIds: ["salades"],
    startsAt: midnight(-20),
    endsAt: midnight(-6),
  });
  offer("retour-du-marche", "Retour du marché", {
    description: "Ce que les producteurs ont apporté ce matin",
    badgeText: "De saison",
    productIds: ["plat-du-jour", "risotto"],
    priority: 10,
  });
  offer("soir-de-match", "Soir de match", {
    discountType: "FIXED",
    discountValue: 1,
    categoryIds: ["bieres"],
    availableFrom: "19:00",
    availableTo: "23:00",
    availableDays: [3, 6],
    active: false,
  });

  const special = (
    id: string,
    productId: string,
    fields: { date?: string; dayOfWeek?: number; badge: string; specialPrice?: number },
  ) =>
    dailySpecials.put(COMPTOIR.id, {
      id,
      ...BLANK_DAILY_SPECIAL,
      productId,
      createdAt,
      updatedAt: createdAt,
      ...fields,
    });

  special("mardi-risotto", "risotto", { dayOfWeek: 2, badge: "Suggestion du chef" });
  special("jeudi-tartare", "tartare", { dayOfWeek: 4, badge: "Fait maison" });
  special("bavette-a-venir", "bavette", { date: dayFromNow(9), badge: "Promo", specialPrice: 17.5 });
}

/** The ingredients that are counted, after all that was sold before. */
export function seedIngredients({ optionCatalog, optionGroups }: Kinds, now: string): void {
  // Each row ends with the stock and the low-stock threshold. The oat drink has null for both, so
  // no quantity is stored for it.
  const counted = [
    ["bacon", "Bacon", 2, ["x-bacon"], 40, 10],
    ["cheddar", "Cheddar", 1.5, ["x-cheddar"], 32, 8],
    ["avoine", "Boisson à l'avoine", 0.5, ["l-avoine"], null, null],
  ] as const;

  for (const [id, name, price, itemIds, stock, lowStockThreshold] of counted) {
    optionCatalog.put(COMPTOIR.id, {
      id,
      name,
      price,
      image: null,
      stock,
      lowStockThreshold,
      isAvailable: true,
      temporaryUnavailableUntil: null,
      temporaryUnavailableReason: null,
      active: true,
      createdAt: now,
      updatedAt: now,
    });

    // The groups are listed again for each ingredient: a group that holds both x-bacon and
    // x-cheddar then keeps its first link when the second is written.
    for (const group of optionGroups.list(COMPTOIR.id)) {
      if (group.items.some((item) => itemIds.some((itemId) => itemId === item.id)))
        optionGroups.put(COMPTOIR.id, {
          ...group,
          items: group.items.map((item) =>
            itemIds.some((itemId) => itemId === item.id) ? { ...item, catalogId: id } : item,
          ),
        });
    }
  }
}
