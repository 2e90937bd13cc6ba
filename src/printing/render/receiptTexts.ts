import type { ReceiptFormat } from "../model/receiptBuilder";

/*
 * Printed documents have a language of their own: a till set to French may serve an English receipt, so the
 * translator of the screens takes no part. Templates write French with euro signs; each text is rewritten on its
 * way to the printer.
 */

/** French text of a template → English. */
export const RECEIPT_DICTIONARY_EN: Readonly<Record<string, string>> = {
  Taux: "Rate",
  HT: "Excl.",
  TVA: "VAT",
  TTC: "Incl.",
  "TVA:": "VAT:",
  "Sous-total HT:": "Subtotal excl. VAT:",
  "TOTAL TTC:": "TOTAL:",
  "Pourboire:": "Tip:",
  "Recu:": "Received:",
  "Rendu:": "Change:",
  "Remise:": "Discount:",
  "Prix TTC - TVA incluse": "Prices include VAT",
  "TICKET X": "X REPORT",
  "TICKET Z": "Z REPORT",
  "MOUVEMENTS CAISSE": "CASH MOVEMENTS",
  "Rapport provisoire - sans cloture": "Interim report - no closing",
  "Rapport definitif - cloture": "Final report - closing",
  "CA en cours:": "Sales so far:",
  "CA session:": "Session sales:",
  "Especes:": "Cash:",
  "Carte / TPE:": "Card / terminal:",
  "Commandes:": "Orders:",
  "Pourboires:": "Tips:",
  "Entrees caisse:": "Cash in:",
  "Sorties caisse:": "Cash out:",
  "Especes attendues:": "Expected cash:",
  "Fond ouverture:": "Opening float:",
  "Fond fermeture:": "Closing float:",
  "Ecart caisse:": "Cash difference:",
  "GRAND TOTAL CUMULATIF": "CUMULATIVE GRAND TOTAL",
  VENTES: "SALES",
  "Ventes brutes TTC:": "Gross sales:",
  "Articles offerts:": "Free items:",
  "Remises articles:": "Item discounts:",
  "Formules:": "Combos:",
  "Offres:": "Offers:",
  "Remises groupe:": "Group discounts:",
  "Remises commande:": "Order discounts:",
  "Codes promo:": "Promo codes:",
  "Fidelite:": "Loyalty:",
  "Total remises:": "Total discounts:",
  "Frais de livraison:": "Delivery fees:",
  "CA TTC:": "Net sales incl. VAT:",
  "Total HT:": "Total excl. VAT:",
  "Total TVA:": "Total VAT:",
  "CA total:": "Total sales:",
  "Especes total:": "Total cash:",
  "Carte total:": "Total card:",
  "Commandes total:": "Total orders:",
  "Remboursements:": "Refunds:",
  "La caisse reste ouverte.": "The register stays open.",
  "La session est cloturee.": "The session is closed.",
  Caisse: "Register",
  Borne: "Kiosk",
  "QR table": "Table QR",
  "Livraison externe": "External delivery",
  "Sur place": "Dine in",
  "A emporter": "Takeaway",
  Livraison: "Delivery",
  "Merci de votre visite !": "Thank you for your visit!",
  "Merci !": "Thank you!",
  "VENTILATION TVA": "VAT BREAKDOWN",
  "── ADDITION ──": "── BILL ──",
  "*** DUPLICATA ***": "*** DUPLICATE ***",
  "*** REIMPRESSION ***": "*** REPRINT ***",
  "*** DEJA RECU ? ***": "*** GOT IT ALREADY? ***",
  "*** ANNULATION ***": "*** CANCELLED ***",
  "*** MODIFICATION ***": "*** CHANGE ***",
  "NOTE:": "NOTE:",
  "*** FORMATION ***": "*** TRAINING ***",
  "Ticket non fiscal": "Non-fiscal receipt",
  "TICKET PROVISOIRE - HORS LIGNE": "PROVISIONAL RECEIPT - OFFLINE",
  "N fiscal attribue a la transmission": "Fiscal no. assigned on transmission",
  "=== TEST IMPRESSION ===": "=== PRINT TEST ===",
  "Imprimante configuree !": "Printer configured!",
  // Part payments at a table, and payments by several means.
  "Déjà payé:": "Already paid:",
  "Reste à payer:": "Left to pay:",
  "Paiements:": "Payments:",
  Espèces: "Cash",
  "Carte Bancaire": "Bank card",
  "Terminal CB": "Card terminal",
  "Ticket restaurant": "Meal voucher",
  Avoir: "Credit note",
  "Paiement mixte": "Split payment",
  "JUSTIFICATIF DE PAIEMENT": "PROOF OF PAYMENT",
  "Ticket de caisse remis": "Receipt handed over",
  "a la cloture de la table": "when the table is closed",
  "RECU DE PAIEMENT": "PAYMENT RECEIPT",
  "Paiement partiel - ce n'est pas un ticket de caisse": "Part payment - this is not a sales receipt",
  "Deja paye avant:": "Already paid:",
  "Reste a payer:": "Left to pay:",
  "Le ticket de caisse sera remis": "The sales receipt will be handed over",
  "quand la table sera reglee.": "once the table is paid.",
  "Table reglee": "Table paid",
  "Ticket de caisse sur demande.": "Sales receipt on request.",
};

const SERVICES_EN: Readonly<Record<string, string>> = {
  "Sur place": "Dine in",
  "A emporter": "Takeaway",
  "À emporter": "Takeaway",
  Livraison: "Delivery",
};

const PAYMENTS_EN: Readonly<Record<string, string>> = {
  Espèces: "Cash",
  Especes: "Cash",
  "Carte Bancaire": "Bank card",
  "Terminal CB": "Card terminal",
  "Ticket restaurant": "Meal voucher",
  Avoir: "Credit note",
  "Paiement mixte": "Split payment",
};

const REASONS_EN: Readonly<Record<string, string>> = {
  "Erreur de saisie": "Typing mistake",
  "Client a changé d’avis": "The guest changed their mind",
  "Produit indisponible": "Product not available",
  "Retour cuisine / qualité": "Sent back / quality",
  "Table annulée": "Table cancelled",
  "Achat marchandises": "Goods purchase",
  Fournitures: "Supplies",
  "Retrait coffre": "Safe withdrawal",
  "Remboursement client": "Customer refund",
  Autre: "Other",
  "Apport de monnaie": "Change added",
  "Fond de caisse": "Cash float",
};

const lookUp = (table: Readonly<Record<string, string>>, text: string): string | undefined =>
  Object.hasOwn(table, text) ? table[text] : undefined;

/** The reason of a cash movement; what a person added after a dash stays as written. */
export function translateMovementReason(reason: string): string {
  const [first = "", ...rest] = reason.split(" — ");
  const known =
    lookUp(REASONS_EN, first.trim()) ??
    first
      .replace(/^Acompte imputé commande /, "Deposit applied to order ")
      .replace(/^Acompte rendu commande /, "Deposit returned for order ")
      .replace(/^Acompte commande /, "Deposit for order ");

  return [known, ...rest].join(" — ");
}

const plural = (count: string) => (Number(count) > 1 ? "s" : "");

type RewriteRule = readonly [match: RegExp, result: string | ((...groups: string[]) => string)];

/** For texts with something in them; each works on the result of those before it. Group 0 is the whole match. */
export const RECEIPT_REWRITE_RULES: readonly RewriteRule[] = [
  [/^(IN|OUT) (.*)$/s, (_all, type = "", reason = "") => `${type} ${translateMovementReason(reason)}`],
  [/^SERVICE ?: (.*)$/s, (_all, label = "") => `SERVICE: ${lookUp(SERVICES_EN, label) ?? label}`],
  [/^Paye par: (.*)$/s, (_all, label = "") => `Paid by: ${lookUp(PAYMENTS_EN, label) ?? label}`],
  [/^Ticket fiscal N° /, "Fiscal receipt No "],
  [/^TICKET Z #/, "Z REPORT #"],
  [/^HT ([\d,]+)%:$/, "Excl. VAT $1%:"],
  [/^TVA ([\d,]+)%:$/, "VAT $1%:"],
  [/^Ouverture: /, "Opened: "],
  [/^Cloture: /, "Closed: "],
  [/^Genere le: /, "Generated: "],
  [/^Reimprime le /, "Reprinted "],
  [/^Niveau Z: /, "Z level: "],
  [/^Periode: /, "Period: "],
  [/^Cloture ID: /, "Closing ID: "],
  [/^Hash fiscal: /, "Fiscal hash: "],
  [/^Hash precedent: /, "Previous hash: "],
  [/^N°(\s)/, "No$1"],
  [/^TABLE (.+) - N°(\s)/, "TABLE $1 - No$2"],
  [/^ADDITION — (.*)$/s, "BILL — $1"],
  [/^ADDITION$/, "BILL"],
  [/^Commandes : /, "Orders: "],
  [/^Commande : /, "Order: "],
  [/^(\s*)Remise Offert:$/, "$1Free item:"],
  [/^(\s*)Remise fidelite(.*):$/, "$1Loyalty discount$2:"],
  [/^(\s*)Recompense fidelite(.*):$/, "$1Loyalty reward$2:"],
  [/^(\s*)Remise Formule (.*):$/i, "$1Combo $2:"],
  [/^(\s*)Remise (.*):$/, "$1Discount $2:"],
  [/^(\d+) couverts?$/, (_all, count = "") => `${count} cover${plural(count)}`],
  [/^Remise \((.*)\):$/, "Discount ($1):"],
  [/^dont remise /, "incl. discount "],
  [/^Code promo/, "Promo code"],
  [/^TVA: (.+)$/, "VAT no.: $1"],
  [/^(\d+) articles?$/, (_all, count = "") => `${count} item${plural(count)}`],
  [/\bHT\/u\b/, "excl. VAT/unit"],
  [/^(\s*)Allergenes:/, "$1Allergens:"],
  [/^\*\*\* POUR : /, "*** FOR: "],

  [/^(\s*)NOTE ARTICLE: /, "$1ITEM NOTE: "],
  [/^(\s*ITEM NOTE: )Plus tard\b/, "$1Later"],
  [/^(\s+> )Plus tard \(envoi manuel\)/, "$1Later (sent by hand)"],
  [/^(\s*ITEM NOTE: |\s+> )Dans (?=\d+ min\b|1h\b)/, "$1In "],
  [/^Sans prix · (\d+) lignes?$/, (_all, count = "") => `No prices · ${count} line${plural(count)}`],
  [/^(-?\d+x\s+)RETIRE: /, "$1REMOVED: "],
  [/^(-?\d+x\s+)AJOUT: /, "$1ADDED: "],
  [
    /^(\s+> )?Motif: (.*)$/s,
    (_all, mark = "", reason = "") => `${mark}Reason: ${lookUp(REASONS_EN, reason) ?? reason}`,
  ],
  [/^(\s+> )Bon: /, "$1Ticket: "],
  [/^(\s+> (?:[-+] )?)SANS(\s)/, "$1NO$2"],
  [/^(\s+)Sans(\s)(?!prix)/, "$1No$2"],
  [/^Paye \((.*)\):$/, (_all, label = "") => `Paid (${lookUp(PAYMENTS_EN, label) ?? label}):`],
];

export function translateReceiptLine(text: string): string {
  const trimmed = text.trim();
  const known = lookUp(RECEIPT_DICTIONARY_EN, trimmed);
  // As a function: a "$" in the new text would mean something to `replace`.
  if (known !== undefined) return text.replace(trimmed, () => known);

  return RECEIPT_REWRITE_RULES.reduce(
    (line, [match, result]) => (typeof result === "string" ? line.replace(match, result) : line.replace(match, result)),
    text,
  );
}

const ASCII_FOLDS: Readonly<Record<string, string>> = {
  "’": "'",
  "‘": "'",
  "“": '"',
  "”": '"',
  "«": '"',
  "»": '"',
  "–": "-",
  "—": "-",
  "…": "...",
  "°": "o",
  œ: "oe",
  Œ: "OE",
  æ: "ae",
  Æ: "AE",
  ß: "ss",
  "×": "x",
  "·": "-",
  "•": "*",
  "→": "->",
  "─": "-",
  "│": "|",
  "═": "=",
  "\u00a0": " ",
  "\u202f": " ",
  "€": "EUR",
  "£": "GBP",
};

/** For printers that know plain letters only; what has no plain form becomes "?". */
export const foldToAscii = (text: string): string =>
  Array.from(text, (character) => ASCII_FOLDS[character] ?? character)
    .join("")
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .replace(/[^\t\n -~]/gu, "?");

export function localizeReceiptText(
  text: string,
  { language, charset, currencyLabel }: Pick<ReceiptFormat, "language" | "charset" | "currencyLabel">,
): string {
  const priced = text.replaceAll("€", () => currencyLabel);
  const translated = language === "en" ? translateReceiptLine(priced) : priced;
  // A no-break space still has to hold its line together; the printer shows it as a space.
  return charset === "ascii" ? translated.split("\u00a0").map(foldToAscii).join("\u00a0") : translated;
}
