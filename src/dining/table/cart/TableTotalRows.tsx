import { ChevronRight } from "lucide-react";
import { round2 } from "@/core/lib/money";
import { formatMoney, tr, trPlural } from "@/i18n";
import { DiscountNote } from "@/register/cart/panel/DiscountNote";
import { TotalRow } from "@/register/cart/panel/TotalRow";
import { unpaidQuantity } from "@/tables/rules/lines";
import { recordPaidValue } from "@/tables/rules/paymentRecords";
import type { SessionTotals } from "@/tables/rules/totals";
import type { TableSession } from "@/tables/store/tableData";
import { POSButton } from "@/ui/kit";
import type { TableDeals } from "../../shared/tableFormulas";

export interface TableTotalRowsProps {
  session: TableSession;
  totals: SessionTotals;
  formulas: TableDeals;
  onShowPayments: () => void;
}

/** The deals of the dishes that are listed: what is paid has had its part of them. */
function dealsLeft({ items }: Pick<TableSession, "items">, { applications }: Pick<TableDeals, "applications">) {
  const unpaid = new Map(items.map((line) => [line.id, unpaidQuantity(line) / line.quantity]));

  return applications.flatMap(({ allocations, ...deal }) => {
    const saving = round2(allocations.reduce((sum, { key, discount }) => sum + discount * (unpaid.get(key) ?? 0), 0));
    return saving > 0 ? [{ ...deal, saving }] : [];
  });
}

/** What leads from the lines of a table to what is left to pay. */
export function TableTotalRows({ session, totals, formulas, onShowPayments }: TableTotalRowsProps) {
  const { discount, creditNote, payments } = session;
  const { creditApplied, amountPaid } = totals;
  const deals = dealsLeft(session, formulas);
  const saved = deals.reduce((sum, { saving }) => sum + saving, 0);
  const cost = totals.remainingFull - saved - creditApplied - amountPaid;
  const discountLeft = totals.discountAmount > 0 ? round2(cost - totals.remainingToPay) : 0;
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
      {deals.map(({ formulaId, name, saving }, index) => (
        <TotalRow
          key={`${formulaId}-${index}`}
          isSaving
          label={tr("Formule {{p0}}", { p0: name })}
          amount={less(saving)}
        />
      ))}
      <DiscountNote
        isFormulaBetter={Boolean(discount && !formulas.discount)}
        isFormulaEqual={formulas.isFormulaEqual}
      />
      {amountPaid > 0 && <TotalRow isSaving label={tr("Acompte déjà payé")} amount={less(amountPaid)} />}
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
    </>
  );
}
