import { useEffect, useRef } from "react";
import { Navigate, Route, Routes, useLocation, useNavigate } from "react-router";
import { useStore } from "zustand";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import { usePermissions } from "@/core/permissions/usePermissions";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { setAsideUnknownCharge, unknownChargeStore } from "@/payments/collect/card/chargeCard";
// The cart lives beside every page: it keeps its prices through a change of mode, and the customer's screen asks for
// it.
import "@/register/catalog/followPrices";
import "@/register/display/cartOnDisplay";
import { prefetchLazyParts } from "@/register/lazyParts";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { LazyDialog } from "@/ui/dialogs";
import { cn } from "@/ui/kit";
import type { LazyComponent } from "@/ui/page/lazyComponent";
import { LazyPage } from "@/ui/page/LazyPage";
import { PageBoundary } from "@/ui/page/PageBoundary";
import { usePageTitle } from "@/ui/page/usePageTitle";
import { OwnerCodeGate } from "../access/OwnerCodeGate";
import { AppHeader } from "../header/AppHeader";
import { showsBottomNav } from "../header/navigation";
import { startInBackground } from "../realtime/startInBackground";
import { useSocket } from "../realtime/useSocket";
import { CashOpeningGate, ZReminderGate } from "./CashGates";
import { useOfferedFeatures } from "./offeredFeatures";
import { FRAME_PARTS, mayOpen, pageAt, PAGES } from "./pages";
import { SkipLink } from "./SkipLink";
import { useBottomNavClearance } from "./useBottomNavClearance";

/** The page's code is not even asked for until the owner's code has been given. */
const GuardedLazyPage = ({ component }: { component: LazyComponent }) => (
  <OwnerCodeGate>
    <LazyPage component={component} />
  </OwnerCodeGate>
);

/** What lives exactly as long as somebody is signed in and the till is unlocked. */
function useStandingTasks() {
  useSocket();
  useEffect(() => startInBackground(({ startTableStatusSync }) => startTableStatusSync()), []);
  useEffect(() => prefetchLazyParts(), []);
  const userId = useStore(authStore, (state) => state.user?.id);
  useEffect(() => {
    if (userId) void permissionsStore.getState().load();
  }, [userId]);
}

/** The screen that everybody works in: the header, the cash reminders and the page of the current address. */
export function DashboardPage() {
  useStandingTasks();
  const { pathname } = useLocation();
  const navigate = useNavigate();
  const { can } = usePermissions();
  const features = useOfferedFeatures();
  const showTrackingTab = useStore(deviceSettingsStore, (state) => state.showTrackingTab);
  const board = showTrackingTab && features.kds ? FRAME_PARTS.orderBoard : null;
  const hasUnknownCharge = useStore(unknownChargeStore, (state) => state.charge !== null);
  const hasBottomNav = showsBottomNav(pathname, features.tables);
  const content = useRef<HTMLElement>(null);
  useBottomNavClearance(content, hasBottomNav, pathname);
  usePageTitle(pageAt(pathname)?.name() ?? tr("Suivi"));

  return (
    <div className="flex h-full flex-col overflow-hidden bg-background text-main">
      <SkipLink content={content} />
      <AppHeader />
      <CashOpeningGate />
      <ZReminderGate />
      {hasUnknownCharge && (
        <LazyDialog
          component={FRAME_PARTS.unknownCharge}
          title={tr("Résultat du paiement carte inconnu")}
          onClose={setAsideUnknownCharge}
        />
      )}
      <main
        ref={content}
        className={cn(
          "relative flex min-h-0 flex-1 flex-col overflow-hidden",
          hasBottomNav && "caisse-bottom-nav-scroll-padding",
        )}
      >
        <PageBoundary place={pathname} onSell={pathname === "/manual" ? undefined : () => void navigate("/manual")}>
          <Routes>
            <Route path="/" element={board ? <LazyPage component={board} /> : <Navigate to="/manual" replace />} />
            <Route path="/credit-notes" element={<Navigate to="/sales?tab=credits" replace />} />
            {PAGES.filter(({ feature }) => !feature || features[feature]).map((route) => {
              const { path, page, isGuarded } = route;
              if (!mayOpen(route, can))
                return <Route key={path} path={path} element={<LazyPage component={FRAME_PARTS.forbidden} />} />;
              // The key makes every guarded page decide for itself: a code given an hour ago must not open the next
              // one.
              const Page = isGuarded ? GuardedLazyPage : LazyPage;
              return <Route key={path} path={path} element={<Page key={path} component={page} />} />;
            })}
            {/* A link of yesterday, or a page that was switched off while somebody was there. */}
            <Route path="*" element={<Navigate to="/" replace />} />
          </Routes>
        </PageBoundary>
      </main>
    </div>
  );
}
