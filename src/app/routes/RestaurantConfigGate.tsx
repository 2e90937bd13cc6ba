import { type ReactNode, useEffect } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { ErrorRetry, POSButton } from "@/ui/kit";
import { LoadingScreen } from "@/ui/page/LoadingScreen";
import { brandThemeStore } from "@/ui/theme";

/** Nothing of the restaurant is shown before it is known what the restaurant offers. */
export function RestaurantConfigGate({ children }: { children: ReactNode }) {
  const isLoaded = useStore(businessStore, (state) => state.isLoaded);
  const isLoading = useStore(businessStore, (state) => state.isLoading);
  const loadError = useStore(businessStore, (state) => state.loadError);
  useEffect(() => void brandThemeStore.getState().load(), []);
  if (isLoaded) return children;
  if (!loadError) return <LoadingScreen fullScreen label={tr("Chargement de la configuration du restaurant")} />;

  return (
    <main className="flex min-h-dvh flex-col items-center justify-center gap-3 bg-background p-6">
      <ErrorRetry
        message={loadError}
        isRetrying={isLoading}
        onRetry={() => void businessStore.getState().loadConfig()}
      />
      <POSButton variant="ghost" onClick={() => authStore.getState().logout()}>
        {tr("Changer de compte")}
      </POSButton>
    </main>
  );
}
