/*
 * Turns the words of a command line into orders posted to a running demo server. playCustomers
 * checks the command, signs in, then hands each order to place, which reads the dishes, opens a
 * table bill if needed, posts the order and says one line about it. CHANNELS supplies the fields
 * in which the ways of ordering differ.
 */
import { randomUUID } from "node:crypto";
import { type DemoCommand, signInToDemo } from "./commands";

/** Customers who order without a till, played from the command line: their orders can be seen, printed and handled. */

const USAGE = `Usage: npm run online -- COMMAND

  web [Nx]DISH...           ordered and paid on the web, to be collected
  kiosk [Nx]DISH...         ordered and paid at a kiosk
  delivery [Nx]DISH...      ordered with a delivery service
  table TABLE [Nx]DISH...   ordered with the code on a table, to be paid there
  counter [Nx]DISH...       ordered at a kiosk, to be paid at the counter
  rush [COUNT]              so many orders of all kinds, one after the other

  A dish may have options and a note: burger-comptoir:saignant  "curry=sans coriandre"`;

type Channel = "web" | "kiosk" | "delivery" | "table" | "counter";

/**
 * Only web, kiosk and delivery are marked as paid; table and counter orders leave isPaid out and
 * are settled later. The order of the keys is the order in which a rush goes through them.
 */
const CHANNELS: Readonly<Record<Channel, (guest: string, table: string) => object>> = {
  web: (customerName) => ({
    source: "CLICK_COLLECT",
    serviceMode: "TAKEAWAY",
    isPaid: true,
    customerName,
    customerPhone: "0600000000",
  }),
  kiosk: () => ({ source: "KIOSK", serviceMode: "DINE_IN", isPaid: true, kioskId: "borne-entree" }),
  delivery: (customerName) => ({
    source: "DELIVERY",
    serviceMode: "DELIVERY",
    isPaid: true,
    customerName,
    deliveryAddress: "4 rue Mercière",
    deliveryPostalCode: "69002",
    deliveryCity: "Lyon",
  }),
  table: (_guest, table) => ({ source: "TABLE_QR", serviceMode: "DINE_IN", kitchenNote: `Table ${table}` }),
  counter: () => ({ source: "KIOSK", serviceMode: "TAKEAWAY", kioskId: "borne-entree" }),
};

/**
 * Looks at own keys only, so a word such as toString does not pass for a channel.
 */
const isChannel = (word: string): word is Channel => Object.hasOwn(CHANNELS, word);

const GUESTS = ["Jeanne", "Malik", "Sofia", "Arthur", "Inès"];
const TABLES = ["4", "T2", "8", "T5"];
const RUSH_DISHES = [["2xfrites", "limonade"], ["pita:potatoes"], ["saumon", "the"], ["fondant", "2xexpresso"]];

/**
 * Wraps round the list, which must not be empty: index 5 of five guests is the first one again.
 */
const turn = <T>(list: readonly T[], index: number): T => list[index % list.length] as T;

/** Places orders as customers do. Fails with a sentence that says what is wrong. */
export async function playCustomers(args: readonly string[], { url, say }: DemoCommand): Promise<void> {
  const [command = "", ...rest] = args;
  const isRush = command === "rush";

  // Settled before signing in, so help and a mistyped command need no server. Help says the usage,
  // an unknown word throws it.
  if (!isRush && !isChannel(command)) {
    if (command === "" || command === "help") return say(USAGE);
    throw new Error(USAGE);
  }

  const { call, readItems, openBill } = await signInToDemo(url);

  const place = async (channel: Channel, guest: string, table: string, dishes: readonly string[]) => {
    const items = await readItems(dishes);
    if (items.length === 0) throw new Error(USAGE);

    // The bill is opened only after the dishes have been read, so a wrong dish leaves no empty
    // bill on the table.
    const bill = channel === "table" ? { externalTableBillId: (await openBill(table)).id } : {};
    const { order } = await call<{ order: { displayOrderNumber: string } }>("POST", "/api/outside/orders", {
      ...CHANNELS[channel](guest, table),
      ...bill,
      items,
      idempotencyKey: randomUUID(),
    });

    say(`#${order.displayOrderNumber}: ${channel}, ${dishes.join(" ")}`);
  };

  if (isRush) {
    // Without a number it places 10. A word gives NaN, which the next line refuses along with
    // fractions and anything below 1.
    const count = Number(rest[0] ?? 10);
    if (!Number.isInteger(count) || count < 1) throw new Error(USAGE);
    // Each order is awaited before the next. The lists differ in length, so combinations shift:
    // order 6 is web, Jeanne and the pita.
    for (let index = 0; index < count; index += 1)
      await place(
        turn(Object.keys(CHANNELS) as Channel[], index),
        turn(GUESTS, index),
        turn(TABLES, index),
        turn(RUSH_DISHES, index),
      );
  } else if (isChannel(command)) {
    // Only the table command has a table before its dishes. For the others a filler takes that
    // place, so that the first dish is not swallowed.
    const [table = "", ...dishes] = command === "table" ? rest : ["", ...rest];
    await place(command, turn(GUESTS, Date.now()), table, dishes);
  }
}
