import { businessStore } from "@/core/business/businessStore";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { isWorthRepeating } from "@/core/http/failures";
import { asRecord, isRecord, type JsonRecord } from "@/core/lib/json";
import { currentTime } from "@/core/time/clock";
import { isOfferOn } from "@/pricing/offerHours";

/** A promotion as the server sends it. The products on the menu already carry its price. */
export interface ActiveOffer {
  id: string;
  name: string;
  active: true;
  discountType?: string | null;
  discountValue?: number | string | null;
  [field: string]: unknown;
}

const textOrNull = (value: unknown) => (typeof value === "string" ? value : null);

/** The server's list also has offers that have ended, and those that wait for their hour. */
const isOnNow = ({ startsAt, endsAt, availableFrom, availableTo, availableDays }: JsonRecord): boolean =>
  isOfferOn(
    {
      startsAt: textOrNull(startsAt),
      endsAt: textOrNull(endsAt),
      availableFrom: textOrNull(availableFrom),
      availableTo: textOrNull(availableTo),
      availableDays: Array.isArray(availableDays) ? availableDays : [],
    },
    currentTime(),
    businessStore.getState().timeZone,
  );

/**
 * Without an answer those that were known stay. They stand above the dishes: if they left with the network, every dish
 * would move away from the hand that finds it by heart. Who may not see them has none: they would stay when they are
 * switched off.
 */
export async function fetchActiveOffers(known: readonly ActiveOffer[] = []): Promise<ActiveOffer[]> {
  try {
    const { offers, data } = asRecord((await getClient().get("/api/admin/offers")).data);
    const list = [offers, data].find(Array.isArray) ?? [];

    return list.filter((offer): offer is ActiveOffer => isRecord(offer) && offer.active === true && isOnNow(offer));
  } catch (error) {
    reportError("promos:fetchActive", error);
    return isWorthRepeating(error) ? known.filter(isOnNow) : [];
  }
}
