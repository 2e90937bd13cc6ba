import { Banknote, CreditCard, Info, ReceiptText, Utensils } from "lucide-react";
import { formatAmount, formatMoney, tr, trPlural } from "@/i18n";
import { cn, ds, EmptyState, Panel } from "@/ui/kit";
import { shareText } from "./amounts";
import { PaymentRing, usedMethods } from "./charts/PaymentRing";
import type { PaymentMethodTotals } from "./data/statsService";
import { paymentLabel } from "./overview/PaymentSplitCard";

const CARD = { icon: CreditCard, tint: "bg-info/10 text-info" };
const PAYMENT_METHOD_ICONS: Readonly<Record<string, typeof CARD>> = {
  CASH: { icon: Banknote, tint: "bg-action/10 text-action-text" },
  CARD,
  COUNTER: CARD,
  MEAL_VOUCHER: { icon: Utensils, tint: "bg-warning-solid/15 text-warning" },
  CREDIT_NOTE: { icon: ReceiptText, tint: "bg-surface-2 text-muted" },
};
const OTHER = { icon: Banknote, tint: "bg-surface-2 text-muted" };

interface PaymentsStatsProps {
  paymentMethods: PaymentMethodTotals;
  totalRevenue: number;
  totalOrders: number;
}

export function PaymentsStats({ paymentMethods, totalRevenue, totalOrders }: PaymentsStatsProps) {
  const methods = usedMethods(paymentMethods);
  const title = <h2 className={ds.text.sectionTitle}>{tr("Répartition des moyens de paiement")}</h2>;

  if (totalOrders === 0 || methods.length === 0) {
    return (
      <Panel as="section">
        {title}
        <EmptyState compact title={tr("Aucune donnée sur cette période")} />
      </Panel>
    );
  }

  return (
    <div className="grid items-start gap-4 lg:grid-cols-[360px_1fr]">
      <Panel as="section" className="flex flex-col items-center gap-4">
        <div className="self-start">{title}</div>
        <PaymentRing
          methods={methods}
          totalRevenue={totalRevenue}
          totalOrders={totalOrders}
          size={220}
          inner={70}
          outer={105}
        />
      </Panel>
      <ul className="flex flex-col gap-3">
        {methods.map(([code, { total, count, uses = count }]) => {
          const { icon: Icon, tint } = PAYMENT_METHOD_ICONS[code] ?? OTHER;

          return (
            <li key={code}>
              <Panel className="flex flex-wrap items-center gap-3">
                <span aria-hidden className={cn("flex size-11 shrink-0 items-center justify-center rounded-md", tint)}>
                  <Icon size={20} />
                </span>
                <div className="min-w-40 flex-1">
                  <p className="font-semibold">{paymentLabel(code)}</p>
                  <p className="text-sm text-muted">
                    {trPlural(uses, "{{n}} commande", "{{n}} commandes")} {tr("· Moy :")}{" "}
                    {tr("{{p0}}/cmd", { p0: formatMoney(uses > 0 ? total / uses : 0) })}
                  </p>
                </div>
                <p className="ms-auto text-end tabular-nums">
                  <strong className="block font-display text-lg">{formatAmount(total)}</strong>
                  <span className="text-sm font-semibold text-action-text">{shareText(total, totalRevenue)}</span>
                </p>
              </Panel>
            </li>
          );
        })}
        <li className="flex gap-2 text-sm text-muted">
          <Info aria-hidden size={16} className="mt-0.5 shrink-0" />
          {tr("Le détail de chaque règlement (y compris les paiements mixtes) est visible dans Ventes › Historique.")}
        </li>
      </ul>
    </div>
  );
}
