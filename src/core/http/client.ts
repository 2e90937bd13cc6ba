import axios, {
  AxiosError,
  AxiosHeaders,
  type AxiosInstance,
  type AxiosResponse,
  type InternalAxiosRequestConfig,
} from "axios";
import { asList, asRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import { wait } from "@/core/lib/wait";
import { type NotifKind, notifStore } from "@/core/notify/notifStore";
import { authStore } from "@/core/session/authStore";
import { followRenewal, joinOtherWindow } from "@/core/session/otherWindow";
import { compareClocks } from "@/core/time/clock";
import { tr } from "@/i18n";
import { isServerUnheard, knowsAdditions, noteAdditions } from "./additions";
import { translateServerMessages } from "./serverMessages";
import { serverTransport } from "./transport";

const REQUEST_TIMEOUT_MS = 10_000;
const MAX_429_RETRIES = 2;
const MAX_RETRY_AFTER_S = 10;
const DEFAULT_RETRY_AFTER_MS = 1500;
const SESSION_TOAST_INTERVAL_MS = 60_000;
const MIN_TOKEN_LENGTH = 20;

/** A wrong password must not end the session that asks for it. */
const SIGN_IN_PATHS = /\/api\/auth\/(?:login|forgot-password|reset-password|magic|impersonate|verify-totp)\b/;

export const HEALTH_PATH = "/health";

/** A plain server allows none of these from another address, and the browser then makes no call at all. */
const ADDED_HEADERS = ["x-kitchen-changes", "idempotency-key", "x-table", "x-seen-line", "x-waited-ms"];

type Request = InternalAxiosRequestConfig & { _retry429?: number; _sentAt?: number };

type AnswerListener = (reachable: boolean, url: string | undefined) => void;

const reachabilityListeners = new Set<AnswerListener>();

/** Hears after each call whether the server answers, and which call told it. */
export function onServerAnswer(listener: AnswerListener): () => void {
  reachabilityListeners.add(listener);
  return () => reachabilityListeners.delete(listener);
}

const tellReachable = (reachable: boolean, request: { url?: string } | undefined) =>
  reachabilityListeners.forEach((listener) => listener(reachable, request?.url));

/** The lines of the cart as the register writes them down. */
export const CART_KEY = keptKey("caisse_cart");

/**
 * On a slow start, the session may turn out to be expired before the register's code is loaded. Until then this looks
 * into the stored cart.
 */
let cartHasLines = (): boolean => asList(storage.getJson(CART_KEY)).length > 0;

/** The register says here whether a sale is under way: an expired session then waits for its end. */
export const setCartProbe = (probe: () => boolean): void => {
  cartHasLines = probe;
};

let isPaying = (): boolean => false;

/** The payment dialogs say here whether a customer is paying, at a table too: no window begins anew meanwhile. */
export const setPaymentProbe = (probe: () => boolean): void => {
  isPaying = probe;
};

/** A notice that a burst of failures shows only once a minute. */
function rateLimitedToast() {
  let shownAt = 0;

  return (message: string, type: NotifKind) => {
    const now = Date.now();
    if (now - shownAt <= SESSION_TOAST_INTERVAL_MS) return;
    shownAt = now;
    notifStore.getState().addNotif(message, type);
  };
}

const sessionToast = rateLimitedToast();
const throttlingToast = rateLimitedToast();

const headerOf = (headers: unknown, name: string): unknown =>
  AxiosHeaders.from((headers ?? {}) as AxiosHeaders).get(name);

export function retryAfterDelayMs(headers: unknown): number {
  const seconds = Number(headerOf(headers, "retry-after") ?? Number.NaN);
  return Number.isFinite(seconds) && seconds > 0 ? Math.min(seconds, MAX_RETRY_AFTER_S) * 1000 : DEFAULT_RETRY_AFTER_MS;
}

const bearer = (token: string) => `Bearer ${token}`;

/** False for an answer to a request that left before the token was renewed, or before somebody else signed in. */
function carriedCurrentToken(request: Request | undefined): boolean {
  const { token } = authStore.getState();
  return token !== null && request?.headers.get("Authorization") === bearer(token);
}

function takeRenewedToken({ headers, config }: AxiosResponse) {
  const renewed = headerOf(headers, "x-renewed-token");
  if (typeof renewed === "string" && renewed.length > MIN_TOKEN_LENGTH && carriedCurrentToken(config))
    authStore.getState().setToken(renewed);
}

/** A PIN or password is typed there on a till that is signed in already: the screen itself says that it was refused. */
const PIN_PATHS = /\/api\/auth\/pin-/;

function applySessionRefusal(request: Request | undefined, body: unknown) {
  if (SIGN_IN_PATHS.test(request?.url ?? "") || !carriedCurrentToken(request)) return;
  const { code } = asRecord(body);
  const isRevoked = code === "SESSION_REVOKED" || code === "ACCOUNT_DISABLED";
  const isExpired = code === "TOKEN_EXPIRED" || code === "TOKEN_INVALID";
  if (!isRevoked && !isExpired && PIN_PATHS.test(request?.url ?? "")) return;
  if (followRenewal()) return;

  const endSession = (message: string, isSelling = () => false) => {
    if (joinOtherWindow(isSelling)) return;
    notifStore.getState().addNotif(message, "error");
    authStore.getState().logout();
  };

  if (isRevoked) endSession(tr("Votre session a ete revoquee. Merci de vous reconnecter."));
  else if (!isExpired)
    sessionToast(tr("Session serveur a verifier. La caisse reste ouverte en mode hors ligne."), "info");
  else if (cartHasLines())
    sessionToast(tr("Session expirée : terminez ou videz le panier, puis reconnectez-vous."), "error");
  else endSession(tr("Session expirée. Merci de vous reconnecter."), () => cartHasLines() || isPaying());
}

async function handleFailure(client: AxiosInstance, error: unknown): Promise<AxiosResponse> {
  // A call that its own screen gave up says nothing about the server.
  if (!axios.isAxiosError(error) || axios.isCancel(error)) throw error;
  const { response } = error;
  const request = error.config as Request | undefined;
  const status = response?.status;
  translateServerMessages(response?.data);

  if (status === 429) {
    const retries = request?._retry429 ?? 0;

    if (request && (request.method ?? "get").toLowerCase() === "get" && retries < MAX_429_RETRIES) {
      request._retry429 = retries + 1;
      await wait(retryAfterDelayMs(response?.headers) * (retries + 1));
      return client.request(request);
    }

    if (asRecord(response?.data).code !== "TOO_MANY_TRIES")
      throttlingToast(
        tr("Serveur sature (trop de requetes). Nouvel essai automatique dans quelques secondes."),
        "info",
      );
  }

  if (status === undefined || status === 408 || status >= 500) tellReachable(false, request);
  if (status === 401) applySessionRefusal(request, response?.data);
  throw error;
}

function createClient(baseURL: string): AxiosInstance {
  const client = axios.create({ baseURL, timeout: REQUEST_TIMEOUT_MS, adapter: serverTransport() });
  client.interceptors.request.use(async (request) => {
    const { token } = authStore.getState();
    if (token) request.headers.set("Authorization", bearer(token));
    // Tills of earlier versions print the tickets of changed dishes themselves: the server then writes none.
    request.headers.set("x-kitchen-changes", "1");
    if (request.url === HEALTH_PATH || !(await askAdditions())) request.headers.delete(ADDED_HEADERS);
    (request as Request)._sentAt = Date.now();
    return request;
  });
  client.interceptors.response.use(
    (response) => {
      compareClocks(headerOf(response.headers, "date"), (response.config as Request)._sentAt);
      // Another program at this address says nothing about the server.
      if (response.config.url === HEALTH_PATH && typeof asRecord(response.data).status === "string")
        noteAdditions(baseURL, response.data);
      tellReachable(true, response.config);
      takeRenewedToken(response);
      translateServerMessages(response.data);
      return response;
    },
    (error: unknown) => handleFailure(client, error),
  );
  return client;
}

let current: { apiUrl: string; client: AxiosInstance } | undefined;

/** The one way to the till's server: it signs every call, renews the token and notices when the server is gone. */
export function getClient(): AxiosInstance {
  const { apiUrl } = authStore.getState();
  if (current?.apiUrl !== apiUrl) current = { apiUrl, client: createClient(apiUrl) };
  return current.client;
}

let asking: Promise<unknown> | undefined;

/** `knowsAdditions`, for sure: a server that is unheard is asked first. Fails like any call when it does not answer. */
export async function askAdditions(): Promise<boolean> {
  if (isServerUnheard()) {
    await (asking ??= getClient()
      .get(HEALTH_PATH)
      .finally(() => (asking = undefined)));
    if (isServerUnheard()) throw new AxiosError("Network Error", AxiosError.ERR_NETWORK);
  }

  return knowsAdditions();
}
