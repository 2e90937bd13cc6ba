import { useId, useState } from "react";
import { isLess, readDecimal, round2 } from "@/core/lib/money";
import { formatMoney, tr } from "@/i18n";
import { useOpeningFocus } from "@/ui/dialogs";
import { cn, ds, POSButton, SegmentButton, SegmentedControl } from "@/ui/kit";
import type { TableMethod } from "../service/charge";

export interface MixedPaymentPanelProps {
  /** What the guest pays in all. */
  share: number;
  onTake: (method: TableMethod, amount: number) => void;
  onClose: () => void;
}

/** The first of two means; the rest is taken as usual. */
export function MixedPaymentPanel({ share, onTake, onClose }: MixedPaymentPanelProps) {
  const id = useId();
  const field = useOpeningFocus();
  const [method, setMethod] = useState<TableMethod>("CASH");
  const [text, setText] = useState("");
  const isCash = method === "CASH";
  const amount = round2(readDecimal(text) || 0);
  const isAcceptable = amount > 0 && isLess(amount, share);
  const methodText = isCash ? tr("Espèces") : tr("TPE externe");

  return (
    <div className="flex flex-col gap-3 rounded-md border border-border p-3">
      <div className="flex items-baseline justify-between gap-3">
        <h3 className={ds.text.sectionTitle}>{tr("Paiement mixte")}</h3>
        <span className="font-bold tabular-nums">{formatMoney(share)}</span>
      </div>
      <SegmentedControl role="group" aria-label={tr("Commencer par")}>
        <SegmentButton active={isCash} onClick={() => setMethod("CASH")} className="h-11 flex-1 px-2 text-sm">
          {tr("D'abord espèces")}
        </SegmentButton>
        <SegmentButton active={!isCash} onClick={() => setMethod("COUNTER")} className="h-11 flex-1 px-2 text-sm">
          {tr("D'abord TPE")}
        </SegmentButton>
      </SegmentedControl>
      <div>
        <label htmlFor={id} className={ds.form.label}>
          {isCash ? tr("Montant en espèces") : tr("Montant au TPE externe")}
        </label>
        <input
          ref={field}
          id={id}
          inputMode="decimal"
          value={text}
          onChange={(event) => setText(event.target.value)}
          className={cn(ds.form.input, "mt-1.5 h-12 text-lg font-semibold tabular-nums")}
        />
        {text !== "" && !isAcceptable && (
          <p role="alert" className="mt-1.5 text-sm text-error">
            {tr("Le premier montant doit être inférieur à la part.")}
          </p>
        )}
      </div>
      <div className="flex justify-between gap-3 text-sm">
        <span className="text-muted">{isCash ? tr("Reste au TPE externe") : tr("Reste en espèces")}</span>
        <span className="font-semibold tabular-nums">{formatMoney(Math.max(0, round2(share - amount)))}</span>
      </div>
      <div className="flex gap-2">
        <POSButton variant="secondary" onClick={onClose} className="px-4">
          {tr("Annuler")}
        </POSButton>
        <POSButton
          variant="action"
          disabled={!isAcceptable}
          onClick={() => onTake(method, amount)}
          className="h-auto min-h-12 min-w-0 flex-1 px-3 py-1 leading-tight"
        >
          {isAcceptable
            ? tr("Encaisser {{p0}} — {{p1}}", { p0: formatMoney(amount), p1: methodText })
            : tr("Encaisser le premier montant")}
        </POSButton>
      </div>
    </div>
  );
}
