import { randomUUID } from "node:crypto";
import { isOwnerRole } from "@/core/permissions/catalogue";
import type { Context } from "../kernel/api";
import { ApiError } from "../kernel/errors";
import { regularly } from "../kernel/regularly";
import { newToken } from "../kernel/secrets";
import type { Account, Sessions } from "../kernel/sessions";
import { kinds } from "../model";
import { staffNotes } from "./staffNotes";

const DELAY_MS = 30 * 86_400_000;
const EVERY_MS = 3_600_000;

/** What an account says of its own end. */
export interface AccountDeletion {
  pendingDeletionAt: string;
  effectiveAt: string;
}

export const deletionOf = ({ deletion }: Account): AccountDeletion | null => (deletion as AccountDeletion | undefined) ?? null;

/** Without an owner nobody could manage the restaurant any more, nor bring one back. */
const isLastOwner = (sessions: Sessions, restaurantId: string, account: Account): boolean =>
  isOwnerRole(account.role) && !sessions.accounts.list(restaurantId).some((other) => other.id !== account.id && other.active && isOwnerRole(other.role) && !deletionOf(other));

export function requestDeletion(sessions: Sessions, restaurantId: string, accountId: string, now: Date): void {
  const account = sessions.accounts.get(restaurantId, accountId);
  if (deletionOf(account)) return;
  if (isLastOwner(sessions, restaurantId, account)) {
    throw new ApiError(409, "LAST_OWNER", "Ce compte est le seul patron de l'établissement. Nommez d'abord un autre patron dans Équipes.");
  }
  const deletion: AccountDeletion = { pendingDeletionAt: now.toISOString(), effectiveAt: new Date(now.getTime() + DELAY_MS).toISOString() };
  sessions.accounts.patch(restaurantId, accountId, { deletion });
}

export const cancelDeletion = (sessions: Sessions, restaurantId: string, accountId: string): void => void sessions.accounts.patch(restaurantId, accountId, { deletion: undefined });

/** Takes the person out of the accounts whose time has come. Their sales stay, as the law wants. */
export function runAccountDeletions({ store, sessions, now }: Context): void {
  const at = now();
  const { traces } = kinds(store);
  const isDue = (account: Account) => account.active && Date.parse(deletionOf(account)?.effectiveAt ?? "") <= at.getTime();
  for (const restaurantId of store.restaurants("account")) {
    for (const account of sessions.accounts.list(restaurantId).filter(isDue)) {
      // The other owner may have left since.
      if (isLastOwner(sessions, restaurantId, account)) continue;
      store.transaction(() => {
        sessions.closeAll(restaurantId, account.id);
        const name = "Compte supprimé";
        for (const trace of traces.list(restaurantId)) if (trace.userId === account.id) traces.patch(restaurantId, trace.id, { by: name });
        staffNotes(store)(restaurantId, { id: account.id, name, email: "" }, at, "ACCOUNT_DELETED");
        // Nobody signs in with a password that nobody knows.
        sessions.accounts.put(restaurantId, { id: account.id, email: `${randomUUID()}@deleted.invalid`, name, role: account.role, active: false, passwordDigest: newToken(), createdAt: account.createdAt });
      });
    }
  }
}

export const startAccountDeletions = (context: Context): void => regularly(context.store, "account deletions", EVERY_MS, () => runAccountDeletions(context));
