import { isRecord } from "@/core/lib/json";
import { leaveSharedStorage, storage } from "@/core/lib/storage";
import { windowRole } from "@/core/lib/windowRole";
import { authStore } from "./authStore";
import { isKeptToken, TOKEN_KEY } from "./tokenVault";

/* The windows of a browser share what it keeps of the session, and each goes on with the one that it began with. */

function keptSession(): { token: string; userId: unknown } | undefined {
  const token = storage.get(TOKEN_KEY);
  const user = storage.getJson("caisse_user");

  return token !== null && isRecord(user) && !isKeptToken(authStore.getState().token)
    ? { token, userId: user.id }
    : undefined;
}

/** Another window has a newer token of the same person: this one goes on with it. */
export function followRenewal(): boolean {
  const { token, user } = authStore.getState();
  const kept = keptSession();
  if (!kept || token === null || kept.userId !== user?.id) return false;

  authStore.setState({ token: kept.token });
  return true;
}

/** Until then whoever is here reads what became of their last sale, and its paper comes out. */
const JOINS_AFTER_MS = 5000;
let joining: ReturnType<typeof setTimeout> | undefined;

/**
 * For a window whose own session is over. Where another one has signed somebody in since, it begins anew with them and
 * leaves everything as it is: signing out would end a sale over there. One that is selling again by then stays until a
 * later refusal.
 */
export function joinOtherWindow(isSelling: () => boolean): boolean {
  if (!keptSession()) return false;
  joining ??= setTimeout(() => {
    joining = undefined;
    if (!keptSession() || isSelling()) return;
    leaveSharedStorage();
    globalThis.location.reload();
  }, JOINS_AFTER_MS);
  return true;
}

globalThis.addEventListener?.("storage", ({ key }) => {
  // Its user was stored before it, and is there by now.
  if (key === TOKEN_KEY && windowRole !== "display") followRenewal();
});
