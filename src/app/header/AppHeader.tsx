import { LogOut, UsersRound } from "lucide-react";
import { useLocation, useNavigate } from "react-router";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { appIconUrl } from "@/core/product/product";
import { authStore } from "@/core/session/authStore";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { useNow } from "@/ui/date/useNow";
import { cn } from "@/ui/kit";
import { guardedNavigate } from "@/ui/unsaved";
import { BottomNav } from "./BottomNav";
import { CashButtons } from "./CashButtons";
import { ConnectionIndicator } from "./connection/ConnectionIndicator";
import { headerButton } from "./headerStyles";
import { LanguageSwitcher } from "./LanguageSwitcher";
import { isTablesSubPath } from "./navigation";
import { RefusedEdits } from "./connection/RefusedEdits";
import { SalesBacklog } from "./connection/SalesBacklog";
import { ServiceModeSwitch } from "./ServiceModeSwitch";
import { TerminalChip } from "./TerminalChip";
import { UpdateBadge } from "./UpdateBadge";

const twoDigits = (value: number) => String(value).padStart(2, "0");

function Clock() {
  const now = useNow(1000);
  // Written by hand: the browser's own way builds a formatter each second, which a slow tablet feels.
  const time = `${twoDigits(now.getHours())}:${twoDigits(now.getMinutes())}`;
  return <span className="hidden shrink-0 font-display text-lg font-semibold tabular-nums text-main lg:block">{time}</span>;
}

function Identity() {
  const name = useStore(authStore, (state) => state.user?.name);
  return (
    <div className="flex min-w-0 shrink-0 items-center gap-3">
      <img src={appIconUrl} alt="" title={name ?? undefined} draggable={false} width={38} height={38} className="hidden rounded-md sm:block" />
      <div className="hidden max-w-40 leading-tight xl:block">
        <p className="font-display text-sm font-bold tracking-wider text-main">VARNO</p>
        {name && <p className="truncate text-xs text-muted">{name}</p>}
      </div>
    </div>
  );
}

/** Hands the till over: the restaurant stays signed in, and the next person gives their code. */
const handOver = () => guardedNavigate(() => staffLockStore.getState().lock());

/** The top of every signed-in screen: who works here, how orders are taken, and what needs attention. */
export function AppHeader() {
  const { delivery, serviceTypes } = useStore(businessStore, (state) => state.features);
  const isTraining = useStore(trainingModeStore, (state) => state.isTraining);
  const showLanguageSwitcher = useStore(deviceSettingsStore, (state) => state.showLanguageSwitcher);
  const { pathname } = useLocation();
  const navigate = useNavigate();
  return (
    <>
      <header className="flex h-[calc(4rem+env(safe-area-inset-top,0px))] shrink-0 items-center gap-2 border-b border-border bg-surface px-2 pt-[env(safe-area-inset-top,0px)] md:px-3 lg:gap-3 lg:px-4">
        <Identity />
        <Clock />
        {isTraining && (
          <span className="flex shrink-0 items-center gap-1.5 rounded-md bg-warning-solid px-2.5 py-1 text-xs font-bold text-varno-green-900">
            <span aria-hidden className="size-2 animate-pulse rounded-full bg-varno-green-900" />
            {tr("FORMATION")}
          </span>
        )}
        {/* Never narrower than its buttons: the strip beside it gives way and scrolls. */}
        <div className="flex min-w-fit flex-1 justify-center">
          <ServiceModeSwitch
            hasDelivery={delivery}
            serviceTypes={serviceTypes}
            onChange={() => {
              if (!isTablesSubPath(pathname)) void navigate("/manual");
            }}
          />
        </div>
        <div className="scrollbar-none flex min-w-0 items-center overflow-x-auto py-1 sm:gap-1">
          {showLanguageSwitcher && <LanguageSwitcher />}
          <UpdateBadge />
          <TerminalChip />
          <SalesBacklog />
          <RefusedEdits />
          <CashButtons />
          {/* Whatever else the strip holds, that the server is away must be seen. */}
          <div className="sticky end-0 bg-surface">
            <ConnectionIndicator />
          </div>
        </div>
        <div className="flex shrink-0 items-center gap-1 border-s border-border ps-2">
          <button type="button" title={tr("Changer de compte")} onClick={handOver} className={cn(headerButton, "text-main can-hover:bg-surface-2 max-sm:hidden")}>
            <UsersRound aria-hidden size={18} />
            <span className="max-xl:sr-only">{tr("Changer de compte")}</span>
          </button>
          <button type="button" title={tr("Deconnexion")} aria-label={tr("Deconnexion")} onClick={handOver} className={cn(headerButton, "text-muted can-hover:bg-surface-2 can-hover:text-main")}>
            <LogOut aria-hidden size={18} className="rtl:-scale-x-100" />
          </button>
        </div>
      </header>
      <BottomNav />
    </>
  );
}
