import { Download, Plus } from "lucide-react";
import { type ReactNode, useState } from "react";
import { saveOrShareFile } from "@/core/platform/saveOrShareFile";
import { useCustomerApiClient, useCustomerNotify } from "@/customers/client/customerApiClient";
import { exportCustomersCsv } from "@/customers/customerService";
import { customerTranslate } from "@/customers/i18n";
import type { Customer } from "@/customers/records";
import { ACQUISITION_SOURCE_FILTERS } from "@/customers/vocabulary";
import { cn, ds, EmptyState, ErrorRetry, FilterLine, HeadButton, PageBody, SearchInput } from "@/ui/kit";
import { loadFailureText } from "@/ui/page/loadFailureText";
import { useLoaded } from "@/ui/page/useLoaded";
import { useMediaQuery } from "@/ui/page/useMediaQuery";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { getLoyaltySettings } from "../program/loyaltySettings";
import { usePrivacy } from "../usePrivacy";
import { CustomerQuickPanel } from "./CustomerQuickPanel";
import { CustomerRow, rowGrid, wideCell } from "./CustomerRow";
import { CustomerSegmentTabs } from "./CustomerSegmentTabs";
import { CustomersPager } from "./CustomersPager";
import { NewCustomerDialog } from "./NewCustomerDialog";
import { countSegments, customerSegment, type CustomerSegment } from "./segments";
import { type SourceFilter, useCustomersPage } from "./useCustomersPage";

export interface CustomersListProps {
  onOpenCustomer: (id: string) => void;
  canManageCustomerPrivacy: boolean;
  restaurantId?: string | undefined;
  /** The page has a head of its own; a customer shows beside the list where there is room. */
  inlinePanel?: boolean;
  initialSearch?: string;
  onOpenStats?: () => void;
}

/** Everybody who is known by name. */
export function CustomersList({
  onOpenCustomer,
  canManageCustomerPrivacy,
  restaurantId,
  inlinePanel = false,
  initialSearch = "",
  onOpenStats,
}: CustomersListProps) {
  const client = useCustomerApiClient();
  const list = useCustomersPage(initialSearch);
  const hasRoom = useMediaQuery("(min-width: 1024px)");
  const isDocked = inlinePanel && hasRoom;
  const [segment, setSegment] = useState<CustomerSegment>("all");
  /** Undefined until somebody chose: the first customer then shows by itself. Null once the panel was closed. */
  const [chosen, setChosen] = useState<Customer | null>();
  const [isCreating, setCreating] = useState(false);
  const privacy = usePrivacy(() => {
    setChosen(null);
    list.restart();
  });
  // Without the program's rules balances show as points.
  const cashback = useLoaded("cashback", async () => {
    const { enabled, mode, eurosPer100 } = await getLoyaltySettings(client);
    return enabled && mode === "POINTS" ? eurosPer100 : null;
  });

  const { value: found, error, isLoading, reload } = list.customers;
  const shown = found?.customers.filter((customer) => segment === "all" || customerSegment(customer) === segment) ?? [];
  const [first] = shown;
  // Kept from then on: a later search must not move the panel to somebody else.
  if (isDocked && chosen === undefined && first) setChosen(first);
  const selected = chosen ? (found?.customers.find(({ id }) => id === chosen.id) ?? chosen) : null;

  const search = (
    <SearchInput
      value={list.search}
      onChange={list.setSearch}
      onClear={() => list.setSearch("")}
      placeholder={customerTranslate("Nom, téléphone, email…")}
      containerClassName="min-w-0 flex-1"
    />
  );
  const actions = (
    <>
      {canManageCustomerPrivacy && <CsvExportButton />}
      <HeadButton icon={Plus} variant="action" onClick={() => setCreating(true)}>
        {inlinePanel || hasRoom ? customerTranslate("Nouveau client") : customerTranslate("Nouveau")}
      </HeadButton>
    </>
  );

  const results = () => {
    if (error)
      return (
        <ErrorRetry
          message={loadFailureText(error, customerTranslate("Impossible de charger les clients"))}
          onRetry={reload}
          isRetrying={isLoading}
        />
      );
    if (!found) return <PlaceholderRows count={5} />;
    if (shown.length === 0)
      return (
        <EmptyState
          title={list.search ? customerTranslate("Aucun client trouve") : customerTranslate("Aucun client enregistre")}
        />
      );

    return (
      <div
        aria-busy={isLoading}
        className={cn("rounded-lg border border-border bg-surface transition-opacity", isLoading && "opacity-60")}
      >
        <div
          aria-hidden
          className="hidden items-center border-b border-border py-2 pe-6.5 text-xs font-semibold text-muted @2xl:flex"
        >
          <div className={cn(rowGrid, "ps-3")}>
            <span className="col-span-2">{customerTranslate("Client")}</span>
            <span className={wideCell}>{customerTranslate("Téléphone")}</span>
            <span className="text-end">{customerTranslate("Cmds")}</span>
            <span className="text-end">{customerTranslate("Dépensé")}</span>
            <span className="text-end">{customerTranslate("Cagnotte")}</span>
          </div>
          {canManageCustomerPrivacy && <span className="w-22 shrink-0" />}
        </div>
        <ul className="divide-y divide-border">
          {shown.map((customer) => (
            <CustomerRow
              key={customer.id}
              customer={customer}
              isSelected={customer.id === selected?.id}
              eurosPer100={cashback.isLoading ? undefined : (cashback.value ?? null)}
              canManagePrivacy={canManageCustomerPrivacy}
              isExporting={privacy.exporting !== null}
              onSelect={() => setChosen(customer)}
              onExport={() => privacy.exportData(customer)}
              onAnonymize={() => privacy.anonymize(customer)}
            />
          ))}
        </ul>
      </div>
    );
  };

  return (
    <div className="flex h-full min-h-0">
      <PageBody className="@container">
        <ListHead
          isCompact={inlinePanel}
          total={found?.total}
          search={search}
          actions={actions}
          onOpenStats={onOpenStats}
        />
        <FilterLine>
          <select
            aria-label={customerTranslate("Origine des clients")}
            value={list.source}
            onChange={({ target }) => list.setSource(target.value as SourceFilter)}
            className={ds.select}
          >
            {ACQUISITION_SOURCE_FILTERS.map(({ id, label }) => (
              <option key={id} value={id}>
                {label()}
              </option>
            ))}
          </select>
          <CustomerSegmentTabs
            value={segment}
            onChange={setSegment}
            counts={found?.totalPages === 1 ? countSegments(found.customers) : undefined}
          />
        </FilterLine>
        {results()}
        {found && !error && found.totalPages > 1 && (
          <CustomersPager total={found.total} page={list.page} totalPages={found.totalPages} onChange={list.setPage} />
        )}
      </PageBody>
      {selected && (
        <CustomerQuickPanel
          customer={selected}
          restaurantId={restaurantId}
          inline={isDocked}
          onClose={() => setChosen(null)}
          onOpenFullRecord={() => onOpenCustomer(selected.id)}
        />
      )}
      {isCreating && (
        <NewCustomerDialog
          onClose={() => setCreating(false)}
          onCreated={() => {
            setCreating(false);
            list.restart();
          }}
        />
      )}
      {privacy.dialog}
    </div>
  );
}

interface ListHeadProps {
  isCompact: boolean;
  total: number | undefined;
  search: ReactNode;
  actions: ReactNode;
  onOpenStats?: (() => void) | undefined;
}

function ListHead({ isCompact, total, search, actions, onOpenStats }: ListHeadProps) {
  if (!isCompact) {
    return (
      <>
        <div className="flex flex-wrap items-center gap-3">
          <h1 className={cn(ds.text.pageTitle, "flex-1")}>
            {customerTranslate("Clients")} {total !== undefined && <span className={ds.badge.base}>{total}</span>}
          </h1>
          {actions}
        </div>
        <div className="flex">{search}</div>
      </>
    );
  }

  return (
    <>
      <div className="flex items-center gap-2">
        {search}
        {actions}
      </div>
      <div className="-my-1.5 flex flex-wrap items-center justify-between gap-x-4">
        <h2 className={ds.text.sectionTitle}>
          {total === undefined ? customerTranslate("Clients") : customerTranslate("Clients ({{p0}})", { p0: total })}
        </h2>
        {onOpenStats && (
          <button
            type="button"
            onClick={onOpenStats}
            className="focus-halo min-h-11 rounded-md text-sm font-semibold text-action-text"
          >
            {customerTranslate("Analyse détaillée dans Statistiques ›")}
          </button>
        )}
      </div>
    </>
  );
}

function CsvExportButton() {
  const client = useCustomerApiClient();
  const notify = useCustomerNotify();
  const [isExporting, setExporting] = useState(false);

  const exportAll = async () => {
    setExporting(true);

    try {
      await saveOrShareFile(`clients-${new Date().toISOString().slice(0, 10)}.csv`, await exportCustomersCsv(client));
      notify(customerTranslate("Export CSV telecharge"), "success");
    } catch {
      notify(customerTranslate("Erreur export CSV"), "error");
    } finally {
      setExporting(false);
    }
  };

  return (
    <HeadButton icon={Download} variant="secondary" disabled={isExporting} onClick={() => void exportAll()}>
      {isExporting ? customerTranslate("Export...") : customerTranslate("Exporter CSV")}
    </HeadButton>
  );
}
