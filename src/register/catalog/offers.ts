import { businessStore } from "@/core/business/businessStore";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { asRecord, isRecord, type JsonRecord } from "@/core/lib/json";
import { wallClockOf } from "@/core/time";
import { currentTime } from "@/core/time/clock";
import { isOfferOn } from "@/pricing/offerDays";

/** A promotion as the server sends it. The products on the menu already carry its price. */
export interface ActiveOffer {
  id: string;
  name: string;
  active: true;
  discountType?: string | null;
  discountValue?: number | string | null;
  [field: string]: unknown;
}

/** The server's list also has offers that have ended. */
const isOnToday = ({ startsAt, endsAt }: JsonRecord, today: string, timeZone: string): boolean =>
  typeof startsAt !== "string" ||
  isOfferOn({ startsAt, endsAt: typeof endsAt === "string" ? endsAt : null }, today, timeZone);

export async function fetchActiveOffers(): Promise<ActiveOffer[]> {
  try {
    const { offers, data } = asRecord((await getClient().get("/api/admin/offers")).data);
    const list = [offers, data].find(Array.isArray) ?? [];
    const { timeZone } = businessStore.getState();
    const today = wallClockOf(currentTime(), timeZone).date;

    return list.filter(
      (offer): offer is ActiveOffer => isRecord(offer) && offer.active === true && isOnToday(offer, today, timeZone),
    );
  } catch (error) {
    reportError("promos:fetchActive", error);
    return [];
  }
}
