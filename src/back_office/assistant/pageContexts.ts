/*
 * Gives the assistant a label and a greeting that fit the page it is opened on.
 * assistantContextFor compares the path with a table of prefixes and falls back to the home
 * context. The texts sit behind getters, so tr runs when a text is read and not when the module
 * loads.
 */
import { tr } from "@/i18n";

export interface AssistantPageContext {
  /** Names the screen to the server. */
  label: string;
  /** Shown while nothing was asked yet. */
  greeting: string;
}

const homeGreeting = () =>
  tr("Posez une question sur vos ventes, ex : « Comment se sont passées mes ventes cette semaine ? »");

const ASSISTANT_HOME_CONTEXT: AssistantPageContext = {
  get label() {
    return tr("ecran d'accueil de la caisse");
  },
  get greeting() {
    return homeGreeting();
  },
};

/**
 * Takes functions, not texts, so that the translation waits for the read. Copying the result with
 * a spread would read the getters once and fix the texts.
 */
const context = (label: () => string, greeting: () => string): AssistantPageContext => ({
  get label() {
    return label();
  },
  get greeting() {
    return greeting();
  },
});

/**
 * The first match wins, so a longer prefix must stand before a shorter one that it begins with. No
 * prefix here begins another, so their present order is free.
 */
const ASSISTANT_PAGE_CONTEXTS: ReadonlyArray<readonly [prefix: string, context: AssistantPageContext]> = [
  [
    "/stock",
    context(
      () => tr("ecran de gestion du stock"),
      () => tr("Posez une question sur votre stock, ex : « Quels produits sont proches de la rupture ? »"),
    ),
  ],
  [
    "/history",
    context(
      () => tr("ecran d'historique des commandes"),
      () => tr("Posez une question sur vos commandes passées, ex : « Combien de commandes hier midi ? »"),
    ),
  ],
  [
    "/stats",
    context(
      () => tr("ecran des statistiques"),
      () => tr("Posez une question sur vos statistiques, ex : « Quels sont mes produits les plus vendus ce mois ? »"),
    ),
  ],
  [
    "/menu",
    context(
      () => tr("ecran d'edition du menu"),
      () => tr("Posez une question sur votre menu, ex : « Quels produits se vendent le moins ? »"),
    ),
  ],
  [
    "/customers",
    context(
      () => tr("ecran des clients et de la fidélité"),
      () => tr("Posez une question sur vos clients, ex : « Qui sont mes meilleurs clients ce mois-ci ? »"),
    ),
  ],
  [
    "/cash-reports",
    context(
      () => tr("ecran des rapports de caisse"),
      () => tr("Posez une question sur vos moyens de paiement, ex : « Quelle part du CA est payée en carte ? »"),
    ),
  ],
  ["/manual", context(() => tr("ecran de prise de commande manuelle"), homeGreeting)],
  ["/settings", context(() => tr("ecran des paramètres"), homeGreeting)],
];

/**
 * The test is on the start of the path: "/customers/7" gets the customers context, while "/tables"
 * matches nothing and gets the home one.
 */
export const assistantContextFor = (path: string): AssistantPageContext =>
  ASSISTANT_PAGE_CONTEXTS.find(([prefix]) => path.startsWith(prefix))?.[1] ?? ASSISTANT_HOME_CONTEXT;
