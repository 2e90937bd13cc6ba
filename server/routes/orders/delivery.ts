/*
 * Looks up addresses and tells which delivery zone of the restaurant serves one, and at what fee.
 */
import { geocode, suggestAddresses } from "../../delivery/geocoding";
import type { RouteFamily } from "../../kernel/api";
import { kinds } from "../../model";

/** Where an order is brought, and what that costs. */
export const deliveryRoutes: RouteFamily = (api, { store }) => {
  const { deliveryZones } = kinds(store);

  api.get("/api/geocoding/suggest", { permission: "anybody" }, ({ query }) => ({
    data: suggestAddresses(query.q ?? ""),
  }));

  api.get("/api/admin/delivery-zones/match", { permission: "anybody" }, ({ restaurantId, query }) => {
    const address = geocode(query.address ?? "");
    // An address that cannot be geocoded skips the search. Otherwise the first active zone listing
    // its postal code wins, so the order of the list decides when two zones overlap.
    const zone =
      address &&
      deliveryZones
        .list(restaurantId)
        .find((candidate) => candidate.active && candidate.postalCodes.includes(address.postalCode));

    return {
      data: zone ? { id: zone.id, name: zone.name, deliveryFee: zone.fee } : null,
      geocoded: address && { label: address.label },
    };
  });
};
