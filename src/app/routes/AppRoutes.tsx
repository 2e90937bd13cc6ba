import { type ReactNode, useEffect } from "react";
import { HashRouter, Navigate, Route, Routes } from "react-router";
import { useStore } from "zustand";
import { initNativeUi } from "@/core/platform/nativeUi";
import { authStore } from "@/core/session/authStore";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { usePopupFieldEditor, VirtualKeyboard } from "@/ui/keyboard";
import { ErrorBoundary } from "@/ui/page/ErrorBoundary";
import { LazyPage } from "@/ui/page/LazyPage";
import { type LazyComponent, lazyComponent } from "@/ui/page/lazyComponent";
import { LoadingScreen } from "@/ui/page/LoadingScreen";
import { ToastContainer } from "@/ui/toasts";
import { UnsavedChangesDialog } from "@/ui/unsaved";
import { FRAME_PARTS } from "../layout/pages";
import { UnbuiltPage } from "../layout/UnbuiltPage";
import { LoginPage } from "../signin/LoginPage";
import { StaffLockScreen } from "../staff/StaffLockScreen";
import { AppUpdateOverlay } from "../updates/AppUpdateOverlay";
import { GlobalOverlays, useIsCustomerScreen } from "./GlobalOverlays";
import { KeyboardToggleButton } from "./KeyboardToggleButton";
import { RestaurantConfigGate } from "./RestaurantConfigGate";
import { SessionTasks } from "./SessionTasks";

const dashboard = lazyComponent(() => import("../layout/DashboardPage").then((module) => module.DashboardPage));

const FullScreenPage = ({ component }: { component: LazyComponent | null }) =>
  component ? <LazyPage component={component} fallback={<LoadingScreen fullScreen />} /> : <UnbuiltPage />;

function SignedIn() {
  const isLocked = useStore(staffLockStore, (state) => state.locked);
  // Fetched while the person types the code, so that the till is there at its last digit.
  useEffect(() => void dashboard.load(), []);
  if (isLocked) return <StaffLockScreen />;
  return (
    <RestaurantConfigGate>
      <FullScreenPage component={dashboard} />
    </RestaurantConfigGate>
  );
}

function Root() {
  const hasToken = useStore(authStore, (state) => state.token !== null);
  const isCustomerScreen = useIsCustomerScreen();
  const fieldEditor: ReactNode = usePopupFieldEditor();
  useEffect(() => void initNativeUi(), []);
  return (
    <>
      {!isCustomerScreen && <SessionTasks />}
      <ErrorBoundary>
        <Routes>
          <Route path="/display" element={<FullScreenPage component={FRAME_PARTS.customerDisplay} />} />
          <Route path="/queue" element={<FullScreenPage component={FRAME_PARTS.queueDisplay} />} />
          <Route path="/login" element={hasToken ? <Navigate to="/" replace /> : <LoginPage />} />
          <Route path="/*" element={hasToken ? <SignedIn /> : <Navigate to="/login" replace />} />
        </Routes>
      </ErrorBoundary>
      <GlobalOverlays>
        <AppUpdateOverlay />
        <ToastContainer />
        <UnsavedChangesDialog />
        {fieldEditor}
        <VirtualKeyboard />
        <KeyboardToggleButton />
      </GlobalOverlays>
    </>
  );
}

/** The root of the interface. Screens are addressed by the hash: the same files serve a web view, a shell and a browser. */
export const AppRoutes = () => (
  <HashRouter>
    <Root />
  </HashRouter>
);
