import type { Context } from "../kernel/api";
import { regularly } from "../kernel/regularly";
import type { Kinds } from "../model";
import { loyaltyProgram, moveLoyaltyPoints } from "../orders/money/loyalty";
import { monthsBefore } from "./months";

const EVERY_MS = 3_600_000;
/** A duration picked by mistake can be put right before it costs anybody a balance. */
const SECOND_THOUGHTS_MS = 86_400_000;

/** Whoever stayed away for longer than the program allows loses the balance. Their history says so. */
export function expireLoyalty({ store, now }: Pick<Context, "store" | "now">, kinds: Kinds): void {
  const at = now();

  for (const restaurantId of store.restaurants("loyalty-account")) {
    const { enabled, expiryMonths, savedAt = "" } = loyaltyProgram({ store, restaurantId });
    if (!enabled || !expiryMonths || savedAt > new Date(at.getTime() - SECOND_THOUGHTS_MS).toISOString()) continue;

    const limit = monthsBefore(at, expiryMonths).toISOString();
    const due = kinds.loyaltyAccounts
      .list(restaurantId)
      .filter(({ points, updatedAt }) => points > 0 && updatedAt < limit);

    if (due.length === 0) continue;

    store.transaction(() =>
      due.forEach((account) =>
        moveLoyaltyPoints({ store, kinds, restaurantId, now: at }, account, "EXPIRE", -account.points, {
          note: "Pas de visite depuis trop longtemps",
        }),
      ),
    );
  }
}

export const startLoyaltyExpiry = (context: Context, kinds: Kinds): void =>
  regularly(context.store, "loyalty expiry", EVERY_MS, () => expireLoyalty(context, kinds));
