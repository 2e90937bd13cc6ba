import { useState } from "react";
import { currencySymbol, formatMoney, tr } from "@/i18n";
import { DialogBody, DialogFrame } from "@/ui/dialogs";
import { useHandTyping } from "@/ui/keyboard";
import { cn, ds, POSButton } from "@/ui/kit";
import { useToldTotal } from "../collect/useToldTotal";
import { AmountPad } from "./AmountPad";
import { cashKeyOf, pressCashKey, QUICK_NOTES, quickNotes, type Tender, tenderAmount } from "./cashTender";
import { useTypedAmount } from "./useTypedAmount";

export interface CashCalculatorModalProps {
  total: number;
  /** Called with the amount that the customer handed over. */
  onConfirm: (given: number) => void;
  onCancel: () => void;
}

const noteButton = cn(
  ds.button.base,
  ds.focusRing,
  "h-12 min-w-0 px-0.5 text-sm leading-tight tabular-nums sm:text-base",
);

/** What the customer hands over, and what they get back. */
export function CashCalculatorModal({ total, onConfirm, onCancel }: CashCalculatorModalProps) {
  const [tender, setTender] = useState<Tender>(null);
  const given = tenderAmount(tender, total);
  const isEnough = given >= total;
  const difference = formatMoney(Math.abs(given - total));
  const notes = quickNotes(total);
  const symbol = currencySymbol();
  const { latest, choose, type: press } = useTypedAmount(tender, setTender, null);
  const { told, isTold } = useToldTotal(total);
  const confirm = (amount: number) => isTold() && onConfirm(amount);

  const type = useHandTyping((event) => {
    const key = cashKeyOf(event);
    if (key) press((current) => pressCashKey(current, key));
    else if (event.key === "Enter" && latest.current !== null && tenderAmount(latest.current, total) >= total)
      confirm(tenderAmount(latest.current, total));
  });

  return (
    <DialogFrame
      label={tr("Calculatrice espèces")}
      maxWidth="max-w-md"
      className={ds.keypad.dialog}
      focus="dialog"
      onDismiss={onCancel}
      onKeyDown={type}
      data-meaning={told}
      data-toasts="foot"
    >
      <div className="flex items-baseline justify-between gap-4 border-b border-border px-5 py-3">
        <h2 className={ds.text.dialogTitle}>{tr("Espèces")}</h2>
        <div className="text-end">
          <div className="text-sm text-muted">{tr("Total a encaisser")}</div>
          <div className="font-display text-2xl leading-tight font-bold tabular-nums">{formatMoney(total)}</div>
        </div>
      </div>
      <DialogBody className={cn("flex flex-col gap-3 py-4 *:shrink-0", ds.keypad.body)}>
        <div>
          <div className="text-sm text-muted">{tr("Montant remis par le client")}</div>
          <output
            aria-label={tr("Montant remis par le client")}
            className="mt-1 block rounded-md border border-border bg-background px-4 py-2 text-end font-display text-3xl font-bold tabular-nums"
          >
            {tender === null ? formatMoney(total) : `${tender || "0"} ${symbol}`}
          </output>
        </div>
        {/* Each note keeps its place, whatever the order costs: by heart, the one beside it gives the wrong change. */}
        <div className="grid grid-cols-[1.5fr_repeat(4,1fr)] gap-1.5 sm:gap-2">
          <button
            type="button"
            aria-pressed={tender === null}
            onClick={() => choose(null)}
            className={cn(noteButton, tender === null ? ds.button.action : ds.button.secondary)}
          >
            {tr("Montant exact")}
          </button>
          {QUICK_NOTES.map((note) => (
            <button
              key={note}
              type="button"
              disabled={!notes.includes(note)}
              aria-pressed={tender === String(note)}
              onClick={() => choose(String(note))}
              className={cn(noteButton, tender === String(note) ? ds.button.action : ds.button.secondary)}
            >
              {note}
              {symbol}
            </button>
          ))}
        </div>
        <p
          aria-live="polite"
          className={cn(
            "flex items-baseline justify-between rounded-md px-4 py-2.5 font-display text-xl font-bold tabular-nums",
            isEnough ? "bg-success/10 text-success" : "bg-error/10 text-error",
          )}
        >
          {isEnough ? tr("Rendu : {{p0}}", { p0: difference }) : tr("Manque : {{p0}}", { p0: difference })}
        </p>
        <AmountPad onKey={(key) => press((current) => pressCashKey(current, key))} />
      </DialogBody>
      <footer className="flex shrink-0 gap-2 border-t border-border px-5 py-3">
        <POSButton variant="secondary" size="lg" onClick={onCancel}>
          {tr("Annuler")}
        </POSButton>
        <POSButton
          variant="action"
          size="lg"
          disabled={!isEnough}
          data-meaning={told}
          onClick={() => confirm(given)}
          className="min-w-0 flex-1 px-3 leading-tight"
        >
          {tr("Valider le paiement espèces")}
        </POSButton>
      </footer>
    </DialogFrame>
  );
}
