import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { OrderRecord } from "../../server/model";
import { addedSince, isSold, type Sale } from "./cashier";
import { CARD, CARD_DISHES } from "./doors";
import type { Evening } from "./evening";
import { markOfOrder } from "./marks";
import { cents, centsOf, money } from "./money";
import { HEARS_OF_EVERY_REFUND } from "./serverKind";

/** Reads the tickets as they come: the virtual printers keep only the last ones. */
export class Tickets {
  private readonly read = new Map<string, string>();
  private readonly timer: ReturnType<typeof setInterval>;

  constructor(private readonly dataDir: string) {
    this.timer = setInterval(() => this.collect(), 500);
  }

  private collect(): void {
    for (const printer of ["comptoir", "cuisine"]) {
      const folder = join(this.dataDir, "printers", printer);
      if (!existsSync(folder)) continue;

      for (const name of readdirSync(folder)) {
        const key = `${printer}/${name}`;
        if (!name.endsWith(".txt") || this.read.has(key)) continue;
        const text = readFileSync(join(folder, name), "utf8");
        if (text.endsWith("\n")) this.read.set(key, text);
      }
    }
  }

  of(printer: "comptoir" | "cuisine"): string[] {
    this.collect();
    return [...this.read].filter(([key]) => key.startsWith(printer)).map(([, text]) => text);
  }

  stop(): void {
    clearInterval(this.timer);
  }
}

/**
 * One kitchen ticket an order and one more for the dishes that were given back, one receipt a payment. What is missing
 * was said, with the number of the order.
 */
export function checkTickets(
  { sales, parties, outside, heard }: Evening,
  tickets: Tickets,
  orders: readonly OrderRecord[],
  problems: string[],
): void {
  const failures = heard.filter((text) => /impression|imprime|Imprimante/i.test(text));

  const numberOf = (mark: string) => {
    const offline = /Vente OFF-(\w+)/.exec(sales.find((sale) => sale.mark === mark)?.said.join() ?? "");
    return offline?.[1] ?? orders.find((order) => markOfOrder(order) === mark)?.displayOrderNumber;
  };

  /** A ticket of a table is missed by the table's name: such a warning stands for one ticket only. */
  const wasSaidOfTable = (table: string) => {
    const index = failures.findIndex(
      (text) => text.includes(`cuisine non imprime pour ${table} :`) || text.includes(`commande Table ${table} `),
    );

    if (index >= 0) failures.splice(index, 1);
    return index >= 0;
  };

  const isUnread = ({ mark, said }: Sale) =>
    said.includes("(reloaded)") && orders.some((order) => markOfOrder(order) === mark && order.offlineBy !== undefined);
  /**
   * A sale without the back end whose page was closed at once: nobody read its provisional number, and no other sale
   * has it.
   */
  const wasSaidOfUnread = () =>
    failures.some((text) => {
      const number = /(?:#OFF-|commande )([0-9A-F]{6})\b/.exec(text)?.[1];
      return number !== undefined && !sales.some(({ said }) => said.join().includes(`OFF-${number}`));
    });

  const wasSaid = (mark: string) => {
    const sale = sales.find((each) => each.mark === mark);
    if (sale && isUnread(sale)) return wasSaidOfUnread();

    const { table } = sale ?? {};
    const tables = table === undefined ? (parties.find((party) => party.mark === mark)?.tables ?? []) : [table];

    return (
      failures.some((text) => new RegExp(`(#(OFF-)?|commande )${numberOf(mark)}\\b`).test(text)) ||
      tables.some(wasSaidOfTable)
    );
  };

  const kitchen = tickets.of("cuisine");
  const cooked = sales.filter((sale) => isSold(sale) || sale.payment === "later");
  const givenBack = new Set(orders.filter(({ refundedItemIds }) => refundedItemIds?.length).map(markOfOrder));
  // At a table the cooks find the dish by the table's name.
  const isCalledOff = ({ mark, payment }: Sale) => HEARS_OF_EVERY_REFUND && payment !== "table" && givenBack.has(mark);
  const expected = [
    ...cooked.map((sale) => ({ mark: sale.mark, sends: isCalledOff(sale) ? 2 : 1 })),
    ...parties.filter(({ ticketsBefore }) => ticketsBefore === undefined),
    ...outside.map((mark) => ({ mark, sends: 1 })),
  ];

  for (const { mark, sends } of expected) {
    const heardOf = new RegExp(`(?<![A-Z])${mark}`, "g");
    const own = kitchen.filter((ticket) => ticket.match(heardOf));
    // Dishes that are taken off at one moment stand on one ticket, each with its mark.
    const count = own.reduce(
      (all, ticket) => all + (ticket.includes("RETIRE:") ? (ticket.match(heardOf)?.length ?? 0) : 1),
      0,
    );

    if (count !== sends && !(count < sends && wasSaid(mark)))
      problems.push(
        `${mark} (${numberOf(mark)}) has ${count} kitchen tickets in place of ${sends}:\n${own.join("\n")}`,
      );
  }

  const receipts = tickets.of("comptoir");

  // Of an unread sale the receipt is printed again from the history, if the guest wants it.
  for (const sale of sales.filter((sold) => isSold(sold) && sold.payment !== "table" && !isUnread(sold))) {
    const order = orders.find((entry) => markOfOrder(entry) === sale.mark);
    const isOffline = /Vente OFF-/.test(sale.said.join());
    const title = new RegExp(isOffline ? `N° ${numberOf(sale.mark)}\\s` : `Ticket fiscal N° ${order?.fiscalNumber}\\s`);
    const own = receipts.filter((receipt) => title.test(receipt));
    const [total] = own.map((receipt) => centsOf(/TOTAL TTC: +([\d ]+\.\d\d)/.exec(receipt)?.[1]));
    if (own.length !== 1) {
      if (own.length > 1 || !wasSaid(sale.mark))
        problems.push(`${sale.mark} (${numberOf(sale.mark)}) has ${own.length} receipts`);
    } else if (order && total !== cents(order.total) && total !== cents(order.total) - addedSince(sale, order))
      problems.push(`The receipt of ${sale.mark} says ${money(total ?? 0)}, the back end ${money(cents(order.total))}`);
  }

  for (const { mark, tables, receipts: expectedCount } of parties) {
    const title = `Table ${tables[0]?.replace(/^Table /, "")}`;
    const isOfTable = (receipt: string) => [mark, title].every((text) => receipt.includes(text));
    const count = receipts.filter((receipt) => isOfTable(receipt) && !receipt.includes("ADDITION")).length;
    if (expectedCount !== undefined && count !== expectedCount)
      problems.push(`${mark} has ${count} receipts of its bill in place of ${expectedCount}`);
  }

  for (const ticket of [...kitchen, ...receipts])
    if (ticket.includes("FORMATION")) problems.push(`Somebody practised, and it was printed:\n${ticket}`);
  for (const text of heard) if (text.startsWith("PAGE ERROR")) problems.push(text);
}

/** Where two people served a table, the kitchen cooked what its guests got, dish by dish. */
export function cookedProblems({ parties, kitchenTickets }: Evening): string[] {
  const served = parties.filter(({ ticketsBefore }) => ticketsBefore !== undefined);

  return [...new Set(served.map(({ tables }) => tables[0] ?? ""))].flatMap((table) => {
    const own = served.filter(({ tables }) => tables[0] === table);
    const tickets = kitchenTickets
      .slice(own[0]?.ticketsBefore)
      .filter((ticket) => new RegExp(`TABLE ${table}\\b`).test(ticket));
    const said = tickets.join("\n").replace(/\s+/g, " ");

    return CARD_DISHES.flatMap((dish) => {
      const lines = [...said.matchAll(new RegExp(`(-?\\d+)x (RETIRE: )?(?:AJOUT: )?${CARD[dish].name}`, "g"))];
      const heard = lines.reduce(
        (total, [, quantity, isRemoved]) => total + Number(quantity) * (isRemoved ? -1 : 1),
        0,
      );
      const wanted = own.reduce((total, party) => total + (party.served?.dishes[dish] ?? 0), 0);

      return heard === wanted
        ? []
        : [
            `The kitchen made ${heard} ${dish} for ${own.map(({ mark, way }) => `${mark} (${way})`).join(", ")} in place of ${wanted}:\n${tickets.join("\n")}`,
          ];
    });
  });
}
