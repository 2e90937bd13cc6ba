import { Download, RefreshCw, SlidersHorizontal } from "lucide-react";
import { useEffect, useState } from "react";
import { Link, useSearchParams } from "react-router";
import { useStore } from "zustand";
import { lookupTempIdMapping } from "@/core/adminQueue/adminOfflineDb";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { keptBalancesStore } from "@/core/orders/keptBalances";
import { OFFLINE_ORDER_PREFIX, type Order } from "@/core/orders/order";
import { exportOrdersCsv, fetchOrder } from "@/core/orders/service/orderService";
import { formatAmount, tr, trPlural } from "@/i18n";
import { cn, ds, ErrorRetry, FilterLine, ModuleSettingsLink, PageBody, POSButton, SearchInput } from "@/ui/kit";
import { DownloadStatus } from "@/ui/page/DownloadStatus";
import { useDownload } from "@/ui/page/useDownload";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { chip, chosenChip, otherChip } from "@/ui/tables/tableStyles";
import { LastSeenOrders } from "../LastSeenOrders";
import { useTodayOrders } from "../useTodayStats";
import { activeFilterCount, historyFiltersToQuery } from "./historyFilters";
import { HistoryFiltersPanel } from "./HistoryFiltersPanel";
import { HistoryOrderPanel } from "./HistoryOrderPanel";
import { HistoryOrderTable } from "./HistoryOrderTable";
import { HistoryPager } from "./HistoryPager";
import { PullToRefreshIndicator } from "./PullToRefreshIndicator";
import { todayFigures } from "./today";
import { type HistoryOrders, useHistoryOrders } from "./useHistoryOrders";
import { usePullToRefresh } from "./usePullToRefresh";

/** From here on an order stands beside the list. */
const WIDE_WINDOW_PX = 1024;

/** The search and, where the server knows it, the period that the list shows. No other filter counts in the file. */
function ExportButton({ search, status, origin, filters }: HistoryOrders) {
  const file = useDownload();

  const download = async () => {
    const { from, to, ...others } = historyFiltersToQuery(filters);
    let isAsShown = status === "all" && origin === "all" && Object.keys(others).length === 0;

    const save = async (signal: AbortSignal) => {
      const keepsPeriod = await exportOrdersCsv({ search: search.trim(), from, to }, signal);
      isAsShown &&= keepsPeriod;
    };

    try {
      if (!(await file.run(save))) return;
      if (isAsShown) toast(tr("Export CSV téléchargé"), "success");
      else toast(tr("Export CSV téléchargé : il contient aussi les commandes que vos filtres cachent."), "warning");
    } catch {
      toast(tr("Export CSV impossible"), "error");
    }
  };

  return (
    <>
      <DownloadStatus download={file} />
      <POSButton
        variant="secondary"
        size="sm"
        title={tr("Exporter les commandes en CSV")}
        disabled={file.isRunning}
        onClick={() => void download()}
      >
        <Download aria-hidden size={18} />
        {tr("CSV")}
      </POSButton>
    </>
  );
}

const Header = ({ history }: { history: HistoryOrders }) => (
  <header className="flex shrink-0 flex-wrap items-center gap-x-3 gap-y-1 border-b border-border bg-surface px-4 py-1 md:px-6">
    <nav aria-label={tr("Ventes")} className="flex min-w-0 flex-1 items-center gap-2 text-sm text-muted md:flex-none">
      <Link
        to="/sales"
        className="focus-halo inline-flex h-11 items-center rounded-sm font-semibold can-hover:text-main"
      >
        {tr("Ventes")}
      </Link>
      <span aria-hidden>/</span>
      <span aria-current="page" className="truncate">
        {tr("Historique des commandes")}
      </span>
    </nav>
    <SearchInput
      value={history.search}
      onChange={history.setSearch}
      onClear={() => history.setSearch("")}
      placeholder={tr("N° de commande, article, table, client...")}
      containerClassName="order-last min-w-0 flex-1 basis-full md:order-none md:basis-40"
    />
    <div className="flex items-center gap-2">
      <ExportButton {...history} />
      <button
        type="button"
        aria-label={tr("Actualiser")}
        title={tr("Actualiser")}
        disabled={history.isLoading}
        onClick={history.reload}
        className={ds.iconButton}
      >
        <RefreshCw aria-hidden size={18} className={cn(history.isLoading && "animate-spin")} />
      </button>
      <ModuleSettingsLink section="ventes" />
    </div>
  </header>
);

function Chips<T extends string>({
  label,
  choices,
  value,
  onChange,
}: {
  label: string;
  choices: ReadonlyArray<readonly [T, string]>;
  value: T;
  onChange: (value: T) => void;
}) {
  return (
    <div role="group" aria-label={label} className="flex gap-1.5">
      {choices.map(([each, text]) => (
        <button
          key={each}
          type="button"
          aria-pressed={each === value}
          onClick={() => onChange(each)}
          className={cn(chip, each === value ? chosenChip : otherChip)}
        >
          {text}
        </button>
      ))}
    </div>
  );
}

function Filters({ history }: { history: HistoryOrders }) {
  const [isOpen, setOpen] = useState(false);
  const active = activeFilterCount(history.filters);

  return (
    <>
      <div className="@container flex items-center gap-3">
        <FilterLine className="gap-3">
          <Chips
            label={tr("Statut")}
            value={history.status}
            onChange={history.setStatus}
            choices={[
              ["all", tr("Tous")],
              ["completed", tr("Complétées")],
              ["cancelled", tr("Annulées")],
            ]}
          />
          <Chips
            label={tr("Origine")}
            value={history.origin}
            onChange={history.setOrigin}
            choices={[
              ["all", tr("Tout")],
              ["kiosk", tr("Borne")],
              ["manual", tr("Caisse")],
            ]}
          />
          <Link to="/sales?tab=unpaid" className={cn(chip, otherChip, "inline-flex items-center")}>
            {tr("Impayés")}
          </Link>
        </FilterLine>
        {/* Beside what passes sideways: it is there in one touch. */}
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
          className={cn(chip, "inline-flex items-center gap-2", isOpen || active > 0 ? chosenChip : otherChip)}
        >
          <SlidersHorizontal aria-hidden size={16} />
          {active > 0 ? (
            tr("Filtres ({{p0}})", { p0: active })
          ) : (
            <span className="@max-md:sr-only">{tr("Plus de filtres")}</span>
          )}
        </button>
      </div>
      {isOpen && <HistoryFiltersPanel filters={history.filters} onChange={history.setFilters} />}
    </>
  );
}

function Title({ orders, total }: Pick<HistoryOrders, "orders" | "total">) {
  const today = useTodayOrders("history:todayStats");
  // The page has what was done here a moment ago.
  const known = today && new Map([...today, ...orders].map((order) => [order.id, order]));
  const figures = known && todayFigures([...known.values()]);

  return (
    <div className="flex flex-wrap items-baseline gap-x-3 gap-y-0.5">
      <h1 className={ds.text.pageTitle}>{tr("Historique des commandes")}</h1>
      <p className="min-h-5 text-[13px] text-muted tabular-nums">
        {total !== undefined && trPlural(total, "{{n}} commande au total", "{{n}} commandes au total")}
      </p>
      <p className="flex flex-wrap gap-2 tabular-nums">
        <span className={cn(ds.badge.base, ds.badge.neutral)}>
          {tr("{{n}} cmd. aujourd'hui", { n: figures?.count ?? "?" })}
        </span>
        <span className={cn(ds.badge.base, ds.badge.success)}>
          {figures ? formatAmount(figures.collected) : "?"} {tr("encaissés auj.")}
        </span>
      </p>
    </div>
  );
}

/** All orders of the restaurant, found again, and collected or given back. */
export function HistoryPage() {
  useStore(keptBalancesStore);
  const history = useHistoryOrders();
  const { orders, isLoading } = history;
  const [chosen, select] = useState<Order>();
  // A wide window shows the latest order at once, until somebody chooses one, closes it or looks for another: beside
  // the result of a search it would be paid in the place of the one that was found.
  const [offer, setOffer] = useState<"none yet" | "shown" | "over">("none yet");
  const endOffer = () => setOffer("over");
  const [query] = useSearchParams();
  const askedId = query.get("order");

  // Somebody comes from a message about this order: it may be many sales ago.
  useEffect(() => {
    if (!askedId) return;
    let isLeft = false;
    fetchOrder(askedId).then(
      (order) => {
        if (isLeft) return;
        setOffer("over");
        select(order);
      },
      (error: unknown) => reportError("history:askedOrder", error),
    );

    return () => {
      isLeft = true;
    };
  }, [askedId]);
  const { list, distance, isRefreshing } = usePullToRefresh(history.refresh);

  if (offer !== "over" && history.isSearching) {
    if (offer === "shown") select(undefined);
    endOffer();
  } else if (offer === "none yet" && orders[0]) {
    const isShown = window.innerWidth >= WIDE_WINDOW_PX && !chosen && !askedId;
    if (isShown) select(orders[0]);
    setOffer(isShown ? "shown" : "over");
  }

  // A sale of an outage that arrives while it is looked at goes on under its real number, with all that can be done
  // with it.
  const arrivedId =
    chosen?.id.startsWith(OFFLINE_ORDER_PREFIX) && !orders.some(({ id }) => id === chosen.id) ? chosen.id : undefined;

  useEffect(() => {
    if (!arrivedId) return;

    const follow = async () => {
      const serverId = await lookupTempIdMapping(arrivedId);
      const arrived = orders.find(({ id }) => id === serverId);
      if (arrived) select((current) => (current?.id === arrivedId ? arrived : current));
    };

    follow().catch((error: unknown) => reportError("history:arrivedSale", error));
  }, [arrivedId, orders]);
  const selected = chosen && (orders.find(({ id }) => id === chosen.id) ?? chosen);

  const table = () => {
    if (history.isFirstLoad) return <PlaceholderRows count={8} />;
    if (history.hasFailed) return <ErrorRetry onRetry={history.reload} />;

    return (
      <div aria-busy={isLoading} className={cn("transition-opacity", isLoading && "opacity-60")}>
        <HistoryOrderTable
          orders={orders}
          isLastSeen={history.isLastSeen}
          selectedId={selected?.id}
          onSelect={(order) => {
            endOffer();
            select(order);
          }}
        />
      </div>
    );
  };

  return (
    <div className="flex h-full flex-col bg-background text-main">
      <Header history={history} />
      <div className="flex min-h-0 flex-1">
        <PageBody ref={list}>
          <PullToRefreshIndicator distance={distance} isRefreshing={isRefreshing} />
          <Title {...history} />
          <Filters history={history} />
          {history.isLastSeen && (
            <LastSeenOrders isLoading={isLoading} onRetry={history.reload}>
              {activeFilterCount(history.filters) > 0 && ` ${tr("« Plus de filtres » ne compte pas sans lui.")}`}
            </LastSeenOrders>
          )}
          {table()}
          <HistoryPager
            page={history.page}
            totalPages={history.totalPages}
            total={history.total}
            onOpen={history.openPage}
          />
        </PageBody>
        {selected && (
          // Whoever has begun something in it has chosen it.
          <div onClickCapture={endOffer} className="absolute inset-0 z-10 lg:static lg:z-auto">
            <HistoryOrderPanel
              order={selected}
              onClose={() => select((current) => (current?.id === selected.id ? undefined : current))}
              onChanged={history.reload}
              onShow={select}
            />
          </div>
        )}
      </div>
    </div>
  );
}
