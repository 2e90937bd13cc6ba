import type { IncomingHttpHeaders } from "node:http";
import { isIP } from "node:net";
import { hostname } from "node:os";

/**
 * Names that only this machine or its own network gives. Any other one may belong to a website whose owner has its name
 * point to this machine.
 */
function isLocalName(name: string): boolean {
  const host = name.replace(/^\[(.*)\]$/, "$1").toLowerCase();
  const isOfLocalZone = /(^|\.)(localhost|local|lan|home|home\.arpa|internal|test)$/.test(host);
  return isIP(host) !== 0 || host === hostname().toLowerCase() || isOfLocalZone || !host.includes(".");
}

/** This very device: the page of the development server, and that of a tablet's own web view. No website is there. */
const isThisDevice = ({ hostname: name }: URL): boolean =>
  name === "localhost" || name === "127.0.0.1" || name === "[::1]";

/**
 * Whether a page may call the back end. A browser says where the page that calls comes from; what is no browser says
 * nothing. `others` are the addresses that the restaurant named.
 */
export function mayCall({ origin, host = "" }: IncomingHttpHeaders, others: readonly string[]): boolean {
  if (origin === undefined || others.includes(origin)) return true;
  if (!URL.canParse(origin)) return false;
  const page = new URL(origin);
  return isThisDevice(page) || (page.host === host && isLocalName(page.hostname));
}

/** Addresses as people type them: separated by commas or spaces, with or without a slash at the end. */
export const readOrigins = (text: string | undefined): string[] =>
  (text ?? "")
    .split(/[\s,]+/)
    .filter(Boolean)
    .map((address) =>
      URL.canParse(address) && new URL(address).origin !== "null"
        ? new URL(address).origin
        : address.replace(/\/+$/, ""),
    );
