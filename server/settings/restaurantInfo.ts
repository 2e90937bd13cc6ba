import type { Store } from "../kernel/store";

/** Who the restaurant is, as its receipts and documents print it. */
export interface RestaurantInfo {
  name: string;
  address: string;
  phone: string;
  siret: string | null;
  tvaNumber: string | null;
  /** The address of a picture, for the screens turned to customers. */
  logo?: string | null;
}

const NAME = "restaurant-info";
const UNKNOWN: RestaurantInfo = { name: "", address: "", phone: "", siret: null, tvaNumber: null };

export const restaurantInfo = (store: Store, restaurantId: string): RestaurantInfo =>
  store.setting(restaurantId, NAME, UNKNOWN);

/** Changes the given fields and keeps the others. */
export const saveRestaurantInfo = (
  store: Store,
  restaurantId: string,
  changes: Partial<RestaurantInfo>,
): RestaurantInfo => store.saveSetting(restaurantId, NAME, { ...restaurantInfo(store, restaurantId), ...changes });
