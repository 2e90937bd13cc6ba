import type { PermissionKey } from "@/core/permissions/catalogue";
import { tr } from "@/i18n";

export type ModuleKey = "ventes" | "menu" | "clients" | "stats" | "equipes" | "reglages" | "borne" | "stock";

export interface ModuleEntry {
  key: ModuleKey;
  label: string;
  target: string;
  /** One of these rights is enough. None: whoever may open the page. */
  rights?: readonly PermissionKey[];
}

/** The back office, in the order of the launcher. Asked for when shown, so that it follows the language. */
export const modules = (): readonly ModuleEntry[] => [
  { key: "ventes", label: tr("Ventes"), target: "/sales", rights: ["view_history", "view_reports"] },
  { key: "menu", label: tr("Menu"), target: "/menu?section=overview", rights: ["manage_menu"] },
  { key: "clients", label: tr("Clients"), target: "/customers" },
  { key: "stats", label: tr("Statistiques"), target: "/stats" },
  { key: "equipes", label: tr("Équipes"), target: "/team" },
  {
    key: "reglages",
    label: tr("Réglages"),
    target: "/settings",
    rights: ["access_settings", "manage_printers", "manage_tpe"],
  },
  { key: "borne", label: tr("Borne"), target: "/kiosks" },
  { key: "stock", label: tr("Stock"), target: "/stock" },
];
