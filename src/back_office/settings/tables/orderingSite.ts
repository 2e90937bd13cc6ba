import { authStore, signedInRestaurant } from "@/core/session/authStore";
import { absoluteApiUrl, normalizeApiUrl } from "@/core/session/serverUrl";

/**
 * Where the site stands when the build does not say: beside its server, on a port of its own for a server in the
 * restaurant.
 */
export const siteBesideServer = (apiUrl: string): string =>
  normalizeApiUrl(apiUrl)
    .replace(/\/api$/, "")
    .replace(/:3\d{3}$/, ":4002");

/** The site on which customers order. */
export const orderingSiteUrl = (): string =>
  normalizeApiUrl(import.meta.env.VITE_ORDERING_SITE_URL) ||
  siteBesideServer(absoluteApiUrl(authStore.getState().apiUrl));

const restaurantId = () => encodeURIComponent(signedInRestaurant() ?? "");

export const collectLink = (): string => `${orderingSiteUrl()}/#/collect/${restaurantId()}`;

/** Holds the table's id: a code that is glued to the table outlives its name. */
export const tableLink = (tableId: string): string =>
  `${orderingSiteUrl()}/#/table/${restaurantId()}/${encodeURIComponent(tableId)}`;
