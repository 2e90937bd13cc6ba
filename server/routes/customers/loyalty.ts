import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { LoyaltyAccount } from "@/customers/loyaltyService";
import { effectivePriceOf } from "@/pricing/productPrice";
import { startLoyaltyExpiry } from "../../customers/loyaltyExpiry";
import { convertedBy, creditPastOrders, findPastOrders } from "../../customers/loyaltyHistory";
import { loyaltySettings, loyaltySettingsChanges, saveLoyaltySettings } from "../../customers/loyaltySettings";
import type { RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import { kinds, type LoyaltyAccountRecord } from "../../model";
import { accountOf, type LoyaltyDesk, loyaltyProgram, moveLoyaltyPoints } from "../../orders/money/loyalty";
import { Desk } from "../../orders/rights/desk";

const MAX_TRANSACTIONS = 200;
const adjustment = z.object({
  points: z
    .number()
    .int()
    .min(-100_000)
    .max(100_000)
    .refine((points) => points !== 0),
  reason: z.string().trim().min(3).max(200),
});

/** The balances of the loyalty program, found by phone number. */
export const loyaltyRoutes: RouteFamily = (api, context) => {
  const shared = kinds(context.store);
  api.atStart(() => startLoyaltyExpiry(context, shared));
  const deskOf = (call: Parameters<typeof Desk.of>[0]) => Desk.of(call, context, shared);

  /** An account with what its program offers now: products that left the menu cannot be given. */
  function shown(desk: Desk, { id, points, totalEarned, totalRedeemed }: LoyaltyAccountRecord): LoyaltyAccount {
    const { mode, stampsRequired, rewardProductId, rewards, eurosPer100, pointsPerEuro } = loyaltyProgram(desk);

    const onSale = (productId: string | null) => {
      const product = productId ? desk.kinds.products.find(desk.restaurantId, productId) : undefined;

      return product?.active
        ? { name: product.name, price: effectivePriceOf(desk.catalogue.sold(product, desk.now)) }
        : null;
    };

    const stampReward = mode === "STAMPS" ? onSale(rewardProductId) : null;

    return {
      id,
      mode,
      points: Math.max(0, points),
      totalEarned,
      totalRedeemed,
      stampsRequired,
      rewardProduct: stampReward && rewardProductId ? { id: rewardProductId, ...stampReward } : null,
      rewards:
        mode === "REWARDS"
          ? rewards.flatMap((reward) => {
              const product = onSale(reward.productId);
              return product ? [{ ...reward, ...product }] : [];
            })
          : [],
      eurosPer100,
      pointsPerEuro,
    };
  }

  api.get("/api/loyalty/lookup", { permission: "anybody" }, (call) => {
    const desk = deskOf(call);
    const account = loyaltyProgram(desk).enabled ? accountOf(desk, call.query.phone) : undefined;
    return { data: account ? shown(desk, account) : null };
  });

  api.get("/api/loyalty/transactions/:id", { permission: "view_customers" }, ({ restaurantId, params }) => {
    const { id } = shared.loyaltyAccounts.get(restaurantId, params.id ?? "");

    return {
      data: shared.loyaltyTransactions.list(restaurantId, { state: id, order: "newest", limit: MAX_TRANSACTIONS }),
    };
  });

  api.post("/api/admin/loyalty/accounts/:id/adjust", { permission: "manage_loyalty", body: adjustment }, (call) => {
    const desk = deskOf(call);
    const account = shared.loyaltyAccounts.get(call.restaurantId, call.params.id ?? "");
    const { points, reason } = call.body;
    if (account.points + points < 0)
      throw new ApiError(400, "LOYALTY_NEGATIVE_BALANCE", "Le solde du compte deviendrait négatif.");

    const id = randomUUID();
    const changed = moveLoyaltyPoints(desk, account, "ADJUST", points, { id, note: reason });

    return {
      data: { account: shown(desk, changed), transaction: shared.loyaltyTransactions.get(call.restaurantId, id) },
    };
  });

  // The customers list shows balances as money by it.
  api.longGet("/api/admin/settings/loyalty", { permission: ["view_customers", "manage_loyalty"] }, (call) => ({
    data: loyaltySettings(deskOf(call)),
  }));

  api.put("/api/admin/settings/loyalty", { permission: "manage_loyalty", body: loyaltySettingsChanges }, (call) => ({
    data: saveLoyaltySettings(deskOf(call), call.body),
  }));

  const deskNow = (restaurantId: string): LoyaltyDesk => ({
    store: context.store,
    kinds: shared,
    restaurantId,
    now: context.now(),
  });
  const lookBack = api.question("past-orders", ({ restaurantId, months }: { restaurantId: string; months: number }) =>
    findPastOrders(deskNow(restaurantId), months),
  );
  const lookAtConversion = api.question(
    "loyalty-conversion",
    ({ restaurantId, id }: { restaurantId: string; id: string }) => convertedBy(deskNow(restaurantId), id),
  );
  const running = new Set<string>();
  const convert = api.longWork(
    "convert-loyalty",
    async (restaurantId, { months, id = "" }: { months: number; id?: string }, step) => {
      if (running.has(restaurantId))
        throw new ApiError(
          409,
          "LOYALTY_CONVERSION_RUNNING",
          "Une conversion est déjà en cours. Réessayez dans un instant.",
        );
      running.add(restaurantId);

      try {
        const { ids, result } = await lookBack({ restaurantId, months });
        await creditPastOrders(() => deskNow(restaurantId), { ids, conversion: id }, step);
        return { ...(await lookAtConversion({ restaurantId, id })), truncated: result.truncated };
      } finally {
        running.delete(restaurantId);
      }
    },
  );

  api.waiting(
    "POST",
    "/api/admin/loyalty/convert-history",
    { permission: "manage_loyalty", body: z.object({ months: z.int().min(1).max(24), dryRun: z.boolean() }) },
    async ({ restaurantId, body: { months, dryRun }, once }) => ({
      data: dryRun
        ? (await lookBack({ restaurantId, months })).result
        : await convert(restaurantId, { months, id: once(() => randomUUID()) }),
    }),
  );
};
