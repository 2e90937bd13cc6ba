import { getPlatform } from "@/core/platform/platform";
import { tr } from "@/i18n";

/**
 * Where the servers are. All of it is set per build; a build without settings talks to the address that its
 * page came from, which is right for a till that is served by its own back end, also from a tablet in the room.
 * An empty server address means that page's own origin wherever the till keeps one.
 */
const setting = (value: unknown): string => (typeof value === "string" ? normalizeApiUrl(value) : "");

export const PRODUCT_WEB_DOMAIN = setting(import.meta.env.VITE_PRODUCT_WEB_DOMAIN).toLowerCase();
export const PRODUCT_API_URL = setting(import.meta.env.VITE_PRODUCT_API_URL);
export const MAKER_WEB_DOMAIN = setting(import.meta.env.VITE_MAKER_WEB_DOMAIN).toLowerCase();
export const MAKER_API_URL = setting(import.meta.env.VITE_MAKER_API_URL);
export const LOCAL_DEV_API_URL = setting(import.meta.env.VITE_LOCAL_DEV_API_URL) || "http://localhost:3000";
export const DEFAULT_API_URL = apiUrlForPageHost() ?? MAKER_API_URL;

export function normalizeApiUrl(url: string | null | undefined): string {
  return (url ?? "").trim().replace(/\/+$/, "");
}

/** An empty address is right: the till then talks to the server that its page came from. */
export function validateApiUrlInput(text: string): string | undefined {
  const url = text.trim();
  return url === "" || /^https?:\/\/[^/]/.test(url) ? undefined : tr("L'URL doit commencer par http:// ou https://");
}

export const isLocalhostUrl = (url: string): boolean =>
  /^https?:\/\/(localhost|127\.0\.0\.1)(:\d+)?(\/|$)/i.test(url.trim());

/** The page's own origin; empty where the page has none (a file, a worker without location). */
export function pageOrigin(): string {
  const origin = globalThis.location?.origin;
  return origin && origin !== "null" ? origin : "";
}

/** The address in full, for whoever cannot work with a relative one (the event channel, a native request, a link). */
export const absoluteApiUrl = (apiUrl: string): string => normalizeApiUrl(apiUrl) || pageOrigin();

/** The server that belongs to the page's host; `undefined` for a host that we do not know. */
export function apiUrlForPageHost(): string | undefined {
  const host = globalThis.location?.hostname?.toLowerCase() ?? "";
  const isUnder = (domain: string) => domain !== "" && (host === domain || host.endsWith(`.${domain}`));
  if (isUnder(PRODUCT_WEB_DOMAIN)) return PRODUCT_API_URL;
  if (isUnder(MAKER_WEB_DOMAIN)) return MAKER_API_URL;
  return undefined;
}

/** The server address to start with, from the one stored on the device (null when none ever was). */
export function resolveInitialApiUrl(stored: string | null | undefined, fallback: string = DEFAULT_API_URL): string {
  const kept = normalizeApiUrl(stored);
  const known = kept !== "" && kept === MAKER_API_URL ? PRODUCT_API_URL : kept;
  const otherwise = normalizeApiUrl(fallback) || DEFAULT_API_URL;
  const forHost = apiUrlForPageHost();
  if (forHost !== undefined) return forHost;
  if (getPlatform() === "native" && (known === "" || isLocalhostUrl(known))) return PRODUCT_API_URL;

  const local = absoluteApiUrl(otherwise);
  if (known === LOCAL_DEV_API_URL && isLocalhostUrl(local) && local !== known) return otherwise;
  // An address stored as empty was chosen: the page's own origin. Only a device that never had one takes the default.
  return known !== "" || typeof stored === "string" ? known : otherwise;
}
