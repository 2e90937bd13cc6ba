import { randomBytes, timingSafeEqual } from "node:crypto";
import type { IncomingHttpHeaders } from "node:http";
import type { FastifyRequest } from "fastify";

/** New at each start. Whoever has it may use this machine's printers. */
export const newShellToken = (): string => randomBytes(24).toString("base64url");

const TOKEN_HEADER = "x-varno-shell";

const isThisMachine = (address: string) => address === "::1" || address.replace("::ffff:", "").startsWith("127.");

/** Any other name may belong to a website whose owner has it point to this machine. */
const isLocalName = (host: string) => /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/i.test(host);

const isOwnOrigin = ({ origin, host }: IncomingHttpHeaders) => origin === undefined || origin === `http://${host}`;

/** Only a page of this till, in a browser on this machine, has a shell. */
export const isOwnPage = ({ ip, headers }: FastifyRequest): boolean =>
  isThisMachine(ip) && isLocalName(headers.host ?? "") && isOwnOrigin(headers);

/**
 * Whether an answer holding the token may be given. Another site can ask for the till's page too, with the visitor's
 * own browser: it may open it as a window, which it cannot read, and nothing else.
 */
export function mayReadToken(request: FastifyRequest): boolean {
  const { "sec-fetch-site": site = "none", "sec-fetch-dest": destination } = request.headers;
  return isOwnPage(request) && (site === "none" || site === "same-origin" || destination === "document");
}

export function hasToken(request: FastifyRequest, token: string): boolean {
  const given = Buffer.from(String(request.headers[TOKEN_HEADER] ?? ""));
  const wanted = Buffer.from(token);
  return given.length === wanted.length && timingSafeEqual(given, wanted);
}
