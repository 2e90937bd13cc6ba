import { CircleCheck, SearchX } from "lucide-react";
import { useState } from "react";
import { Link } from "react-router";
import { textFinder } from "@/core/lib/text";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { AdminEmptyState, AdminToolbar, PageBody, SearchInput } from "@/ui/kit";
import { guardedNavigate } from "@/ui/unsaved";
import { type OpenedStock, StockPanel } from "../StockPanel";
import type { StockSubTab } from "../stockPlace";
import { StockWhenLoaded } from "../StockWhenLoaded";
import { SubTabs } from "../SubTabs";
import type { Stock } from "../useStock";
import { AlertCard } from "./AlertCard";
import { alertsIn } from "./stockAlerts";
import { useReplenish } from "./useReplenish";

interface AlertsTabProps {
  stock: Stock;
  subTab: StockSubTab;
  onSubTabChange: (subTab: StockSubTab) => void;
}

const SHOWN = { all: undefined, articles: "product", items: "item" } as const;

/** What has run out, what will soon, and what to order. */
export function AlertsTab({ stock, subTab, onSubTabChange }: AlertsTabProps) {
  const [search, setSearch] = useState("");
  const [opened, setOpened] = useState<OpenedStock>();
  const { busyId, replenishAlert, dialog } = useReplenish(stock);
  const { can } = usePermissions();

  return (
    <div className="relative flex min-h-0 min-w-0 flex-1">
      <PageBody>
        <SubTabs active={subTab} onChange={onSubTabChange} />
        <StockWhenLoaded stock={stock}>
          {(lists) => {
            const alerts = alertsIn(lists);
            const ofTab = alerts.filter(({ entityType }) => !SHOWN[subTab] || entityType === SHOWN[subTab]);
            // With the last alert the search field goes too: nobody could clear what stands in it.
            const wanted = alerts.length > 0 ? search.trim() : "";
            const isFound = textFinder(wanted);
            const shown = ofTab.filter(({ name }) => isFound(name));

            return (
              <>
                {alerts.length > 0 && (
                  <AdminToolbar>
                    <SearchInput
                      value={search}
                      onChange={setSearch}
                      onClear={() => setSearch("")}
                      placeholder={tr("Rechercher une alerte...")}
                      containerClassName="flex-1"
                    />
                  </AdminToolbar>
                )}
                {ofTab.length === 0 && wanted === "" && (
                  <AdminEmptyState
                    icon={<CircleCheck size={32} />}
                    title={tr("Aucune alerte")}
                    description={tr("Tous les produits et items suivis sont au-dessus de leur seuil d'alerte.")}
                  />
                )}
                {shown.length === 0 && wanted !== "" && (
                  <AdminEmptyState
                    icon={<SearchX size={32} />}
                    title={tr("Aucun resultat")}
                    description={tr("Modifie la recherche pour elargir les resultats.")}
                  />
                )}
                <ul className="grid gap-3 xl:grid-cols-2">
                  {shown.map((alert) => (
                    <AlertCard
                      key={`${alert.entityType}:${alert.id}:${alert.kind}`}
                      alert={alert}
                      isBusy={busyId === alert.id}
                      onOpen={() => guardedNavigate(() => setOpened(alert))}
                      onReplenish={() => void replenishAlert(alert)}
                    />
                  ))}
                </ul>
              </>
            );
          }}
        </StockWhenLoaded>
        <p className="flex flex-wrap items-center gap-x-2 text-sm text-muted">
          {tr("Le seuil « stock bas » se règle par produit dans Menu › fiche produit › Stock.")}
          {can("manage_menu") && (
            <Link
              to="/menu"
              className="focus-halo inline-flex min-h-11 items-center rounded-sm font-semibold text-action-text underline-offset-4 can-hover:underline"
            >
              {tr("Ouvrir le Menu ›")}
            </Link>
          )}
        </p>
      </PageBody>
      <StockPanel stock={stock} opened={opened} onClose={() => setOpened(undefined)} />
      {dialog}
    </div>
  );
}
