import type { BusinessFeatures, ServiceType } from "@/core/business/features";
import { tr } from "@/i18n";
import type { CashDrawerMode } from "./deviceSettings";
import type { DisplayOptions, PaymentMethodToggles } from "./tillPreferences";

/** A switch of the settings screens. */
export interface SettingOption<Key> {
  key: Key;
  label: string;
  description: string;
}

/** The texts are read when a screen draws: the language may have changed since this module loaded. */
const option = <const Key>(key: Key, label: () => string, description: () => string): SettingOption<Key> => ({
  key,
  get label() {
    return label();
  },
  get description() {
    return description();
  },
});

export const PAYMENT_METHOD_SWITCHES: ReadonlyArray<SettingOption<keyof PaymentMethodToggles>> = [
  option(
    "card",
    () => tr("Carte bancaire"),
    () => tr("Terminal intégré et terminal externe."),
  ),
  option(
    "cash",
    () => tr("Espèces"),
    () => tr("Ouvre le tiroir-caisse et calcule le rendu."),
  ),
  option(
    "mealVoucher",
    () => tr("Titres-restaurant"),
    () => tr("Encaissement par titres, seul ou en paiement mixte."),
  ),
  option(
    "creditNote",
    () => tr("Avoirs"),
    () => tr("Bouton « Avoir » dans le panier."),
  ),
];

export const TILE_DISPLAY_OPTIONS: ReadonlyArray<SettingOption<keyof DisplayOptions>> = [
  option(
    "productInfoButton",
    () => tr("Bouton information (i)"),
    () => tr("Ouvre la fiche du produit depuis la tuile."),
  ),
  option(
    "allergenBadge",
    () => tr("Pictogramme allergènes"),
    () => tr("Un triangle signale les produits contenant des allergènes."),
  ),
  option(
    "optionsLabel",
    () => tr("Mention « Options »"),
    () => tr("Indique les produits qui proposent des choix."),
  ),
];

export const CART_DISPLAY_OPTIONS: ReadonlyArray<SettingOption<keyof DisplayOptions>> = [
  option(
    "cartImages",
    () => tr("Photos dans le panier"),
    () => tr("Miniature du produit devant chaque ligne."),
  ),
  option(
    "cartOptions",
    () => tr("Options sous chaque ligne"),
    () => tr("Détail des choix (taille, sauce…) sous le nom."),
  ),
];

export const SERVICE_TYPE_OPTIONS: ReadonlyArray<SettingOption<ServiceType>> = [
  option(
    "dine_in",
    () => tr("Sur place"),
    () => tr("Commandes servies dans le restaurant."),
  ),
  option(
    "takeaway",
    () => tr("À emporter"),
    () => tr("Commandes à retirer."),
  ),
  option(
    "counter",
    () => tr("Comptoir"),
    () => tr("Vente directe : propose Sur place et À emporter."),
  ),
  option(
    "delivery",
    () => tr("Livraison"),
    () => tr("Commandes livrées (nécessite le module Plateformes de livraison)."),
  ),
];

export const FEATURE_OPTIONS: ReadonlyArray<SettingOption<keyof BusinessFeatures>> = [
  option(
    "splitBill",
    () => tr("Partage de l'addition"),
    () => tr("Permet de diviser le paiement entre plusieurs clients."),
  ),
  option(
    "combos",
    () => tr("Formules"),
    () => tr("Menus avec étapes de choix."),
  ),
  option(
    "upsell",
    () => tr("Suggestions de vente"),
    () => tr("Propose des produits complémentaires à l'ajout au panier."),
  ),
  option(
    "customerDisplay",
    () => tr("Écran client"),
    () =>
      tr("Total, panier et fidélité affichés côté client. Pour les écrans du restaurant : la caisse ne change pas."),
  ),
  option(
    "reservations",
    () => tr("Réservations"),
    () => tr("Gestion des réservations de table."),
  ),
];

export const MODULE_OPTIONS: ReadonlyArray<SettingOption<keyof BusinessFeatures>> = [
  option(
    "tables",
    () => tr("Tables"),
    () => tr("Plan de salle, QR table, addition."),
  ),
  option(
    "queue",
    () => tr("File client"),
    () => tr("Numéros prêts et rappel client. Pour les écrans de retrait : la caisse ne change pas."),
  ),
  option(
    "kds",
    () => tr("Cuisine (KDS)"),
    () => tr("Écrans cuisine et préparation."),
  ),
  option(
    "kiosk",
    () => tr("Bornes"),
    () => tr("Commande en libre-service. Pour les bornes : la caisse ne change pas."),
  ),
  option(
    "delivery",
    () => tr("Plateformes de livraison"),
    () => tr("Uber Eats, Deliveroo et autres plateformes."),
  ),
];

export const DRAWER_MODE_LABELS = (): Readonly<Record<CashDrawerMode, string>> => ({
  printer: tr("Via l'imprimante"),
  independent: tr("Indépendant"),
  disabled: tr("Désactivé"),
});

/** For how many months a credit note holds; 0 is for ever. */
export const CREDIT_NOTE_VALIDITY_OPTIONS = (): ReadonlyArray<{ months: number; label: string }> => [
  { months: 0, label: tr("Sans limite") },
  { months: 6, label: tr("6 mois") },
  { months: 12, label: tr("1 an") },
  { months: 24, label: tr("2 ans") },
];

/** The list with one service type switched; null when it would be left empty. */
export function toggleServiceType(types: readonly string[], key: ServiceType): string[] | null {
  if (types.includes(key)) {
    const left = types.filter((type) => type !== key);
    return left.length > 0 ? left : null;
  }

  return SERVICE_TYPE_OPTIONS.map((service) => service.key).filter((type) => type === key || types.includes(type));
}

export function serviceTypesSummary(types: readonly string[]): string {
  const [first, ...others] = SERVICE_TYPE_OPTIONS.filter(({ key }) => types.includes(key)).map(({ label }) =>
    label.toLowerCase(),
  );

  return first ? [first.charAt(0).toUpperCase() + first.slice(1), ...others].join(", ") : "—";
}
