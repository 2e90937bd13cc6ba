import { useState } from "react";
import { Link } from "react-router";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { toast } from "@/core/notify/notifStore";
import { usePermissions } from "@/core/permissions/usePermissions";
import { formatAmount, tr, trPlural } from "@/i18n";
import { ModuleSettingsLink, ToggleSwitch } from "@/ui/kit";
import { useTodayStats } from "../useTodayStats";

/** Paid orders go to the kitchen by themselves, or wait for somebody to start them. */
function AutoPreparation() {
  const isOn = useStore(businessStore, (state) => state.features.autoPreparation);
  const [isSaving, setSaving] = useState(false);

  const change = async (enabled: boolean) => {
    setSaving(true);

    try {
      await businessStore.getState().setAutoPreparation(enabled);
      toast(enabled ? tr("Auto preparation activee") : tr("Auto preparation desactivee"), "info");
    } catch {
      toast(tr("Auto preparation conservee sur cette caisse. Synchronisation serveur impossible."), "info");
    } finally {
      setSaving(false);
    }
  };

  return (
    <div className="flex items-center gap-3 text-sm">
      <p className="text-end leading-tight">
        <span className="block font-semibold">{tr("Auto prépa")}</span>
        <span className="block text-muted">{isOn ? tr("Actif") : tr("Manuel")}</span>
      </p>
      <ToggleSwitch
        checked={isOn}
        disabled={isSaving}
        onChange={(enabled) => void change(enabled)}
        label={tr("Auto préparation")}
      />
    </div>
  );
}

function Today() {
  const today = useTodayStats("dashboard:todayStats");

  return (
    <p className="text-sm text-muted tabular-nums max-sm:order-last max-sm:w-full">
      {tr("Aujourd'hui :")}{" "}
      <strong className="text-main">{today ? trPlural(today.orders, "{{n}} commande", "{{n}} commandes") : "?"}</strong>
      {" · "}
      <strong className="text-main">{today ? formatAmount(today.revenue) : "?"}</strong>
    </p>
  );
}

/** The orders of the day are the history's. */
const TodayForThoseWhoMay = () => usePermissions().can("view_history") && <Today />;

/** What today brought so far, and how the kitchen gets its orders. */
export const BoardHeader = () => (
  <header
    data-toasts="board"
    className="flex shrink-0 flex-wrap items-center gap-x-6 gap-y-1 border-b border-border bg-surface px-4 py-1.5 md:px-6"
  >
    <nav aria-label={tr("Ventes")} className="flex min-w-0 items-center gap-2 text-sm text-muted">
      <Link
        to="/sales"
        className="focus-halo hidden h-11 items-center sm:inline-flex rounded-sm font-semibold can-hover:text-main"
      >
        {tr("Ventes")}
      </Link>
      <span aria-hidden className="max-sm:hidden">
        /
      </span>
      <h1 aria-current="page" className="truncate text-base font-semibold text-main">
        {tr("Suivi des commandes")}
      </h1>
    </nav>
    <TodayForThoseWhoMay />
    <div className="ms-auto flex items-center gap-3">
      <AutoPreparation />
      <span className="max-sm:hidden">
        <ModuleSettingsLink section="ventes" />
      </span>
    </div>
  </header>
);
