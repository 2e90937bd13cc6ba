import { ArrowLeftRight, Bell, Boxes, type LucideIcon, PackagePlus, Truck } from "lucide-react";
import { useState } from "react";
import { shownStock } from "@/back_office/shared/stock/records";
import { tr, trPlural } from "@/i18n";
import { HeadButton, ModuleHeader } from "@/ui/kit";
import { guardedNavigate } from "@/ui/unsaved";
import { AlertsTab } from "./alerts/AlertsTab";
import { alertsIn, countOpenAlerts } from "./alerts/stockAlerts";
import { MovementsTab } from "./movements/MovementsTab";
import { OverviewTab } from "./overview/OverviewTab";
import { StockEntryDialog } from "./StockEntryDialog";
import { STOCK_SECTIONS, type StockSection, useStockPlace } from "./stockPlace";
import { SuppliersTab } from "./suppliers/SuppliersTab";
import { useStock } from "./useStock";

const SECTIONS: Readonly<Record<StockSection, { label: () => string; icon: LucideIcon }>> = {
  overview: { label: () => tr("Vue d'ensemble"), icon: Boxes },
  movements: { label: () => tr("Mouvements"), icon: ArrowLeftRight },
  suppliers: { label: () => tr("Fournisseurs"), icon: Truck },
  alerts: { label: () => tr("Alertes"), icon: Bell },
};

/** What is left in the kitchen, how it came to that, and what to do about it. */
export function StockPage() {
  const { section, subTab, showSection, showSubTab } = useStockPlace();
  const [isEntering, setEntering] = useState(false);
  const [entryCount, setEntryCount] = useState(0);
  const stock = useStock(section);
  const { value } = stock;
  const total = value && value.products.length + value.entries.length;
  const alertCount = value ? countOpenAlerts(alertsIn(value)) : 0;
  const entryButton = (
    <HeadButton icon={PackagePlus} onClick={() => guardedNavigate(() => setEntering(true))}>
      {tr("Entrée de stock")}
    </HeadButton>
  );

  return (
    <div className="flex h-full flex-col bg-background text-main">
      <ModuleHeader
        title={tr("Stock")}
        note={total !== undefined && trPlural(total, "{{n}} produit au catalogue", "{{n}} produits au catalogue")}
        actions={section !== "overview" && entryButton}
        active={section}
        onChange={showSection}
        tabs={STOCK_SECTIONS.map((id) => {
          const { label, icon: Icon } = SECTIONS[id];
          const badge = id === "alerts" && alertCount > 0 && (
            <span className="min-w-5 rounded-full bg-error-solid px-1.5 text-center text-xs leading-5 text-white tabular-nums">
              {alertCount}
            </span>
          );

          return { id, label: label(), icon: <Icon aria-hidden size={16} />, badge };
        })}
      />
      <div key={section} className="flex min-h-0 flex-1 animate-rise-in">
        {section === "overview" && (
          <OverviewTab stock={stock} subTab={subTab} onSubTabChange={showSubTab} actions={entryButton} />
        )}
        {section === "movements" && (
          <MovementsTab subTab={subTab} onSubTabChange={showSubTab} entryCount={entryCount} />
        )}
        {section === "suppliers" && <SuppliersTab />}
        {section === "alerts" && <AlertsTab stock={stock} subTab={subTab} onSubTabChange={showSubTab} />}
      </div>
      {isEntering && (
        <StockEntryDialog
          onClose={() => setEntering(false)}
          onSaved={(id, counted) => {
            stock.updateProduct(id, shownStock(counted));
            setEntryCount((count) => count + 1);
          }}
        />
      )}
    </div>
  );
}
