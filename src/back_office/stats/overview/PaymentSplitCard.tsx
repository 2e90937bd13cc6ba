import { PAYMENT_METHOD_LABELS } from "@/core/business/paymentMethods";
import { tr } from "@/i18n";
import { ds, EmptyState, Panel } from "@/ui/kit";
import { shareText } from "../amounts";
import { getPaymentMethodColor } from "../charts/colors";
import { PaymentRing, usedMethods } from "../charts/PaymentRing";
import type { PaymentMethodTotals } from "../data/statsService";

interface PaymentSplitCardProps {
  paymentMethods: PaymentMethodTotals;
  totalRevenue: number;
  totalOrders: number;
}

export const paymentLabel = (method: string): string =>
  (PAYMENT_METHOD_LABELS as Readonly<Record<string, string>>)[method] ?? method;

export function PaymentSplitCard({ paymentMethods, totalRevenue, totalOrders }: PaymentSplitCardProps) {
  const methods = usedMethods(paymentMethods);
  const title = <h2 className={ds.text.sectionTitle}>{tr("Répartition des paiements")}</h2>;

  if (methods.length === 0) {
    return (
      <Panel as="section">
        {title}
        <EmptyState compact title={tr("Aucune donnée")} />
      </Panel>
    );
  }

  return (
    <Panel as="section" className="flex flex-wrap items-center gap-5">
      <PaymentRing
        methods={methods}
        totalRevenue={totalRevenue}
        totalOrders={totalOrders}
        size={130}
        inner={42}
        outer={64}
      />
      <div className="min-w-44 flex-1">
        {title}
        <ul className="mt-2 flex flex-col gap-1.5 text-sm">
          {methods.map(([code, { total }]) => (
            <li key={code} className="flex items-center gap-2">
              <span
                aria-hidden
                className="size-3 shrink-0 rounded-xs"
                style={{ background: getPaymentMethodColor(code) }}
              />
              <span className="min-w-0 flex-1 truncate">{paymentLabel(code)}</span>
              <span className="font-semibold tabular-nums">{shareText(total, totalRevenue)}</span>
            </li>
          ))}
        </ul>
      </div>
    </Panel>
  );
}
