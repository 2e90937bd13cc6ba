import { failedAnswer } from "@/core/http/failures";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { plainClient } from "./accountService";
import { authStore } from "./authStore";
import { normalizeApiUrl, pageOrigin } from "./serverUrl";

const TIMEOUT_MS = 5000;

/** This machine has two names. */
const byNumber = (url: string) => url.replace("//localhost", "//127.0.0.1");

const refuses = (url: string, token: string): Promise<boolean> =>
  plainClient()
    .get(`${url}/api/auth/me`, { headers: { authorization: `Bearer ${token}` }, timeout: TIMEOUT_MS })
    .then(() => false)
    .catch((error: unknown) => failedAnswer(error).status === 401);

/**
 * Brings the till back to the restaurant's server. Earlier versions of the shell wrote their own address over it at
 * each start; the shell's configuration still has the one of the last sign-in. That may have been another browser's, so
 * a session of this machine's own server stays there.
 */
export async function returnToServerBefore(): Promise<void> {
  const { apiUrl, token, setApiUrl } = authStore.getState();
  const config = getDesktopShell()?.config;
  if (!config || apiUrl === "" || apiUrl !== pageOrigin()) return;
  const before = normalizeApiUrl((await config.read()).apiUrl);
  if (before === "" || byNumber(before) === byNumber(apiUrl)) return;
  if (token === null || (await refuses(apiUrl, token))) setApiUrl(before);
}
