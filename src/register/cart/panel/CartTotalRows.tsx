import { X } from "lucide-react";
import type { ReactNode } from "react";
import { useStore } from "zustand";
import { formatMoney, tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { isRewardRedemption } from "@/pricing/loyalty";
import { CartStore, useCartTotals } from "../CartStore";
import { hasGroupConflict } from "../groupConflict";

const money = (amount: number) => formatMoney(amount, { compact: true });

function Row({ label, amount, isSaving = false }: { label: ReactNode; amount: string; isSaving?: boolean }) {
  return (
    <div className={cn("flex items-baseline justify-between gap-3 text-sm", isSaving ? "text-success" : "text-muted")}>
      <span className="min-w-0">{label}</span>
      <span className="shrink-0 font-semibold tabular-nums">{amount}</span>
    </div>
  );
}

export interface CartTotalRowsProps {
  deliveryFee: number;
  creditNoteApplied: number;
}

/** What leads from the lines to the amount due. */
export function CartTotalRows({ deliveryFee, creditNoteApplied }: CartTotalRowsProps) {
  const cart = useStore(CartStore);
  const totals = useCartTotals();
  const { customerGroup: group, discount, loyalty, lockedLoyaltyDiscount, creditNote } = cart;
  const { formulaResult, groupDiscountAmount, discountAmount, subtotal } = totals;
  return (
    <>
      {formulaResult.applications.map(({ formulaId, name, saving }, index) => (
        <Row key={`${formulaId}-${index}`} isSaving label={tr("Formule {{p0}}", { p0: name })} amount={`-${money(saving)}`} />
      ))}
      {group && groupDiscountAmount > 0 && <Row isSaving label={`${tr("Remise")} ${group.name} (-${group.discountPercent} %)`} amount={`-${money(groupDiscountAmount)}`} />}
      {group && hasGroupConflict(cart, totals) && (
        <p role="alert" className="rounded-md bg-error/10 px-3 py-2 text-sm font-semibold text-error">
          {`${tr("La remise")} ${group.name} ${tr("ne se cumule pas : retirez la remise manuelle ou la fidelite pour encaisser.")}`}
        </p>
      )}
      {discount && discountAmount > 0 && (
        <>
          <Row label={tr("Sous-total")} amount={money(subtotal)} />
          <Row isSaving label={discount.type === "percent" ? `${tr("Remise")} ${discount.value}%` : tr("Remise")} amount={`-${money(discountAmount)}`} />
        </>
      )}
      {deliveryFee > 0 && <Row label={tr("Frais de livraison")} amount={`+${money(deliveryFee)}`} />}
      {loyalty && loyalty.redemptionEuros > 0 && (
        <Row isSaving label={isRewardRedemption(loyalty) ? `${loyalty.rewardProductName} ${tr("offert")}` : tr("Fidélité")} amount={`-${money(loyalty.redemptionEuros)}`} />
      )}
      {lockedLoyaltyDiscount > 0 && <Row isSaving label={tr("Fidélité (déjà utilisée)")} amount={`-${money(lockedLoyaltyDiscount)}`} />}
      {creditNote && creditNoteApplied > 0 && (
        <Row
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
    </>
  );
}
