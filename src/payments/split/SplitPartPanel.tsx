import { type ReactNode, useId } from "react";
import { isMoney } from "@/core/lib/money";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import { formatMoney, tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";
import { PaymentMethodButtons } from "./PaymentMethodButtons";
import { PaymentRow } from "./RecordedPaymentsList";
import type { SplitMethod } from "./splitMethods";
import { readAmount } from "./splitPayment";

export interface SplitPartPanelProps {
  /** What this person pays. */
  subtotal: number;
  subtotalLabel?: string;
  hasSelection: boolean;
  personLegs: readonly PaymentLine[];
  personLeft: number;
  partInput: string;
  onPartChange: (text: string) => void;
  showPartInput?: boolean;
  canPay: boolean;
  isBlocked: (method: SplitMethod) => boolean;
  labelOf: (method: SplitMethod) => string;
  onPick: (method: SplitMethod) => void;
  methods?: readonly SplitMethod[];
  /** What a tap on a method takes; what was typed, up to what is left, unless told otherwise. */
  amountOf?: (method: SplitMethod) => number;
  /** Missing while the money is on its way into the books. */
  onAbandon?: () => void;
  onComplete?: () => void;
  /** Placed after the method buttons. */
  extraMethod?: ReactNode;
  /** Shown in place of the method buttons. */
  methodsOverride?: ReactNode;
}

function PersonLegs({
  personLegs,
  personLeft,
  onComplete,
  onAbandon,
}: Pick<SplitPartPanelProps, "personLegs" | "personLeft" | "onComplete" | "onAbandon">) {
  if (personLegs.length === 0) return null;

  return (
    <div className="rounded-md border border-border max-md:order-1">
      <ul className="divide-y divide-border">
        {personLegs.map((leg, position) => (
          <PaymentRow key={position} payment={leg} />
        ))}
      </ul>
      <div className="flex items-center justify-between gap-3 border-t border-border px-3 py-2.5 text-sm font-semibold">
        <span>{tr("Reste pour cette personne")}</span>
        <span className="tabular-nums">{formatMoney(Math.max(0, personLeft))}</span>
      </div>
      {isMoney(-personLeft) && (
        <p role="alert" className="mx-3 mb-2 rounded-sm bg-error/10 px-3 py-2 text-sm text-error">
          {tr("Déjà donné : {{p0}} de plus que ses articles. Ajoutez des articles ou annulez cette part.", {
            p0: formatMoney(-personLeft),
          })}
        </p>
      )}
      <div className="flex flex-wrap gap-2 p-2 pt-0">
        {onComplete && !isMoney(Math.abs(personLeft)) && (
          <POSButton variant="action" onClick={onComplete} className="flex-1">
            {tr("Valider sa part")}
          </POSButton>
        )}
        <POSButton variant="secondary" disabled={!onAbandon} onClick={onAbandon} className="flex-1">
          {tr("Annuler cette part")}
        </POSButton>
      </div>
    </div>
  );
}

/** The part of the person being served: what they owe, what they gave, and with what they pay the rest. */
export function SplitPartPanel(props: SplitPartPanelProps) {
  const {
    subtotal,
    subtotalLabel = tr("Sous-total sélection"),
    hasSelection,
    personLegs,
    personLeft,
    partInput,
    onPartChange,
    showPartInput = true,
    methodsOverride,
  } = props;
  const id = useId();
  const amountOf = props.amountOf ?? (() => Math.min(readAmount(partInput), personLeft));
  const isOwing = hasSelection && subtotal > 0 && isMoney(personLeft);
  const isAwaited = !hasSelection && personLegs.length === 0;

  return (
    // On a phone the ways to pay stand right under the sum: all are seen, and none moves once a part was given.
    <div className="flex flex-col gap-3 max-md:gap-2">
      <div className={cn(ds.surface.inset, "px-4 py-2.5 max-md:py-1")}>
        <div className="flex items-baseline justify-between gap-3">
          <span className="text-sm font-semibold text-muted">{subtotalLabel}</span>
          <span className="font-display text-2xl font-bold tabular-nums">{formatMoney(subtotal)}</span>
        </div>
        {/* On a phone they are above, where the same is said. */}
        <p className={cn("mt-1 text-sm text-muted max-md:hidden", hasSelection && "invisible")}>
          {tr("Touchez les articles à gauche")}
        </p>
      </div>
      <PersonLegs {...props} />
      {/* It is there before a dish is touched: the ways to pay would slide from under the finger, to another one. */}
      {showPartInput && (isOwing || isAwaited) && (
        <div className="max-md:order-1">
          <label htmlFor={id} className={ds.form.label}>
            {tr("Montant de ce paiement")}
          </label>
          <input
            id={id}
            type="number"
            inputMode="decimal"
            step="0.01"
            min="0"
            max={personLeft}
            disabled={!isOwing}
            value={isOwing ? partInput : ""}
            onChange={(event) => onPartChange(event.target.value)}
            className={cn(ds.form.input, "mt-1.5 h-12 text-lg font-semibold tabular-nums disabled:opacity-50")}
          />
          {personLegs.length === 0 && (
            <p className="mt-1.5 text-sm text-muted">{tr("Baissez le montant pour payer avec plusieurs moyens")}</p>
          )}
        </div>
      )}
      {methodsOverride ?? (
        <PaymentMethodButtons
          disabled={!props.canPay}
          isBlocked={props.isBlocked}
          labelOf={props.labelOf}
          onPick={props.onPick}
          methods={props.methods}
          amount={amountOf}
          extra={props.extraMethod}
        />
      )}
    </div>
  );
}
