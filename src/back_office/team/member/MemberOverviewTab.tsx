import { formatMoney, tr } from "@/i18n";
import { ds, Panel, StatCard } from "@/ui/kit";
import type { MemberStats } from "../teamService";

const methodLabel = (method: string): string =>
  ({
    CASH: tr("Espèces"),
    CARD: tr("Carte"),
    MIXED: tr("Mixte"),
    OTHER: tr("Autre"),
    TICKET_RESTAURANT: tr("Titre-restaurant"),
    CREDIT_NOTE: tr("Avoir"),
    COUNTER: tr("TPE externe"),
    MEAL_VOUCHER: tr("Titre-restaurant"),
  })[method] ?? method;

interface RankedProps {
  title: string;
  rows: ReadonlyArray<readonly [name: string, value: string]>;
  isNumbered?: boolean;
}

const Ranked = ({ title, rows, isNumbered = false }: RankedProps) => (
  <Panel as="section" className="min-w-0">
    <h2 className={ds.text.sectionTitle}>{title}</h2>
    {rows.length === 0 && <p className="mt-2 text-sm text-muted">{tr("Aucune vente sur la période")}</p>}
    <ol className="mt-2 divide-y divide-border text-sm">
      {rows.map(([name, value], index) => (
        <li key={name} className="flex items-center justify-between gap-3 py-2.5">
          <span className="min-w-0 truncate font-medium">
            {isNumbered && <span className="me-2 text-muted">{index + 1}</span>}
            {name}
          </span>
          <span className="shrink-0 text-muted tabular-nums">{value}</span>
        </li>
      ))}
    </ol>
  </Panel>
);

export const MemberOverviewTab = ({ stats }: { stats: MemberStats }) => (
  <div className="flex flex-col gap-4">
    <div className="grid grid-cols-2 gap-3 lg:grid-cols-4">
      <StatCard compact label={tr("Chiffre d’affaires")} value={formatMoney(stats.revenue)} tone="action" />
      <StatCard compact label={tr("Commandes")} value={stats.orders} />
      <StatCard compact label={tr("Panier moyen")} value={formatMoney(stats.avgTicket)} />
      <StatCard compact label={tr("Articles vendus")} value={stats.itemsSold} />
      <StatCard
        compact
        label={tr("Remises accordées")}
        value={formatMoney(stats.discountAmount)}
        tone={stats.discountAmount === 0 ? "neutral" : "amber"}
      />
      <StatCard compact label={tr("Pourboires")} value={formatMoney(stats.tips)} />
      <StatCard
        compact
        label={tr("Remboursements")}
        value={formatMoney(stats.refundedAmount)}
        subvalue={tr("{{p0}} commande(s)", { p0: stats.refunds })}
        tone={stats.refunds === 0 ? "neutral" : "red"}
      />
      <StatCard
        compact
        label={tr("Commandes annulées")}
        value={stats.cancelled}
        tone={stats.cancelled === 0 ? "neutral" : "red"}
      />
    </div>
    <div className="grid items-start gap-4 lg:grid-cols-2">
      <Ranked
        title={tr("Moyens de paiement")}
        rows={stats.byPaymentMethod.map(({ method, orders, revenue }) => [
          methodLabel(method),
          `${orders} · ${formatMoney(revenue)}`,
        ])}
      />
      <Ranked
        isNumbered
        title={tr("Articles les plus vendus")}
        rows={stats.topProducts.map(({ name, quantity, revenue }) => [name, `×${quantity} · ${formatMoney(revenue)}`])}
      />
    </div>
  </div>
);
