const MAIN_NAV_PATHS = ["/", "/manual", "/history", "/more"];

const MODULE_PATHS = [
  "/menu",
  "/settings",
  "/stats",
  "/customers",
  "/cash-reports",
  "/stock",
  "/reservations",
  "/credit-notes",
  "/sales",
  "/team",
  "/help",
  "/about",
];

export const isModulePath = (path: string): boolean =>
  MODULE_PATHS.some((module) => path === module || path.startsWith(`${module}/`));

export const isTablesSubPath = (path: string): boolean => path.startsWith("/tables/");

/** Where the navigation bar is offered. The kiosks page has the whole height for itself. */
export function showsBottomNav(path: string, hasTables: boolean): boolean {
  if (path === "/tables" || isTablesSubPath(path)) return hasTables;
  return MAIN_NAV_PATHS.includes(path) || isModulePath(path);
}
