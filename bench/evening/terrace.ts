import { wait } from "@/core/lib/wait";
import { signInToDemo } from "../../server/demo/commands";
import { pick, type Random } from "../../server/demo/random";
import type { Cashier } from "./cashier";
import { type House, loseAnswer, openListed } from "./doors";
import { touch, type Touch } from "./hands";
import { centsOf } from "./money";
import type { Party } from "./parties";
import { BILL_PRICED_MS, MARKED_CANCELLATIONS } from "./serverKind";
import { TableService } from "./tableService";

/** What guests outside are offered, with its prices in cents. */
const MENU: Readonly<Record<string, number>> = {
  "soupe-oignon": 890,
  frites: 490,
  fondant: 850,
  cola: 420,
  crepes: 750,
  expresso: 220,
  blanche: 520,
};
/** Some of them make a deal together, from whatever order they are. */
const ROUNDS = [
  ["soupe-oignon", "crepes"],
  ["expresso", "frites"],
  ["blanche", "blanche", "fondant"],
  ["blanche", "blanche", "cola"],
  ["cola"],
];
const PERCENT_OFF = 10;
const AMOUNT_OFF = 2;
const TIP = 1.5;

const WAYS = [
  "whole",
  "whole",
  "in parts",
  "by two tills at once",
  "answer lost",
  "late dish",
  "dish on its way",
  "moved inside",
  "joined by friends",
] as const;

const MEANS = ["^Espèces", "^Carte \\(TPE externe\\)", "^Ticket resto"];
const PATIENCE_MS = 30_000;
/** The till also says of one order that it is paid. */
const IS_PAID = /^Terrasse .* encaissée$/;
const SAID = /^Terrasse .* encaissée$|montant a changé|autre caisse|interrompu|injoignable/i;

interface WaiterOrder {
  id: string;
  displayOrderNumber: string;
  items: Array<{ id: string; productId?: string }>;
  /** What is left on it, one name a portion. */
  dishes: string[];
}

/**
 * What is paid together costs this by the menu, in cents: an espresso with crêpes is half its price, one beer of four
 * is free.
 */
function priceOf(dishes: readonly string[], percentOff: number): number {
  const count = (dish: string) => dishes.filter((each) => each === dish).length;
  const price =
    dishes.reduce((sum, dish) => sum + (MENU[dish] ?? 0), 0) -
    110 * Math.min(count("crepes"), count("expresso")) -
    520 * Math.floor(count("blanche") / 4);

  return price - Math.round((price * percentOff) / 100);
}

/**
 * People outside, whose tables are on no plan. A waiter serves them with the app, and whatever till stands free takes
 * their money.
 */
export async function dineOutside(
  { backEnd, cashiers }: House,
  random: Random,
  mark: string,
  number: number,
  inside: string,
): Promise<Party> {
  const name = `Terrasse ${number}`;
  const way = pick(random, WAYS);
  const served = { dishes: {} as Record<string, number>, percentOff: 0, amountOff: 0 };
  const party = { mark, paid: 0, sends: 0, tables: [name], served, price: 0, way, receipts: 0 };
  const orders: WaiterOrder[] = [];
  const { call, readItems } = await signInToDemo(backEnd.url);
  const open = async (tableName: string) =>
    (await call<{ data: { bill: { id: string } } }>("POST", "/api/waiter/bills", { tableName, covers: 2 })).data.bill
      .id;
  const ask = (id: string) => call("POST", `/api/admin/table-bills/${id}/request`, {});
  let bill = await open(name);
  let sends = 0;

  const serve = async (dishes: readonly string[]): Promise<void> => {
    const items = await readItems(dishes.map((dish) => `${dish}=${mark}`));
    const { order } = await call<{ order: WaiterOrder }>("POST", `/api/waiter/bills/${bill}/orders`, {
      items,
      kitchenNote: mark,
      idempotencyKey: `${mark}-${(sends += 1)}`,
    });

    party.sends += 1;
    orders.push({ ...order, dishes: [...dishes] });
  };

  for (let count = 2 + Math.floor(random() * 3); count > 0; count -= 1) await serve(pick(random, ROUNDS));
  const [first, second] = orders;
  if (!first || !second) throw new Error("They order at least twice");

  // With its only dish the whole order would be gone.
  if (random() < 0.3 && first.dishes.length > 1) {
    const dish = first.items.at(-1);
    await call("POST", `/api/waiter/bills/${bill}/orders/${first.id}/items/${dish?.id}/cancel`, {
      quantity: 1,
      reason: "Erreur de saisie",
    });
    first.dishes.splice(first.dishes.indexOf(dish?.productId ?? ""), 1);
    party.sends += MARKED_CANCELLATIONS;
  }

  const gift = random();
  if (gift < 0.3) served.percentOff = PERCENT_OFF;
  else if (gift < 0.6) served.amountOff = AMOUNT_OFF;
  if (gift < 0.6)
    await call("PATCH", `/api/waiter/bills/${bill}`, {
      discount: gift < 0.3 ? { type: "percent", value: PERCENT_OFF } : { type: "amount", value: AMOUNT_OFF },
    });
  const tip = random() < 0.2 ? TIP : 0;
  if (tip > 0) await call("PATCH", `/api/waiter/bills/${bill}`, { tip });

  const someone = () => pick(random, cashiers);
  const cardOf = (table: string) => `^Addition ${table} ${table} (?!bis)`;

  const openPanel = async ({ page }: Cashier, table: string) => {
    await page.evaluate(() => void (location.hash = "/tables/bills"));
    await touch(page, [{ tap: "^Encaisser$", at: cardOf(table) }], PATIENCE_MS);
    // Whoever looks at it before they ask for the money sees the sum with its deals.
    await wait(BILL_PRICED_MS);
  };

  const shownAt = async ({ page }: Cashier, table: string) =>
    centsOf((await touch(page, [{ read: "Moyen de paiement pour ?([\\d\\s]+,\\d\\d)", at: cardOf(table) }]))[0]);

  /** Holds out the money once. Gives what the till says of it. */
  const press = async ({ page, heard }: Cashier, table: string): Promise<string> => {
    const from = heard.length;
    await touch(page, [{ tap: pick(random, MEANS), at: cardOf(table) }]);

    for (let left = PATIENCE_MS / 50; left > 0; left -= 1) {
      const said = heard.slice(from).find((text) => SAID.test(text));
      if (said) return said;
      await wait(50);
    }

    throw new Error(
      `${mark}: nothing is said of ${table}, paid ${way}: ${heard.slice(from).join(" / ")} in: ${await page.locator("body").innerText()}`,
    );
  };

  const leave = ({ page }: Cashier) => page.evaluate(() => void (location.hash = "/manual"));

  /** Takes all that is left, as often as the till wants to be asked. */
  const collect = async (
    cashier: Cashier,
    table: string,
    meanwhile: () => Promise<unknown> = async () => undefined,
  ): Promise<void> => {
    await openPanel(cashier, table);
    let shown = await shownAt(cashier, table);
    await meanwhile();

    for (let tries = 6; tries > 0; tries -= 1) {
      const said = await press(cashier, table);

      if (IS_PAID.test(said)) {
        party.paid += shown;
        party.receipts += 1;
        return leave(cashier);
      }

      await wait(1500);
      const isThere = await cashier.page.getByRole("article", { name: `Addition ${table}`, exact: true }).isVisible();
      const left = isThere ? await shownAt(cashier, table) : 0;
      // What was taken before it failed.
      if (/interrompu/.test(said)) party.paid += shown - left;
      if (!isThere) return leave(cashier);

      shown = left;
    }

    throw new Error(`${mark} cannot pay ${table}, ${way}: ${cashier.heard.slice(-6).join(" / ")}`);
  };

  /** One of them leaves early: their order is paid from the history. */
  const payOrder = async (cashier: Cashier, { displayOrderNumber }: WaiterOrder): Promise<void> => {
    const panel = `^Details de la commande .*#${displayOrderNumber}\\b`;
    const inPanel = (control: string): Touch => ({ tap: control, at: panel });
    await cashier.page.evaluate(() => void (location.hash = "/history"));
    await touch(cashier.page, [{ write: "N° de commande", text: displayOrderNumber }]);
    await openListed(cashier.page, displayOrderNumber, mark);
    const [sum] = await touch(
      cashier.page,
      [
        { read: `${tip > 0 ? "Reste dû" : "Total TTC"} ?([\\d\\s]+,\\d\\d)`, at: panel },
        inPanel("^Espèces"),
        inPanel("^Confirmer — rendu"),
      ],
      PATIENCE_MS,
    );

    party.paid += centsOf(sum);
    await wait(1500);
    await leave(cashier);
  };

  await ask(bill);

  switch (way) {
    case "whole":
      await collect(someone(), name);
      break;
    case "in parts":
      await payOrder(someone(), first);
      await collect(someone(), name);
      break;

    case "by two tills at once": {
      for (const cashier of cashiers) await openPanel(cashier, name);
      const shown = await Promise.all(cashiers.map((cashier) => shownAt(cashier, name)));
      const said = await Promise.all(cashiers.map((cashier) => press(cashier, name)));
      party.receipts = 1;
      said.forEach((text, index) => (party.paid += IS_PAID.test(text) ? (shown[index] ?? 0) : 0));
      for (const cashier of cashiers) await leave(cashier);
      break;
    }

    case "answer lost": {
      const cashier = someone();
      let restore = async () => undefined as unknown;
      await collect(cashier, name, async () => {
        restore = await loseAnswer(cashier, Math.floor(random() * 6));
      });
      await restore();
      break;
    }

    case "late dish":
      await collect(someone(), name, () => serve(["fondant"]));
      break;

    case "dish on its way": {
      let late: Promise<unknown> = Promise.resolve();
      const delay = random() * 250;
      await collect(someone(), name, async () => {
        late = wait(delay)
          .then(() => serve(["fondant"]))
          .catch(async () => {
            // They have just paid: it is a new bill, and what they are given off is noted on it again.
            bill = await open(name);
            if (served.percentOff > 0)
              await call("PATCH", `/api/waiter/bills/${bill}`, {
                discount: { type: "percent", value: served.percentOff },
              });
            await serve(["fondant"]);
          });
      });
      await late;
      const { data } = await call<{ data: { bills: Array<{ id: string; remainingAmount: number }> } }>(
        "GET",
        "/api/admin/table-bills",
      );

      if (data.bills.some(({ id, remainingAmount }) => id === bill && remainingAmount > 0)) {
        await ask(bill);
        await collect(someone(), name);
      }

      break;
    }

    case "moved inside":
      await call("POST", `/api/admin/table-bills/${bill}/relocate`, { toTableId: `table-${inside}` });
      party.tables.push(inside);
      party.paid += (await new TableService(someone(), random, mark).takePayment(inside, 1, () => undefined)).total;
      break;

    case "joined by friends": {
      const friends = await open(`${name} bis`);
      await call("POST", `/api/admin/table-bills/${friends}/attach-orders`, { orderIds: [second.id] });
      // A discount stays with its table: what the friends are given off is noted on their bill.
      if (served.percentOff > 0)
        await call("PATCH", `/api/waiter/bills/${friends}`, {
          discount: { type: "percent", value: served.percentOff },
        });
      await ask(friends);
      await collect(someone(), name);
      await collect(someone(), `${name} bis`);
    }
  }

  /** Who pays apart has the deals of what they had. */
  const apart = way === "in parts" ? first : way === "joined by friends" ? second : undefined;
  const together = orders.flatMap((order) => (order === apart ? [] : order.dishes));
  party.price =
    priceOf(together, served.percentOff) +
    priceOf(apart?.dishes ?? [], served.percentOff) -
    100 * served.amountOff +
    Math.round(tip * 100);
  for (const dish of orders.flatMap((order) => order.dishes)) served.dishes[dish] = (served.dishes[dish] ?? 0) + 1;
  return party;
}
