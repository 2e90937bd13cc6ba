import type { PermissionKey } from "@/core/permissions/catalogue";
import { tr } from "@/i18n";

export type ModuleKey = "ventes" | "menu" | "clients" | "stats" | "equipes" | "reglages" | "borne" | "stock";

export interface ModuleEntry {
  key: ModuleKey;
  /** Read when shown, so that it follows the language. */
  readonly label: string;
  target: string;
  /** One of these rights is enough. */
  rights: readonly PermissionKey[];
}

/** The back office, in the order of the launcher. */
export const MODULES: readonly ModuleEntry[] = [
  {
    key: "ventes",
    get label() {
      return tr("Ventes");
    },
    target: "/sales",
    rights: ["view_history", "view_reports"],
  },
  {
    key: "menu",
    get label() {
      return tr("Menu");
    },
    target: "/menu?section=overview",
    rights: ["manage_menu"],
  },
  {
    key: "clients",
    get label() {
      return tr("Clients");
    },
    target: "/customers",
    rights: ["view_customers"],
  },
  {
    key: "stats",
    get label() {
      return tr("Statistiques");
    },
    target: "/stats",
    rights: ["access_stats"],
  },
  {
    key: "equipes",
    get label() {
      return tr("Équipes");
    },
    target: "/team",
    rights: ["manage_employees", "manage_roles"],
  },
  {
    key: "reglages",
    get label() {
      return tr("Réglages");
    },
    target: "/settings",
    rights: ["access_settings", "manage_printers", "manage_tpe"],
  },
  {
    key: "borne",
    get label() {
      return tr("Borne");
    },
    target: "/kiosks",
    rights: ["manage_kiosk", "manage_devices"],
  },
  {
    key: "stock",
    get label() {
      return tr("Stock");
    },
    target: "/stock",
    rights: ["manage_stock"],
  },
];
