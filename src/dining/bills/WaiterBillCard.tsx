import { LoaderCircle } from "lucide-react";
import { useState } from "react";
import { formatMoney, tr } from "@/i18n";
import { useOpenPayment } from "@/payments/collect/taking";
import { useOfferedMethods } from "@/settings/device/useOfferedMethods";
import type { TableBill } from "@/tables/store/billData";
import {
  EXTERNAL_BILL_PAYMENT_METHODS,
  type ExternalBillMethod,
  externalBillSummary,
  isPartiallyPaid,
} from "@/tables/sync/externalBills";
import { tableLabel } from "@/tables/tableName";
import { cn, ds, POSButton } from "@/ui/kit";
import type { CollectView } from "./tablesToCollect";
import { BillHandoffList, WaiterBillLines } from "./WaiterBillDetails";

const METHODS = EXTERNAL_BILL_PAYMENT_METHODS.map(({ value }) => value);

export interface WaiterBillCardProps {
  bill: TableBill;
  view: CollectView;
  /** Its means of payment are shown. */
  isOpen: boolean;
  mayCollect: boolean;
  onCollect: () => void;
  onPay: (method: ExternalBillMethod) => Promise<void>;
  onCancel: () => void;
}

/** A table of the waiters' app that asked for the bill. */
export function WaiterBillCard({ bill, view, isOpen, mayCollect, onCollect, onPay, onCancel }: WaiterBillCardProps) {
  // Another table may be paid meanwhile.
  const [isBusy, setBusy] = useState(false);

  const pay = async (method: ExternalBillMethod) => {
    setBusy(true);
    await onPay(method);
    setBusy(false);
  };

  const isCompact = view === "list" && !isOpen;
  const collect = mayCollect && (
    <POSButton
      variant="action"
      disabled={isBusy}
      onClick={onCollect}
      className={cn("h-12 px-5 max-sm:w-full", !isCompact && "w-full")}
    >
      {tr("Encaisser")}
    </POSButton>
  );

  return (
    <article
      aria-label={tr("Addition {{table}}", { table: bill.tableName })}
      className={cn(ds.card, "flex flex-col gap-3 p-4")}
    >
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <div className="min-w-0 flex-1 basis-56">
          <h3 className="flex flex-wrap items-center gap-2 text-lg font-bold">
            {tableLabel(bill.tableName)}
            <span className={cn(ds.badge.base, ds.badge.neutral)}>{tr("App serveur")}</span>
          </h3>
          <p className="mt-0.5 text-sm text-muted tabular-nums">{externalBillSummary(bill)}</p>
          {isPartiallyPaid(bill) && (
            <p className="text-sm font-semibold text-warning tabular-nums">
              {tr("Déjà encaissé :")} {formatMoney(bill.paidAmount)}
            </p>
          )}
        </div>
        <p className="font-display text-xl font-bold tabular-nums">{formatMoney(bill.remainingAmount)}</p>
        {isCompact && collect}
      </div>
      {!isCompact && (
        <>
          <WaiterBillLines bill={bill} />
          <BillHandoffList bill={bill} />
          {isOpen ? (
            <PaymentPanel
              remaining={bill.remainingAmount}
              isBusy={isBusy}
              onPay={(method) => void pay(method)}
              onCancel={onCancel}
            />
          ) : (
            collect
          )}
        </>
      )}
    </article>
  );
}

function PaymentPanel({
  remaining,
  isBusy,
  onPay,
  onCancel,
}: {
  remaining: number;
  isBusy: boolean;
  onPay: (method: ExternalBillMethod) => void;
  onCancel: () => void;
}) {
  useOpenPayment();
  const offered = useOfferedMethods(METHODS);

  return (
    <div className="flex flex-col gap-2 border-t border-border pt-3">
      <p className="text-sm">
        {tr("Moyen de paiement pour")} <strong className="tabular-nums">{formatMoney(remaining)}</strong> :
      </p>
      <div className="grid grid-cols-3 gap-2">
        {EXTERNAL_BILL_PAYMENT_METHODS.filter(({ value }) => offered.includes(value)).map(({ value, label }) => (
          <POSButton
            key={value}
            variant="secondary"
            disabled={isBusy}
            onClick={() => onPay(value)}
            className="h-auto min-h-12 px-2 text-sm leading-tight"
          >
            {label()}
          </POSButton>
        ))}
      </div>
      <POSButton data-back variant="ghost" disabled={isBusy} onClick={onCancel} className="h-11">
        {tr("Annuler")}
      </POSButton>
      {isBusy && (
        <p role="status" className="flex items-center justify-center gap-2 text-sm text-muted">
          <LoaderCircle aria-hidden size={18} className="animate-spin" />
          {tr("Encaissement en cours…")}
        </p>
      )}
    </div>
  );
}
