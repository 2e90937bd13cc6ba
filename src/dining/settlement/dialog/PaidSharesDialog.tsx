import { useState } from "react";
import { round2 } from "@/core/lib/money";
import { currentTime } from "@/core/time/clock";
import { formatMoney, tr, trPlural } from "@/i18n";
import { recordPaidValue } from "@/tables/rules/paymentRecords";
import type { TablePaymentRecord } from "@/tables/store/tableData";
import { tableLabel } from "@/tables/tableName";
import { ModalShell } from "@/ui/dialogs";
import { PaidProgress } from "./PaidProgress";
import { PaidShareCard } from "./PaidShareCard";

export interface PaidSharesDialogProps {
  tableName: string;
  /** Oldest first. */
  records: readonly TablePaymentRecord[];
  remaining: number;
  onPrint?: (record: TablePaymentRecord) => void;
  onClose: () => void;
}

const Sum = ({ label, amount, isStrong = false }: { label: string; amount: number; isStrong?: boolean }) => (
  <div className={isStrong ? "text-end" : undefined}>
    <div className="text-sm text-muted">{label}</div>
    <div className="font-display text-xl font-bold tabular-nums">{formatMoney(amount)}</div>
  </div>
);

/** What the guests of a table have paid so far, and the papers they got. */
export function PaidSharesDialog({ tableName, records, remaining, onPrint, onClose }: PaidSharesDialogProps) {
  const [now] = useState(() => currentTime().getTime());
  const paid = round2(records.reduce((sum, record) => sum + recordPaidValue(record), 0));
  const total = round2(paid + remaining);

  return (
    <ModalShell
      title={tr("Parts payées")}
      header={`${tr("Parts payées")} · ${tableLabel(tableName)}`}
      onClose={onClose}
      footer={
        <div className="flex justify-between gap-3">
          <Sum label={tr("Déjà payé")} amount={paid} />
          <Sum label={tr("Reste à payer")} amount={remaining} isStrong />
        </div>
      }
    >
      <div className="flex flex-col gap-3">
        <p className="text-sm text-muted">
          {trPlural(records.length, "{{n}} paiement", "{{n}} paiements")} ·{" "}
          {tr("de la plus ancienne à la plus récente")}
        </p>
        <div className="flex flex-col gap-1.5">
          <div className="flex justify-between gap-3 text-sm text-muted tabular-nums">
            <span>
              {tr("Réglé")} <b className="text-success">{formatMoney(paid)}</b>{" "}
              {tr("sur {{p0}}", { p0: formatMoney(total) })}
            </span>
            <span>
              {tr("Reste")} <b className="text-main">{formatMoney(remaining)}</b>
            </span>
          </div>
          <PaidProgress paid={paid} total={total} whenNothing={100} />
        </div>
        {records.map((record, index) => (
          <PaidShareCard
            key={record.id}
            record={record}
            index={index}
            latest={records.length > 1 && index === records.length - 1}
            now={now}
            onPrint={onPrint}
          />
        ))}
      </div>
    </ModalShell>
  );
}
