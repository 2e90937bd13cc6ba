/*
 * Holds the registry of settings sections and decides which of them a person sees. The ids come
 * from the keys of SECTION_SCREENS, so screens, entries, search and addresses share one set of
 * names. settingsSections builds the entries in the current language, visibleSettingsSections
 * narrows them by feature and rights, and the result feeds the navigation and the choice of the
 * active section. The order matters beyond looks: useActiveSection falls back to the first visible
 * entry, and "caisse" stands first with no right required.
 */
import {
  Armchair,
  BarChart3,
  BookOpenText,
  Building2,
  Calculator,
  CalendarDays,
  ChefHat,
  CircleHelp,
  CreditCard,
  Gift,
  Globe,
  type LucideIcon,
  MonitorSmartphone,
  Plug,
  Printer,
  Radio,
  ReceiptText,
  Router,
  Store,
  Truck,
  UserCog,
  UsersRound,
  UserRound,
} from "lucide-react";
import type { BusinessFeatures } from "@/core/business/features";
import type { PermissionKey } from "@/core/permissions/catalogue";
import { MODULE_SETTINGS_RIGHTS } from "@/core/permissions/moduleSettings";
import type { Permissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import type { Tone } from "@/ui/settings";
import { SECTION_SCREENS } from "./sectionScreens";

/**
 * Derived from the screens, so a new section begins with a key there; a misspelt id in an entry, a
 * group or a keyword list then fails to compile. The reverse is not checked: a screen without an
 * entry compiles, but never becomes visible.
 */
export type SettingsSectionId = keyof typeof SECTION_SCREENS;

/**
 * Describes a section without its component, which is found in SECTION_SCREENS under the same id.
 */
export interface SettingsEntry {
  id: SettingsSectionId;
  /**
   * Already translated when the entry is built, so an entry kept across a change of language would
   * show the old text.
   */
  label: string;
  /**
   * Searched together with the label, so rewording it also changes which queries find the section.
   */
  description: string;
  icon: LucideIcon;
  /**
   * The colour that the sidebar hands to ToneIcon with the icon.
   */
  tone: Tone;
  /** One of these rights shows the section; none: everybody may see it. */
  rights: readonly PermissionKey[];
  /** Only in a restaurant with this feature. */
  feature?: "tables";
  /** The module whose default rules the section holds. */
  moduleRoute?: string;
}

/**
 * What remains after the five values that entry takes as separate arguments. Rights stay
 * mandatory, so a new section cannot forget to say who may see it, while feature and moduleRoute
 * may be left out.
 */
type Details = Omit<SettingsEntry, "id" | "label" | "description" | "icon" | "tone">;

/**
 * Spreading the details last overwrites nothing, because their type excludes the five named
 * fields.
 */
const entry = (
  id: SettingsSectionId,
  icon: LucideIcon,
  tone: Tone,
  details: Details,
  label: string,
  description: string,
): SettingsEntry => ({ id, icon, tone, label, description, ...details });

/**
 * An empty list means no restriction, not that nobody qualifies; visibleSettingsSections treats
 * that case apart.
 */
const everyone: readonly PermissionKey[] = [];

/** The sections in their fixed order. Asked for when shown, so that they follow the language. */
export const settingsSections = (): readonly SettingsEntry[] => [
  entry(
    "caisse",
    Store,
    "reglages",
    { rights: everyone },
    tr("Général"),
    tr("Les réglages de cet appareil : la caisse sur laquelle vous êtes."),
  ),
  entry(
    "appareils",
    Router,
    "ink",
    { rights: ["manage_devices"] },
    tr("Appareils"),
    tr("Tout le matériel de l’établissement et son état. Touchez un appareil pour le régler."),
  ),
  entry(
    "impression",
    Printer,
    "amber",
    { rights: ["manage_printers"] },
    tr("Tickets & impression"),
    tr("Ce qui s’imprime et sous quelle forme. Le même paramétrage s’applique à la caisse et à la borne."),
  ),
  entry(
    "zones",
    ChefHat,
    "coral",
    { rights: ["manage_printers"] },
    tr("Zones de préparation"),
    tr("Les endroits où l’on prépare les commandes. Chaque article part dans sa zone, sur son bon et sur son KDS."),
  ),
  entry(
    "suivi",
    Radio,
    "blue",
    { rights: ["manage_devices"] },
    tr("Suivi en direct"),
    tr("Ce que voient la cuisine (KDS) et vos clients en salle (CDS) pendant le service."),
  ),
  entry(
    "integrations",
    Plug,
    "ink",
    { rights: ["manage_integrations"] },
    tr("Tout"),
    tr(
      "Toutes les intégrations disponibles avec VARNO. Touchez un service pour le connecter, ou une catégorie pour la régler.",
    ),
  ),
  entry("paiement", CreditCard, "blue", { rights: ["manage_tpe"] }, tr("Paiement"), tr("TPE et terminal")),
  entry(
    "comptabilite",
    Calculator,
    "reglages",
    { rights: ["fiscal_exports"] },
    tr("Comptabilité"),
    tr("Exports FEC et ventes"),
  ),
  entry(
    "livraison",
    Truck,
    "amber",
    { rights: ["manage_delivery"] },
    tr("Livraison"),
    tr("Uber Eats, Deliveroo, Just Eat…"),
  ),
  entry(
    "menu",
    BookOpenText,
    "amber",
    { rights: MODULE_SETTINGS_RIGHTS.menu, moduleRoute: "/menu" },
    tr("Menu"),
    tr(
      "Les valeurs par défaut et les règles de votre carte. Les articles, catégories, personnalisations et menus se gèrent dans le module.",
    ),
  ),
  entry(
    "ventes",
    ReceiptText,
    "ventes",
    { rights: MODULE_SETTINGS_RIGHTS.ventes, moduleRoute: "/sales" },
    tr("Ventes"),
    tr("Comment les commandes sont prises, encaissées et clôturées, à la caisse comme à la borne."),
  ),
  entry(
    "fidelite",
    UserRound,
    "clients",
    { rights: MODULE_SETTINGS_RIGHTS.fidelite, moduleRoute: "/customers" },
    tr("Clients"),
    tr(
      "Le fichier clients et le programme de fidélité (type, règles, expiration, borne) se gèrent dans le module, onglet Fidélité. Ici, ce qui touche le ticket.",
    ),
  ),
  entry(
    "groupes",
    Gift,
    "clients",
    { rights: ["manage_customer_groups"] },
    tr("Groupes clients"),
    tr("Police, VTC... remises"),
  ),
  entry(
    "tables",
    Armchair,
    "stock",
    { rights: ["edit_floor_plan"], feature: "tables", moduleRoute: "/tables" },
    tr("Tables & QR"),
    tr("Plan, QR codes"),
  ),
  entry(
    "statistiques",
    BarChart3,
    "stats",
    { rights: MODULE_SETTINGS_RIGHTS.statistiques, moduleRoute: "/stats" },
    tr("Statistiques"),
    tr(
      "Ventes, tickets X et Z, résultats de fidélité et analyse de la clientèle se consultent dans le module. Ici, les envois automatiques.",
    ),
  ),
  entry(
    "borne",
    MonitorSmartphone,
    "borne",
    { rights: MODULE_SETTINGS_RIGHTS.borne, moduleRoute: "/kiosks" },
    tr("Borne"),
    tr(
      "Le marketing, la mise en pause et les paiements des bornes se pilotent dans le module. Ici, seulement les règles de fond.",
    ),
  ),
  entry(
    "equipe",
    UsersRound,
    "equipes",
    { rights: MODULE_SETTINGS_RIGHTS.equipe, moduleRoute: "/team" },
    tr("Équipes"),
    tr("Les rôles et les droits. Les employés eux-mêmes se gèrent dans le module."),
  ),
  entry(
    "systeme",
    UserCog,
    "reglages",
    { rights: everyone },
    tr("Compte & application"),
    tr("Diagnostic, mentions légales et actions"),
  ),
  entry(
    "aide",
    CircleHelp,
    "reglages",
    { rights: everyone },
    tr("Aide & à propos"),
    tr("Centre d'aide, version, mentions"),
  ),
  entry("langue", Globe, "reglages", { rights: everyone }, tr("Langue"), tr("Langue de l'interface")),
  entry(
    "reservation",
    CalendarDays,
    "coral",
    { rights: ["manage_reservations"] },
    tr("Réservation"),
    tr("Les réservations arrivent dans VARNO et préparent la salle."),
  ),
  entry(
    "etablissement",
    Building2,
    "ink",
    { rights: ["access_settings"] },
    tr("Établissement & compte"),
    tr("Identité et coordonnées"),
  ),
];

/**
 * Typed as a set of plain strings so that it can be asked about any text, such as a value taken
 * from an address.
 */
export const SETTINGS_SECTION_IDS: ReadonlySet<string> = new Set(Object.keys(SECTION_SCREENS));

/**
 * Narrows the section parameter of an address, which is null when missing. "langue" passes and
 * "nulle-part" does not. It says only that the section exists, not that this person may open it:
 * useActiveSection still looks the id up among the visible entries.
 */
export const isSettingsSectionId = (text: string | null): text is SettingsSectionId =>
  text !== null && SETTINGS_SECTION_IDS.has(text);

/** What the person may see, in the order of the registry. */
export const visibleSettingsSections = (
  sections: readonly SettingsEntry[],
  can: Permissions["can"],
  features: Pick<BusinessFeatures, "tables">,
): SettingsEntry[] =>
  sections.filter(({ rights, feature }) => {
    // Comes before the rights, so a missing feature hides the section even from someone who holds
    // them: without tables in the restaurant, edit_floor_plan does not bring up "Tables & QR".
    if (feature && !features[feature]) return false;
    // One right out of the list is enough. The check for an empty list is needed because some() is
    // false on an empty array, which would hide the open sections; with it, a person refused every
    // right still sees caisse, systeme, aide and langue.
    return rights.length === 0 || rights.some(can);
  });
