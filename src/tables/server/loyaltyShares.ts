import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { getClient } from "@/core/http/client";
import { mayHaveBeenDone, readFailure } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { uuid } from "@/core/lib/ids";
import { asList, asRecord, asText, toNumber } from "@/core/lib/json";
import { toast } from "@/core/notify/notifStore";
import { parseLoyaltyResult } from "@/core/payments/loyaltyResult";
import { formatLoyaltyResult } from "@/core/payments/loyaltyText";
import { tr } from "@/i18n";
import { getLoyaltyErrorCode, type LoyaltyErrorCode } from "@/pricing/loyalty";
import type { PayerLoyaltyChoice } from "@/tables/rules/paymentRecords";
import type { ShareRequest, TableLoyaltyShare } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";

/** The loyalty of each person who pays at a table, as the server keeps it until the table is paid. */

const SHARES = "/api/admin/table-loyalty-shares";

const LOYALTY_SHARE_ERROR_TEXTS: Partial<Record<LoyaltyErrorCode, () => string>> = {
  LOYALTY_INSUFFICIENT_POINTS: () =>
    tr("Solde de points insuffisant : rien n’a été encaissé. Retirez les points puis réessayez."),
  LOYALTY_EXCEEDS_TOTAL: () => tr("Points supérieurs à ce que la personne paie : rien n’a été encaissé."),
  LOYALTY_DISABLED: () => tr("Programme fidélité désactivé : rien n’a été encaissé. Retirez le client fidélité."),
  LOYALTY_REWARD_NOT_IN_ORDER: () => tr("Produit offert absent des articles de la personne : rien n’a été encaissé."),
};

const sharesOf = (tableId: string): readonly TableLoyaltyShare[] =>
  tableStore.getState().sessions[tableId]?.loyaltyShares ?? [];

/** By its id; our back end knows it by its key too. One that is gone already was cancelled before. */
async function deleteShare(id: string): Promise<void> {
  try {
    await getClient().delete(`${SHARES}/${encodeURIComponent(id)}`);
  } catch (error) {
    if (readFailure(error).status !== 404) throw error;
  }
}

async function createShare(
  { payer: { phone, name }, redeem, shareKey }: PayerLoyaltyChoice,
  { orderIds, amountPaid, maxValue, tableName }: ShareRequest,
): Promise<TableLoyaltyShare> {
  const rewardId = redeem?.rewardId ? { rewardId: redeem.rewardId } : {};
  const { data } = await getClient().post<unknown>(SHARES, {
    shareKey,
    orderIds,
    phone,
    ...(name ? { customerName: name } : {}),
    tableName,
    amountPaid: Math.max(0, amountPaid),
    ...(redeem ? { redeem: { points: redeem.points, maxValue, ...rewardId } } : {}),
  });
  const created = asRecord(asRecord(asRecord(data).data).share);

  return {
    id: String(created.id),
    shareKey: asText(created.shareKey) ?? shareKey,
    phone,
    ...(name ? { name } : {}),
    pointsRedeemed: toNumber(created.pointsRedeemed),
    redeemValue: toNumber(created.redeemValue),
    rewardName: asText(created.rewardName) ?? null,
  };
}

const sayUncredited = () =>
  toast(tr("Fidélité non enregistrée : cette personne ne cumulera pas de points sur sa part."), "error");

/** `ok` false: the payment must stop, and a message says why. `ok` without a share: it goes on without loyalty. */
export async function registerShare(
  tableId: string,
  choice: PayerLoyaltyChoice,
  request: ShareRequest,
): Promise<{ ok: boolean; share?: TableLoyaltyShare }> {
  const { payer, redeem, shareKey } = choice;
  const known = sharesOf(tableId).find((share) => share.shareKey === shareKey);
  if (known) return { ok: true, share: known };

  const { addLoyaltyShare } = tableStore.getState();

  try {
    const share = await createShare(choice, request);

    if (redeem && Math.abs(share.redeemValue - redeem.value) > 0.01) {
      await deleteShare(share.id).catch((error: unknown) => reportError("useTablePayerLoyalty:cancel", error));
      toast(
        tr("Remise fidélité recalculée par le serveur : rien n’a été encaissé. Choisissez à nouveau les points."),
        "error",
      );
      return { ok: false };
    }

    addLoyaltyShare(tableId, share);
    return { ok: true, share };
  } catch (error) {
    reportError("useTablePayerLoyalty:create", error);

    if (redeem) {
      const code = getLoyaltyErrorCode(error);
      toast(
        (code && LOYALTY_SHARE_ERROR_TEXTS[code]?.()) ||
          apiErrorMessage(error, tr("Serveur injoignable : points fidélité non utilisés, rien n’a été encaissé.")),
        "error",
      );
      // The server may have taken the points all the same, and this guest may now pay without them.
      if (!mayHaveBeenDone(error)) return { ok: false };

      if (knowsAdditions())
        await deleteShare(shareKey).catch((failure: unknown) => reportError("useTablePayerLoyalty:cancel", failure));
      else
        toast(
          tr("Ces points ont peut-être été retirés quand même : vérifiez le solde du client avant de recommencer."),
          "warning",
        );
      return { ok: false };
    }

    // Only our back end is known to take the same share once when it is sent again later.
    if (readFailure(error).kind === "refused" || !knowsAdditions()) {
      sayUncredited();
      return { ok: true };
    }

    // Without it, this guest would be proposed again for the next part, and credited for what somebody else paid.
    const share: TableLoyaltyShare = {
      id: uuid(),
      shareKey,
      phone: payer.phone,
      ...(payer.name ? { name: payer.name } : {}),
      pointsRedeemed: 0,
      redeemValue: 0,
      unsent: request,
    };

    addLoyaltyShare(tableId, share);
    return { ok: true, share };
  }
}

/** Tells the server of the guests who paid while it was out of reach. Fails while it still is. */
async function sendKeptShares(tableId: string): Promise<void> {
  const { addLoyaltyShare, removeLoyaltyShare } = tableStore.getState();

  for (const { unsent, shareKey, ...payer } of sharesOf(tableId)) {
    if (!unsent) continue;

    try {
      const share = await createShare({ payer, shareKey }, unsent);
      removeLoyaltyShare(tableId, shareKey);
      addLoyaltyShare(tableId, share);
    } catch (error) {
      if (readFailure(error).kind !== "refused") throw error;
      reportError("useTablePayerLoyalty:create", error);
      removeLoyaltyShare(tableId, shareKey);
      sayUncredited();
    }
  }
}

/**
 * Gives a guest's points back when they do not pay after all. If the server cannot be told, the table keeps the share,
 * so that it is tried again.
 */
export async function cancelShare(tableId: string, share: TableLoyaltyShare): Promise<void> {
  // The share may have been sent to the server since, which gave it another id.
  const { id, unsent } = sharesOf(tableId).find(({ shareKey }) => shareKey === share.shareKey) ?? share;

  try {
    if (!unsent) await deleteShare(id);
    tableStore.getState().removeLoyaltyShare(tableId, share.shareKey);
  } catch (error) {
    reportError("useTablePayerLoyalty:cancel", error);
  }
}

/** The table closes without anything that was paid for: nobody has used any points. */
export async function releaseShares(tableId: string): Promise<void> {
  // The server has credited those of paid orders.
  if (tableStore.getState().sessions[tableId]?.orders.some(({ paid }) => paid)) return;
  for (const share of sharesOf(tableId)) await cancelShare(tableId, share);
}

/** Has the server take what the guests use off these orders. Fails with the call. */
export async function allocateShares(tableId: string, orderIds: readonly string[]): Promise<void> {
  await sendKeptShares(tableId);
  const shareKeys = sharesOf(tableId).map(({ shareKey }) => shareKey);
  if (shareKeys.length > 0 && orderIds.length > 0)
    await getClient().post(`${SHARES}/allocate`, { orderIds, ours: { shareKeys } });
}

/** Has the guests' points credited, and says where they stand. Never fails. */
export async function settleShares(tableId: string, orderIds: readonly string[]): Promise<void> {
  const shareKeys = sharesOf(tableId).map(({ shareKey }) => shareKey);
  if (shareKeys.length === 0 || orderIds.length === 0) return;

  try {
    const { data } = await getClient().post<unknown>(`${SHARES}/settle`, { orderIds, ours: { shareKeys } });

    for (const entry of asList(asRecord(data).data).map(asRecord)) {
      const text = formatLoyaltyResult(parseLoyaltyResult(entry.loyalty));
      const name = asText(entry.customerName);
      if (text) toast(name ? `${name} — ${text}` : text, "info");
    }
  } catch (error) {
    reportError("useTablePayerLoyalty:settle", error);
  }
}
