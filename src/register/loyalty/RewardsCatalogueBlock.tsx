import { Gift } from "lucide-react";
import { tr, trPlural } from "@/i18n";
import { buildRewardRedemption, type LoyaltyReward, rewardsAccessibility } from "@/pricing/loyalty";
import { POSButton } from "@/ui/kit";
import type { SellProduct } from "../page/useProductPicker";
import { offerReward } from "./offerReward";

export interface RewardsCatalogueBlockProps {
  phone: string;
  accountId: string;
  balance: number;
  rewards: readonly LoyaltyReward[];
  isEditingOrder: boolean;
  onSell: SellProduct;
}

/** What the customer's points buy, and what they will buy soon. */
export function RewardsCatalogueBlock({
  phone,
  accountId,
  balance,
  rewards,
  isEditingOrder,
  onSell,
}: RewardsCatalogueBlockProps) {
  const offered = rewardsAccessibility(balance, rewards);
  const offer = (reward: LoyaltyReward) =>
    offerReward(
      { id: reward.productId, name: reward.name, price: reward.price },
      (context) => buildRewardRedemption({ phone, accountId, reward }, context),
      onSell,
    );

  return (
    <div className="flex flex-col gap-2">
      <p className="font-semibold tabular-nums">{trPlural(balance, "{{n}} point", "{{n}} points")}</p>
      {offered.length === 0 && <p className="text-muted">{tr("Aucune récompense disponible au catalogue")}</p>}
      {isEditingOrder && offered.some((reward) => reward.isAccessible) && (
        <p className="text-muted">{tr("Récompenses impossibles en modification de commande")}</p>
      )}
      {offered.map((reward) => {
        const label = `${reward.name} (${reward.pointsCost} ${tr("pts)")}`;

        return reward.isAccessible ? (
          <POSButton
            key={reward.id}
            variant="secondary"
            disabled={isEditingOrder}
            onClick={() => offer(reward)}
            className="h-auto min-h-12 justify-start px-3 py-2 text-start"
          >
            <Gift aria-hidden size={18} className="shrink-0 text-action-text" />
            <span className="min-w-0">{`${tr("Offrir")} ${label}`}</span>
          </POSButton>
        ) : (
          <p key={reward.id} className="flex justify-between gap-3 rounded-md bg-surface-2 px-3 py-2 text-light">
            <span className="min-w-0">{label}</span>
            <span className="shrink-0">{tr("encore {{p0}} pts", { p0: reward.missingPoints })}</span>
          </p>
        );
      })}
    </div>
  );
}
