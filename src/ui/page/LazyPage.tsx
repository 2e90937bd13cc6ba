import { type ReactNode, useState } from "react";
import { tr } from "@/i18n";
import { topDialog } from "../dialogs/topDialog";
import { ErrorRetry } from "../kit/ErrorRetry";
import { POSButton } from "../kit/POSButton";
import { mayLeave } from "../unsaved/unsavedChangesStore";
import type { LazyComponent } from "./lazyComponent";
import { LoadingScreen } from "./LoadingScreen";
import { useLazyComponent } from "./useLazyComponent";

interface LazyPageProps<Props> {
  component: LazyComponent<Props>;
  /** Shown until the code is there. */
  fallback?: ReactNode;
  /** Handed on to the page. */
  props?: Props;
}

/** Asked for here alone: the sign-in screen does without the queue of offline sales that comes with it. */
const isServerThere = () =>
  import("@/core/connection/connectionStore").then(
    ({ probeServerReachable }) => probeServerReachable(),
    () => false,
  );

/** A page whose code is fetched on first use. A failure stays in the page's own place, with a way to try again. */
export function LazyPage<Props extends object>({ component, fallback, props }: LazyPageProps<Props>) {
  const [hasRetried, setRetried] = useState(false);
  const { component: Page, failed } = useLazyComponent(component);
  if (Page) return <Page {...(props ?? ({} as Props))} />;
  if (!failed) return fallback ?? <LoadingScreen />;

  const retry = async () => {
    const isLoaded = await component.load();
    setRetried(true);
    // Something may be typed in a dialog: there it takes the button below.
    if (isLoaded || !mayLeave() || topDialog() || !(await isServerThere())) return;
    // Firefox never asks again for a file that did not come, until the page is loaded anew.
    globalThis.location.reload();
  };

  return (
    <div className="flex size-full min-h-60 flex-1 flex-col items-center justify-center gap-3 bg-background p-6">
      <ErrorRetry
        message={tr(
          "Cette page n'a pas pu être chargée. Le reste de la caisse fonctionne : réessayez quand le réseau est revenu.",
        )}
        onRetry={() => void retry()}
      />
      {hasRetried && (
        // After an update the server no longer has the files that this window asks for.
        <POSButton variant="ghost" onClick={() => globalThis.location.reload()}>
          {tr("Recharger")}
        </POSButton>
      )}
    </div>
  );
}
