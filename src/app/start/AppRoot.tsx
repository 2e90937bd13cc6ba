import { useEffect, useSyncExternalStore } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { storage } from "@/core/lib/storage";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { i18n } from "@/i18n";
import { AppRoutes } from "../routes/AppRoutes";

async function rememberShellServer() {
  try {
    const url = await getDesktopShell()?.backend?.getUrl();
    if (url) storage.set("caisse_api_url", url);
  } catch {
    // The till goes on with the address it knows.
  }
}

/**
 * The whole interface, built again when the language or the currency changes: texts and amounts are read as it draws.
 */
export function AppRoot() {
  const language = useSyncExternalStore(i18n.onLanguageChanged, () => i18n.language);
  const currency = useStore(businessStore, (state) => state.currency);
  useEffect(() => void rememberShellServer(), []);
  return <AppRoutes key={`${language}-${currency}`} />;
}
