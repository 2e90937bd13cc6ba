import { Gift } from "lucide-react";
import { tr } from "@/i18n";
import { buildStampsRedemption, type RewardProduct, stampsProgress } from "@/pricing/loyalty";
import { cn, POSButton } from "@/ui/kit";
import type { SellProduct } from "../page/useProductPicker";
import { offerReward } from "./offerReward";

export function StampsProgress({ filled, total }: { filled: number; total: number }) {
  const label = tr("{{p0}}/{{p1}} tampons", { p0: filled, p1: total });

  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
      <span role="img" aria-label={label} className="flex flex-wrap gap-1.5">
        {Array.from({ length: total }, (_, index) => (
          <span
            key={index}
            className={cn("size-4 rounded-full border-2 border-action-text", index < filled && "bg-action-text")}
          />
        ))}
      </span>
      <span className="font-semibold tabular-nums">{label}</span>
    </div>
  );
}

export interface StampsRewardBlockProps {
  phone: string;
  accountId: string;
  balance: number;
  stampsRequired: number;
  rewardProduct: RewardProduct;
  isEditingOrder: boolean;
  onSell: SellProduct;
}

/** The customer's card, and its reward once it is full. */
export function StampsRewardBlock({
  phone,
  accountId,
  balance,
  stampsRequired,
  rewardProduct,
  isEditingOrder,
  onSell,
}: StampsRewardBlockProps) {
  const { filled, isFull } = stampsProgress(balance, stampsRequired);
  const offer = () =>
    offerReward(
      rewardProduct,
      (context) => buildStampsRedemption({ phone, accountId, stampsRequired, rewardProduct }, context),
      onSell,
    );

  return (
    <div className="flex flex-col gap-2">
      <StampsProgress filled={filled} total={stampsRequired} />
      {isFull && isEditingOrder && (
        <p className="text-muted">{tr("Récompense disponible · impossible en modification de commande")}</p>
      )}
      {isFull && !isEditingOrder && (
        <POSButton variant="action" onClick={offer} className="px-4">
          <Gift aria-hidden size={18} className="shrink-0" />
          <span className="truncate">{`${tr("Offrir")} ${rewardProduct.name}`}</span>
        </POSButton>
      )}
    </div>
  );
}
