import { randomUUID } from "node:crypto";
import { isOwnerRole } from "@/core/permissions/catalogue";
import type { Context } from "../kernel/api";
import { ApiError } from "../kernel/errors";
import type { Step } from "../kernel/longWork";
import { regularly } from "../kernel/regularly";
import { newToken } from "../kernel/secrets";
import type { Account, Sessions } from "../kernel/sessions";
import { kinds, type TraceRecord } from "../model";
import { tracesAfter } from "./activity";
import { staffNotes } from "./staffNotes";

const DELAY_MS = 30 * 86_400_000;
const EVERY_MS = 3_600_000;

/** What an account says of its own end. */
export interface AccountDeletion {
  pendingDeletionAt: string;
  effectiveAt: string;
}

export const deletionOf = ({ deletion }: Account): AccountDeletion | null =>
  (deletion as AccountDeletion | undefined) ?? null;

/** Without an owner nobody could manage the restaurant any more, nor bring one back. */
function isLastOwner(sessions: Sessions, restaurantId: string, account: Account): boolean {
  const others = sessions.accounts.list(restaurantId).filter(({ id }) => id !== account.id);

  return (
    isOwnerRole(account.role) && !others.some((other) => other.active && isOwnerRole(other.role) && !deletionOf(other))
  );
}

export function refuseLastOwner(sessions: Sessions, restaurantId: string, account: Account): void {
  if (isLastOwner(sessions, restaurantId, account))
    throw new ApiError(
      409,
      "LAST_OWNER",
      "Ce compte est le seul patron de l'établissement. Nommez d'abord un autre patron dans Équipes.",
    );
}

export function requestDeletion(sessions: Sessions, restaurantId: string, accountId: string, now: Date): void {
  const account = sessions.accounts.get(restaurantId, accountId);
  if (deletionOf(account)) return;

  refuseLastOwner(sessions, restaurantId, account);

  const deletion: AccountDeletion = {
    pendingDeletionAt: now.toISOString(),
    effectiveAt: new Date(now.getTime() + DELAY_MS).toISOString(),
  };

  sessions.accounts.patch(restaurantId, accountId, { deletion });
}

export const cancelDeletion = (sessions: Sessions, restaurantId: string, accountId: string): void =>
  void sessions.accounts.patch(restaurantId, accountId, { deletion: undefined });

const isDue = (account: Account, at: Date): boolean =>
  account.active && Date.parse(deletionOf(account)?.effectiveAt ?? "") <= at.getTime();

const REMOVED = "Compte supprimé";
/** Another till's sale waits for one step. */
const TRACES_A_STEP = 200;

/** Takes the person out of an account whose time has come. Their sales stay, as the law wants. */
export async function removeMember(
  { store, sessions, now }: Context,
  restaurantId: string,
  { id }: { id: string },
  step: Step,
): Promise<void> {
  await step(() => {
    const account = sessions.accounts.get(restaurantId, id);
    if (!isDue(account, now())) return;

    sessions.closeAll(restaurantId, id);
    staffNotes(store)(restaurantId, { id, name: REMOVED, email: "" }, now(), "ACCOUNT_DELETED");
    // Nobody signs in with a password that nobody knows.
    sessions.accounts.put(restaurantId, {
      id,
      email: `${randomUUID()}@deleted.invalid`,
      name: REMOVED,
      role: account.role,
      active: false,
      passwordDigest: newToken(),
      createdAt: account.createdAt,
    });
  });
  const { traces } = kinds(store);
  let last: TraceRecord | undefined;

  do {
    last = await step(() => {
      const some = tracesAfter(store, restaurantId, id, last, TRACES_A_STEP);
      for (const trace of some) traces.put(restaurantId, { ...trace, by: REMOVED });
      return some.at(-1);
    });
  } while (last);
}

type Remove = (restaurantId: string, member: { id: string }) => Promise<void>;

/** Removes those whose time has come. */
export async function runAccountDeletions({ store, sessions, now }: Context, remove: Remove): Promise<void> {
  for (const restaurantId of store.restaurants("account")) {
    for (const account of sessions.accounts.list(restaurantId).filter((each) => isDue(each, now()))) {
      // The other owner may have left since.
      if (!isLastOwner(sessions, restaurantId, account)) await remove(restaurantId, { id: account.id });
    }
  }
}

export const startAccountDeletions = (context: Context, remove: Remove): void =>
  regularly(
    context.store,
    "account deletions",
    EVERY_MS,
    () =>
      void runAccountDeletions(context, remove).catch((error: unknown) => console.error("account deletions", error)),
  );
