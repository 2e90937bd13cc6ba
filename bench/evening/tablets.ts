import { wait } from "@/core/lib/wait";
import { pick, type Random } from "../../server/demo/random";
import type { Cashier } from "./cashier";
import { CARD, CARD_DISHES, type Dish } from "./doors";
import { tap } from "./guests";
import { touch } from "./hands";
import type { Manager } from "./manager";
import { centsOf } from "./money";
import type { Party } from "./parties";
import { SHARES_TABLES } from "./serverKind";
import { TableService } from "./tableService";
import { deviceIdOf } from "./till";

const PERCENT_OFF = 10;
/** From the table to the counter, or to the waiter. */
const WALK_MS = 2000;
const PATIENCE_MS = 30_000;
const COUNTER_DOORS = ["the tables to collect", "the plan", "the board"] as const;

/** Somebody who serves a table. */
export interface Waiter {
  tablet: Cashier;
  table: string;
  mark: string;
  random: Random;
}

/** One guest after the other. */
function queue(): <T>(work: () => Promise<T>) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve();

  return (work) => {
    const own = last.then(work);
    last = own.catch(() => undefined);
    return own;
  };
}

/**
 * Each waiter serves a table with a tablet, all at the same time. Some guests pay where they sit, some at the counter,
 * and some a part here and the rest there.
 */
export function dineAtTablets(
  counter: Cashier,
  manager: Manager,
  waiters: readonly Waiter[],
  ticketsBefore: number,
): Promise<Party[]> {
  const atCounter = queue();
  return Promise.all(waiters.map((waiter) => dine({ ...waiter, counter, manager, atCounter, ticketsBefore })));
}

interface Dinner extends Waiter {
  counter: Cashier;
  manager: Manager;
  /** One guest after the other. */
  atCounter: ReturnType<typeof queue>;
  ticketsBefore: number;
}

async function dine(dinner: Dinner): Promise<Party> {
  const { tablet, counter, manager, table, mark, random, atCounter, ticketsBefore } = dinner;
  const service = new TableService(tablet, random, mark);
  const served = { dishes: {} as Record<string, number>, percentOff: 0 };
  const cash: Record<string, number> = {};
  const steps: string[] = [];
  let paid = 0;

  const pay = async ({ amount, isCash }: { amount: number; isCash: boolean }, till: Cashier) => {
    paid += amount;
    if (!isCash) return;
    const deviceId = await deviceIdOf(till);
    cash[deviceId] = (cash[deviceId] ?? 0) + amount;
  };

  const order = async (dish: Dish) => {
    await service.order([tap(`^${CARD[dish].category}`), tap(`^${CARD[dish].name}`, 2)]);
    served.dishes[dish] = 2;
  };

  const giveDiscount = async () => {
    steps.push("discount");
    await service.giveDiscount(PERCENT_OFF);
    served.percentOff = PERCENT_OFF;
  };

  const gift = random();
  const index = Math.floor(random() * CARD_DISHES.length);
  const [first, second] = [...CARD_DISHES.slice(index), ...CARD_DISHES] as [Dish, Dish];
  await service.seat(table, "Libre");
  await order(first);
  if (gift < 0.2) await giveDiscount();
  await order(second);
  if (gift > 0.8) await giveDiscount();

  if (random() < 0.4) {
    steps.push(`cancel ${first}`);
    await service.cancelDish(CARD[first].name);
    served.dishes[first] = 1;
  }

  await service.leave();
  const part = pick(random, ["cash", "card", undefined]);

  if (part) {
    steps.push(`a part in ${part} at the table`);
    const isCash = part === "cash";
    await pay({ amount: await service.takePart(table, isCash), isCash }, tablet);
  }

  // One of them pays an order at the counter, or all of them do, or they stay.
  const place = pick(random, ["counter", "counter", "both", "table"]);
  await wait(WALK_MS);

  if (place !== "table")
    await atCounter(async () => {
      if (SHARES_TABLES) {
        steps.push("taken over at the counter");
        const cashier = new TableService(counter, random, mark);
        await cashier.takeOver(table, (await manager.find(mark))?.displayOrderNumber ?? "");
        await pay({ amount: await cashier.payAll(table), isCash: false }, counter);
        return;
      }

      for (const _ of place === "counter" ? [first, second] : [first]) {
        // Of an order that was paid in cash at the table a cent is left, and nobody is asked for it here.
        const order = (await manager.unpaid(mark)).find(({ due }) => due.left > 0.015);
        if (!order) break;

        const door = pick(random, COUNTER_DOORS);
        const isCash = random() < 0.5;
        steps.push(`an order paid at the counter, found in ${door}`);
        const number = order.displayOrderNumber;
        await pay({ amount: await collectOrder(counter, { table, mark, number, door, isCash }), isCash }, counter);
      }
    });

  const full = CARD_DISHES.reduce((sum, dish) => sum + CARD[dish].price * (served.dishes[dish] ?? 0), 0);
  const price = full - Math.round((full * served.percentOff) / 100);
  // With nothing left to pay, or to no other till, the table ends by itself.
  const isOver = SHARES_TABLES
    ? place !== "table"
    : Math.abs(price - paid) <= 1 || (await manager.unpaid(mark)).length === 0;

  await wait(WALK_MS);

  if (isOver) {
    await service.free(table);
    // What no other till knew of was paid at the counter once more, and is given back.
    if (paid > price + 1) await pay({ amount: price - paid, isCash: false }, tablet);
  } else {
    steps.push("the rest at the table");
    await pay({ amount: await service.payAll(table), isCash: false }, tablet);
  }

  return {
    mark,
    sends: 0,
    paid,
    cash,
    tables: [table],
    served,
    price,
    way: steps.join(", "),
    ticketsBefore,
  };
}

interface Search {
  table: string;
  mark: string;
  number: string;
  door: (typeof COUNTER_DOORS)[number];
  isCash: boolean;
}

/** Finds an unpaid order of the table, and takes what is asked for it. */
async function collectOrder({ page, heard }: Cashier, { table, mark, number, door, isCash }: Search): Promise<number> {
  const go = (hash: string) => page.evaluate((next) => void (location.hash = next), hash);

  switch (door) {
    case "the tables to collect":
      await go("/tables/bills");
      await touch(page, [{ tap: "^Encaisser$", at: `^Table ${table} ` }], PATIENCE_MS);
      break;
    case "the plan":
      await go("/tables");
      await touch(page, [tap(`^${table}, Commande à régler`), tap("^#\\d+ ")], PATIENCE_MS);
      break;
    case "the board":
      await go("/");
      await touch(page, [{ tap: "^Commande #", at: `^#${number} .*À régler.*\\b${mark}\\b` }], PATIENCE_MS);
  }

  // Who has ordered twice is asked for the whole table.
  await touch(page, [{ read: "Encaisser par" }, { try: `^#${number}\\b`, at: "une commande à la fois" }], PATIENCE_MS);
  const panel = `^Details de la commande .*\\b${mark}\\b.*Encaisser par`;
  const [due] = await touch(page, [{ read: ".*(?:Reste dû|Total TTC) ?([\\d\\s]+,\\d\\d)", at: panel }], PATIENCE_MS);
  const from = heard.length;
  await touch(
    page,
    isCash ? [{ tap: "^Espèces", at: panel }, tap("^Confirmer — rendu")] : [{ tap: "TPE externe", at: panel }],
  );

  for (let looks = PATIENCE_MS / 50; !heard.slice(from).includes("Paiement confirme"); looks -= 1) {
    if (looks === 0)
      throw new Error(`${mark} cannot pay ${due} at the counter (${door}): ${heard.slice(from).join(" / ")}`);
    await page.waitForTimeout(50);
  }

  await go("/manual");
  return centsOf(due);
}
