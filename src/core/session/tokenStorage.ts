import { reportError } from "@/core/errors/reportError";
import { storage } from "@/core/lib/storage";
import { type DesktopShell, getDesktopShell } from "@/core/platform/desktopShell";
import { isNativePlatform } from "@/core/platform/platform";
import { authStore } from "./authStore";
import { secureStorageGet, secureStorageSet, TOKEN_KEY, waitForSecureStorage } from "./tokenVault";

const setSessionToken = (token: string) => authStore.setState({ token });

/** Older shells kept the token in their configuration, in the clear. */
async function moveLegacyToken({ config, secret }: DesktopShell, alreadyKept: boolean) {
  try {
    const settings = await config?.read();
    const token = settings?.token;
    if (!settings || typeof token !== "string" || token === "") return;

    setSessionToken(token);
    // The configuration gives the token up only once the secret store has it.
    if (!alreadyKept && !(await secret?.set(TOKEN_KEY, token))?.ok) return;

    const { token: _moved, ...rest } = settings;
    await config?.write(rest);
    storage.remove(TOKEN_KEY);
  } catch (error) {
    reportError("AuthStore:migrationLegacyToken", error);
  }
}

/** In the desktop shell: moves the token into the secret store, or reads it from there. */
export async function hydrateAuthFromDesktopShell(): Promise<void> {
  const shell = getDesktopShell();
  // The second-screen window shares the page but has no business with the session.
  if (!shell?.secret || globalThis.location?.hash.startsWith("#/display")) return;

  try {
    if (!(await shell.secret.isAvailable())) return;

    const local = storage.get(TOKEN_KEY);
    const kept = await shell.secret.has(TOKEN_KEY);
    if (local && !kept && (await shell.secret.set(TOKEN_KEY, local)).ok) storage.remove(TOKEN_KEY);
    await moveLegacyToken(shell, kept);
    if (local) return;

    const token = await shell.secret.get(TOKEN_KEY);
    if (!token) return;

    setSessionToken(token);
    storage.remove(TOKEN_KEY);
  } catch (error) {
    console.error("[session] secret store", error);
  }
}

/** On phones and tablets: the same with the app's secure storage. */
export async function hydrateAuthFromNative(): Promise<void> {
  if (!isNativePlatform()) return;

  try {
    const available = await waitForSecureStorage();
    const local = storage.get(TOKEN_KEY);

    if (local) {
      setSessionToken(local);
      if (available && (await secureStorageSet(TOKEN_KEY, local)) && (await secureStorageGet(TOKEN_KEY, [])) === local)
        storage.remove(TOKEN_KEY);
      return;
    }

    const token = available ? await secureStorageGet(TOKEN_KEY) : null;
    if (!token) return;

    setSessionToken(token);
    storage.remove(TOKEN_KEY);
  } catch (error) {
    console.error("[session] secure storage", error);
  }
}
