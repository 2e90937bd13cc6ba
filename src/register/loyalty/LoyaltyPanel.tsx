import type { ReactNode } from "react";
import { useStore } from "zustand";
import { formatMoney, tr } from "@/i18n";
import { LoyaltyPointsPicker } from "@/payments/customer/LoyaltyPointsPicker";
import {
  cashbackLabel,
  clampRedeemPoints,
  isRewardRedemption,
  type LoyaltyProgram,
  type LoyaltyRedemption,
  parseLoyaltyProgram,
  withRedemptionEuros,
} from "@/pricing/loyalty";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { POSButton } from "@/ui/kit";
import { CartStore, useCartTotals } from "../cart/CartStore";
import { servedCart } from "../cart/serving";
import type { SellProduct } from "../page/useProductPicker";
import { RewardsCatalogueBlock } from "./RewardsCatalogueBlock";
import { StampsRewardBlock } from "./StampsRewardBlock";
import { useLoyaltyAccount } from "./useLoyaltyAccount";

function programLabel(program: LoyaltyProgram): string | null {
  if (program.mode === "POINTS")
    return program.cashbackPercent === null ? null : cashbackLabel(program.cashbackPercent);
  return tr(program.mode === "REWARDS" ? "Points" : "Visites");
}

function LoyaltyUse({ use }: { use: LoyaltyRedemption }) {
  const what = isRewardRedemption(use) ? `${use.rewardProductName} ${tr("offert")}` : `${use.points} ${tr("pts")}`;

  return (
    <div className="flex items-center justify-between gap-3">
      <p className="min-w-0 font-semibold tabular-nums">{`-${formatMoney(use.redemptionEuros, { compact: true })} (${what})`}</p>
      <POSButton variant="secondary" onClick={() => CartStore.getState().setLoyalty(null)} className="h-11 px-4">
        {tr("Retirer")}
      </POSButton>
    </div>
  );
}

function PointsBlock({
  phone,
  accountId,
  balance,
  eurosPer100,
  isEditingOrder,
}: {
  phone: string;
  accountId: string;
  balance: number;
  eurosPer100: number | null;
  isEditingOrder: boolean;
}) {
  const { loyaltyBaseAmount } = useCartTotals();
  if (balance <= 0) return tr("Aucun point fidélité pour ce numéro");
  if (isEditingOrder)
    return `${balance} ${tr("points disponibles · utilisation impossible en modification de commande")}`;
  if (eurosPer100 === null) return `${balance} ${tr("points disponibles · taux de conversion indisponible")}`;

  const usablePoints = clampRedeemPoints(balance, loyaltyBaseAmount, eurosPer100);

  const use = (points: number) => {
    if (points > 0 && points <= usablePoints)
      CartStore.getState().setLoyalty(
        withRedemptionEuros({ phone, accountId, points, eurosPer100, redemptionEuros: 0 }),
      );
  };

  return <LoyaltyPointsPicker balance={balance} usablePoints={usablePoints} eurosPer100={eurosPer100} onUse={use} />;
}

/** The loyalty account of the cart's customer, and its use on this sale. Nothing without a phone number. */
export function LoyaltyPanel({ onSell }: { onSell: SellProduct }) {
  const phone = useStore(CartStore, (cart) => servedCart(cart).customer?.phone?.trim() ?? "");
  const use = useStore(CartStore, (cart) => servedCart(cart).loyalty);
  const isEditingOrder = useStore(editingOrderStore, (state) => state.editingOrder !== null);
  const { account, isLoading, hasFailed } = useLoyaltyAccount(phone, use !== null);
  if (!phone) return null;

  const program = parseLoyaltyProgram(account);
  const label = account && programLabel(program);

  const body = (): ReactNode => {
    if (isLoading && !account) return tr("Recherche du compte…");
    if (use) return <LoyaltyUse use={use} />;
    if (!account?.id) return hasFailed ? null : tr("Aucun compte fidélité pour ce numéro");

    const common = { phone, accountId: account.id, balance: account.points, isEditingOrder };

    switch (program.mode) {
      case "STAMPS_UNCONFIGURED":
        return tr("Programme de visites incomplet : configurez-la dans les réglages");
      case "STAMPS":
        return (
          <StampsRewardBlock
            {...common}
            onSell={onSell}
            stampsRequired={program.stampsRequired}
            rewardProduct={program.rewardProduct}
          />
        );
      case "REWARDS":
        return <RewardsCatalogueBlock {...common} onSell={onSell} rewards={program.rewards} />;
      default:
        return <PointsBlock {...common} eurosPer100={program.eurosPer100} />;
    }
  };

  return (
    <section className="mx-3 mt-3 rounded-md border border-border bg-surface px-3 py-2 text-sm">
      <h3 className="mb-1 font-semibold">
        {tr("Fidélité")}
        {label && <span className="font-normal text-muted">{` · ${label}`}</span>}
      </h3>
      {body()}
      {hasFailed && (
        <p role="alert" className="text-error">
          {tr("Programme fidélité indisponible")}
        </p>
      )}
    </section>
  );
}
