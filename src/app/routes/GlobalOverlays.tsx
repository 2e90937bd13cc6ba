import type { ReactNode } from "react";
import { useLocation } from "react-router";

/** Their windows belong to customers: nothing there speaks to the staff. */
const FULL_SCREEN_ROUTES: ReadonlySet<string> = new Set(["/display", "/queue"]);

export const GlobalOverlays = ({ children }: { children: ReactNode }) =>
  FULL_SCREEN_ROUTES.has(useLocation().pathname) ? null : children;
