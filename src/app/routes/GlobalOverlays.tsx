import type { ReactNode } from "react";
import { useLocation } from "react-router";

const FULL_SCREEN_ROUTES: ReadonlySet<string> = new Set(["/display", "/queue"]);

/** Whether the window belongs to customers: it shows nothing that speaks to the staff, and does no work of the session. */
export const useIsCustomerScreen = (): boolean => FULL_SCREEN_ROUTES.has(useLocation().pathname);

export function GlobalOverlays({ children }: { children: ReactNode }) {
  return useIsCustomerScreen() ? null : children;
}
