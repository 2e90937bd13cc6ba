import { type ReactNode, useEffect, useState } from "react";
import { HashRouter, Navigate, Route, Routes } from "react-router";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { initNativeUi } from "@/core/platform/nativeUi";
import { authStore, hasSession } from "@/core/session/authStore";
import {
  acceptDecimalComma,
  keepScansOut,
  replaceTypedOver,
  usePopupFieldEditor,
  VirtualKeyboard,
} from "@/ui/keyboard";
import { ErrorBoundary } from "@/ui/page/ErrorBoundary";
import type { LazyComponent } from "@/ui/page/lazyComponent";
import { LazyPage } from "@/ui/page/LazyPage";
import { LazyPart } from "@/ui/page/LazyPart";
import { LoadingScreen } from "@/ui/page/LoadingScreen";
import { ToastContainer } from "@/ui/toasts";
import { canOpen, FRAME_PARTS } from "../layout/pages";
import { LoginPage } from "../signin/LoginPage";
import { GlobalOverlays } from "./GlobalOverlays";
import { KeyboardToggleButton } from "./KeyboardToggleButton";
import { appUpdates, signedIn, unsavedQuestion } from "./screens";
import { useGuardedBack } from "./useGuardedBack";

const CustomerScreen = ({ component }: { component: LazyComponent }) => (
  <LazyPage component={component} fallback={<LoadingScreen fullScreen />} />
);

const canOpenLink = (link: string) => canOpen(link, businessStore.getState().features);

/** Everything that a session brings is fetched while the person types their password. */
function SignIn() {
  useEffect(() => {
    void signedIn.load();
    void FRAME_PARTS.staffLock.load();
  }, []);
  return <LoginPage />;
}

function Root() {
  const isSignedIn = useStore(authStore, hasSession);
  const [wasSignedIn] = useState(isSignedIn);
  const fieldEditor: ReactNode = usePopupFieldEditor();
  useEffect(() => void initNativeUi(), []);
  useEffect(acceptDecimalComma, []);
  useEffect(keepScansOut, []);
  useEffect(replaceTypedOver, []);
  useGuardedBack();

  return (
    <>
      <ErrorBoundary>
        <Routes>
          <Route path="/display" element={<CustomerScreen component={FRAME_PARTS.customerDisplay} />} />
          <Route path="/queue" element={<CustomerScreen component={FRAME_PARTS.queueDisplay} />} />
          <Route path="/login" element={isSignedIn ? <Navigate to="/" replace /> : <SignIn />} />
          <Route
            path="/*"
            element={
              isSignedIn ? (
                <LazyPage
                  component={signedIn}
                  props={{ checksUser: wasSignedIn }}
                  fallback={<LoadingScreen fullScreen />}
                />
              ) : (
                <Navigate to="/login" replace />
              )
            }
          />
        </Routes>
      </ErrorBoundary>
      <GlobalOverlays>
        {isSignedIn && <LazyPart component={appUpdates} />}
        {isSignedIn && <LazyPart component={FRAME_PARTS.printerReminder} />}
        {isSignedIn && <LazyPart component={FRAME_PARTS.assistantLauncher} />}
        <ToastContainer canOpen={canOpenLink} />
        {isSignedIn && <LazyPart component={unsavedQuestion} />}
        {fieldEditor}
        <VirtualKeyboard />
        <KeyboardToggleButton />
      </GlobalOverlays>
    </>
  );
}

/**
 * The root of the interface. Screens are addressed by the hash: the same files serve a web view, a shell and a browser.
 */
export const AppRoutes = () => (
  <HashRouter>
    <Root />
  </HashRouter>
);
