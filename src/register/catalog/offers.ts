import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { asRecord, isRecord } from "@/core/lib/json";

/** A promotion as the server sends it. The products on the menu already carry its price. */
export interface ActiveOffer {
  id: string;
  name: string;
  active: true;
  discountType?: string | null;
  discountValue?: number | string | null;
  [field: string]: unknown;
}

export async function fetchActiveOffers(): Promise<ActiveOffer[]> {
  try {
    const { offers, data } = asRecord((await getClient().get("/api/admin/offers")).data);
    const list = [offers, data].find(Array.isArray) ?? [];
    return list.filter((offer): offer is ActiveOffer => isRecord(offer) && offer.active === true);
  } catch (error) {
    reportError("promos:fetchActive", error);
    return [];
  }
}
