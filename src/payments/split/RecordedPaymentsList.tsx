import { Trash2 } from "lucide-react";
import { type ReactNode, useRef } from "react";
import type { PaymentLine } from "@/core/payments/paymentDetails";
import { formatMoney, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { type Placed, useGaps } from "@/ui/page/useGaps";
import { SPLIT_METHOD_ICONS, SPLIT_PAYMENT_METHOD_LABELS, type SplitMethod } from "./splitMethods";
import type { RecordedPayment } from "./splitPayment";

/** One payment: its means and its amount. */
export function PaymentRow({ payment, children }: { payment: Placed<PaymentLine>; children?: ReactNode }) {
  const method = payment.method as SplitMethod;
  const Icon = SPLIT_METHOD_ICONS[method];

  return (
    <li className={cn("flex min-h-11 items-center gap-3 ps-3 text-sm", payment.isGone && "invisible")}>
      <Icon aria-hidden size={18} className="shrink-0 text-muted" />
      <span className="min-w-0 flex-1 truncate">{tr(SPLIT_PAYMENT_METHOD_LABELS[method])}</span>
      <span className={cn("font-semibold tabular-nums", !children && "pe-3")}>{formatMoney(payment.amount)}</span>
      {children}
    </li>
  );
}

export interface RecordedPaymentsListProps {
  title: string;
  payments: readonly RecordedPayment[];
  /** Takes back all that a guest has paid. */
  onRemove?: (group: number) => void;
}

export function RecordedPaymentsList({ title, payments, onRemove }: RecordedPaymentsListProps) {
  const list = useRef<HTMLUListElement>(null);
  const places = useGaps(
    payments.map((payment, at) => ({
      ...payment,
      id: `${payment.group} ${at - payments.findIndex(({ group }) => group === payment.group)}`,
    })),
    list,
  );

  if (payments.length === 0) return null;

  return (
    <section>
      <h3 className={ds.text.eyebrow}>{title}</h3>
      <ul ref={list} className="mt-2 divide-y divide-border rounded-md border border-border">
        {places.map((payment) => (
          <PaymentRow key={payment.id} payment={payment.isCharged ? { ...payment, method: "CARD" } : payment}>
            {onRemove && !payment.isCharged && (
              <button
                type="button"
                aria-label={tr("Supprimer ce paiement")}
                title={tr("Supprimer ce paiement")}
                onClick={() => onRemove(payment.group)}
                className={cn(ds.iconButton, "text-error")}
              >
                <Trash2 aria-hidden size={18} />
              </button>
            )}
          </PaymentRow>
        ))}
      </ul>
    </section>
  );
}
