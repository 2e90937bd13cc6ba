import { ChevronRight } from "lucide-react";
import { round2 } from "@/core/lib/money";
import { formatMoney, tr, trPlural } from "@/i18n";
import { DiscountNote } from "@/register/cart/panel/DiscountNote";
import { FormulaRows } from "@/register/cart/panel/FormulaRows";
import { TotalRow } from "@/register/cart/panel/TotalRow";
import { recordPaidValue } from "@/tables/rules/paymentRecords";
import { creditAvailable, savingsLeft, type SessionTotals } from "@/tables/rules/totals";
import type { TableSession } from "@/tables/store/tableData";
import { POSButton } from "@/ui/kit";
import type { TableDeals } from "../../shared/tableFormulas";

export interface TableTotalRowsProps {
  session: TableSession;
  totals: SessionTotals;
  formulas: TableDeals;
  onShowPayments: () => void;
}

/** What leads from the lines of a table to what is left to pay. */
export function TableTotalRows({ session, totals, formulas, onShowPayments }: TableTotalRowsProps) {
  const { discount, creditNote, payments } = session;
  const { remainingFull, remainingToPay, creditApplied, amountPaid, discountAmount } = totals;
  const savings = savingsLeft(session, totals);
  const saved = savings.reduce((sum, saving) => sum + saving, 0);
  const rest = round2(remainingFull - saved - creditApplied - remainingToPay);
  // Below zero, somebody has had more of the deals than is theirs by now: dearer beers have joined them.
  const keptOfDeals = rest < 0 && saved > 0 ? Math.max(0, 1 + rest / saved) : 1;
  // What neither deals nor a discount take off has been paid: somebody's beer cost more before there were four.
  const paidAhead = discountAmount > 0 ? amountPaid : rest;
  const discountLeft = round2(rest - paidAhead);
  const deals = formulas.applications.map((deal, index) => ({
    ...deal,
    saving: round2((savings[index] ?? 0) * keptOfDeals),
  }));
  const creditLeft = creditApplied > 0 ? round2(creditAvailable(session) - creditApplied) : 0;
  const less = (amount: number) => `-${formatMoney(amount)}`;

  return (
    <>
      {payments.length > 0 && (
        <POSButton variant="secondary" size="sm" onClick={onShowPayments} className="justify-between">
          <span>{trPlural(payments.length, "{{n}} part payée", "{{n}} parts payées")}</span>
          <span className="flex items-center gap-1 text-success tabular-nums">
            {formatMoney(round2(payments.reduce((sum, record) => sum + recordPaidValue(record), 0)))}
            <ChevronRight aria-hidden size={16} className="text-muted rtl:-scale-x-100" />
          </span>
        </POSButton>
      )}
      <FormulaRows deals={deals.filter(({ saving }) => saving > 0)} money={formatMoney} />
      <DiscountNote
        isFormulaBetter={Boolean(discount && !formulas.discount)}
        isFormulaEqual={formulas.isFormulaEqual}
      />
      {paidAhead > 0 && <TotalRow isSaving label={tr("Acompte déjà payé")} amount={less(paidAhead)} />}
      {discountLeft > 0 && (
        <TotalRow
          isSaving
          label={discount?.type === "percent" ? `${tr("Remise")} ${discount.value} %` : tr("Remise")}
          amount={less(discountLeft)}
        />
      )}
      {creditNote && creditApplied > 0 && (
        <TotalRow isSaving label={`${tr("Avoir")} ${creditNote.code}`} amount={less(creditApplied)} />
      )}
      {creditLeft > 0 && <TotalRow label={tr("Reste sur l'avoir")} amount={formatMoney(creditLeft)} />}
    </>
  );
}
