/*
 * Builds the sentences shown around the loyalty program: the warning before balances are reset,
 * the outcome of a conversion and the reasons a request failed. Counts go through
 * formatCountPhrase, which groups the digits and picks singular or plural, and the result is
 * placed into a translated template. Failures are first opened with failedAnswer, then matched
 * from the most specific sign, the code in the body, down to a general text. A refused save can
 * come back as a question instead of a message, so its caller must look at the kind.
 */
import { knowsAdditions } from "@/core/http/additions";
import { failedAnswer, mayHaveBeenDone } from "@/core/http/failures";
import { asText, toNumber } from "@/core/lib/json";
import { customerTranslate } from "@/customers/i18n";
import type { LoyaltyConversionResult, LoyaltyMode } from "@/customers/loyaltyService";

/** "3 clients ont encore des points. Passer aux visites remettra leurs soldes à zéro." */
export function describeBalanceReset(count: number, to: LoyaltyMode): string {
  const names = {
    STAMPS: customerTranslate("aux visites"),
    POINTS: customerTranslate("à la cagnotte"),
    REWARDS: customerTranslate("aux points"),
  };

  return customerTranslate("{{p0}} encore {{p1}}. Passer {{p2}} remettra leurs soldes à zéro.", {
    p0: count > 1 ? customerTranslate("{{p0}} clients ont", { p0: count }) : customerTranslate("1 client a"),
    p1: to === "STAMPS" ? customerTranslate("des points") : customerTranslate("des tampons"),
    p2: names[to],
  });
}

/**
 * With "balances" the save can be repeated once somebody agrees to the reset, and count feeds that
 * question. With "message" there is only a text to show.
 */
export type LoyaltySaveFailure = { kind: "balances"; count: number } | { kind: "message"; text: string };

export function mapLoyaltySaveError(failure: unknown): LoyaltySaveFailure {
  const { status, body } = failedAnswer(failure);
  const say = (text: string): LoyaltySaveFailure => ({ kind: "message", text });
  if (body.code === "LOYALTY_MODE_HAS_BALANCES") return { kind: "balances", count: toNumber(body.count) };
  if (body.code === "LOYALTY_STAMPS_CONFIG_INVALID")
    return say(customerTranslate("Choisissez un nombre d'achats et un produit offert encore actif."));
  if (body.code === "LOYALTY_REWARDS_CONFIG_INVALID")
    return say(customerTranslate("Ajoutez au moins une récompense avec un produit encore au menu."));
  // Tested after the codes, so a 403 that carries a known code keeps its more precise text.
  if (status === 403) return say(customerTranslate("Réservé aux gérants."));

  // The || also skips an empty text, so a blank message falls through to error and then to the
  // general sentence.
  return say(
    asText(body.message) || asText(body.error) || customerTranslate("Impossible d'enregistrer les réglages fidélité."),
  );
}

/** "12 000 points": groups of three with a space that never breaks. */
export const formatCountPhrase = (n: number, singular: string, plural: string): string =>
  `${String(Math.trunc(n)).replace(/\B(?=(\d{3})+$)/g, "\u00a0")} ${n <= 1 ? singular : plural}`;

const ordersPhrase = (n: number) => formatCountPhrase(n, customerTranslate("commande"), customerTranslate("commandes"));
const customersPhrase = (n: number) => formatCountPhrase(n, customerTranslate("client"), customerTranslate("clients"));
const unitPhrase = (n: number, mode: LoyaltyMode) =>
  mode === "STAMPS"
    ? formatCountPhrase(n, customerTranslate("tampon"), customerTranslate("tampons"))
    : formatCountPhrase(n, customerTranslate("point"), customerTranslate("points"));

/**
 * With 12 orders, 3 customers, 40 points and 1 new account in POINTS mode this gives "12 commandes
 * de 3 clients → 40 points (1 nouveau compte)". The last part brings its own leading space, so it
 * leaves no gap when there are no new accounts.
 */
export function describeConversionPreview(
  { orders, customers, points, newAccounts }: LoyaltyConversionResult,
  mode: LoyaltyMode,
): string {
  if (orders === 0) return customerTranslate("Aucune commande à convertir sur cette période.");

  return customerTranslate("{{p0}} de {{p1}} → {{p2}}{{p3}}", {
    p0: ordersPhrase(orders),
    p1: customersPhrase(customers),
    p2: unitPhrase(points, mode),
    p3:
      newAccounts > 0
        ? ` (${formatCountPhrase(newAccounts, customerTranslate("nouveau compte"), customerTranslate("nouveaux comptes"))})`
        : "",
  });
}

export function describeConversionResult(
  { orders, customers, points }: LoyaltyConversionResult,
  mode: LoyaltyMode,
): string {
  if (orders === 0) return customerTranslate("Aucune commande à convertir : tout l'historique est déjà converti.");

  // The participle follows the points, not the customers: 1 point is "crédité", 40 points are
  // "crédités".
  return customerTranslate("Conversion terminée : {{p0}} {{p1}} à {{p2}}.", {
    p0: unitPhrase(points, mode),
    p1: points > 1 ? customerTranslate("crédités") : customerTranslate("crédité"),
    p2: customersPhrase(customers),
  });
}

export function mapConversionError(failure: unknown): string {
  const { status, body } = failedAnswer(failure);
  if (body.code === "LOYALTY_CONVERSION_RUNNING")
    return customerTranslate("Une conversion est déjà en cours. Réessayez dans un instant.");
  if (body.code === "LOYALTY_DISABLED")
    return customerTranslate("Activez et enregistrez la fidélité avant de convertir l'historique.");
  if (status === 403) return customerTranslate("Réservé aux gérants.");

  // The server's own words come before the general texts, but after the known codes and the 403.
  const said = asText(body.message) || asText(body.error);
  if (said) return said;

  // The sentence that invites another try promises that nothing is credited twice, so it is shown
  // only when both checks hold. In the other cases the text reports the failure without that
  // promise.
  return knowsAdditions() && mayHaveBeenDone(failure)
    ? customerTranslate("Le serveur n'a pas répondu. Convertissez à nouveau : rien n'est crédité deux fois.")
    : customerTranslate("Impossible de convertir l'historique.");
}
