import { tr } from "@/i18n";
import type { PermissionKey } from "./catalogue";

const GROUPS = {
  sales: {
    label: "Vente et encaissement",
    rights: {
      process_payment: "Encaisser",
      apply_discount: "Appliquer une remise",
      offer_item: "Offrir un article",
      open_item: "Article libre (prix saisi)",
      defer_payment: "Mettre en impayé / payer plus tard",
      void_item: "Annuler un article envoyé",
      cancel_order: "Annuler une commande",
      edit_order: "Modifier une commande payée",
      refund: "Rembourser",
      issue_credit_note: "Créer un avoir",
      reprint_receipt: "Réimprimer un ticket",
    },
  },
  tables: {
    label: "Tables",
    rights: {
      manage_tables: "Gérer les tables (transférer, fusionner)",
      edit_floor_plan: "Modifier le plan de salle",
    },
  },
  cash: {
    label: "Caisse",
    rights: {
      open_drawer: "Ouvrir le tiroir-caisse",
      cash_movements: "Entrées et sorties d’espèces",
      close_cash_session: "Clôturer la caisse (ticket Z)",
      view_reports: "Rapports X / Z",
      fiscal_exports: "Exports fiscaux (FEC, archives)",
    },
  },
  menu: {
    label: "Carte et stock",
    rights: {
      manage_menu: "Gérer le menu (articles, options, formules)",
      manage_offers: "Offres, codes promo, ventes additionnelles",
      manage_stock: "Gérer le stock",
    },
  },
  customers: {
    label: "Clients",
    rights: {
      view_customers: "Voir les clients",
      manage_customers: "Créer et modifier les clients",
      manage_customer_privacy: "Données personnelles clients (export, suppression)",
      manage_loyalty: "Programme de fidélité",
      manage_customer_groups: "Groupes clients",
      manage_reservations: "Réservations",
      marketing_campaigns: "Campagnes e-mail / SMS",
    },
  },
  tracking: {
    label: "Suivi",
    rights: {
      access_stats: "Voir les statistiques",
      view_history: "Historique des commandes",
      view_activity_log: "Journal d’activité",
    },
  },
  team: {
    label: "Équipe",
    rights: {
      manage_employees: "Gérer les employés",
      manage_roles: "Gérer les rôles et droits",
    },
  },
  settings: {
    label: "Réglages et appareils",
    rights: {
      access_settings: "Accéder aux réglages",
      manage_printers: "Imprimantes et impression",
      manage_tpe: "Terminal de paiement (TPE)",
      manage_devices: "Appareils et bornes",
      manage_kiosk: "Apparence de la borne",
      manage_delivery: "Livraison (zones, livreurs)",
      manage_integrations: "Intégrations et clés API",
    },
  },
} as const;

const LABELS: Readonly<Record<PermissionKey, string>> = {
  ...GROUPS.sales.rights,
  ...GROUPS.tables.rights,
  ...GROUPS.cash.rights,
  ...GROUPS.menu.rights,
  ...GROUPS.customers.rights,
  ...GROUPS.tracking.rights,
  ...GROUPS.team.rights,
  ...GROUPS.settings.rights,
};

/**
 * The groups as the team screens show them. Labels are read at the moment of display, so that they follow the language.
 */
export const PERMISSION_GROUPS: ReadonlyArray<{
  readonly id: string;
  readonly label: string;
  readonly permissions: readonly PermissionKey[];
}> = Object.entries(GROUPS).map(([id, { label, rights }]) => ({
  id,
  get label() {
    return tr(label);
  },
  permissions: Object.keys(rights) as PermissionKey[],
}));

export const permissionLabel = (key: PermissionKey): string => tr(LABELS[key]);
