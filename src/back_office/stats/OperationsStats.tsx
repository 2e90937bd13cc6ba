import { ChefHat, Clock, Euro, Receipt, ShoppingBasket } from "lucide-react";
import { shortAmount, tr } from "@/i18n";
import { cn, ds, Panel, StatCard } from "@/ui/kit";
import type { OperationalRow, OperationalStatsData } from "./data/statsService";

interface OperationsTableProps {
  title: string;
  rows: readonly OperationalRow[];
  /** The server's own words, unlike the names of people. */
  isTranslated?: boolean;
}

const OperationsTable = ({ title, rows, isTranslated = false }: OperationsTableProps) => (
  <Panel as="section" padding="none" className="min-w-0">
    <h2 className={cn(ds.text.sectionTitle, "border-b border-border px-4 py-3")}>{title}</h2>
    {rows.length === 0 && <p className="p-4 text-sm text-muted">{tr("Aucune donnée")}</p>}
    <ul className="divide-y divide-border text-sm tabular-nums">
      {rows.map(({ id, label, orders, revenue, avgTicket }) => (
        <li key={id ?? label} className="grid grid-cols-[1fr_3rem_6rem_5rem] items-center gap-2 px-4 py-2.5">
          <span className="truncate font-medium">{isTranslated ? tr(label) : label}</span>
          <span className="text-end">{orders}</span>
          <span className="text-end font-semibold">{shortAmount(revenue)}</span>
          <span className="text-end text-muted">{shortAmount(avgTicket)}</span>
        </li>
      ))}
    </ul>
  </Panel>
);

export function OperationsStats({ stats, loading }: { stats: OperationalStatsData | null; loading: boolean }) {
  if (loading)
    return <Panel className="text-sm text-muted">{tr("Chargement des statistiques opérationnelles...")}</Panel>;
  if (!stats) return null;
  const { summary } = stats;

  return (
    <div className="flex flex-col gap-4">
      <div className="grid grid-cols-2 gap-3 lg:grid-cols-5">
        <StatCard compact icon={<Receipt size={18} />} label={tr("Commandes")} value={summary.orders} />
        <StatCard
          compact
          icon={<Euro size={18} />}
          tone="action"
          label={tr("CA")}
          value={shortAmount(summary.revenue)}
        />
        <StatCard
          compact
          icon={<ShoppingBasket size={18} />}
          tone="amber"
          label={tr("Panier moyen")}
          value={shortAmount(summary.avgTicket)}
        />
        <StatCard
          compact
          icon={<Clock size={18} />}
          tone="blue"
          label={tr("Prise commande")}
          value={`${summary.avgOrderTakingMinutes} min`}
        />
        <StatCard
          compact
          icon={<ChefHat size={18} />}
          tone="blue"
          label={tr("Préparation")}
          value={`${summary.avgPreparationMinutes} min`}
        />
      </div>
      <div className="grid items-start gap-4 lg:grid-cols-2">
        <OperationsTable title={tr("CA par employé")} rows={stats.byEmployee} />
        <OperationsTable title={tr("Commandes par canal")} rows={stats.byChannel} isTranslated />
        <OperationsTable title={tr("Commandes par mode de service")} rows={stats.byServiceMode} isTranslated />
        <OperationsTable title={tr("Performance rush par heure")} rows={stats.rushByHour} />
      </div>
    </div>
  );
}
