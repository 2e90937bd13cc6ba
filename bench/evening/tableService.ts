import { pick, type Random } from "../../server/demo/random";
import type { Cashier } from "./cashier";
import { openListed } from "./doors";
import { DISHES, tap } from "./guests";
import { touch, type Touch } from "./hands";
import { centsOf } from "./money";

const SEND = "^Envoyer en cuisine \\(";
const BILL = "^Appeler l'addition";
const TRIES = 12;
const A_MOMENT_MS = 5000;
/** What the bill of a table asks for. */
const LEFT: Touch = { read: "(?:Reste à payer|pas au comptoir) ?([\\d\\s]+,\\d\\d)" };
/** Nothing was taken: the guest is asked again. */
const IS_REFUSED = /rien n.a été encaissé|injoignable|est annulée|est déjà encaissée|la table reste ouverte/i;
/** It was taken, though an order changed before it was booked: the till goes on from there. */
const IS_KEPT = /Confirmation backend echouee|argent est reçu/;

/** "T3", not "T30". */
const chosen = (table: string): Touch => tap(`^${table}(?!\\d)`);

export interface TablePaid {
  /** In cents. */
  total: number;
  /**
   * What the first guest paid for dishes of their own. Whoever is named at the table has the points of it. Zero where
   * they share an amount.
   */
  firstGuest: number;
}

/** What a cashier does at the tables of one party, with the till that also serves the counter. */
export class TableService {
  constructor(
    private readonly cashier: Cashier,
    private readonly random: Random,
    private readonly mark: string,
  ) {}

  private touch(touches: readonly Touch[], patienceMs?: number) {
    return touch(this.cashier.page, touches, patienceMs);
  }

  private go(hash: string): Promise<void> {
    return this.cashier.page.evaluate((next) => void (location.hash = next), hash);
  }

  /** The counter looks much like a table: whoever is served next must not order there. */
  async leave(): Promise<void> {
    await this.go("/manual");
    await this.cashier.register.waitFor();
  }

  async look(table: string, state = "(?!Libre)"): Promise<void> {
    await this.go("/tables");
    const opens = () =>
      this.touch([tap(`^${table}, ${state}`)], A_MOMENT_MS).then(
        () => true,
        () => undefined,
      );

    // After a reload the plan itself comes from the back end, which may be down.
    await this.until(opens, [{ try: "^Reessayer" }]);
  }

  async seat(table: string, state: string): Promise<void> {
    await this.look(table, state);
    await this.touch([tap("^Ouvrir la table")]);
  }

  /** Presses until it is done: the back end may be down. */
  private async until<T>(look: () => Promise<T | undefined>, press: readonly Touch[]): Promise<T> {
    for (let left = TRIES; ; left -= 1) {
      const found = await look();
      if (found !== undefined) return found;
      if (left === 0)
        throw new Error(
          `${this.mark}: nothing comes of ${JSON.stringify(press)} in: ${await this.cashier.page.locator("body").innerText()}`,
        );

      this.cashier.heard.push(`(again) ${this.mark}`);
      await this.touch(press, 1000).catch(() => undefined);
    }
  }

  /** Touches, and again until the till has said it. */
  private async untilSaid(text: RegExp, press: readonly Touch[]): Promise<void> {
    const { heard, page } = this.cashier;
    const from = heard.length;
    await this.touch(press);
    await this.until(async () => {
      for (let left = A_MOMENT_MS / 50; left > 0; left -= 1) {
        if (heard.slice(from).some((said) => text.test(said))) return true;
        await page.waitForTimeout(50);
      }

      return undefined;
    }, press);
  }

  private async isAt(table: string): Promise<void> {
    await this.cashier.page.waitForFunction((end) => location.hash.endsWith(end), `/table-${table}`);
  }

  /** The lines say so themselves. */
  private isSent(): Promise<true | undefined> {
    const toSend = this.cashier.page
      .getByRole("button", { name: /^(Envoyer .*(cuisine|modifications)|Envoi\.)/ })
      .first();

    return toSend.waitFor({ state: "detached", timeout: A_MOMENT_MS }).then(
      () => true as const,
      () => undefined,
    );
  }

  async order(dishes: readonly Touch[] = [...pick(this.random, DISHES), ...pick(this.random, DISHES)]): Promise<void> {
    await this.touch([...dishes, { write: "Note pour toute la commande", text: this.mark }]);
    await this.touch([tap(SEND)]);
    await this.until(() => this.isSent(), [tap(SEND)]);
  }

  async giveDiscount(percent: number): Promise<void> {
    await this.touch([tap("^Remise sur la table"), tap(`^${percent} ?%`), tap("^Appliquer")]);
  }

  /** One of a dish that the kitchen has. */
  async cancelDish(name: string): Promise<void> {
    const { heard } = this.cashier;
    const from = heard.length;
    await this.touch([{ tap: "^Annuler un article$", at: `^(\\d+× )?${name}` }, tap("^Annuler 1 article")]);
    const press = [tap("^Envoyer.* modifications")];
    await this.touch(press);
    const isChanged = () => heard.slice(from).some((said) => said.includes("un collègue l"));
    await this.until(async () => isChanged() || (await this.isSent()), press);
    // They have looked at what the colleague did, and still want it.
    if (isChanged()) await this.cancelDish(name);
  }

  /** Everything was cancelled, and nobody sits there any more. */
  async free(table: string): Promise<void> {
    await this.touch([{ try: "^Libérer la table" }]);
    await this.look(table, "Libre");
    await this.touch([tap("^(Annuler|Fermer)$")]);
    await this.leave();
  }

  async useCreditNote(code: string): Promise<void> {
    await this.touch([
      tap("avoir$"),
      { write: "Code avoir", text: code },
      tap("^Verifier"),
      tap("^Utiliser l'avoir$"),
      { read: `Avoir ${code}` },
    ]);
  }

  async nameCustomer(name: string): Promise<void> {
    const search = [tap("^Identifier le client"), { write: "Nom ou telephone", text: name }];
    await this.touch(search);
    const isFound = () =>
      this.touch([tap(`^${name}`)], A_MOMENT_MS).then(
        () => true,
        () => undefined,
      );

    await this.until(isFound, [tap("^Fermer$"), ...search]);
  }

  async changeTable(target: string): Promise<void> {
    await this.touch([tap("^Changer de table"), chosen(target), tap("^Transferer$")]);
    await this.isAt(target);
  }

  async joinTable(target: string): Promise<void> {
    await this.touch([
      tap("^Fusionner avec une table"),
      chosen(target),
      tap("^Fusionner$"),
      tap("^(Fusionner|Confirmer|Oui)"),
    ]);
    await this.isAt(target);
  }

  /** One unit of the first dish goes to another table, either way that the till offers. */
  async moveDish(target: string): Promise<void> {
    if (this.random() < 0.5) {
      await this.touch([tap("^Transférer des articles"), tap("^Plus : "), chosen(target)]);
      await this.untilSaid(/article\(s\) transféré\(s\) sur/, [tap("^Transférer 1 article")]);
    } else {
      await this.touch([tap("^Transférer sur une autre table"), chosen(target)]);
      await this.untilSaid(/ transféré sur /, [tap(`^Transférer sur ${target}`)]);
    }
  }

  /** What the server asks. Until the till knows it, nobody can pay, and it says its own estimate. */
  private async readBill(): Promise<number | undefined> {
    const { page } = this.cashier;
    const isRead = await page
      // Where nothing is left to pay there is nothing to share.
      .getByRole("button", { name: /^(Partager par montant|Solder la table à 0)/, disabled: false })
      .waitFor({ timeout: A_MOMENT_MS })
      .then(
        () => true,
        () => false,
      );

    if (!isRead) return undefined;

    if (await page.getByRole("button", { name: "Réessayer" }).isVisible()) {
      await page.waitForTimeout(1000);
      return undefined;
    }

    const [left] = await this.touch([LEFT]);
    return centsOf(left);
  }

  private async openBill(table: string): Promise<number> {
    await this.go("/tables/bills");
    const collect: Touch = { tap: "^Encaisser$", at: `^Table (Table )?T?${table}(?!\\d)` };
    // A table that only the waiters' app serves is not among them before it asks for its bill.
    const isThere =
      this.random() < 0.5 &&
      (await this.touch([collect], 1500).then(
        () => true,
        () => false,
      ));

    await (isThere ? this.isAt(table) : this.look(table));
    await this.touch([tap(BILL)]);
    return this.until(() => this.readBill(), [tap("^Réessayer")]);
  }

  /** Gives what the guest paid for a dish of their own. */
  private async payDish(isCash: boolean): Promise<number> {
    const [part] = await this.touch([
      tap("0 sur \\d+ sélectionné"),
      { read: "Cette personne paie ?([\\d\\s]+,\\d\\d)" },
      ...(isCash ? [tap("^Espèces"), tap("^Valider le paiement")] : [tap("^TPE externe")]),
      { read: "1 part payée" },
    ]);

    return centsOf(part);
  }

  private payHalf(isCash: boolean) {
    return this.touch([
      tap("^Partager par montant"),
      tap("^2 parts"),
      tap(isCash ? "^Espèces" : "^TPE externe"),
      { read: "1 paiement\\(s\\) encaisse" },
    ]);
  }

  /** One guest pays half of it, or a dish, and leaves. Gives what they paid. */
  async takePart(table: string, isCash = true): Promise<number> {
    const total = await this.openBill(table);
    await (this.random() < 0.5 ? this.payHalf(isCash) : this.payDish(isCash));
    const left = centsOf((await this.touch([LEFT]))[0]);
    await this.leave();
    return total - left;
  }

  /** Brings a table that another till serves to this one, from the floor plan or from one of its orders. */
  async takeOver(table: string, orderNumber: string): Promise<void> {
    const take = tap(`^Reprendre la table T?${table}`);

    if (this.random() < 0.5) {
      await this.look(table);
      await this.touch([take]);
    } else {
      await this.go("/history");
      await this.touch([{ write: "N° de commande", text: orderNumber }]);
      await openListed(this.cashier.page, orderNumber, this.mark);
      await this.touch([take]);
    }

    await this.isAt(table);
    await this.leave();
  }

  /** One person pays all of it. Where it has changed, or more was ordered meanwhile, they are asked again. */
  async payAll(table: string, meanwhile: () => void = () => undefined): Promise<number> {
    const { page, heard } = this.cashier;
    const pay = page.getByRole("button", { name: /^TPE externe/, disabled: false });
    const nothingLeft = page.getByRole("button", { name: "Solder la table à 0", disabled: false });
    const isFree = () => page.url().endsWith("#/tables");
    await this.openBill(table);
    meanwhile();
    let paid = 0;

    for (let left = TRIES; left > 0; left -= 1) {
      // What they held out for another sum is given back.
      await this.touch([{ try: "^Réessayer" }, { try: "^Annuler cette part" }, { try: "^Tout sélectionner" }]);
      await pay.or(nothingLeft).first().waitFor();
      const from = heard.length;
      const isRefused = () => heard.slice(from).some((said) => IS_REFUSED.test(said) && !IS_KEPT.test(said));
      const isKept = async () =>
        heard.slice(from).some((said) => IS_KEPT.test(said)) &&
        ((await nothingLeft.isVisible()) || (await pay.isVisible()));

      let asked = 0;
      if (await nothingLeft.isVisible()) {
        // A dish was cancelled as they paid for it.
        const [tooMuch] = await this.touch([
          { read: "((?:[\\d\\s]+,\\d\\d)?) ?€ de trop|Solder la table" },
          tap("^Solder la table à 0"),
        ]);

        asked = -centsOf(tooMuch);
      } else asked = centsOf((await this.touch([{ press: "^TPE externe ?([\\d\\s]+,\\d\\d)" }]))[0]);
      const isNextGuest = () => page.getByText("Touchez les articles à gauche").isVisible();

      for (let looks = 600; !isFree() && !isRefused() && !(await isKept()) && !(await isNextGuest()); looks -= 1) {
        if (looks === 0)
          throw new Error(`${this.mark}: nothing is said of the payment: ${heard.slice(from).join(" / ")}`);
        await page.waitForTimeout(50);
      }

      if (!isRefused()) paid += asked;

      if (isFree()) {
        await this.leave();
        return paid;
      }
    }

    throw new Error(`${this.mark} cannot pay: ${heard.slice(-6).join(" / ")}`);
  }

  /** Takes the money of a table, from two guests where there are so many. */
  async takePayment(table: string, guests: 1 | 2, beforeLast: () => void): Promise<TablePaid> {
    const total = await this.openBill(table);
    let firstGuest = guests === 1 ? total : 0;
    let last = [tap("^Tout sélectionner"), tap("^TPE externe")];

    if (guests === 2 && this.random() < 0.5) {
      await this.payHalf(true);
      last = [tap("^Reste$"), tap("^TPE externe")];
    } else if (guests === 2) firstGuest = await this.payDish(true);

    beforeLast();
    await this.touch(last);
    const isFree = () =>
      this.cashier.page
        .waitForFunction(() => location.hash === "#/tables", undefined, { timeout: 2 * A_MOMENT_MS })
        .then(
          () => true,
          () => undefined,
        );

    // What a refused payment had chosen stays chosen.
    await this.until(isFree, [
      { try: BILL },
      { try: "^Réessayer" },
      { try: "^Valider sa part" },
      { try: "^Reste$" },
      { try: "^TPE externe" },
    ]);
    await this.leave();
    return { total, firstGuest };
  }
}
