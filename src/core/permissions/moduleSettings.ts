import type { PermissionKey } from "./catalogue";

/** One of these rights opens the settings of a module. */
export const MODULE_SETTINGS_RIGHTS = {
  menu: ["manage_menu"],
  ventes: ["access_settings"],
  fidelite: ["manage_loyalty"],
  statistiques: ["view_reports"],
  borne: ["manage_kiosk"],
  equipe: ["manage_roles", "manage_employees"],
} as const satisfies Record<string, readonly PermissionKey[]>;
