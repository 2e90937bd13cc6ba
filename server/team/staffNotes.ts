import { randomUUID } from "node:crypto";
import type { Account } from "../kernel/sessions";
import type { Store } from "../kernel/store";
import { kinds, type TraceRecord } from "../model";

type What = Pick<TraceRecord, "label"> & { reason?: string };

/**
 * Writes down what a member did apart from orders, for whoever looks for it later. A PIN or a password is never part of
 * it.
 */
export const staffNotes = (store: Store) => {
  const { traces } = kinds(store);

  return (
    restaurantId: string,
    by: Pick<Account, "id" | "name" | "email">,
    at: Date,
    action: string,
    { label, reason }: What = {},
  ): void => {
    traces.put(restaurantId, {
      id: randomUUID(),
      at: at.toISOString(),
      action,
      by: by.name || by.email,
      userId: by.id,
      ...(label ? { label } : {}),
      ...(reason ? { detail: { reason } } : {}),
    });
  };
};
