import { createRoot } from "react-dom/client";
import { isRecord } from "@/core/lib/json";
import { i18n } from "@/i18n";
import { ErrorBoundary } from "@/ui/page/ErrorBoundary";
import type { LazyComponent } from "@/ui/page/lazyComponent";
import { LazyPage } from "@/ui/page/LazyPage";
import { LoadingScreen } from "@/ui/page/LoadingScreen";
import { FRAME_PARTS } from "../layout/pages";

/** What the till says on this screen too: its language, its money, its look and who it belongs to. */
const FOLLOWED_KEYS: ReadonlySet<string | null> = new Set([
  "caisse-language",
  "caisse-currency",
  "caisse-theme",
  "caisse-brand-theme",
  "caisse_api_url",
  "caisse_restaurant_info",
  "caisse_display_options",
  "caisse_show_product_images",
  "caisse_catalog_layout",
]);

const RETRY_MS = 3000;

/** Nobody stands behind this screen to press "try again". */
async function loadUntilThere(page: LazyComponent): Promise<void> {
  if (await page.load()) return;
  setTimeout(() => void loadUntilThere(page), RETRY_MS);
}

const restaurantOf = (user: string | null): unknown => {
  try {
    const value: unknown = JSON.parse(user ?? "null");
    return isRecord(value) ? value.restaurantId : undefined;
  } catch {
    return undefined;
  }
};

const isFollowed = ({ key, oldValue, newValue }: StorageEvent): boolean =>
  FOLLOWED_KEYS.has(key) || (key === "caisse_user" && restaurantOf(oldValue) !== restaurantOf(newValue));

/**
 * The customer's screen in a window of its own. It starts none of the till's work: no session, no queues, no
 * heartbeat. What it shows comes from the till, so that starting again costs it nothing.
 */
export async function startCustomerDisplay(): Promise<void> {
  const page = FRAME_PARTS.customerDisplay;
  // On its way while the texts are.
  void loadUntilThere(page);
  const reload = () => globalThis.location.reload();
  let pending: ReturnType<typeof setTimeout> | undefined;
  globalThis.addEventListener("storage", (event) => {
    if (!isFollowed(event)) return;
    // A sign-in writes several of them in a row.
    clearTimeout(pending);
    pending = setTimeout(reload, 300);
  });
  // At any other address this window is a till, and needs a till's start.
  globalThis.addEventListener("hashchange", reload);
  // Better in French than not at all.
  await i18n.ready().catch(() => undefined);
  const root = document.getElementById("root");
  if (!root) return;

  createRoot(root).render(
    <ErrorBoundary>
      <LazyPage component={page} fallback={<LoadingScreen fullScreen />} />
    </ErrorBoundary>,
  );
}
