import { Banknote, CreditCard, Loader2, type LucideIcon, Split, Store, TicketCheck } from "lucide-react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import type { PaymentMethod } from "@/core/business/paymentMethods";
import { tr } from "@/i18n";
import type { CardInNoBook } from "@/payments/collect/inHand/besideCard";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { isPaymentOffered, offeredMethods } from "@/settings/device/tillPreferences";
import { cn, ds } from "@/ui/kit";
import { cardText } from "./useCardQuestion";

/** The integrated card terminal, as the screen that shows the order knows it. */
export interface CardRetry {
  onRetryCard?: () => void;
  isRetryingCard?: boolean;
  integratedCardReady?: boolean;
  integratedCardLabel?: string;
}

interface ChoiceProps {
  icon: LucideIcon;
  label: string;
  detail?: string;
  title?: string;
  isBusy?: boolean;
  isDisabled?: boolean;
  onClick?: (() => void) | undefined;
}

const Choice = ({ icon, label, detail, title, isBusy, isDisabled, onClick }: ChoiceProps) => {
  const Icon = isBusy ? Loader2 : icon;

  return (
    <button
      type="button"
      title={title}
      disabled={isDisabled}
      onClick={onClick}
      className={cn(
        ds.button.base,
        ds.button.secondary,
        ds.focusRing,
        "min-h-14 min-w-0 flex-col gap-0.5 px-2 py-2 text-sm last:odd:col-span-2",
      )}
    >
      <span className="flex items-center gap-2">
        <Icon aria-hidden size={18} className={cn("shrink-0", isBusy && "animate-spin")} />
        {label}
      </span>
      {detail && <span className="text-xs font-normal text-muted">{detail}</span>}
    </button>
  );
};

const METHODS: readonly PaymentMethod[] = ["CASH", "CARD", "MEAL_VOUCHER", "COUNTER"];
const AFTER_DEPOSIT: readonly PaymentMethod[] = ["CASH", "COUNTER"];

interface PaymentChoicesProps extends CardRetry {
  hasDeposit: boolean;
  paidByCard?: CardInNoBook | undefined;
  /** Several orders at once are paid in cash or at the counter. The other way keeps its place. */
  isWholeTable?: boolean;
  /** What to ask before: see `paidApartText`. */
  paidApart?: string | undefined;
  /** One payment at a time. */
  isPaying: boolean;
  onCash: () => void;
  onConfirm: (method: PaymentMethod) => void;
  /** Friends pay one after the other. */
  onSplit?: (() => void) | undefined;
}

/** How an order that waits for its money can be paid. After a deposit only what the till books by itself is left. */
export function PaymentChoices({
  hasDeposit,
  paidByCard,
  isWholeTable = false,
  paidApart,
  isPaying,
  onCash,
  onConfirm,
  onSplit,
  onRetryCard,
  isRetryingCard = false,
  integratedCardReady = false,
  integratedCardLabel = tr("TPE indisponible"),
}: PaymentChoicesProps) {
  const toggles = useStore(deviceSettingsStore, (state) => state.paymentMethods);
  const features = useStore(businessStore, (state) => state.features);
  const offered = offeredMethods(hasDeposit ? AFTER_DEPOSIT : METHODS, toggles);
  const afterDeposit = hasDeposit ? tr("Après un acompte, règle le reste en espèces ou au TPE externe") : undefined;
  const isBusy = isPaying || isRetryingCard;

  return (
    <section>
      <h3 className="mb-2 text-sm font-semibold">{tr("Encaisser par :")}</h3>
      {paidByCard && <p className="mb-2 text-sm text-warning">{cardText(paidByCard)}</p>}
      {paidApart && <p className="mb-2 text-sm text-muted">{paidApart}</p>}
      <div className="grid grid-cols-2 gap-2">
        {offered.includes("CASH") && (
          <Choice icon={Banknote} label={tr("Espèces")} isDisabled={isBusy} onClick={onCash} />
        )}
        {/* Where no card can be charged, nothing is said of the terminal. */}
        {onRetryCard && toggles.card && (
          <Choice
            icon={CreditCard}
            label={tr("Carte integree")}
            detail={isRetryingCard ? tr("Paiement...") : integratedCardLabel}
            title={
              afterDeposit ??
              (integratedCardReady ? tr("Relancer le paiement carte sur cette commande") : integratedCardLabel)
            }
            isBusy={isRetryingCard}
            isDisabled={hasDeposit || !integratedCardReady || isBusy}
            onClick={onRetryCard}
          />
        )}
        {toggles.mealVoucher && (
          <Choice
            icon={TicketCheck}
            label={tr("Ticket restaurant")}
            {...(afterDeposit ? { title: afterDeposit } : {})}
            isDisabled={hasDeposit || isWholeTable || isBusy}
            onClick={() => onConfirm("MEAL_VOUCHER")}
          />
        )}
        {(offered.includes("COUNTER") || paidByCard) && (
          <Choice
            icon={Store}
            label={paidByCard ? tr("Paiement comptoir") : tr("TPE externe")}
            title={tr("Encaissement hors logiciel (TPE externe, cheque...)")}
            isDisabled={isBusy}
            onClick={() => onConfirm("COUNTER")}
          />
        )}
        {onSplit && isPaymentOffered("MIXED", toggles, features) && (
          <Choice icon={Split} label={tr("Paiement séparé")} isDisabled={isBusy} onClick={onSplit} />
        )}
      </div>
    </section>
  );
}
