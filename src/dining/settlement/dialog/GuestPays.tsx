import { useEffect, useRef } from "react";
import { isMoney, round2 } from "@/core/lib/money";
import { formatMoney, tr } from "@/i18n";
import { SPLIT_PAYMENT_METHOD_LABELS, type SplitMethod } from "@/payments/split/splitMethods";
import { SplitPartPanel } from "@/payments/split/SplitPartPanel";
import { useOfferedMethods } from "@/settings/device/useOfferedMethods";
import { cn, ds, POSButton } from "@/ui/kit";
import { MixedPaymentPanel } from "./MixedPaymentPanel";
import { PayerLoyaltyPanel } from "./PayerLoyaltyPanel";
import { SelectionSummary } from "./SelectionSummary";
import { TABLE_PAYMENT_METHODS, toTableMethod } from "./shares";
import type { PayerLoyalty, useGuestPart } from "./useGuestPart";

interface GuestPaysProps {
  guest: ReturnType<typeof useGuestPart>;
  leftToPay: number;
  payerLoyalty: PayerLoyalty | null;
  isReady: boolean;
  isPaying: boolean;
  /** Some dishes are still to be sent, and cannot be paid. */
  hasKept: boolean;
  /** Shares what is left by amount. */
  onShare: (() => void) | undefined;
}

/** What the guest who is being served pays, and how. */
export function GuestPays({ guest, leftToPay, payerLoyalty, isReady, isPaying, hasKept, onShare }: GuestPaysProps) {
  const { selection, personPays, personLeft, legs } = guest;
  const offered = useOfferedMethods(TABLE_PAYMENT_METHODS);
  const part = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // On a phone the dishes would be shown again, and not how the guest pays the rest.
    if (legs.length > 0) part.current?.scrollIntoView({ block: "nearest" });
    // oxlint-disable-next-line react/exhaustive-deps -- once the pad for the first cash has gone
  }, []);
  const isFreeByLoyalty = guest.canPay && !isMoney(personPays) && legs.length === 0;
  const leftAfter = round2(leftToPay - guest.personAmount);
  const listed = guest.selected.reduce((sum, { line, quantity }) => sum + line.price * quantity, 0);

  return (
    <>
      {isFreeByLoyalty ? (
        <div className={cn(ds.surface.inset, "px-4 py-2.5")}>
          <div className="flex items-baseline justify-between gap-3">
            <span className="text-sm font-semibold text-muted">{tr("Cette personne paie")}</span>
            <span className="font-display text-2xl font-bold tabular-nums">{formatMoney(0)}</span>
          </div>
          <POSButton
            variant="action"
            disabled={!isReady}
            onClick={guest.payWithLoyalty}
            className="mt-3 h-auto min-h-12 w-full py-2 leading-tight"
          >
            {tr("Valider — offert par la fidélité")}
          </POSButton>
        </div>
      ) : (
        <div ref={part}>
          <SplitPartPanel
            subtotal={personPays}
            subtotalLabel={tr("Cette personne paie")}
            hasSelection={selection.length > 0}
            personLegs={legs}
            personLeft={personLeft}
            partInput={guest.partText ?? personLeft.toFixed(2)}
            onPartChange={guest.setPartText}
            showPartInput={legs.length > 0}
            canPay={isReady && guest.canTakeLeg}
            isBlocked={() => false}
            labelOf={(method: SplitMethod) => tr(SPLIT_PAYMENT_METHOD_LABELS[method])}
            onPick={(method) => guest.take(toTableMethod(method))}
            methods={TABLE_PAYMENT_METHODS}
            amountOf={() => guest.nextLeg}
            {...(isPaying ? {} : { onAbandon: guest.abandon })}
            {...(isReady ? { onComplete: guest.complete } : {})}
            extraMethod={
              legs.length === 0 &&
              offered.length > 1 && (
                <button
                  type="button"
                  disabled={!isReady || !guest.canPay}
                  onClick={guest.openMixed}
                  className={cn(
                    ds.button.base,
                    ds.button.secondary,
                    ds.focusRing,
                    "col-span-full min-h-14 flex-col gap-0 text-base",
                  )}
                >
                  {tr("Paiement mixte")}
                  <span className="text-xs font-normal text-muted">{tr("Espèces + TPE externe")}</span>
                </button>
              )
            }
            methodsOverride={
              guest.isMixedOpen && legs.length === 0 && guest.canPay ? (
                <MixedPaymentPanel share={personLeft} onTake={guest.takeFirstOfMixed} onClose={guest.closeMixed} />
              ) : undefined
            }
          />
        </div>
      )}
      {/* As high as the button that stands here before a dish is touched. */}
      {guest.canPay && (
        <p className="py-3 text-center text-sm text-muted">
          {leftAfter > 0.01 ? (
            <>
              {tr("Il restera")} <span className="font-semibold tabular-nums">{formatMoney(leftAfter)}</span>{" "}
              {tr("à encaisser")}
            </>
          ) : (
            tr("Dernière personne — table libérée après paiement")
          )}
        </p>
      )}
      {onShare && !guest.canPay && legs.length === 0 && (
        <POSButton
          variant="ghost"
          size="sm"
          disabled={!isReady || hasKept}
          onClick={onShare}
          className="w-full text-action-text"
        >
          {tr("Partager par montant (parts égales)")}
        </POSButton>
      )}
      {payerLoyalty && (
        <PayerLoyaltyPanel
          payer={guest.payer}
          redeem={guest.redeem}
          lines={guest.loyaltyLines}
          amount={guest.pointsAmount}
          locked={legs.length > 0 || isPaying}
          isTableCustomer={guest.isTableCustomer}
          onPayer={guest.setPayer}
          onRedeem={guest.setRedeem}
        />
      )}
      {selection.length > 0 && (
        <SelectionSummary
          selected={guest.selected}
          redeem={guest.redeem}
          showPrices={round2(listed) === guest.pointsAmount}
          tip={round2(guest.personAmount - guest.pointsAmount)}
        />
      )}
    </>
  );
}
