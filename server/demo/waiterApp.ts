/*
 * Plays one waiter's command against a running server, over the same kind of HTTP calls for each.
 * The first word picks the command and the second is mostly a table name; what follows depends on
 * the command. After signing in, the commands that change a bill first find it through its table,
 * then send one request with the bill's id and say one line about the result. Nothing is kept
 * between two runs: the bills are fetched anew.
 */
import { randomUUID } from "node:crypto";
import type { TableBill } from "@/tables/store/billData";
import { type DemoCommand, plain, signInToDemo } from "./commands";

/**
 * A waiter with the waiters' app, played from the command line: what a till shows of such tables can be seen and tried
 * without the app.
 */

const USAGE = `Usage: npm run waiter -- COMMAND

  tables                         the tables and their bills
  menu [WORD]                    what can be ordered
  order TABLE [Nx]DISH...        opens the bill where there is none, and sends the dishes
                                 2xfrites  burger-comptoir:saignant,s-mayo  "curry=sans coriandre"
  cancel TABLE DISH [REASON]     takes one of a dish back
  bill TABLE                     asks for the bill
  move TABLE TABLE               the guests change tables
  tip TABLE AMOUNT               a tip given at the table
  discount TABLE PERCENT         a discount on the whole table`;

/** Does one thing as the waiter Léa. Fails with a sentence that says what is wrong. */
export async function playWaiter(args: readonly string[], { url, say }: DemoCommand): Promise<void> {
  const [command, ...rest] = args;
  // Help is answered before signing in, so it needs no server.
  if (!command || command === "help") return say(USAGE);

  const { call, menu, readItems, tables, tableNamed, openBill } = await signInToDemo(url);

  const bills = async () =>
    (await call<{ data: { bills: TableBill[] } }>("GET", "/api/admin/table-bills?includeEmpty=true")).data.bills;

  // Goes from the typed name to the table and from its id to the bill. It throws where there is
  // none, so callers can use the result unchecked.
  const billOf = async (name: string | undefined) => {
    const table = await tableNamed(name);
    const bill = (await bills()).find(({ tableId }) => tableId === table.id);
    if (!bill) throw new Error(`${table.name} has no bill of the waiters' app.`);
    return bill;
  };

  const [tableName, ...more] = rest;

  switch (command) {
    case "tables": {
      const open = await bills();

      for (const table of await tables()) {
        const bill = open.find(({ tableId }) => tableId === table.id);
        // Any status other than OPEN is shown as a bill asked for.
        const status = bill?.status === "OPEN" ? "open" : "bill asked for";
        const state = bill ? `${status}, ${bill.covers} guests, ${bill.remainingAmount.toFixed(2)} to pay` : "-";
        say(`${table.name.padEnd(12)}${state}`);
      }

      return;
    }

    case "menu":
      for (const { id, name } of await menu())
        if (!tableName || plain(`${id} ${name}`).includes(plain(tableName))) say(`${id.padEnd(38)}${name}`);
      return;

    case "order": {
      // Dishes are read before the table's bill is opened: an order without dishes fails here and
      // leaves no empty bill behind.
      const items = await readItems(more);
      if (items.length === 0) throw new Error(USAGE);

      const { id, tableName: name } = await openBill(tableName);
      // The key is new on each run, so the same order typed twice counts as two orders and not as
      // a repeat of one request.
      await call("POST", `/api/waiter/bills/${id}/orders`, { items, idempotencyKey: randomUUID() });
      return say(`${name}: sent to the kitchen.`);
    }

    case "cancel": {
      // Only one argument is read as the reason: several words need quotes in the shell.
      const [word = "", reason = "Erreur de saisie"] = more;
      const bill = await billOf(tableName);
      // Each item is paired with its order because the request below needs both ids. The first
      // match outside cancelled orders is taken.
      const found = bill.orders
        .flatMap((order) => (order.items ?? []).map((item) => ({ order, item })))
        .find(
          ({ order, item }) =>
            order.status !== "CANCELLED" && plain(`${item.productId} ${item.name}`).includes(plain(word)),
        );

      if (!found) throw new Error(`${bill.tableName} has no "${word}".`);

      await call("POST", `/api/waiter/bills/${bill.id}/orders/${found.order.id}/items/${found.item.id}/cancel`, {
        quantity: 1,
        reason,
      });
      return say(`${bill.tableName}: one ${found.item.name} less.`);
    }

    case "bill": {
      const bill = await billOf(tableName);
      await call("POST", `/api/admin/table-bills/${bill.id}/request`, {});
      return say(`${bill.tableName} asks for the bill.`);
    }

    case "move": {
      const [bill, target] = [await billOf(tableName), await tableNamed(more[0])];
      await call("POST", `/api/admin/table-bills/${bill.id}/relocate`, { toTableId: target.id });
      return say(`${bill.tableName} sits at ${target.name} now.`);
    }

    case "tip":

    case "discount": {
      const bill = await billOf(tableName);
      const value = Number(more[0]);
      // "discount T3 10" sends a percent discount of 10; "discount T3 0" sends null in its place.
      const discount = value > 0 ? { type: "percent", value } : null;
      await call("PATCH", `/api/waiter/bills/${bill.id}`, command === "tip" ? { tip: value } : { discount });
      return say(`${bill.tableName}: ${command} ${value}.`);
    }

    default:
      // Unlike "help", an unknown command fails, with the usage as its message.
      throw new Error(USAGE);
  }
}
