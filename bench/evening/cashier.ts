import type { BrowserContext, Locator, Page } from "playwright-core";
import type { OrderRecord } from "../../server/model";
import { type Guest, type Payment, tap } from "./guests";
import { touch, type Touch } from "./hands";
import { centsOf } from "./money";
import { KEEPS_OFFLINE_PRICES } from "./serverKind";

/** A sale as the cashier saw it. */
export interface Sale {
  mark: string;
  till: string;
  payment: Payment;
  /** What the guest was asked for, in cents. */
  due: number;
  /** What the till said about it. */
  said: string[];
  /** Where the guest sits: the till calls the order by it. */
  table?: string;
}

/** An order whose card was refused awaits another payment. */
export const isSold = ({ payment, said }: Sale): boolean =>
  payment !== "later" && !said.some((text) => /conservee en attente/.test(text));

/**
 * The menu may change as a table's dishes are on their way: the till then takes over the server's price. So it is with
 * a sale without a network, where the server prices it as it arrives. Each day adds ten cents to the dish.
 */
export function addedSince({ payment, said }: Sale, { items }: Pick<OrderRecord, "items">): number {
  const isPricedLater = payment === "table" || (!KEEPS_OFFLINE_PRICES && /Vente OFF-/.test(said.join()));

  return isPricedLater
    ? 10 * items.reduce((sum, { productId, quantity }) => sum + (productId === "terrine" ? quantity : 0), 0)
    : 0;
}

const PAY: Readonly<Record<Exclude<Payment, "table">, Touch[]>> = {
  cash: [tap("^Espèces"), tap("^2$"), tap("^0$"), tap("^0$"), tap("^Valider")],
  exact: [tap("^Espèces"), tap("^Valider")],
  card: [tap("^Carte bancaire")],
  external: [tap("TPE externe")],
  split: [
    tap("^Paiement séparé"),
    tap("^Par montant"),
    tap("^3 parts"),
    tap("^Espèces"),
    tap("^Reste"),
    tap("^Carte"),
    tap("^Valider"),
  ],
  voucher: [tap("Ticket restaurant")],
  "credit-note": [tap("TPE externe")],
  later: [tap("^Payer plus tard"), tap("^Remettre")],
};

/** Out of reach without the back end, or until the till has heard of the terminal again. */
const NEEDS_TERMINAL: readonly Payment[] = ["card", "split"];

const VOUCHER_CAP = 2500;
/** What ends a sale; the till also speaks of earlier ones. */
const IS_OVER =
  /encaissee$|Vente enregistrée|enregistree hors-ligne|hors-ligne : encaissez|remise :|conservee|reessayer|refus|impossible|indisponible|seulement en ligne|reste pas assez/i;
const IS_SERVED = /envoyé en cuisine|envoi en cuisine/i;
const TRY_AGAIN = /veuillez reessayer/;
/** Credit notes and points: the guest waits until the back end is there. */
const NEEDS_SERVER = /seulement en ligne/;
const IS_SOLD_OUT = /reste pas assez/i;
const IS_REFUSED = /hors-ligne : encaissez|indisponible/i;

/** In the page: with change to give, or while another sale waits, the till does not say the number that it prints. */
function nameOfflineSale(): string {
  const queue = JSON.parse(localStorage.getItem("caisse_offline_queue") ?? "[]") as Array<{ id: string }>;
  return `Vente OFF-${queue.at(-1)?.id.slice(-6).toUpperCase()}`;
}

/** Somebody who sells at a till, and remembers everything that it said. */
export class Cashier {
  /** How much of what was heard belongs to earlier guests. */
  private known = 0;

  constructor(
    readonly till: string,
    readonly device: BrowserContext,
    public page: Page,
    readonly heard: string[],
    /** Who it is, in the order of the team. */
    readonly member: number,
  ) {}

  /** There as soon as the register can be used. */
  get register(): Locator {
    return this.page.getByRole("button", { name: /^Encaisser/ }).first();
  }

  listen(): string[] {
    const news = this.heard.slice(this.known);
    this.known = this.heard.length;
    return news;
  }

  private touch(touches: readonly Touch[], patienceMs?: number) {
    return touch(this.page, touches, patienceMs);
  }

  /** Rings up an order and takes its payment. Gives back what the guest owed; the till has not answered yet. */
  async ringUp({ payment, order, tip, table, creditNote }: Guest, patienceMs?: number): Promise<number> {
    this.listen();
    await this.touch(order, patienceMs);

    if (payment === "table") {
      const [total] = await this.touch(
        [
          { read: "Encaisser ([\\d ]+,\\d\\d)" },
          tap("^Envoyer à une table"),
          tap(`^${table}, `),
          tap("^Envoyer en cuisine"),
        ],
        patienceMs,
      );

      return centsOf(total);
    }

    if (creditNote)
      await this.touch(
        [tap("avoir$"), { write: "Code avoir", text: creditNote }, tap("^Verifier"), tap("^Utiliser l'avoir$")],
        patienceMs,
      );
    const [asked] = await this.touch(
      [tap("^Encaisser"), ...(tip ? [tap("^2€")] : []), { read: "À payer ?([\\d ]+,\\d\\d)" }],
      patienceMs,
    );
    const due = centsOf(asked);
    await this.touch(PAY[payment], patienceMs);
    if (payment === "voucher" && due > VOUCHER_CAP) await this.touch([tap("^Complement en especes")]);
    return due;
  }

  /** Waits until the till has said how it went. */
  async finish(payment: Payment, patienceMs = 60_000): Promise<string[]> {
    const said: string[] = [];
    /**
     * What waits to be settled stays on the screen, and is there again after each dialog: only when nothing else comes
     * is it about this sale.
     */
    const repeated: string[] = [];
    const earlier = new Set(this.heard.slice(0, this.known).filter((text) => /conservee en attente/.test(text)));
    let looks = patienceMs / 10;
    const isOver = payment === "table" ? IS_SERVED : IS_OVER;

    while (!said.some((text) => isOver.test(text))) {
      looks -= 1;
      if (looks < 0)
        throw new Error(
          `The till does not say how the sale ended: ${said.join(" / ")} in: ${await this.page.locator("body").innerText()}`,
        );

      for (const text of this.listen()) (earlier.has(text) ? repeated : said).push(text);
      if (looks < patienceMs / 20) said.push(...repeated.splice(0));
      // In the page: its clock stands still with it.
      await this.page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 10)));
    }

    if (said.some((text) => text.includes("Vente enregistrée"))) said.push(await this.page.evaluate(nameOfflineSale));
    return said;
  }

  /** Also what a card was to pay of a shared bill: the till still has the parts of the others. */
  async takeCash(): Promise<void> {
    const shared = this.page.getByRole("dialog", { name: "Paiement scindé" });
    // After a reload it is open already.
    if (!(await shared.isVisible())) await this.touch([tap("^Encaisser")]);
    await this.page.getByRole("dialog").first().waitFor();
    await this.touch(
      (await shared.isVisible())
        ? [
            { tap: "^Supprimer ce paiement", at: "^Carte" },
            tap("^Par montant"),
            tap("^Reste$"),
            tap("^Espèces"),
            tap("^Valider"),
          ]
        : PAY.exact,
    );
  }

  /** Waits for the end of a sale. What the till cannot do without its back end, the cashier does in another way. */
  async conclude(guest: Guest): Promise<Pick<Sale, "payment" | "said" | "table">> {
    const said = await this.finish(guest.payment);
    const isLater = guest.payment === "later";

    while (isLater && TRY_AGAIN.test(said.at(-1) ?? "")) {
      await this.touch([tap("^Remettre")]);
      said.push(...(await this.finish(guest.payment)));
    }

    while (NEEDS_SERVER.test(said.at(-1) ?? "")) {
      await this.page.waitForTimeout(1000);
      await this.takeCash();
      said.push(...(await this.finish("exact")));
    }

    if (!said.some((text) => IS_REFUSED.test(text) || (!isLater && TRY_AGAIN.test(text))))
      return { payment: guest.payment, said, ...(guest.payment === "table" ? { table: guest.table } : {}) };

    await this.takeCash();
    said.push(...(await this.finish("exact")));
    return { payment: "exact", said };
  }

  /**
   * Serves a guest to the end. Without its back end the till refuses some things: then the cashier finds another way.
   */
  async serve(wish: Guest, isTroubled: boolean): Promise<Sale> {
    let guest = wish;

    for (let attempt = 1; ; attempt += 1) {
      try {
        const due = await this.ringUp(guest, isTroubled ? 3000 : undefined);
        const end = await this.conclude(guest);
        if (!end.said.some((text) => IS_SOLD_OUT.test(text))) return { mark: guest.mark, till: this.till, due, ...end };

        guest = { ...guest, order: guest.order.filter((each) => !("try" in each)) };
        await this.startOver();
      } catch (error) {
        if (!isTroubled || attempt === 10) throw error;
        this.heard.push(`(again) ${guest.mark} ${String(error).slice(0, 400)}`);
        if (NEEDS_TERMINAL.includes(guest.payment)) guest = { ...guest, payment: "exact" };
        await this.startOver();
      }
    }
  }

  private async startOver(): Promise<void> {
    while ((await this.page.getByRole("dialog").count()) > 0)
      await this.touch([tap("^(Fermer|Annuler|Retour|Abandonner)$")]);
    if (await this.page.getByRole("button", { name: "Vider" }).isVisible()) await this.touch([tap("^Vider")]);
    await this.page.waitForTimeout(1500);
  }
}
