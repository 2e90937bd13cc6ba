import { asList, asRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import { wait } from "@/core/lib/wait";
import type { NotifKind } from "@/core/notify/notif";
import { notifStore } from "@/core/notify/notifStore";
import { authStore } from "@/core/session/authStore";
import { followRenewal, joinOtherWindow } from "@/core/session/otherWindow";
import { compareClocks } from "@/core/time/clock";
import { tr } from "@/i18n";
import { isServerUnheard, knowsAdditions, noteAdditions } from "./additions";
import { type Answer, type Call, CallError, Client, headerOf, isCanceled, networkError, type Transport } from "./call";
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

type AnswerListener = (reachable: boolean, path: string) => void;

const reachabilityListeners = new Set<AnswerListener>();

/** Hears after each call whether the server answers, and which call told it. */
export function onServerAnswer(listener: AnswerListener): () => void {
  reachabilityListeners.add(listener);
  return () => reachabilityListeners.delete(listener);
}

const tellReachable = (reachable: boolean, { path }: Call) =>
  reachabilityListeners.forEach((listener) => listener(reachable, path));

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

export function retryAfterDelayMs(headers: unknown): number {
  const seconds = Number(headerOf(headers, "retry-after") ?? Number.NaN);
  return Number.isFinite(seconds) && seconds > 0 ? Math.min(seconds, MAX_RETRY_AFTER_S) * 1000 : DEFAULT_RETRY_AFTER_MS;
}

const bearer = (token: string) => `Bearer ${token}`;

/** False for an answer to a request that left before the token was renewed, or before somebody else signed in. */
function carriedCurrentToken({ headers }: Call): boolean {
  const { token } = authStore.getState();
  return token !== null && headers.Authorization === bearer(token);
}

function takeRenewedToken(call: Call, { headers }: Answer) {
  const renewed = headers.get("x-renewed-token");
  if (renewed && renewed.length > MIN_TOKEN_LENGTH && carriedCurrentToken(call)) authStore.getState().setToken(renewed);
}

/** A PIN or password is typed there on a till that is signed in already: the screen itself says that it was refused. */
const PIN_PATHS = /\/api\/auth\/pin-/;

function applySessionRefusal(call: Call, body: unknown) {
  if (SIGN_IN_PATHS.test(call.path) || !carriedCurrentToken(call)) return;

  const { code } = asRecord(body);
  const isRevoked = code === "SESSION_REVOKED" || code === "ACCOUNT_DISABLED";
  const isExpired = code === "TOKEN_EXPIRED" || code === "TOKEN_INVALID";
  if (!isRevoked && !isExpired && PIN_PATHS.test(call.path)) return;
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

function signed(call: Call): Call {
  const { token } = authStore.getState();
  return token ? { ...call, headers: { ...call.headers, Authorization: bearer(token) } } : call;
}

function noteAnswer(baseUrl: string, call: Call, answer: Answer, sentAt: number) {
  const { data, headers } = answer;
  compareClocks(headers.get("date"), sentAt);
  // Another program at this address says nothing about the server.
  if (call.path === HEALTH_PATH && typeof asRecord(data).status === "string") noteAdditions(baseUrl, data);
  tellReachable(true, call);
  takeRenewedToken(call, answer);
  translateServerMessages(data);
}

function noteFailure(call: Call, { response }: CallError) {
  const status = response?.status;
  translateServerMessages(response?.data);
  if (status === 429 && asRecord(response?.data).code !== "TOO_MANY_TRIES")
    throttlingToast(tr("Serveur sature (trop de requetes). Nouvel essai automatique dans quelques secondes."), "info");
  if (status === undefined || status === 408 || status >= 500) tellReachable(false, call);
  if (status === 401) applySessionRefusal(call, response?.data);
}

/** Signs each call, learns from its answer, and asks again for what a busy server did not read. */
const sessionTransport =
  (baseUrl: string, send: Transport): Transport =>
  async (asked) => {
    for (let retries = 1; ; retries += 1) {
      const call = signed(asked);
      const sentAt = Date.now();

      try {
        const answer = await send(call);
        noteAnswer(baseUrl, call, answer, sentAt);
        return answer;
      } catch (error) {
        // A call that its own screen gave up says nothing about the server.
        if (!(error instanceof CallError) || isCanceled(error)) throw error;
        const isBusy = error.response?.status === 429;

        if (!isBusy || call.method !== "GET" || retries > MAX_429_RETRIES) {
          noteFailure(call, error);
          throw error;
        }

        await wait(retryAfterDelayMs(error.response?.headers) * retries);
      }
    }
  };

const createClient = (baseUrl: string): Client =>
  new Client(
    baseUrl,
    sessionTransport(baseUrl, serverTransport()),
    // Without this header our back end writes no tickets of changed dishes, and the till prints them itself.
    { timeout: REQUEST_TIMEOUT_MS, headers: { ours: { "x-kitchen-changes": "1" } } },
    // The question of its health is what tells whether it is our back end.
    async (path) => path !== HEALTH_PATH && askAdditions(),
  );

let current: { apiUrl: string; client: Client } | undefined;

/** The one way to the till's server: it signs every call, renews the token and notices when the server is gone. */
export function getClient(): Client {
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
    if (isServerUnheard()) throw networkError();
  }

  return knowsAdditions();
}
