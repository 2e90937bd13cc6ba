import { createRoot } from "react-dom/client";
import { i18n, tr } from "@/i18n";
import { StoppedScreen } from "@/ui/page/ErrorBoundary";

/** This page is older than what the device keeps. It cannot read it, and leaves it alone for a page that can. */
export async function showOutdated(): Promise<void> {
  // Better in French than not at all.
  await i18n.ready().catch(() => undefined);
  const root = document.getElementById("root");
  if (!root) return;
  createRoot(root).render(
    <StoppedScreen
      title={tr("Cette page est trop ancienne")}
      text={tr(
        "Cette caisse a déjà travaillé avec une version plus récente : ses ventes et ses tables y sont gardées. Recharge la page dès que le réseau est là, ou installe la dernière version.",
      )}
    />,
  );
}
