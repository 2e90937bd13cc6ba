import { storage } from "@/core/lib/storage";
import { wait } from "@/core/lib/wait";
import { notifStore } from "@/core/notify/notifStore";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { requireNativePlugin } from "@/core/platform/nativePlugins";
import { isNativePlatform } from "@/core/platform/platform";
import { tr } from "@/i18n";

/** The key of the session's token, in local storage and in the secure stores alike. */
export const TOKEN_KEY = "caisse_token";

const RETRY_DELAYS_MS: readonly number[] = [300, 600, 1000, 1500, 2000];

/** The secure storage of a phone may need some seconds after a start of the device. */
export async function waitForSecureStorage(): Promise<boolean> {
  if (!isNativePlatform()) return false;

  for (let tries = 0; ; tries += 1) {
    const answer = await Promise.resolve()
      .then(() => requireNativePlugin("KeloSecureStorage").isAvailable())
      .catch(() => undefined);

    if (answer?.available === true) return true;

    const delay = RETRY_DELAYS_MS[tries];
    if (delay === undefined) return false;

    await wait(delay);
  }
}

export async function secureStorageSet(key: string, value: string): Promise<boolean> {
  if (!isNativePlatform()) return false;

  try {
    return (await requireNativePlugin("KeloSecureStorage").set({ key, value })).ok === true;
  } catch {
    return false;
  }
}

export async function secureStorageGet(
  key: string,
  delays: readonly number[] = RETRY_DELAYS_MS,
): Promise<string | null> {
  if (!isNativePlatform()) return null;

  for (let tries = 0; ; tries += 1) {
    try {
      const { value } = await requireNativePlugin("KeloSecureStorage").get({ key });
      return typeof value === "string" ? value : null;
    } catch {
      const delay = delays[tries];
      if (delay === undefined) return null;
      await wait(delay);
    }
  }
}

export async function secureStorageRemove(key: string): Promise<void> {
  if (!isNativePlatform()) return;
  await Promise.resolve()
    .then(() => requireNativePlugin("KeloSecureStorage").remove({ key }))
    .catch(() => undefined);
}

/** Saves and removals of the token go one after the other, so that a slow save never outlives a logout. */
let lastChange: Promise<unknown> = Promise.resolve();

const inTurn = (change: () => Promise<void>) => {
  lastChange = lastChange.then(change).catch((error: unknown) => console.error("[session] secure storage", error));
};

async function saveInNativeStore(token: string, isCurrent: () => boolean) {
  if (!(await secureStorageSet(TOKEN_KEY, token))) return;
  // Only a token that was read back may leave local storage, and only while it is still the session's.
  if ((await secureStorageGet(TOKEN_KEY, [])) === token && isCurrent()) storage.remove(TOKEN_KEY);
}

async function saveSessionToDesktopShell(token: string, apiUrl: string) {
  const { secret, config } = getDesktopShell() ?? {};
  let saved = !secret;

  try {
    if (secret && (await secret.isAvailable())) saved = (await secret.set(TOKEN_KEY, token)).ok === true;
  } catch (error) {
    console.error("[session] secret store", error);
  }

  try {
    await config?.write({ apiUrl });
  } catch (error) {
    console.error("[session] shell configuration", error);
  }

  if (!saved)
    notifStore
      .getState()
      .addNotif(tr("Coffre securise indisponible : la session sera redemandee au redemarrage."), "error");
}

/**
 * Whether what the device keeps is the session with this token. The windows of a browser share one place for it:
 * another one may have signed somebody else in since, or signed out. Secure stores have one window.
 */
export const isKeptToken = (token: string | null): boolean =>
  Boolean(getDesktopShell()?.secret) || isNativePlatform() || storage.get(TOKEN_KEY) === token;

/** Keeps the token where this device keeps secrets. Returns at once; slow stores finish later. */
export function persistToken(token: string, apiUrl: string, isCurrent: () => boolean): void {
  const shell = getDesktopShell();
  if (shell?.secret) storage.remove(TOKEN_KEY);
  else storage.set(TOKEN_KEY, token);
  if (shell) inTurn(() => saveSessionToDesktopShell(token, apiUrl));
  else if (isNativePlatform()) inTurn(() => saveInNativeStore(token, isCurrent));
}

export function forgetToken(): void {
  storage.remove(TOKEN_KEY);
  const secret = getDesktopShell()?.secret;
  if (secret) inTurn(async () => void (await secret.delete(TOKEN_KEY).catch(() => undefined)));
  else if (isNativePlatform()) inTurn(() => secureStorageRemove(TOKEN_KEY));
}
