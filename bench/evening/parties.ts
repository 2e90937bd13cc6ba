import type { Cashier } from "./cashier";
import { DISHES, pick, type Random, tap } from "./guests";
import { touch, type Touch } from "./hands";
import { centsOf } from "./money";

/** People who sit down at a table, order more than once and pay in parts, as the waiter saw it. */
export interface Party {
  /** What their orders are found by. */
  mark: string;
  /** What the guests were asked for, all together, in cents. */
  paid: number;
  /** How often the kitchen heard of them. */
  sends: number;
  /** Where they sat: the till calls their tickets by it. */
  tables: readonly string[];
}

/** A waiter with the app may have served them already. */
export type Arrival = "free" | "reserved" | "served";

export interface Visit {
  arrival: Arrival;
  /** What goes wrong as the last guest holds out the money. */
  beforeLastPayment: () => void;
}

const SEND = "^Envoyer en cuisine \\(";
const BILL = "^Appeler l'addition";
const TRIES = 12;
const A_MOMENT_MS = 5000;

const amount = (label: string): Touch => ({ read: `${label} ?([\\d\\s]+,\\d\\d)` });

/** What a table asks of the till, one thing after the other, while the till serves others between them. */
export async function* dine(cashier: Cashier, random: Random, mark: string, tables: readonly string[], { arrival, beforeLastPayment }: Visit): AsyncGenerator<void, Party> {
  const party: Party = { mark, paid: 0, sends: arrival === "served" ? 1 : 0, tables };
  const [table = "", other = ""] = tables;
  const { heard } = cashier;
  let place = table;

  const go = (hash: string) => cashier.page.evaluate((next) => void (location.hash = next), hash);
  /** The counter looks much like a table: whoever is served next must not order there. */
  const leave = async () => {
    await go("/manual");
    await cashier.register.waitFor();
  };
  const look = async (name: string, state = "(?!Libre)") => {
    await go("/tables");
    await touch(cashier.page, [tap(`^${name}, ${state}`)], 60_000);
  };
  /** Presses until it is done: the back end may be down. */
  const until = async <T>(look: () => Promise<T | undefined>, press: readonly Touch[]): Promise<T> => {
    for (let left = TRIES; ; left -= 1) {
      const found = await look();
      if (found !== undefined) return found;
      if (left === 0) throw new Error(`${mark}: nothing comes of ${JSON.stringify(press)}`);
      heard.push(`(again) ${mark}`);
      await touch(cashier.page, press, 1000).catch(() => undefined);
    }
  };
  const hear = async (from: number, text: string): Promise<true | undefined> => {
    for (let left = A_MOMENT_MS / 50; left > 0; left -= 1) {
      if (heard.slice(from).some((said) => said.includes(text))) return true;
      await cashier.page.waitForTimeout(50);
    }
    return undefined;
  };
  const isAt = (name: string) => cashier.page.waitForFunction((end) => location.hash.endsWith(end), `/table-${name}`);
  const order = async (at: string) => {
    const dishes = [...pick(random, DISHES), ...pick(random, DISHES)];
    await touch(cashier.page, [...dishes, { write: "Note pour toute la commande", text: mark }]);
    const before = heard.length;
    await touch(cashier.page, [tap(SEND)]);
    await until(() => hear(before, `${at} : envoyé en cuisine`), [tap(SEND)]);
    party.sends += 1;
  };

  if (arrival !== "served") {
    await look(place, arrival === "reserved" ? "Réservée" : "Libre");
    await touch(cashier.page, [tap("^Ouvrir la table")]);
    await order(place);
    await leave();
    yield;
    await look(place);
    if (random() < 0.5) await order(place);
    if (random() < 0.5) {
      await touch(cashier.page, [tap("^Changer de table"), tap(`^${other}(?!\\d)`), tap("^Transferer$")]);
      await isAt(other);
      place = other;
    } else if (random() < 0.7) {
      // Friends who came later and sat down elsewhere.
      await look(other, "Libre");
      await touch(cashier.page, [tap("^Ouvrir la table")]);
      await order(other);
      await touch(cashier.page, [tap("^Fusionner avec une table"), tap(`^${place}(?!\\d)`), tap("^Fusionner$"), tap("^(Fusionner|Confirmer|Oui)")]);
      await isAt(place);
    }
    await leave();
    yield;
  }

  await look(place);
  await touch(cashier.page, [tap(BILL)]);
  const total = await until(async () => {
    const [left] = await touch(cashier.page, [amount("Reste à payer")], A_MOMENT_MS).catch(() => []);
    return left === undefined ? undefined : centsOf(left);
  }, [tap("^Réessayer")]);
  let last = [tap("^Tout sélectionner"), tap("^TPE externe")];
  if (random() < 0.5) {
    await touch(cashier.page, [tap("^Partager par montant"), tap("^2 parts"), tap("^Espèces"), { read: "1 paiement\\(s\\) encaisse" }]);
    last = [tap("^Reste$"), tap("^TPE externe")];
  } else {
    await touch(cashier.page, [tap("0 sur \\d+ sélectionné"), tap("^Espèces"), tap("^Valider le paiement"), { read: "1 part payée" }]);
  }
  party.paid = total;
  beforeLastPayment();
  await touch(cashier.page, last);
  const isFree = () => cashier.page.waitForFunction(() => location.hash === "#/tables", undefined, { timeout: 2 * A_MOMENT_MS }).then(
    () => true,
    () => undefined,
  );
  // What a refused payment had chosen stays chosen.
  await until(isFree, [{ try: BILL }, { try: "^Réessayer" }, { try: "^Valider sa part" }, { try: "^Reste$" }, { try: "^TPE externe" }]);
  await leave();
  return party;
}
