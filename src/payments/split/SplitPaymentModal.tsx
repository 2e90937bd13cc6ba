import { useState } from "react";
import { toast } from "@/core/notify/notifStore";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import { formatMoney, tr } from "@/i18n";
import { DialogFrame, DialogHeader, useConfirm } from "@/ui/dialogs";
import { cn, ds, POSButton, SegmentButton, SegmentedControl } from "@/ui/kit";
import { RecordedPaymentsList } from "./RecordedPaymentsList";
import { SplitAmountPanel } from "./SplitAmountPanel";
import { SplitItemsSection } from "./SplitItemsSection";
import type { SplitMethod } from "./splitMethods";
import { SplitPartPanel } from "./SplitPartPanel";
import { sumOf } from "./splitPayment";
import { type SplitPaymentInput, useSplitPayment } from "./useSplitPayment";

export interface SplitPaymentModalProps extends SplitPaymentInput {
  /** The caller is charging the confirmed payments. */
  isProcessing?: boolean;
  methods?: readonly SplitMethod[];
  /** The caller knows what was noted after the dialog is closed too. */
  isKept?: boolean;
  onConfirm: (payments: PaymentLine[]) => void;
  onCancel: () => void;
}

/** On a phone both stand beside what is left to pay: the height is for the ways to pay. */
const footButton = "max-sm:flex-1 max-sm:px-2 max-sm:text-sm max-sm:leading-tight";

/** Shares a bill between people, by what they had or by amount. */
export function SplitPaymentModal({
  isProcessing = false,
  isKept = false,
  methods,
  onConfirm,
  onCancel,
  ...input
}: SplitPaymentModalProps) {
  const split = useSplitPayment(input);
  const { isPayNow, tab, payments, legs, remaining, toReturn, isCharging, selection } = split;

  const confirm = () => {
    if (toReturn > 0) {
      // The dialog that says so is closed by the time that the drawer opens.
      toast(tr("{{p0}} à rendre aux clients", { p0: formatMoney(toReturn) }), "warning");
      // Should the payment fail, nobody gives it back once more.
      input.onNote?.({ payments: split.booked, legs: [], selection: {} });
    }

    onConfirm(split.booked.map(({ method, amount }) => ({ method, amount })));
  };

  const isBusy = isProcessing || isCharging;
  // Once somebody has paid it, it is still in the total.
  const [tip] = useState(input.tip ?? 0);
  const { confirm: ask, dialog: question } = useConfirm();
  // What was charged at once is in the books already; the rest is known to this dialog alone.
  const noted = isKept ? [] : [...(isPayNow ? [] : payments), ...legs];
  // The integrated terminal is only asked at the end.
  const received = sumOf(noted.filter(({ method }) => method !== "CARD"));

  const cancel = async () => {
    if (noted.length === 0) return onCancel();
    const message =
      received > 0
        ? tr("{{p0}} déjà reçus. Si vous abandonnez, la caisse les oublie : rendez-les aux clients.", {
            p0: formatMoney(received),
          })
        : tr("Les parts déjà notées seront oubliées. Aucune carte n'a été débitée.");

    if (
      await ask(tr("Abandonner le paiement séparé ?"), message, "warning", {
        confirm: tr("Abandonner"),
        cancel: tr("Continuer le paiement"),
      })
    )
      onCancel();
  };

  const dismiss = noted.length > 0 || isBusy ? undefined : onCancel;

  return (
    <DialogFrame label={tr("Paiement scindé")} maxWidth="max-w-5xl" height="tall" onDismiss={dismiss}>
      {question}
      <DialogHeader onClose={() => void cancel()} isBusy={isBusy}>
        <div className="min-w-0 flex-1">
          <h2 className={ds.text.dialogTitle}>{tr("Paiement séparé")}</h2>
          <p className="text-sm text-muted tabular-nums">
            {tr("Total : {{p0}} · Déjà payé : {{p1}}", {
              p0: formatMoney(input.cartTotal),
              p1: formatMoney(split.paid),
            })}
            {tip > 0 && ` · ${tr("dont pourboire : {{p0}}", { p0: formatMoney(tip) })}`}
          </p>
        </div>
      </DialogHeader>

      {/* A phone has one column, and the dishes leave enough of it to see all ways to pay. The keyboard's button floats
          over its end: what takes a payment out again stands higher. */}
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto overscroll-contain max-md:gap-2 max-md:px-4 max-md:pt-2 max-md:pb-20 max-md:[--dishes-height:max(7rem,100dvh-31.5rem)] md:flex-row md:overflow-hidden">
        <div
          className={cn(
            "md:min-h-0 md:flex-1 md:overflow-y-auto md:overscroll-contain md:p-4",
            tab === "amount" && "max-md:hidden",
          )}
        >
          <SplitItemsSection
            items={input.cartItems}
            title={tr("Articles")}
            hint={tr("Sélectionnez les articles de la personne en cours")}
            actions={
              <div className="flex">
                {tab === "items" && split.hasSelection && (
                  <POSButton variant="ghost" size="sm" onClick={split.clearSelection} className="text-action-text">
                    {tr("Effacer")}
                  </POSButton>
                )}
                <POSButton
                  variant="ghost"
                  size="sm"
                  disabled={!split.hasUnitsLeft || isCharging}
                  onClick={split.selectRest}
                  className="text-action-text"
                >
                  {tr("Tout le reste")}
                </POSButton>
              </div>
            }
            selected={tab === "items" ? selection : {}}
            paidQty={split.paidQty}
            onSelect={split.selectUnit}
            onUnselect={split.unselectUnit}
          />
        </div>

        <div className="flex flex-col gap-3 *:shrink-0 border-border p-4 max-md:contents md:min-h-0 md:w-[23rem] md:shrink-0 md:overflow-y-auto md:overscroll-contain md:border-s">
          <SegmentedControl role="group" aria-label={tr("Paiement séparé")} className="shrink-0 max-md:order-first">
            <SegmentButton
              className="h-11 flex-1 text-sm"
              active={tab === "items"}
              onClick={() => split.setTab("items")}
            >
              {tr("Par articles")}
            </SegmentButton>
            <SegmentButton
              className="h-11 flex-1 text-sm disabled:opacity-40"
              active={tab === "amount"}
              disabled={legs.length > 0}
              onClick={() => split.setTab("amount")}
            >
              {tr("Par montant")}
            </SegmentButton>
          </SegmentedControl>
          {isPayNow && (
            <p className="text-sm text-muted">
              {legs.length > 0
                ? tr("Rien n’est encaissé avant que la part de cette personne soit complète")
                : tr("Chaque paiement est encaisse immediatement")}
            </p>
          )}
          {tab === "items" ? (
            <SplitPartPanel
              subtotal={split.subtotal}
              hasSelection={split.hasSelection}
              personLegs={legs}
              personLeft={split.personLeft}
              partInput={split.partText ?? split.personLeft.toFixed(2)}
              onPartChange={split.setPartText}
              canPay={split.canPayPart}
              isBlocked={split.isBlocked}
              labelOf={split.labelOf}
              amountOf={split.legAmount}
              onPick={split.payPart}
              methods={methods}
              {...(isCharging ? {} : { onAbandon: split.abandonPart, onComplete: split.completePart })}
            />
          ) : (
            <SplitAmountPanel split={split} methods={methods} />
          )}
          <RecordedPaymentsList
            title={
              isPayNow
                ? tr("{{p0}} paiement(s) encaisse(s)", { p0: payments.length })
                : `${tr("Paiements enregistrés")} (${payments.length})`
            }
            payments={payments}
            {...(isPayNow || isProcessing ? {} : { onRemove: split.removePayment })}
          />
        </div>
      </div>

      {/* Above it the keyboard's button would lie on what takes a payment out again. */}
      <footer data-has-room className="flex shrink-0 flex-wrap items-center gap-2 border-t border-border px-4 py-3">
        <div className="me-auto sm:min-w-36">
          <div className="text-sm text-muted">{toReturn > 0 ? tr("À rendre") : tr("Reste à payer")}</div>
          <div
            className={cn(
              "font-display text-2xl leading-tight font-bold tabular-nums",
              remaining + toReturn === 0 && "text-success",
            )}
          >
            {formatMoney(toReturn || remaining)}
          </div>
        </div>
        <POSButton variant="secondary" disabled={isBusy} onClick={() => void cancel()} className={footButton}>
          {(isPayNow || isKept) && payments.length > 0 ? tr("Fermer") : tr("Annuler")}
        </POSButton>
        {isPayNow && split.isSettled && (
          <POSButton variant="action" disabled={isBusy} onClick={confirm} className={footButton}>
            {tr("Terminer")}
          </POSButton>
        )}
        {!isPayNow && (
          <POSButton
            variant="action"
            disabled={isProcessing || !split.isSettled}
            onClick={confirm}
            className={footButton}
          >
            {isProcessing ? tr("Traitement...") : tr("Valider le paiement")}
          </POSButton>
        )}
      </footer>
    </DialogFrame>
  );
}
