import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { asList, asRecord, asText, toNumber } from "@/core/lib/json";
import { toast } from "@/core/notify/notifStore";
import { parseLoyaltyResult } from "@/core/payments/loyaltyResult";
import { formatLoyaltyResult } from "@/core/payments/loyaltyText";
import { tr } from "@/i18n";
import { getLoyaltyErrorCode, type LoyaltyErrorCode } from "@/pricing/loyalty";
import type { PayerLoyaltyChoice } from "@/tables/rules/paymentRecords";
import type { TableLoyaltyShare } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";

/** The loyalty of each person who pays at a table, as the server keeps it until the table is paid. */

const SHARES = "/api/admin/table-loyalty-shares";

const LOYALTY_SHARE_ERROR_TEXTS: Partial<Record<LoyaltyErrorCode, () => string>> = {
  LOYALTY_INSUFFICIENT_POINTS: () => tr("Solde de points insuffisant : rien n’a été encaissé. Retirez les points puis réessayez."),
  LOYALTY_EXCEEDS_TOTAL: () => tr("Points supérieurs à ce que la personne paie : rien n’a été encaissé."),
  LOYALTY_DISABLED: () => tr("Programme fidélité désactivé : rien n’a été encaissé. Retirez le client fidélité."),
  LOYALTY_REWARD_NOT_IN_ORDER: () => tr("Produit offert absent des articles de la personne : rien n’a été encaissé."),
};

const sharesOf = (tableId: string): readonly TableLoyaltyShare[] => tableStore.getState().sessions[tableId]?.loyaltyShares ?? [];

export interface ShareRequest {
  /** The table's orders that are still to be paid. */
  orderIds: readonly string[];
  amountPaid: number;
  /** What the person's dishes cost: points are worth no more. */
  maxValue: number;
  tableName: string;
}

const deleteShare = async (id: string): Promise<void> => {
  await getClient().delete(`${SHARES}/${encodeURIComponent(id)}`);
};

/** `ok` false: the payment must stop, and a message says why. `ok` without a share: it goes on without loyalty. */
export async function registerShare(
  tableId: string,
  { payer, redeem, shareKey }: PayerLoyaltyChoice,
  { orderIds, amountPaid, maxValue, tableName }: ShareRequest,
): Promise<{ ok: boolean; share?: TableLoyaltyShare }> {
  const known = sharesOf(tableId).find((share) => share.shareKey === shareKey);
  if (known) return { ok: true, share: known };
  const { phone, name } = payer;
  try {
    const { data } = await getClient().post<unknown>(SHARES, {
      shareKey,
      orderIds,
      phone,
      ...(name ? { customerName: name } : {}),
      tableName,
      amountPaid: Math.max(0, amountPaid),
      ...(redeem ? { redeem: { points: redeem.points, maxValue, ...(redeem.rewardId ? { rewardId: redeem.rewardId } : {}) } } : {}),
    });
    const created = asRecord(asRecord(asRecord(data).data).share);
    const share: TableLoyaltyShare = {
      id: String(created.id),
      shareKey: asText(created.shareKey) ?? shareKey,
      phone,
      ...(name ? { name } : {}),
      pointsRedeemed: toNumber(created.pointsRedeemed),
      redeemValue: toNumber(created.redeemValue),
      rewardName: asText(created.rewardName) ?? null,
    };
    if (redeem && Math.abs(share.redeemValue - redeem.value) > 0.01) {
      await deleteShare(share.id).catch((error: unknown) => reportError("useTablePayerLoyalty:cancel", error));
      toast(tr("Remise fidélité recalculée par le serveur : rien n’a été encaissé. Choisissez à nouveau les points."), "error");
      return { ok: false };
    }
    tableStore.getState().addLoyaltyShare(tableId, share);
    return { ok: true, share };
  } catch (error) {
    reportError("useTablePayerLoyalty:create", error);
    if (!redeem) {
      toast(tr("Fidélité non enregistrée : cette personne ne cumulera pas de points sur sa part."), "error");
      return { ok: true };
    }
    const code = getLoyaltyErrorCode(error);
    toast((code && LOYALTY_SHARE_ERROR_TEXTS[code]?.()) || apiErrorMessage(error, tr("Serveur injoignable : points fidélité non utilisés, rien n’a été encaissé.")), "error");
    return { ok: false };
  }
}

/** Gives a guest's points back when they do not pay after all. If the server cannot be told, the table keeps the share, so that it is tried again. */
export async function cancelShare(tableId: string, share: TableLoyaltyShare): Promise<void> {
  try {
    await deleteShare(share.id);
    tableStore.getState().removeLoyaltyShare(tableId, share.shareKey);
  } catch (error) {
    reportError("useTablePayerLoyalty:cancel", error);
  }
}

/** The table closes without anything that was paid for: nobody has used any points. */
export async function releaseShares(tableId: string): Promise<void> {
  // The server has credited those of paid orders.
  if (tableStore.getState().sessions[tableId]?.confirmedBackendOrderIds?.length) return;
  for (const share of sharesOf(tableId)) await cancelShare(tableId, share);
}

/** Has the server take what the guests use off these orders. Fails with the call. */
export async function allocateShares(tableId: string, orderIds: readonly string[]): Promise<void> {
  const shareKeys = sharesOf(tableId).map(({ shareKey }) => shareKey);
  if (shareKeys.length > 0 && orderIds.length > 0) await getClient().post(`${SHARES}/allocate`, { orderIds, shareKeys });
}

/** Has the guests' points credited, and says where they stand. Never fails. */
export async function settleShares(tableId: string, orderIds: readonly string[]): Promise<void> {
  const shareKeys = sharesOf(tableId).map(({ shareKey }) => shareKey);
  if (shareKeys.length === 0 || orderIds.length === 0) return;
  try {
    const { data } = await getClient().post<unknown>(`${SHARES}/settle`, { orderIds, shareKeys });
    for (const entry of asList(asRecord(data).data).map(asRecord)) {
      const text = formatLoyaltyResult(parseLoyaltyResult(entry.loyalty));
      const name = asText(entry.customerName);
      if (text) toast(name ? `${name} — ${text}` : text, "info");
    }
  } catch (error) {
    reportError("useTablePayerLoyalty:settle", error);
  }
}
