/*
 * Answers questions about a restaurant's figures by matching words, without a language model.
 * `answerFromFigures` folds the question and first tries the subjects that need no period, each of
 * which may decline. Otherwise the first matching kind of figure is chosen, the period is read
 * from the question, and the words left over are checked before anything is computed. A period or
 * word that is not understood leads to a refusal, because a figure for something else would look
 * like an answer. Changes are only proposed in the result; nothing here writes to the store.
 */
import { foldText } from "@/core/lib/text";
import { DEFAULT_LOW_STOCK_THRESHOLD, isAtThreshold } from "@/core/menu/stockRules";
import { shiftDateKey } from "@/core/time";
import type { Store } from "../kernel/store";
import { kinds } from "../model";
import { dueOf } from "../orders/money/due";
import { owedOrders } from "../orders/money/unpaid";
import { businessSettings } from "../settings/business";
import { customerStatistics } from "../stats/customers";
import { SalesStatistics } from "../stats/figures";
import { RestaurantClock } from "../stats/period";
import { visitsOf } from "../stats/visits";
import { periodSaid, type SaidPeriod } from "./periods";

/**
 * A change offered along with the answer. It takes effect only if something else carries it out.
 */
export interface ProposedAction {
  type: string;
  label: string;
  payload: Record<string, unknown>;
  /** The name of what it changes. */
  target?: string | null;
}

export interface Answer {
  answer: string;
  proposedActions: ProposedAction[];
  /** It says only that there are no such figures. */
  isRefusal?: true;
}

interface Asked {
  store: Store;
  restaurantId: string;
  /** The question without accents and capitals. */
  words: string;
  /**
   * As it was typed, for what is quoted back or becomes a name: folding would lose its accents and
   * capitals.
   */
  question: string;
  now: Date;
  /** Whether the person who asks may see who the customers are. */
  seesCustomers: boolean;
}

interface AskedOfPeriod extends Asked {
  period: SaidPeriod;
}

interface Service {
  /**
   * A full local hour, itself included, while `to` is excluded: lunch from 11 to 15 ends before
   * 15:00.
   */
  from: number;
  /** Without one it lasts until the business day ends. */
  to?: number;
}

/**
 * The first match wins, so a question that names both is about lunch. The names begin with a space
 * because they are put right behind the period's: "Hier" and " midi".
 */
const SERVICES: ReadonlyArray<readonly [RegExp, Service, string]> = [
  [/\bmidi\b|lunch/, { from: 11, to: 15 }, " midi"],
  [/\bsoir(?:ee)?s?\b|evening/, { from: 18 }, " soir"],
];

/**
 * Narrows the days to the service that the question names. `whole` goes with `isCounted`, for
 * figures that can be filtered hour by hour; `asked` is one unbroken span, for those that cannot.
 * "Hier soir" gives an `asked` that starts at 18:00 of that day.
 */
function periodOf({ store, restaurantId, words, period: { from, to, name } }: AskedOfPeriod) {
  const { dayStartMinutes } = businessSettings(store, restaurantId);
  const whole = { from, to };
  const [, service, serviceName] = SERVICES.find(([pattern]) => pattern.test(words)) ?? [];
  if (!service) return { whole, asked: whole, name };

  // The evening runs past midnight until the business day ends. If that day starts at 5:00, or 300
  // minutes, then 4 o'clock still counts (240 < 300) and 5 o'clock does not.
  const isCounted = (hour: number) =>
    service.to ? hour >= service.from && hour < service.to : hour >= service.from || hour * 60 < dayStartMinutes;
  const salesName = `${name}${serviceName}`;
  // A window from the first day's lunch to the last day's would have all the evenings in it.
  if (from !== to) return { whole, asked: whole, isCounted, name: `${name} (journées entières)`, salesName };

  // For a single day, the span itself can carry the hours. Without `toTime` it runs on to the end
  // of the business day.
  return {
    whole,
    asked: { ...whole, fromTime: `${service.from}:00`, ...(service.to ? { toTime: `${service.to}:00` } : {}) },
    isCounted,
    name: salesName,
  };
}

/**
 * Amounts are in whole units of the currency, not cents: 22 euros become "22,00 €".
 */
const money = (amount: number, currency: string) => amount.toLocaleString("fr-FR", { style: "currency", currency });
const only = (answer: string): Answer => ({ answer, proposedActions: [] });

/**
 * Uses `salesName` rather than `name`, since sales are filtered by hour even over several days: a
 * week's lunches are really without its evenings. Without a service there is no `salesName`, and
 * the period's own name stands in.
 */
function sales(asked: AskedOfPeriod): Answer {
  const { currency } = businessSettings(asked.store, asked.restaurantId);
  const { whole, isCounted, name, salesName = name } = periodOf(asked);
  const { current, variation } = new SalesStatistics(asked.store, asked.restaurantId).periodComparison(
    whole,
    isCounted,
  );
  // The sign is always written, as in "+12". Without a percentage to give, the whole sentence
  // about the change is left out.
  const percent = variation.revenue?.toLocaleString("fr-FR", { signDisplay: "always" });
  const change = percent === undefined ? "" : ` C'est ${percent} % par rapport à la période précédente.`;

  return only(
    `${salesName} : ${money(current.revenue, currency)} pour ${current.orders} commande${current.orders > 1 ? "s" : ""}, soit ${money(current.avgTicket, currency)} en moyenne.${change}`,
  );
}

/**
 * Asks for up to 1000 products although five are shown: the least sold stand at the end of the
 * list, and a short list would only hold the best.
 */
function products(asked: AskedOfPeriod): Answer {
  const { currency } = businessSettings(asked.store, asked.restaurantId);
  const { asked: period, name } = periodOf(asked);
  // What was only given back then is not sold the least.
  const sold = new SalesStatistics(asked.store, asked.restaurantId)
    .topProducts(period, 1000)
    .filter(({ quantity, revenue }) => quantity > 0 || revenue > 0);

  if (sold.length === 0) return only(`${name}, aucun produit n'a été vendu.`);

  const isLeast = /moins/.test(asked.words);
  // `toReversed` makes a copy, so the least sold come first and are numbered from 1.
  const shown = (isLeast ? sold.toReversed() : sold).slice(0, 5);

  return only(
    `${name}, ${isLeast ? "les moins vendus" : "les meilleures ventes"} :\n${shown.map((product, index) => `${index + 1}. ${product.name} : ${product.quantity} (${money(product.revenue, currency)})`).join("\n")}`,
  );
}

/**
 * Takes no period, as stock is only known for now. A product without stock details is tested as an
 * empty object, and one without a threshold of its own is shown with the default.
 */
function stock({ store, restaurantId }: Asked): Answer {
  const low = kinds(store)
    .products.list(restaurantId)
    .filter((product) => isAtThreshold(product.stock ?? {}));

  if (low.length === 0) return only("Aucun produit suivi n'est proche de la rupture.");

  return only(
    `Proches de la rupture :\n${low.map((product) => `• ${product.name} : ${product.stock?.quantity} (seuil ${product.stock?.lowStockThreshold ?? DEFAULT_LOW_STOCK_THRESHOLD})`).join("\n")}`,
  );
}

function payments(asked: AskedOfPeriod): Answer {
  const { asked: period, name } = periodOf(asked);
  // Where more was given back than taken there is no share.
  const methods = Object.entries(new SalesStatistics(asked.store, asked.restaurantId).paymentMethods(period)).filter(
    ([, method]) => method.total > 0,
  );
  // The shares are parts of the positive totals only: 75 in cash and 25 by card give 75 % and 25
  // %. Each is rounded by itself, so three equal methods show 33 % each. A total of zero returns
  // early, before it could be divided by.
  const total = methods.reduce((sum, [, method]) => sum + method.total, 0);
  if (total === 0) return only(`${name}, aucun paiement.`);

  // A method that is not in this list is shown by its code.
  const words: Record<string, string> = {
    CASH: "espèces",
    CARD: "carte",
    COUNTER: "terminal",
    MEAL_VOUCHER: "titres-restaurant",
    CREDIT_NOTE: "avoirs",
  };

  return only(
    `${name} : ${methods
      .sort(([, a], [, b]) => b.total - a.total)
      .map(([code, method]) => `${words[code] ?? code} ${Math.round((method.total / total) * 100)} %`)
      .join(", ")}.`,
  );
}

/**
 * Counts orders by when they were made, and adds up what is still left to pay on each, which can
 * be less than the order's price.
 */
function unpaid({ store, restaurantId, period }: AskedOfPeriod): Answer {
  const { currency } = businessSettings(store, restaurantId);
  const scope = { store, restaurantId, kinds: kinds(store) };
  const { start, end } = new RestaurantClock(store, restaurantId).spanOf(period);
  // Without a period in the question, all that is owed counts, however old; the assumed day would
  // hide older debts. Otherwise the start is included and the end is not.
  const isAsked = ({ createdAt }: { createdAt: string }) =>
    period.isAssumed || (Date.parse(createdAt) >= start && Date.parse(createdAt) < end);
  const owed = owedOrders(store, restaurantId).filter(isAsked);
  const sum = owed.reduce((total, order) => total + dueOf(scope, order).left, 0);
  const when = period.isAssumed ? "" : `${period.name} : `;
  // Only a sentence without a period in front needs the capital: "Aucune commande impayée.", but
  // "En décembre 2025 : aucune commande impayée."
  if (owed.length === 0) return only(`${when}aucune commande impayée.`.replace(/^a/, "A"));

  const count = owed.length > 1 ? `${owed.length} commandes impayées` : "1 commande impayée";
  return only(`${when}${count}, ${money(sum, currency)} à encaisser.`);
}

/**
 * Adds up per customer what was kept from the visits in the period, and names the five highest:
 * visits of 20 and 15 count as 35. A customer who is no longer found keeps a place in the list,
 * without a name.
 */
function bestGuests(asked: AskedOfPeriod): Answer {
  const { store, restaurantId } = asked;
  const { currency } = businessSettings(store, restaurantId);
  const { asked: period, name } = periodOf(asked);
  const { start, end } = new RestaurantClock(store, restaurantId).spanOf(period);
  const spent = new Map<string, number>();
  const { customers } = kinds(store);
  for (const { customerId, kept } of visitsOf(
    store,
    restaurantId,
    new Date(start).toISOString(),
    new Date(end).toISOString(),
  ))
    spent.set(customerId, (spent.get(customerId) ?? 0) + kept);
  const best = [...spent].sort(([, one], [, other]) => other - one).slice(0, 5);
  if (best.length === 0) return only(`${name}, aucun client identifié n'a commandé.`);

  return only(
    `${name}, les meilleurs clients :\n${best.map(([id, amount], index) => `${index + 1}. ${customers.find(restaurantId, id)?.name ?? "Client supprimé"} : ${money(amount, currency)}`).join("\n")}`,
  );
}

/**
 * Names are given only to those who may see customers. For others, a question about the best ones
 * falls through to the plain counts below.
 */
function guests(asked: AskedOfPeriod): Answer {
  const { store, restaurantId, now, period } = asked;
  if (/meilleur|best/.test(asked.words) && asked.seesCustomers) return bestGuests(asked);

  const { identifiedCustomers, segments, inactive } = customerStatistics(store, restaurantId, 30, now);
  const regular = segments.find(({ id }) => id === "regular")?.customers ?? 0;

  // Thirty days, counting the first and the last, lie 29 apart. For another period that was asked
  // for, the answer first says that it covers thirty days; when none was named, there is nothing
  // to correct.
  const isOther = !period.isAssumed && period.from !== shiftDateKey(period.to, 29);

  return only(
    `${isOther ? "Je ne compte les clients que sur les trente derniers jours. " : ""}Sur trente jours, ${identifiedCustomers} clients identifiés, dont ${regular} réguliers. ${inactive.customers} client${inactive.customers > 1 ? "s" : ""} connu${inactive.customers > 1 ? "s" : ""} ne sont pas revenus.`,
  );
}

/** "Mets le fondant à 9,50" and "Passe le prix du fondant à 9,50 €". */
function priceChange({ store, restaurantId, question, words }: Asked): Answer | undefined {
  // The price has to end the question: "passe le prix du fondant a 9,50 €" gives "9,50". Without
  // it, or without a word for changing, `undefined` hands the question on to the other subjects
  // and figures.
  const wanted = /\ba (\d+(?:[.,]\d{1,2})?) ?(?:€|euros?)?\s*[.!?]?$/.exec(words);
  if (!wanted || !/prix|mets|passe|change/.test(words)) return undefined;

  const { currency } = businessSettings(store, restaurantId);
  // A product matches by its full name or by one word of it longer than three letters, so
  // "fondant" finds "Fondant au chocolat" and "au" finds nothing. Full names are sorted to the
  // front; among equals the order of the list decides.
  const product = kinds(store)
    .products.list(restaurantId)
    .filter(
      ({ name }) =>
        words.includes(foldText(name)) ||
        foldText(name)
          .split(" ")
          .some((part) => part.length > 3 && words.includes(part)),
    )
    .sort((a, b) => Number(words.includes(foldText(b.name))) - Number(words.includes(foldText(a.name))))[0];

  if (!product) return only(`Je ne trouve pas ce produit dans la carte : « ${question} ».`);

  // `Number` reads only a decimal point: "9,50" has to become "9.50" to give 9.5.
  const newPrice = Number((wanted[1] ?? "").replace(",", "."));

  return {
    answer: `${product.name} coûte aujourd'hui ${money(product.price, currency)}.`,
    proposedActions: [
      {
        type: "ADJUST_PRODUCT_PRICE",
        label: `${product.name} à ${money(newPrice, currency)}`,
        payload: { productId: product.id, newPrice },
      },
    ],
  };
}

/**
 * Reads the question as typed, so that the new name keeps its accents and capitals: "Ajoute une
 * catégorie « Desserts glacés »" gives "Desserts glacés". The name has 2 to 60 characters before
 * trimming and stops at a quote or the end of the sentence.
 */
function newCategory({ question }: Asked): Answer | undefined {
  const name = /cat[ée]gorie\s+[«"']?([^«»"'?.!]{2,60})/i.exec(question)?.[1]?.trim();
  if (!name) return undefined;

  return {
    answer: `Je peux créer la catégorie « ${name} ».`,
    proposedActions: [{ type: "CREATE_CATEGORY", label: `Créer la catégorie ${name}`, payload: { name } }],
  };
}

/**
 * Tried in this order, and a match is not yet an answer. "Mes ventes du 5 à 8" fits the first
 * pattern, but `priceChange` finds no word for changing and declines, so the search goes on.
 */
const SUBJECTS: ReadonlyArray<readonly [RegExp, (asked: Asked) => Answer | undefined]> = [
  [/\ba \d/, priceChange],
  [/\b(cree|creer|ajoute|ajouter)\b.*categorie/, newCategory],
  [/stock|rupture/, stock],
];

/**
 * The first match wins, so the order carries meaning. "impaye" contains "paye", so unpaid orders
 * must stand before payments, and "commandes impayées" would otherwise also be taken for sales.
 * Sales come last because their words turn up in questions about the others.
 */
const FIGURES: ReadonlyArray<readonly [RegExp, (asked: AskedOfPeriod) => Answer]> = [
  [/impaye|non paye|pas paye|pas encore paye|doivent|\bdettes?\b|unpaid/, unpaid],
  [/paye|paiement|carte bancaire|especes|part du ca/, payments],
  [/client/, guests],
  [/produit|plat|article|menu|vendent|vendus/, products],
  [/vente|ca\b|chiffre|commande|recette|gagne|sales/, sales],
];

/** For a question that is about none of the figures. */
export const NO_FIGURES = only(
  "Je réponds ici à partir des chiffres de la caisse : ventes, produits, paiements, clients et stock. Aucun modèle de langage n'est configuré sur ce serveur pour les autres questions.",
);

/** Each of them is in other figures, or in none: the turnover would be the answer to another question. */
const OTHER_FIGURES =
  /annule|annulation|rembours|remises?\b|reduction|offert|pourboire|marge|benefice|\btva\b|\bht\b|hors taxe|reservation|livraison|emporter|serveur|employe|equipe/;

/**
 * Marked as a refusal, so that a caller can tell it from an answer with figures.
 */
const OTHER_PERIOD: Answer = {
  ...only(
    "Je ne sais pas répondre pour cette période. Demandez par exemple « hier », « la semaine dernière », « en décembre », « le 14 juillet » ou « en 2025 ».",
  ),
  isRefusal: true,
};

/**
 * The words in which people ask for these figures. Any other one may narrow the question down, to a waiter or the
 * wines: the figures of the whole house would answer another question.
 */
const UNDERSTOOD = new Set(
  `
  a actuel actuelle actuellement affaires affiche afficher ai aimerais and are argent article articles as au aux
  avec avez avoir avons bancaire bancaires best bien bilan bonjour bonsoir c ca caisse carte cartes cb ce cela
  ces cet cette chiffre chiffres ci classement client cliente clientes clients combien commande commandes
  comment comptant compte d dans de deja dernier derniere dernieres derniers des dette dettes did dire dis do
  does doivent donne donner donnez du elle elles en encaisse encaisser encore environ espece especes est et
  etaient etait ete etes eu euro euros evening faire fait faites fidele fideles for from gagne gagner gagnons
  global globale habitues house how i il ils impaye impayee impayees impayes in indique is j je jour l la le les
  leur liste lunch m maintenant mais maison many marche marchent me meilleur meilleure meilleures meilleurs menu
  menus merci mes midi mieux mode modes moi moins mon money montant montre montrer montrez most moyen moyenne
  moyens much my n ne nombre non nos notre nous of on ont orders ou our paiement paiements panier par part parts
  pas passe passee passees passes payait paye payee payees payent payer payes peut peux pire pires plait plat
  plats please plus point pour pourcentage pouvez prix produit produits qu quantite quantites que quel quelle
  quelles quels qui quoi realise realisees recette recettes regle reglement reglements regler regles reguliers
  repartition restaurant reste resultat resultats resume revenue revenus s sa sales salut se sell ses si soir
  soiree soirees soirs soit sold son sont stp sur svp t te the ticket tickets today top total totale totales
  totaux tous tout toute toutes tres tu turnover un une unpaid va vend vendent vendons vendre vendu vendue
  vendues vendus vente ventes veux voir vont vos votre voudrais vous was we were what which y`.split(/\s+/),
);

/** A word that asks for something else, as it was typed. */
function strangeWords(question: string, rest: string): string[] {
  // `rest` is the folded question without the words of its period, so those are not reported as
  // strange. If nothing is left, `match` gives null, which makes an empty set.
  const asked = new Set(rest.match(/[a-z0-9]+/g));
  const typed = question.match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];
  // Typed words are folded only to compare them, and returned as they were written: "CA de Karim"
  // gives "Karim". The set names a repeated word once.
  return [...new Set(typed.filter((word) => asked.has(foldText(word)) && !UNDERSTOOD.has(foldText(word))))];
}

const notUnderstood = (words: readonly string[]): Answer => ({
  ...only(
    `Je n'ai pas compris ${words.map((word) => `« ${word} »`).join(", ")}. Je connais les chiffres de toute la maison, par période : demandez par exemple « Mes ventes de la semaine dernière ? ».`,
  ),
  isRefusal: true,
});

/** Answers from the restaurant's own figures, without anybody else. */
export function answerFromFigures(
  store: Store,
  restaurantId: string,
  question: string,
  now: Date,
  seesCustomers: boolean,
): Answer | undefined {
  // The patterns and word lists are written without accents and capitals, so they must be tested
  // against this and not against the question itself.
  const words = foldText(question);
  const asked = { store, restaurantId, question, words, now, seesCustomers };

  for (const [pattern, answer] of SUBJECTS) {
    const found = pattern.test(words) ? answer(asked) : undefined;
    if (found) return found;
  }

  const [, figures] = FIGURES.find(([pattern]) => pattern.test(words)) ?? [];
  // `undefined` leaves the question to the caller. "Combien de commandes annulées hier ?" fits the
  // sales pattern, but cancelled orders are not in those figures.
  if (!figures || OTHER_FIGURES.test(words)) return undefined;

  const { timeZone, dayStartMinutes } = businessSettings(store, restaurantId);
  // A question that names no period still gets one, marked as assumed: "Mes ventes ?" is about
  // today. Nothing comes back for a period that cannot be worked out, such as "depuis janvier".
  const found = periodSaid(words, now, timeZone, dayStartMinutes);
  if (!found) return OTHER_PERIOD;

  const { rest, ...period } = found;
  // Checked before the figures are computed, so "Ventes de vins hier ?" is refused over "vins"
  // instead of getting the sales of the whole house.
  const strange = strangeWords(question, rest);
  return strange.length > 0 ? notUnderstood(strange) : figures({ ...asked, period });
}
