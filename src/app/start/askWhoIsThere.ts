import { isRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { TOKEN_KEY } from "@/core/session/tokenVault";
import type { User } from "@/core/session/user";
import { lockAsUnknown } from "@/core/staff/staffLockStore";

/**
 * After the copies have come back. The token, a secret, has none: it is still that of `before`, whom the page has read
 * beside it. Whoever took over since would go on with the rights of that person, and book under their name.
 */
export function askWhoIsThere(before: User): void {
  const now = storage.getJson("caisse_user");
  const isSignedIn = isRecord(now);
  if (isSignedIn && now.id === before.id) return;

  if (isSignedIn && now.restaurantId === before.restaurantId) {
    // Secure stores have the last token: there, the name that came back is the one beside it.
    if (storage.get(TOKEN_KEY) !== null) storage.setJson("caisse_user", before);
    lockAsUnknown();
  } else {
    storage.remove("caisse_user");
    storage.remove(TOKEN_KEY);
  }
}
