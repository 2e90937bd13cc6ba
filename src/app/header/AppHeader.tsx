import { GraduationCap, LogOut, UsersRound } from "lucide-react";
import { useLocation } from "react-router";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { twoDigits } from "@/core/lib/text";
import { appIconUrl } from "@/core/product/product";
import { authStore } from "@/core/session/authStore";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { trainingModeStore } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { useNow } from "@/ui/date/useNow";
import { cn } from "@/ui/kit";
import { LazyPart } from "@/ui/page/LazyPart";
import { guardedNavigate } from "@/ui/unsaved";
import { FRAME_PARTS } from "../layout/pages";
import { BottomNav } from "./BottomNav";
import { CashButtons } from "./CashButtons";
import { ConnectionIndicator } from "./connection/ConnectionIndicator";
import { SalesBacklog } from "./connection/SalesBacklog";
import { headerButton, noNames, noWords } from "./headerStyles";
import { LanguageSwitcher } from "./LanguageSwitcher";
import { isTablesSubPath } from "./navigation";
import { ServiceModeSwitch } from "./ServiceModeSwitch";
import { TerminalChip } from "./TerminalChip";
import { UpdateBadge } from "./UpdateBadge";
import { useOpenPage } from "./useOpenPage";
import { useTightHeader } from "./useTightHeader";

function Clock() {
  const now = useNow("server", 1000);
  // Written by hand: the browser's own way builds a formatter each second, which a slow tablet feels.
  const time = `${twoDigits(now.getHours())}:${twoDigits(now.getMinutes())}`;

  return (
    <span className="hidden shrink-0 font-display text-lg font-semibold tabular-nums text-main lg:block">{time}</span>
  );
}

function Identity() {
  const name = useStore(authStore, (state) => state.user?.name);

  return (
    <div className="hidden min-w-0 shrink-0 items-center gap-3 sm:flex">
      <img
        src={appIconUrl}
        alt=""
        title={name ?? undefined}
        draggable={false}
        width={38}
        height={38}
        className="rounded-md"
      />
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
  const openPage = useOpenPage();
  const { header, strip } = useTightHeader();

  return (
    <>
      <header
        ref={header}
        className="group/header relative flex h-[calc(4rem+env(safe-area-inset-top,0px))] shrink-0 items-center gap-1.5 border-b border-border bg-surface px-2 pt-[env(safe-area-inset-top,0px)] sm:gap-2 md:px-3 lg:gap-3 lg:px-4 sideways:h-13"
      >
        <Identity />
        <Clock />
        {isTraining && (
          <span
            title={tr("FORMATION")}
            className="flex h-7 shrink-0 items-center gap-1.5 rounded-md bg-warning-solid px-2 text-xs font-bold text-varno-green-900 max-sm:hidden"
          >
            <GraduationCap aria-hidden size={16} className="animate-pulse" />
            <span className={noWords}>{tr("FORMATION")}</span>
          </span>
        )}
        {/* In the middle of the free space on a quiet day, and in an outage still under the finger of who chooses by heart:
            what there is to say then takes the room behind it first. Never narrower than its buttons: the strip beside
            it gives way and scrolls. */}
        <div className="flex min-w-min flex-1">
          <div className="w-(--free) shrink-0 [--free:calc(50vw-29rem)] group-data-[tight~=notes]/header:w-0 group-data-[tight~=notes]/header:shrink group-data-[tight~=notes]/header:basis-(--free) xl:[--free:calc(50vw-38.5rem)]" />
          <ServiceModeSwitch
            hasDelivery={delivery}
            serviceTypes={serviceTypes}
            onChange={() => {
              if (!isTablesSubPath(pathname)) openPage("/manual");
            }}
          />
        </div>
        {/* Beside what scrolls: it must always be seen. */}
        <LazyPart component={FRAME_PARTS.toSeeTo} />
        {/* Written against the reading direction, it starts scrolled to its end: there are the cash buttons. */}
        <div
          ref={strip}
          data-strip
          className="scrollbar-none min-w-0 overflow-x-auto py-1 [direction:rtl] data-scrolls:mask-l-from-[calc(100%-1rem)] rtl:[direction:ltr] rtl:data-scrolls:mask-l-from-100% rtl:data-scrolls:mask-r-from-[calc(100%-1rem)]"
        >
          <div className="flex w-max items-center [direction:ltr] sm:gap-1 rtl:[direction:rtl]">
            {showLanguageSwitcher && <LanguageSwitcher />}
            <UpdateBadge />
            <TerminalChip />
            <SalesBacklog />
            <CashButtons />
          </div>
        </div>
        {/* Beside what scrolls: that the server is away must always be seen. */}
        <ConnectionIndicator />
        <div className="flex shrink-0 items-center gap-1 border-border sm:border-s sm:ps-2">
          <button
            type="button"
            title={tr("Changer de compte")}
            onClick={handOver}
            className={cn(headerButton, "text-main can-hover:bg-surface-2 max-sm:hidden")}
          >
            <UsersRound aria-hidden size={18} />
            <span className={cn("max-xl:sr-only", noNames)}>{tr("Changer de compte")}</span>
          </button>
          <button
            type="button"
            title={tr("Deconnexion")}
            aria-label={tr("Deconnexion")}
            onClick={handOver}
            className={cn(headerButton, "text-muted can-hover:bg-surface-2 can-hover:text-main")}
          >
            <LogOut aria-hidden size={18} className="rtl:-scale-x-100" />
          </button>
        </div>
      </header>
      {/* On a phone the header has no room for the word, and a sign without one tells nobody that no sale is real. */}
      {isTraining && (
        <p className="flex h-6 shrink-0 items-center justify-center gap-1.5 bg-warning-solid text-xs font-bold text-varno-green-900 sm:hidden">
          <GraduationCap aria-hidden size={16} />
          {tr("FORMATION")}
        </p>
      )}
      <BottomNav />
    </>
  );
}
