import { useState } from "react";
import { leftOfAll } from "@/core/orders/owedFor";
import { formatMoney, tr } from "@/i18n";
import { OrderDetailModal } from "@/orders/detail/OrderDetailModal";
import { LastSeenOrders } from "@/orders/LastSeenOrders";
import { cn, ErrorRetry, PageBody, POSButton } from "@/ui/kit";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { kpiGrid, SalesKpiCard } from "@/ui/tables/SalesKpiCard";
import { chip, chosenChip, otherChip } from "@/ui/tables/tableStyles";
import { DepositBox } from "./DepositBox";
import { LATEST_ORDERS } from "./loadUnpaid";
import { SettledDeferredList } from "./SettledDeferredList";
import { customerCount, formatDaysAgo } from "./unpaidFigures";
import { canBeReminded, UnpaidOrderTable } from "./UnpaidOrderTable";
import { useUnpaidOrders } from "./useUnpaidOrders";

type Unpaid = ReturnType<typeof useUnpaidOrders>;

function Indicators({ orders, summary, isWhole }: Pick<Unpaid, "orders" | "summary" | "isWhole">) {
  const due = isWhole ? leftOfAll(orders) : undefined;
  const customers = customerCount(orders);
  const count = tr("{{p0}} commande{{p1}} · {{p2}} client{{p3}}", {
    p0: orders.length,
    p1: orders.length > 1 ? "s" : "",
    p2: customers,
    p3: customers > 1 ? "s" : "",
  });
  const { settledThisMonth, recoveryRate } = summary?.stats ?? {};

  return (
    <div className={kpiGrid}>
      <SalesKpiCard
        label={tr("Reste à encaisser")}
        value={due === undefined ? "—" : formatMoney(due)}
        hint={isWhole ? count : tr("indisponible")}
        tone="error"
      />
      <SalesKpiCard
        label={tr("Plus ancienne")}
        value={orders[0] && isWhole ? formatDaysAgo(orders[0].createdAt) : "—"}
        hint={tr("commande en attente")}
      />
      <SalesKpiCard
        label={tr("Réglés ce mois")}
        value={settledThisMonth?.count ?? "—"}
        hint={
          settledThisMonth ? tr("{{p0}} récupérés", { p0: formatMoney(settledThisMonth.amount) }) : tr("indisponible")
        }
        tone="success"
      />
      <SalesKpiCard
        label={tr("Taux de récupération")}
        value={recoveryRate === undefined || recoveryRate === null ? "—" : `${recoveryRate} %`}
        hint={tr("sur 90 jours")}
      />
    </div>
  );
}

const SelectedOrder = ({ unpaid: { selected, select, collect } }: { unpaid: Unpaid }) =>
  selected && (
    <div className="absolute inset-0 z-10 lg:static lg:z-auto">
      <OrderDetailModal
        variant="inline"
        order={selected}
        onClose={() => select(undefined)}
        onConfirm={collect}
        paymentExtra={(owed) => <DepositBox order={owed} />}
      />
    </div>
  );

/** The orders taken to be paid later. */
export function UnpaidOrdersTab() {
  const unpaid = useUnpaidOrders();
  const [view, setView] = useState<"open" | "settled">("open");
  const { orders, summary, isLastSeen, isCutOff, isWhole, isReminding, remind } = unpaid;
  const remindable = orders.filter(canBeReminded);
  const settled = summary?.settled;
  const views = [
    ["open", isWhole ? tr("À régler ({{p0}})", { p0: orders.length }) : tr("À régler")],
    ["settled", tr("Réglés{{p0}}", { p0: settled ? ` (${settled.length})` : "" })],
  ] as const;

  const list = () => {
    if (unpaid.isLoading) return <PlaceholderRows count={3} />;
    if (unpaid.hasFailed)
      return <ErrorRetry message={tr("Erreur de chargement des impayés")} onRetry={unpaid.reload} />;
    if (view === "settled") return <SettledDeferredList orders={settled ?? []} />;

    return (
      <UnpaidOrderTable
        orders={orders}
        isLastSeen={isLastSeen}
        selectedId={unpaid.selected?.id}
        onSelect={unpaid.select}
        isReminding={isReminding}
        onRemind={(id) => void remind([id])}
      />
    );
  };

  return (
    <div className="flex min-h-0 flex-1">
      <PageBody>
        <Indicators {...unpaid} />
        <div className="flex flex-wrap items-center gap-2">
          {views.map(([each, label]) => (
            <button
              key={each}
              type="button"
              aria-pressed={each === view}
              onClick={() => setView(each)}
              className={cn(chip, each === view ? chosenChip : otherChip)}
            >
              {label}
            </button>
          ))}
          {view === "open" && orders.length > 0 && remindable.length === 0 && (
            <p className="ms-auto text-sm text-muted">
              {tr("Personne à relancer : sans téléphone ni e-mail, ou encore à table.")}
            </p>
          )}
          {view === "open" && remindable.length > 0 && (
            <POSButton
              variant="secondary"
              size="sm"
              disabled={isReminding}
              onClick={() => void remind(remindable.map(({ id }) => id))}
              className="ms-auto"
            >
              {isReminding ? tr("Envoi…") : tr("Relancer tout")}
            </POSButton>
          )}
        </div>
        {isLastSeen && view === "open" && <LastSeenOrders isLoading={unpaid.isReloading} onRetry={unpaid.reload} />}
        {isCutOff && !isLastSeen && view === "open" && (
          // Where the sum is read: under a long list nobody sees it, and the sum passes for all that is owed.
          <p className="text-sm text-muted">
            {tr("Cherché parmi les {{p0}} dernières commandes : une plus ancienne serait dans l’historique.", {
              p0: LATEST_ORDERS,
            })}
          </p>
        )}
        {list()}
      </PageBody>
      <SelectedOrder unpaid={unpaid} />
    </div>
  );
}
