import { ClipboardList, History, LayoutGrid, ShoppingCart, Utensils } from "lucide-react";
import { useLocation } from "react-router";
import { useStore } from "zustand";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { tableStore } from "@/tables/store/tableStore";
import { isKeyboardShown, virtualKeyboardStore } from "@/ui/keyboard";
import { floatingPlaceStore } from "@/ui/page/floatingPlace";
import { LazyPart } from "@/ui/page/LazyPart";
import { usePageMark } from "@/ui/page/usePageMark";
import { guardedNavigate } from "@/ui/unsaved";
import { useOfferedFeatures } from "../layout/offeredFeatures";
import { canOpen, FRAME_PARTS } from "../layout/pages";
import { BottomNavButton } from "./BottomNavButton";
import { isModulePath, showsBottomNav } from "./navigation";
import { useOpenPage } from "./useOpenPage";

const countRequestedBills = (sessions: Readonly<Record<string, { billRequestedAt?: string }>>) =>
  Object.values(sessions).filter(({ billRequestedAt }) => billRequestedAt).length;

/** The way between the screens that are used all day; everything else is behind "Plus". */
export function BottomNav() {
  const { pathname } = useLocation();
  const openPage = useOpenPage();
  const features = useOfferedFeatures();
  const showTrackingTab = useStore(deviceSettingsStore, (state) => state.showTrackingTab);
  const isTyping = useStore(virtualKeyboardStore, isKeyboardShown);
  const requestedBills = useStore(tableStore, (state) => countRequestedBills(state.sessions));
  // Beside a column that a page keeps for itself, and beside the round buttons there.
  const column = useStore(floatingPlaceStore, ({ places }) => places[0]?.end ?? "0px");
  const isCovered = useStore(floatingPlaceStore, ({ places }) => places[0]?.coversNavigation ?? false);
  const isShown = !isTyping && !isCovered && showsBottomNav(pathname, features.tables);
  usePageMark("bottom-nav", isShown);
  if (!isShown) return null;

  const open = (path: string) => () => guardedNavigate(() => openPage(path));
  const offers = (path: string) => canOpen(path, features);

  return (
    <nav
      aria-label={tr("Navigation principale")}
      className="caisse-bottom-nav fixed start-0 end-(--page-end) bottom-(--bottom-nav-gap) z-20 mx-auto flex h-(--bottom-nav-height) w-[min(calc(100vw-var(--page-end)-1.5rem),var(--bottom-nav-width))] gap-1 rounded-xl border border-border bg-surface p-1.5 shadow-float sideways:p-0.5"
      style={
        {
          "--page-end": `calc(${column} + min(var(--floating-width), max(${column}, var(--bottom-nav-aside, 0px))))`,
          "--bottom-nav-width": features.tables ? "31.25rem" : "25rem",
        } as React.CSSProperties
      }
    >
      {offers("/manual") && (
        <BottomNavButton
          icon={ShoppingCart}
          label={tr("Caisse")}
          isActive={pathname === "/manual"}
          onClick={open("/manual")}
        />
      )}
      {showTrackingTab && features.kds && (
        <BottomNavButton
          icon={ClipboardList}
          label={tr("Suivi")}
          isActive={pathname === "/"}
          marks={<LazyPart component={FRAME_PARTS.trackingMarks} />}
          onClick={open("/")}
        />
      )}
      {offers("/tables") && (
        <BottomNavButton
          icon={Utensils}
          label={tr("Tables")}
          isActive={pathname.startsWith("/tables")}
          badge={requestedBills}
          onClick={open("/tables")}
        />
      )}
      {offers("/history") && (
        <BottomNavButton
          icon={History}
          label={tr("Historique")}
          isActive={pathname === "/history"}
          onClick={open("/history")}
        />
      )}
      <BottomNavButton
        icon={LayoutGrid}
        label={tr("Plus")}
        isActive={pathname === "/more" || isModulePath(pathname)}
        onClick={open("/more")}
      />
    </nav>
  );
}
