import { CalendarDays, type LucideIcon, Monitor, MonitorOff, Tag } from "lucide-react";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { usePermissions } from "@/core/permissions/usePermissions";
import { formatMoney, tr, trPlural } from "@/i18n";
import { useTodayStats } from "@/orders/useTodayStats";
import { Panel } from "@/ui/kit";
import { guardedNavigate } from "@/ui/unsaved";
import { canOpen } from "../layout/pages";
import { CustomerDisplayModeDialog } from "./CustomerDisplayModeDialog";
import { modules } from "./modules";
import { ModuleTile } from "./ModuleTile";
import { useCustomerScreenShortcut } from "./useCustomerScreenShortcut";

function Today() {
  const today = useTodayStats("more:todayStats");

  return (
    <p className="mt-1 text-base text-muted">
      {tr("Aujourd'hui :")}{" "}
      <strong className="font-semibold tabular-nums text-main">
        {today ? trPlural(today.orders, "{{n}} commande", "{{n}} commandes") : "?"}
      </strong>
      {" · "}
      <strong className="font-semibold tabular-nums text-main">{today ? formatMoney(today.revenue) : "?"}</strong>
    </p>
  );
}

function Shortcut({ icon: Icon, label, onClick }: { icon: LucideIcon; label: string; onClick: () => void }) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="focus-halo flex h-12 items-center gap-2.5 rounded-md border border-border bg-surface px-4 text-sm font-semibold text-main transition-colors can-hover:bg-surface-2 active:bg-surface-2"
    >
      <Icon aria-hidden size={18} className="text-muted" />
      {label}
    </button>
  );
}

/** The way into the back office. Only what the person may use, and what opens, is there. */
export function MorePage() {
  const navigate = useNavigate();
  const { can } = usePermissions();
  const features = useStore(businessStore, (state) => state.features);
  const screen = useCustomerScreenShortcut();
  const offered = modules().filter(
    ({ target, rights }) => canOpen(target, features, can) && (!rights || rights.some(can)),
  );

  return (
    <div className="h-full overflow-y-auto bg-background">
      <div className="mx-auto flex w-full max-w-2xl flex-col gap-6 px-4 py-8 md:px-6">
        <header>
          <h1 className="font-display text-3xl font-bold text-main">{tr("Modules")}</h1>
          {can("view_history") && <Today />}
        </header>
        {offered.length > 0 && (
          <Panel className="grid grid-cols-2 gap-2 md:grid-cols-4">
            {offered.map(({ key, label, target }) => (
              <ModuleTile
                key={key}
                moduleKey={key}
                label={label}
                onClick={() => guardedNavigate(() => void navigate(target))}
              />
            ))}
          </Panel>
        )}
        <div role="group" aria-label={tr("Raccourcis")} className="flex flex-wrap gap-2">
          <Shortcut
            icon={screen.isOpen ? MonitorOff : Monitor}
            label={screen.isOpen ? tr("Fermer l’écran client") : tr("Écran client")}
            onClick={() => void screen.toggle()}
          />
          {canOpen("/reservations", features) && (
            <Shortcut icon={CalendarDays} label={tr("Réservations")} onClick={() => void navigate("/reservations")} />
          )}
          {canOpen("/menu", features) && can("manage_offers") && (
            <Shortcut
              icon={Tag}
              label={tr("Promotions")}
              onClick={() => void navigate("/menu?section=customizations&tab=offers")}
            />
          )}
        </div>
      </div>
      {screen.showModes && (
        <CustomerDisplayModeDialog
          current={screen.mode}
          onChoose={(mode) => void screen.open(mode)}
          onClose={() => screen.setShowModes(false)}
        />
      )}
    </div>
  );
}
