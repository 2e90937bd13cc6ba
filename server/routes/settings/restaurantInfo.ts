/*
 * Reads and changes the restaurant's identity. A write may carry any subset of the fields; the
 * saved record then goes out as `restaurant:updated` and back to the caller as the same object.
 */
import { z } from "zod";
import type { RouteFamily } from "../../kernel/api";
import { restaurantInfo, saveRestaurantInfo } from "../../settings/restaurantInfo";

const text = z.string().max(500);
/**
 * Only `siret` and `tvaNumber` accept null; the other texts are emptied with an empty string.
 */
const changes = z
  .object({ name: text, address: text, phone: text, siret: text.nullable(), tvaNumber: text.nullable() })
  .partial();

/** The restaurant's identity. Every till prints it, so every till hears of a change. */
export const restaurantInfoRoutes: RouteFamily = (api, { store }) => {
  const path = "/api/admin/settings/restaurant-info";

  api.get(path, { permission: "anybody" }, ({ restaurantId }) => ({
    restaurantInfo: restaurantInfo(store, restaurantId),
  }));

  api.put(path, { permission: "access_settings", body: changes }, ({ restaurantId, body, emit }) => {
    // Built from what the save returns, since the body may hold a single field.
    const saved = { restaurantInfo: saveRestaurantInfo(store, restaurantId, body) };
    emit("restaurant:updated", saved);
    return saved;
  });
};
