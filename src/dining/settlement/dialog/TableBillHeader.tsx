import { ChevronRight } from "lucide-react";
import { isMoney, round2 } from "@/core/lib/money";
import { formatMoney, tr, trPlural } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { PaidProgress } from "./PaidProgress";

export interface TableBillHeaderProps {
  /** Below zero when more was taken than the table costs. */
  left: number;
  paidSoFar: number;
  paidShares: number;
  /** A card has paid a part: other tills are not told, and would ask for that again. */
  isRestForHere: boolean;
  onShowPayments: () => void;
}

/** What is left to pay, and what was paid before. */
export function TableBillHeader({ left, paidSoFar, paidShares, isRestForHere, onShowPayments }: TableBillHeaderProps) {
  const total = round2(paidSoFar + left);
  const isPartlyPaid = isMoney(paidSoFar);
  const paid = (
    <>
      <span className="font-semibold text-success tabular-nums">{formatMoney(paidSoFar)}</span>{" "}
      {tr("sur {{p0}}", { p0: formatMoney(total) })}
    </>
  );

  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-end justify-between gap-3">
        <div>
          {/* On one line: whoever pays next finds the ways to pay where they were. */}
          <div className={cn("text-sm whitespace-nowrap", isRestForHere ? "text-warning" : "text-muted")}>
            {isRestForHere ? tr("À payer ici, pas au comptoir") : tr("Reste à payer")}
          </div>
          <div
            className={cn("font-display text-3xl leading-tight font-bold tabular-nums", left <= 0 && "text-success")}
          >
            {formatMoney(Math.max(0, left))}
          </div>
        </div>
        {paidShares > 0 ? (
          <button
            type="button"
            onClick={onShowPayments}
            className={cn(
              ds.button.base,
              ds.button.ghost,
              ds.focusRing,
              "-me-2 min-h-11 gap-1 px-2 text-end text-sm font-normal",
            )}
          >
            <span>
              <span className="block font-semibold text-main">
                {trPlural(paidShares, "{{n}} part payée", "{{n}} parts payées")}
              </span>
              {paid}
            </span>
            <ChevronRight aria-hidden size={16} className="shrink-0 rtl:-scale-x-100" />
          </button>
        ) : (
          isPartlyPaid && (
            <div className="text-end text-sm text-muted">
              <span className="block">{tr("Déjà payé")}</span>
              {paid}
            </div>
          )
        )}
      </div>
      {isPartlyPaid && <PaidProgress paid={paidSoFar} total={total} />}
    </div>
  );
}
