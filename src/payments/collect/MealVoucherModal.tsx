import { Banknote, CreditCard } from "lucide-react";
import { useStore } from "zustand";
import { round2 } from "@/core/lib/money";
import { currencySymbol, formatMoney, tr } from "@/i18n";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { useOfferedMethods } from "@/settings/device/useOfferedMethods";
import { DialogBody, DialogFrame } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { useToldTotal } from "./useToldTotal";

const COMPLEMENTS = ["CASH", "CARD"] as const;

export interface MealVoucherModalProps {
  total: number;
  integratedCardReady: boolean;
  /** Absent where no card can be charged: nothing is said of the terminal there. */
  integratedCardLabel?: string | undefined;
  onConfirm: (complementMethod: "CASH" | "CARD") => void;
  onCancel: () => void;
}

/** A bill above the cap of meal vouchers: how the rest is paid. */
export function MealVoucherModal({
  total,
  integratedCardReady,
  integratedCardLabel,
  onConfirm,
  onCancel,
}: MealVoucherModalProps) {
  const cap = useStore(salesRulesStore, (state) => state.rules.mealVoucherDailyCap);
  const offered = useOfferedMethods(COMPLEMENTS);
  const voucher = Math.min(total, cap);
  const rest = round2(total - voucher);
  const { told, isTold } = useToldTotal(total);
  const amount = <span className="whitespace-nowrap">({formatMoney(rest)})</span>;

  return (
    <DialogFrame label={tr("Paiement titre-restaurant")} maxWidth="max-w-md" onDismiss={onCancel}>
      <DialogBody>
        <h2 className={ds.text.dialogTitle}>{tr("Ticket restaurant")}</h2>
        <dl className={cn(ds.surface.inset, "mt-4 grid grid-cols-[1fr_auto] gap-x-4 gap-y-2 px-4 py-3 tabular-nums")}>
          <dt>{tr("Total commande")}</dt>
          <dd className="text-end font-semibold">{formatMoney(total)}</dd>
          <dt>
            {tr("Ticket resto")} ({tr("max")} {cap}
            {currencySymbol()})
          </dt>
          <dd className="text-end font-semibold">-{formatMoney(voucher)}</dd>
          <div className="col-span-2 border-t border-border" />
          <dt className="self-center font-semibold">{tr("Reste a payer")}</dt>
          <dd className="text-end font-display text-3xl font-bold">{formatMoney(rest)}</dd>
        </dl>
        <p className="mt-4 text-sm text-muted">
          {tr("Le complement de")} <strong className="text-main">{formatMoney(rest)}</strong>{" "}
          {tr("doit etre regle par un autre moyen")}
        </p>
        <div className="mt-4 flex flex-col gap-2">
          {offered.includes("CASH") && (
            <POSButton variant="action" size="lg" data-meaning={told} onClick={() => isTold() && onConfirm("CASH")}>
              <Banknote aria-hidden size={22} />
              <span>
                {tr("Complement en especes")} {amount}
              </span>
            </POSButton>
          )}
          {offered.includes("CARD") && integratedCardLabel !== undefined && (
            <POSButton variant="secondary" size="lg" disabled={!integratedCardReady} onClick={() => onConfirm("CARD")}>
              <CreditCard aria-hidden size={22} />
              <span className="leading-tight">
                {tr("Complement en carte")} {amount}
                {!integratedCardReady && <span className="block text-xs font-medium">{integratedCardLabel}</span>}
              </span>
            </POSButton>
          )}
          <POSButton variant="ghost" onClick={onCancel}>
            {tr("Annuler")}
          </POSButton>
        </div>
      </DialogBody>
    </DialogFrame>
  );
}
