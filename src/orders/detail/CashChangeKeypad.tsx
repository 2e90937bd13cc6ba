import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { round2 } from "@/core/lib/money";
import { toast } from "@/core/notify/notifStore";
import { amountChangedText } from "@/core/payments/paymentRules";
import { currencySymbol, formatAmount, tr } from "@/i18n";
import { amountAfterKey, typeAmount } from "@/payments/cash/amountKeypad";
import { AmountPad } from "@/payments/cash/AmountPad";
import { QUICK_NOTES } from "@/payments/cash/cashTender";
import { useTypedAmount } from "@/payments/cash/useTypedAmount";
import { useHandTyping } from "@/ui/keyboard";
import { cn, ds, POSButton } from "@/ui/kit";

interface CashChangeKeypadProps {
  total: number;
  /** What the customer has handed over already. */
  given?: number | undefined;
  isPaying: boolean;
  /** Called with the amount that the customer handed over. */
  onConfirm: (given: number) => void;
  onBack: () => void;
}

/** What the customer hands over, and what they get back. */
export function CashChangeKeypad({
  total,
  given: handedOver = Math.ceil(total),
  isPaying,
  onConfirm,
  onBack,
}: CashChangeKeypadProps) {
  const [text, setText] = useState(String(handedOver));
  const { choose, type } = useTypedAmount(text, setText, "0");
  // Guests may pay a part at their table while the rest is counted here: the change is another one then.
  const told = useRef(total);

  useEffect(() => {
    if (told.current !== total && !isPaying) toast(amountChangedText(), "warning", { topic: "due" });
    told.current = total;
  }, [total, isPaying]);

  const typeByHand = useHandTyping((key) => type((current) => amountAfterKey(current, key)));
  const keypad = useRef<HTMLDivElement>(null);
  // The button that opened it is gone, and the keys of a keyboard with it.
  useLayoutEffect(() => keypad.current?.focus({ preventScroll: true }), []);
  const given = Number(text) || 0;
  const change = round2(given - total);
  const isEnough = change >= 0;
  const symbol = currencySymbol();

  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- its keys are also those of a keyboard
    <div
      ref={keypad}
      role="group"
      aria-label={tr("Montant donne")}
      tabIndex={-1}
      onKeyDown={typeByHand}
      className="flex flex-col gap-3 outline-none"
    >
      <div className="flex flex-wrap items-center gap-2">
        <POSButton data-back variant="ghost" size="sm" disabled={isPaying} onClick={onBack} className="-ms-2">
          ← {tr("Retour")}
        </POSButton>
        <h3 className="font-semibold">{tr("Montant donne")}</h3>
        <p className="ms-auto text-sm text-muted">
          {tr("À payer")} <strong className="text-lg text-main tabular-nums">{formatAmount(total)}</strong>
        </p>
      </div>
      <div className="flex gap-2">
        {/* All of them, each in its place. One below the total is given together with coins. */}
        {QUICK_NOTES.map((note) => (
          <button
            key={note}
            type="button"
            aria-pressed={note === given}
            onClick={() => choose(String(note))}
            className={cn(
              ds.button.base,
              ds.focusRing,
              note === given ? ds.button.action : ds.button.secondary,
              "h-12 min-w-0 flex-1 tabular-nums",
            )}
          >
            {note} {symbol}
          </button>
        ))}
      </div>
      <output
        aria-label={tr("Montant donne")}
        dir="ltr"
        className="truncate text-center font-display text-4xl font-bold tabular-nums"
      >
        {text} <span className="text-muted">{symbol}</span>
      </output>
      <p
        aria-live="polite"
        className={cn(
          "flex justify-between rounded-md px-4 py-3 font-bold tabular-nums",
          isEnough ? "bg-success/10 text-success" : "bg-error/10 text-error",
        )}
      >
        <span>{tr("Rendu monnaie")}</span>
        <span dir="ltr">{isEnough ? formatAmount(change) : "—"}</span>
      </p>
      <AmountPad onKey={(key) => type((current) => typeAmount(current, key))} />
      <POSButton
        variant="action"
        size="lg"
        disabled={!isEnough || isPaying}
        onClick={() => onConfirm(given)}
        className="px-3"
      >
        {tr("Confirmer — rendu")} {formatAmount(Math.max(0, change))}
      </POSButton>
    </div>
  );
}
