import { X } from "lucide-react";
import { useStore } from "zustand";
import { round2 } from "@/core/lib/money";
import { formatMoney, tr } from "@/i18n";
import { isRewardRedemption } from "@/pricing/loyalty";
import { CartStore, useCartTotals } from "../CartStore";
import { groupConflictText, hasGroupConflict } from "../groupConflict";
import { servedCart } from "../serving";
import { DiscountNote } from "./DiscountNote";
import { FormulaRows } from "./FormulaRows";
import { TotalRow } from "./TotalRow";

const money = (amount: number) => formatMoney(amount, { compact: true });

export interface CartTotalRowsProps {
  deliveryFee: number;
  creditNoteApplied: number;
  /** Taken in advance, and what of it is too much by now. */
  deposit: number;
  toReturn: number;
}

/** What leads from the lines to the amount due. */
export function CartTotalRows({ deliveryFee, creditNoteApplied, deposit, toReturn }: CartTotalRowsProps) {
  const cart = useStore(CartStore, servedCart);
  const totals = useCartTotals();
  const { customerGroup: group, discount, loyalty, lockedLoyaltyDiscount, creditNote } = cart;
  const { formulaResult, groupDiscountAmount, discountAmount, subtotal } = totals;
  const creditLeft = creditNote && creditNoteApplied > 0 ? round2(creditNote.available - creditNoteApplied) : 0;

  return (
    <>
      <FormulaRows deals={formulaResult.applications} money={money} />
      <DiscountNote {...totals} />
      {group && groupDiscountAmount > 0 && (
        <TotalRow
          isSaving
          label={`${tr("Remise")} ${group.name} (-${group.discountPercent} %)`}
          amount={`-${money(groupDiscountAmount)}`}
        />
      )}
      {group && hasGroupConflict(cart, totals) && (
        <p role="alert" className="rounded-md bg-error/10 px-3 py-2 text-sm font-semibold text-error">
          {groupConflictText(cart)}
        </p>
      )}
      {discount && discountAmount > 0 && (
        <>
          <TotalRow label={tr("Sous-total")} amount={money(subtotal)} />
          <TotalRow
            isSaving
            label={discount.type === "percent" ? `${tr("Remise")} ${discount.value}%` : tr("Remise")}
            amount={`-${money(discountAmount)}`}
          />
        </>
      )}
      {deliveryFee > 0 && <TotalRow label={tr("Frais de livraison")} amount={`+${money(deliveryFee)}`} />}
      {loyalty && loyalty.redemptionEuros > 0 && (
        <TotalRow
          isSaving
          label={isRewardRedemption(loyalty) ? `${loyalty.rewardProductName} ${tr("offert")}` : tr("Fidélité")}
          amount={`-${money(loyalty.redemptionEuros)}`}
        />
      )}
      {lockedLoyaltyDiscount > 0 && (
        <TotalRow isSaving label={tr("Fidélité (déjà utilisée)")} amount={`-${money(lockedLoyaltyDiscount)}`} />
      )}
      {deposit > 0 && <TotalRow isSaving label={tr("Déjà payé")} amount={`-${money(deposit)}`} />}
      {toReturn > 0 && <TotalRow label={tr("À rendre")} amount={money(toReturn)} />}
      {creditNote && creditNoteApplied > 0 && (
        <TotalRow
          isSaving
          label={
            <button
              type="button"
              title={tr("Retirer l'avoir")}
              onClick={() => CartStore.getState().setCreditNote(null)}
              className="touch-target focus-halo relative inline-flex items-center gap-1 rounded-xs underline underline-offset-2"
            >
              {`${tr("Avoir")} ${creditNote.code}`}
              <X aria-hidden size={14} />
            </button>
          }
          amount={`-${money(creditNoteApplied)}`}
        />
      )}
      {creditLeft > 0 && <TotalRow label={tr("Reste sur l'avoir")} amount={money(creditLeft)} />}
    </>
  );
}
