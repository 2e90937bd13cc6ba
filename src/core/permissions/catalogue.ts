import { tr } from "@/i18n";

/** Who works at a till. `ADMIN` is the owner. */
export type UserRole = "ADMIN" | "MANAGER" | "CASHIER" | "SUPER_ADMIN";

/** Every right that a role or a member can hold, in the order in which the team screens show them. */
const CATALOGUE = [
  {
    id: "sales",
    label: "Vente et encaissement",
    rights: {
      process_payment: ["Encaisser", "everyone"],
      apply_discount: ["Appliquer une remise", "everyone"],
      offer_item: ["Offrir un article", "everyone"],
      open_item: ["Article libre (prix saisi)", "everyone"],
      defer_payment: ["Mettre en impayé / payer plus tard", "everyone"],
      void_item: ["Annuler un article envoyé", "everyone"],
      cancel_order: ["Annuler une commande", "everyone"],
      edit_order: ["Modifier une commande payée", "managers"],
      refund: ["Rembourser", "managers"],
      issue_credit_note: ["Créer un avoir", "managers"],
      reprint_receipt: ["Réimprimer un ticket", "everyone"],
    },
  },
  {
    id: "tables",
    label: "Tables",
    rights: {
      manage_tables: ["Gérer les tables (transférer, fusionner)", "everyone"],
      edit_floor_plan: ["Modifier le plan de salle", "everyone"],
    },
  },
  {
    id: "cash",
    label: "Caisse",
    rights: {
      open_drawer: ["Ouvrir le tiroir-caisse", "everyone"],
      cash_movements: ["Entrées et sorties d’espèces", "everyone"],
      close_cash_session: ["Clôturer la caisse (ticket Z)", "managers"],
      view_reports: ["Rapports X / Z", "managers"],
      fiscal_exports: ["Exports fiscaux (FEC, archives)", "managers"],
    },
  },
  {
    id: "menu",
    label: "Carte et stock",
    rights: {
      manage_menu: ["Gérer le menu (articles, options, formules)", "managers"],
      manage_offers: ["Offres, codes promo, ventes additionnelles", "managers"],
      manage_stock: ["Gérer le stock", "managers"],
    },
  },
  {
    id: "customers",
    label: "Clients",
    rights: {
      view_customers: ["Voir les clients", "everyone"],
      manage_customers: ["Créer et modifier les clients", "everyone"],
      manage_customer_privacy: ["Données personnelles clients (export, suppression)", "managers"],
      manage_loyalty: ["Programme de fidélité", "managers"],
      manage_customer_groups: ["Groupes clients", "managers"],
      manage_reservations: ["Réservations", "everyone"],
      marketing_campaigns: ["Campagnes e-mail / SMS", "managers"],
    },
  },
  {
    id: "tracking",
    label: "Suivi",
    rights: {
      access_stats: ["Voir les statistiques", "managers"],
      view_history: ["Historique des commandes", "everyone"],
      view_activity_log: ["Journal d’activité", "managers"],
    },
  },
  {
    id: "team",
    label: "Équipe",
    rights: {
      manage_employees: ["Gérer les employés", "managers"],
      manage_roles: ["Gérer les rôles et droits", "owner"],
    },
  },
  {
    id: "settings",
    label: "Réglages et appareils",
    rights: {
      access_settings: ["Accéder aux réglages", "managers"],
      manage_printers: ["Imprimantes et impression", "managers"],
      manage_tpe: ["Terminal de paiement (TPE)", "managers"],
      manage_devices: ["Appareils et bornes", "managers"],
      manage_kiosk: ["Apparence de la borne", "managers"],
      manage_delivery: ["Livraison (zones, livreurs)", "managers"],
      manage_integrations: ["Intégrations et clés API", "owner"],
    },
  },
] as const;

type Rights = { [G in (typeof CATALOGUE)[number] as G["id"]]: keyof G["rights"] };
export type PermissionKey = Rights[keyof Rights];

type GivenTo = "everyone" | "managers" | "owner";

const RIGHTS = new Map<PermissionKey, { label: string; givenTo: GivenTo }>(
  CATALOGUE.flatMap((group) =>
    Object.entries(group.rights).map(
      ([key, [label, givenTo]]) => [key as PermissionKey, { label, givenTo: givenTo as GivenTo }] as const,
    ),
  ),
);

export const PERMISSION_KEYS: readonly PermissionKey[] = [...RIGHTS.keys()];

const isPermissionKey = (value: unknown): value is PermissionKey => RIGHTS.has(value as PermissionKey);

/**
 * The groups as the team screens show them. Labels are read at the moment of display, so that they follow the language.
 */
export const PERMISSION_GROUPS: ReadonlyArray<{
  readonly id: string;
  readonly label: string;
  readonly permissions: readonly PermissionKey[];
}> = CATALOGUE.map((group) => ({
  id: group.id,
  get label() {
    return tr(group.label);
  },
  permissions: Object.keys(group.rights) as PermissionKey[],
}));

export const permissionLabel = (key: PermissionKey): string => tr(RIGHTS.get(key)?.label ?? key);

/** What a role may do in a restaurant that never changed its grid. The owner has no list: everything is allowed. */
export const DEFAULT_ROLE_PERMISSIONS: Readonly<Record<"MANAGER" | "CASHIER", readonly PermissionKey[]>> = {
  MANAGER: PERMISSION_KEYS.filter((key) => RIGHTS.get(key)?.givenTo !== "owner"),
  CASHIER: PERMISSION_KEYS.filter((key) => RIGHTS.get(key)?.givenTo === "everyone"),
};

export const isOwnerRole = (role?: string | null): boolean => role === "ADMIN" || role === "SUPER_ADMIN";

const RANKS: Readonly<Record<UserRole, number>> = { CASHIER: 0, MANAGER: 1, ADMIN: 2, SUPER_ADMIN: 2 };

/** Nobody changes anything of a role above their own, or of those who have one. */
export const isRoleAbove = (role: UserRole, own: UserRole | undefined): boolean =>
  RANKS[role] > RANKS[own ?? "CASHIER"];

export const isManagerRole = (role?: string | null): boolean => isOwnerRole(role) || role === "MANAGER";

export const roleHasPermission = (role: string | null | undefined, key: PermissionKey): boolean =>
  isOwnerRole(role) || DEFAULT_ROLE_PERMISSIONS[role === "MANAGER" ? "MANAGER" : "CASHIER"].includes(key);

/** Keeps what the catalogue knows: a right that this till has never heard of can never be granted on it. */
export const sanitizePermissionList = (value: unknown): PermissionKey[] =>
  Array.isArray(value) ? value.filter(isPermissionKey) : [];
