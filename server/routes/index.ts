import type { RouteFamily } from "../kernel/api";
import { healthRoutes } from "./health";

/** Every family of endpoints. A new one is a file beside this one and a line here. */
export const ROUTES: readonly RouteFamily[] = [healthRoutes];
