import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { asList, asRecord, asText, toNumber } from "@/core/lib/json";
import type { AddressSuggestion } from "@/customers/client/customerApiClient";

export interface DeliveryZone {
  id: string;
  name: string;
  deliveryFee: number;
}

/** Never fails: an address that cannot be looked up has no suggestions. */
export async function fetchAddressSuggestions(text: string): Promise<AddressSuggestion[]> {
  try {
    const { data } = await getClient().get<unknown>("/api/geocoding/suggest", { params: { q: text } });

    return asList(asRecord(data).data)
      .map(asRecord)
      .flatMap((found) => (asText(found.label) ? [found as unknown as AddressSuggestion] : []));
  } catch (error) {
    reportError("geocoding:suggest", error);
    return [];
  }
}

/** The zone that an address lies in, or none. Rejects when nobody could tell: that is not the same as no zone. */
export async function matchDeliveryZone(address: string): Promise<{ zone: DeliveryZone | null; label: string | null }> {
  try {
    const { data } = await getClient().get<unknown>("/api/admin/delivery-zones/match", { params: { address } });
    const answer = asRecord(data);
    const zone = asRecord(answer.data);

    return {
      zone: asText(zone.id)
        ? { id: String(zone.id), name: asText(zone.name) ?? "", deliveryFee: toNumber(zone.deliveryFee) }
        : null,
      label: asText(asRecord(answer.geocoded).label) ?? null,
    };
  } catch (error) {
    reportError("deliveryZones:matchByAddress", error);
    throw error;
  }
}
