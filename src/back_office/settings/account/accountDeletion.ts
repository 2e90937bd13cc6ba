import { getClient } from "@/core/http/client";

/** A programmed deletion, which its owner may still cancel. */
export interface AccountDeletionStatus {
  pendingDeletionAt?: string | null;
  effectiveAt?: string | null;
}

const path = (what: string) => `/api/admin/account/delete-${what}`;

export async function fetchAccountDeletionStatus(): Promise<AccountDeletionStatus | null> {
  const { data } = await getClient().get<{ data?: AccountDeletionStatus | null }>(path("status"));
  return data.data ?? null;
}

export async function requestAccountDeletion(password: string): Promise<void> {
  await getClient().post(path("request"), { password });
}

export async function cancelAccountDeletion(): Promise<void> {
  await getClient().post(path("cancel"), {});
}
