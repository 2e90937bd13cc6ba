import { readListOrNone } from "@/back_office/shared/catalogue/adminCache";
import { getClient } from "@/core/http/client";
import { overColleagues } from "@/core/http/overColleagues";
import type { Edit } from "@/core/lib/edits";
import { asList, type JsonRecord, toNumber } from "@/core/lib/json";

/** A promotion that is put forward for some days. */
export interface Offer {
  id: string;
  name: string;
  description: string | null;
  image: string | null;
  badgeText: string | null;
  /** Null: it only puts its targets forward. */
  discountType: "PERCENT" | "FIXED" | null;
  discountValue: number | null;
  /** With neither articles nor categories it is for all of them. */
  productIds: string[];
  categoryIds: string[];
  /** The first and the last day, each as its midnight in UTC. */
  startsAt: string;
  endsAt: string | null;
  availableFrom: string | null;
  availableTo: string | null;
  /** 0 is Sunday; empty means every day. */
  availableDays: number[];
  active: boolean;
  priority: number;
}
export type OfferPayload = Omit<Offer, "id">;

export const OFFERS_PATH = "/api/admin/offers";

const isMissing = (value: unknown) => value === null || value === undefined;

export const normalizeOffer = (offer: JsonRecord): Offer => ({
  ...(offer as unknown as Offer),
  discountValue: isMissing(offer.discountValue) ? null : toNumber(offer.discountValue),
  productIds: asList(offer.productIds) as string[],
  categoryIds: asList(offer.categoryIds) as string[],
  availableDays: asList(offer.availableDays) as number[],
});

export const fetchOffers = async (): Promise<Offer[]> =>
  (await readListOrNone(OFFERS_PATH, "offers")).map(normalizeOffer);

export async function updateOffer(id: string, changes: Edit<Partial<OfferPayload>>): Promise<void> {
  const readNow = async () => (await fetchOffers()).find((offer) => offer.id === id);
  await getClient().put(`${OFFERS_PATH}/${id}`, await overColleagues(changes, readNow));
}

export const deleteOffer = async (id: string): Promise<void> => void (await getClient().delete(`${OFFERS_PATH}/${id}`));
