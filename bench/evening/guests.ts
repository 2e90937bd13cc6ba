import { pick, type Random } from "../../server/demo/random";
import type { Touch } from "./hands";

export const tap = (name: string, times = 1): Touch => ({ tap: name, times });
const add = tap("^Ajouter au panier");

const COMBO: readonly Touch[] = [
  tap("^Burgers"),
  tap("Menu burger"),
  tap("^Burger poulet"),
  tap("^Valider"),
  tap("^Suivant"),
  tap("^Frites"),
  tap("^Suivant"),
  tap("^Cola"),
  tap("^Ajouter [0-9]"),
];

export const DISHES: ReadonlyArray<readonly Touch[]> = [
  [tap("^Entrées"), tap("^Terrine")],
  [tap("^Entrées"), tap("^Planche du marché")],
  [tap("^Entrées"), tap("^Huître", 6)],
  [tap("^Entrées"), tap("^Soupe", 2)],
  [tap("^Burgers"), tap("^Burger du Comptoir"), tap("À point"), add],
  [
    tap("^Burgers"),
    tap("^Burger du Comptoir"),
    tap("Saignant"),
    tap("^Suppléments"),
    tap("Bacon"),
    tap("Cheddar"),
    tap("^Sauces"),
    tap("Béarnaise"),
    tap("Mayonnaise"),
    add,
  ],
  [tap("^Burgers"), tap("^Burger poulet"), add],
  [
    tap("^Burgers"),
    tap("^Pita"),
    tap("Oignons.*Inclus"),
    tap("^Accompagnement"),
    tap("Potatoes"),
    tap("Mayonnaise"),
    tap("^Valider"),
    add,
  ],
  [tap("^Accompagnements"), tap("^Frites", 3)],
  [tap("^Desserts"), tap("^Fondant")],
  [tap("^Desserts"), tap("^Crème brûlée")],
  [tap("^Boissons fraîches"), tap("^Cola")],
  [tap("^Boissons fraîches"), tap("^Limonade", 2)],
  [tap("^Cafés"), tap("^Café crème"), tap("avoine"), add],
  [tap("^Vins"), tap("^Côtes-du-rhône"), tap("Pichet"), add],
  [tap("^Apéritifs"), tap("^Spritz")],
  [tap("^Bières"), tap("^IPA"), tap("Pinte"), add],
  // The restaurant's deals: four beers, crêpes with a coffee, the children's menu.
  [tap("^Bières"), tap("^Blanche", 4)],
  [tap("^Desserts"), tap("^Crêpes"), tap("^Cafés"), tap("^Expresso")],
  [tap("^Menu enfant"), tap("^Petit steak"), tap("^Sirop"), tap("Grenadine"), add, tap("^Boule"), tap("Vanille"), add],
];

export const CUSTOMERS = ["Camille Roux", "Nadia Benali", "Paul Marchand", "Yuki Tanaka"];
const TABLES = ["1", "4", "7", "10"];

export const PAYMENTS = [
  "cash",
  "exact",
  "card",
  "external",
  "split",
  "voucher",
  "credit-note",
  "later",
  "table",
] as const;
export type Payment = (typeof PAYMENTS)[number];

export interface Guest {
  /** Stands in the order and on the kitchen ticket: what belongs together is found by it. */
  mark: string;
  payment: Payment;
  /** Rings up what they want, with their discounts. */
  order: Touch[];
  tip: boolean;
  /** Where they sit, when they pay there. */
  table: string;
  creditNote?: string | undefined;
}

/** What the next guest wants. A stranger needs nothing that only the back end knows. */
export function nextGuest(random: Random, mark: string, payment: Payment, isStranger = false): Guest {
  const isTable = payment === "table";
  const order: Touch[] = [tap(random() < 0.3 && !isTable ? "^A emporter" : "^Sur place")];
  for (let dishes = 1 + Math.floor(random() * 4); dishes > 0; dishes -= 1) order.push(...pick(random, DISHES));
  if (random() < 0.15 && !isTable) order.push(...COMBO);
  // There are few of them, and both tills sell them.
  if (random() < 0.3 && !isTable) order.push(tap("^Entrées"), { try: "^Œuf parfait" });

  if (random() < 0.2) {
    const price = `${Math.floor(random() * 5)},${String(1 + Math.floor(random() * 98)).padStart(2, "0")}`;
    order.push(
      tap("^Article libre"),
      { write: "Nom de l'article", text: "Bougie" },
      { write: "0,00", text: price },
      add,
    );
  }

  if (random() < 0.1) order.push(tap("^Remise sur cet article"), tap("^(10|20|30) %"), tap("^Appliquer"));
  if (random() < 0.15 && !isTable)
    order.push(tap("^Remise$"), tap(`^${pick(random, [5, 10, 15])} %`), tap("^Appliquer"));

  if (!isTable && !isStranger && (payment === "later" || random() < 0.3)) {
    const name = pick(random, CUSTOMERS);
    order.push(tap("^Client$"), { write: "Nom ou telephone", text: name }, tap(`^${name}`));
    if (random() < 0.4) order.push({ write: "Points à utiliser", text: "20" }, tap("^Utiliser$"));
  }

  order.push({ write: "Note pour toute la commande", text: mark });
  return { mark, payment, order, tip: !isTable && payment !== "later" && random() < 0.15, table: pick(random, TABLES) };
}
