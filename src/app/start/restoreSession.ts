import { storage } from "@/core/lib/storage";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { authStore, storedInfo } from "@/core/session/authStore";
import { TOKEN_KEY } from "@/core/session/tokenVault";
import { storedUser } from "@/core/session/user";

/** Puts the stored session in force, with the server it was opened on. An unreadable one changes nothing. */
export function restoreSession(): void {
  const current = authStore.getState();
  // Read with its user: another window may have signed somebody else in since this one began to start. Inside the shell
  // the token has just moved to its secret store; one still found here could not be moved.
  const token = storage.get(TOKEN_KEY) ?? (getDesktopShell() ? null : current.token);
  const user = storedUser();
  if (!token || !user) return;

  authStore.setState({
    token,
    user,
    apiUrl: storage.get("caisse_api_url") || current.apiUrl,
    restaurantInfo: storedInfo() ?? current.restaurantInfo,
    posId: storage.get("caisse_pos_id"),
  });
}
