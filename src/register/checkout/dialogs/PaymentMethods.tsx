import { Banknote, CreditCard, type LucideIcon, Split, Store, TicketCheck } from "lucide-react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { hapticMedium } from "@/core/platform/haptics";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { isPaymentOffered } from "@/settings/device/tillPreferences";
import { cn, ds } from "@/ui/kit";
import type { PaymentChoice } from "../handlePaymentChoice";

interface PaymentMethodsProps {
  isProcessing: boolean;
  integratedCardReady: boolean;
  integratedCardLabel: string;
  onPaymentChoice: (method: PaymentChoice) => void;
}

interface MethodButtonProps {
  icon: LucideIcon;
  label: string;
  keyCap: string;
  disabled: boolean;
  onPick: () => void;
  note?: string;
  isNoteAlarming?: boolean;
  title?: string;
  isMain?: boolean;
}

function MethodButton({
  icon: Icon,
  label,
  keyCap,
  disabled,
  onPick,
  note,
  isNoteAlarming = false,
  title,
  isMain = false,
}: MethodButtonProps) {
  return (
    <button
      type="button"
      disabled={disabled}
      title={title}
      aria-keyshortcuts={keyCap}
      onClick={onPick}
      className={cn(
        ds.button.base,
        ds.focusRing,
        "min-h-16 min-w-0 flex-1 justify-start gap-2.5 px-3.5 py-2 text-start",
        isMain ? ds.button.action : ds.button.secondary,
      )}
    >
      <Icon aria-hidden size={22} className={cn("shrink-0", !isMain && "text-action-text")} />
      <span className="min-w-0 flex-1 leading-tight">
        <span className="block text-[15px] leading-tight">{label}</span>
        {note && (
          <span className={cn("block text-xs font-medium", isNoteAlarming ? "text-error" : "text-muted")}>{note}</span>
        )}
      </span>
      <kbd
        aria-hidden
        className={cn(
          "shrink-0 self-start rounded-xs border px-1 font-sans text-[11px] leading-4 font-medium max-md:hidden",
          isMain ? "border-current" : "border-border text-muted",
        )}
      >
        {keyCap}
      </kbd>
    </button>
  );
}

/** How the customer pays: what this till offers, each with its key. */
export function PaymentMethods({
  isProcessing,
  integratedCardReady,
  integratedCardLabel,
  onPaymentChoice,
}: PaymentMethodsProps) {
  const toggles = useStore(deviceSettingsStore, (state) => state.paymentMethods);
  const features = useStore(businessStore, (state) => state.features);
  const offers = (method: PaymentChoice) => isPaymentOffered(method, toggles, features);

  const pick = (method: PaymentChoice) => () => {
    if (method === "CASH" || method === "CARD" || method === "COUNTER") void hapticMedium();
    onPaymentChoice(method);
  };

  return (
    <div className="flex flex-col gap-2">
      {offers("CASH") && (
        <MethodButton
          icon={Banknote}
          label={tr("Espèces")}
          keyCap="F1"
          disabled={isProcessing}
          onPick={pick("CASH")}
          isMain
        />
      )}
      {offers("CARD") && (
        <div className="flex gap-2">
          <MethodButton
            icon={CreditCard}
            label={tr("Carte bancaire")}
            keyCap="F2"
            note={integratedCardLabel}
            isNoteAlarming={!integratedCardReady}
            disabled={isProcessing || !integratedCardReady}
            onPick={pick("CARD")}
          />
          <MethodButton
            icon={Store}
            label={tr("TPE externe")}
            keyCap="F3"
            title={tr("Encaissement hors logiciel (TPE externe, cheque...)")}
            disabled={isProcessing}
            onPick={pick("COUNTER")}
          />
        </div>
      )}
      {(offers("MIXED") || offers("MEAL_VOUCHER")) && (
        <div className="flex gap-2">
          {offers("MIXED") && (
            <MethodButton
              icon={Split}
              label={tr("Paiement séparé")}
              keyCap="F4"
              disabled={isProcessing}
              onPick={pick("MIXED")}
            />
          )}
          {offers("MEAL_VOUCHER") && (
            <MethodButton
              icon={TicketCheck}
              label={tr("Ticket restaurant")}
              keyCap="F5"
              disabled={isProcessing}
              onPick={pick("MEAL_VOUCHER")}
            />
          )}
        </div>
      )}
    </div>
  );
}
