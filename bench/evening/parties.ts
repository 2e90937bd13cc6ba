import { wait } from "@/core/lib/wait";
import { pick, type Random } from "../../server/demo/random";
import type { Cashier } from "./cashier";
import { CUSTOMERS } from "./guests";
import type { Manager } from "./manager";
import { MARKED_CANCELLATIONS, SHARES_TABLES } from "./serverKind";
import { TableService } from "./tableService";
import type { Visitors } from "./visitors";

/** People who sit down at a table, order more than once and pay in parts, as the waiter saw it. */
export interface Party {
  /** What their orders are found by. */
  mark: string;
  /** What the guests were asked for, all together, in cents. */
  paid: number;
  /** How often the kitchen heard of them. */
  sends: number;
  /**
   * Where several people order and cancel at once, changes share a ticket: from here on the table's tickets are counted
   * dish by dish instead.
   */
  ticketsBefore?: number;
  /** Where they sat: the till calls their tickets by it. */
  tables: readonly string[];
  /** Who was named at the table, and has the points. */
  customer?: string;
  /** For dishes of their own, in cents. */
  customerPaid?: number;
  /** What the waiter's app left them to pay for, where nobody else took their orders. */
  served?: Served;
  /** What all of it costs by the menu, in cents. */
  price?: number;
  /** What of it went into which drawer, in cents: by the id of its device. */
  cash?: Readonly<Record<string, number>>;
  /** In which way they paid. */
  way?: string;
  /** How many receipts of a whole bill they got. */
  receipts?: number;
}

export interface Served {
  /** So many of each product. */
  dishes: Record<string, number>;
  /** On the whole table. */
  percentOff: number;
  /** The same, in euros. */
  amountOff?: number;
}

/** A waiter with the app may have served them already. */
export type Arrival = "free" | "reserved" | "served";

export interface Visit {
  arrival: Arrival;
  waiter: Visitors;
  /** What goes wrong as the last guest holds out the money. */
  beforeLastPayment: () => void;
}

const PERCENT_OFF = 10;

/** What a table asks of the till, one thing after the other, while the till serves others between them. */
export async function* dine(
  cashier: Cashier,
  random: Random,
  mark: string,
  tables: readonly string[],
  visit: Visit,
): AsyncGenerator<void, Party> {
  const party: Party = { mark, paid: 0, sends: 0, tables };
  const [table = "", other = ""] = tables;
  const service = new TableService(cashier, random, mark);
  /** Where their bills are. */
  const places = yield* visit.arrival === "served" ? eatWithWaiter(visit.waiter) : eat();
  // Of what a waiter served there may be one dish left when another has moved.
  const areFew = party.served !== undefined && places.length > 1;

  for (const [index, place] of places.entries()) {
    const isLast = index === places.length - 1;
    const { total, firstGuest } = await service.takePayment(
      place,
      index === 0 && !areFew ? 2 : 1,
      isLast ? visit.beforeLastPayment : () => undefined,
    );

    party.paid += total;
    if (index === 0 && party.customer) party.customerPaid = firstGuest;
  }

  return party;

  async function order(): Promise<void> {
    await service.order();
    party.sends += 1;
  }

  async function* eat(): AsyncGenerator<void, string[]> {
    await service.seat(table, visit.arrival === "reserved" ? "Réservée" : "Libre");

    if (random() < 0.4) {
      party.customer = pick(random, CUSTOMERS);
      await service.nameCustomer(party.customer);
    }

    await order();
    await service.leave();
    yield;
    await service.look(table);
    const change = random();
    if (change < 0.35 || random() < 0.5) await order();
    let own = [table];

    if (change < 0.35) {
      // One of them joins people elsewhere, and takes a dish along.
      await service.moveDish(other);
      own = [table, other];
    } else if (change < 0.6) {
      await service.changeTable(other);
      own = [other];
    } else if (change < 0.85) {
      // Friends who came later and sat down elsewhere.
      await service.seat(other, "Libre");
      await order();
      await service.joinTable(table);
    }

    await service.leave();
    yield;
    return own;
  }

  /** The waiter takes the orders, and changes them before or after the till has taken the table over. */
  async function* eatWithWaiter(waiter: Visitors): AsyncGenerator<void, string[]> {
    const served: Served = { dishes: { linguine: 1, limonade: 2 }, percentOff: 0 };
    party.served = served;
    await waiter.serve(table, mark, "linguine", "2xlimonade");
    party.sends += 1;

    if (random() < 0.5) {
      await service.look(table);
      await service.leave();
      yield;
    }

    if (random() < 0.5) {
      await waiter.cancel(table, "limonade");
      served.dishes.limonade = 1;
      party.sends += MARKED_CANCELLATIONS;
    }

    if (random() < 0.5) {
      // With its only dish the whole order is gone.
      await waiter.serve(table, mark, "curry");
      await waiter.cancel(table, "curry");
      party.sends += 1 + MARKED_CANCELLATIONS;
    }

    if (random() < 0.5) {
      await waiter.discount(table, PERCENT_OFF);
      served.percentOff = PERCENT_OFF;
    }

    if (served.percentOff > 0 || random() < 0.5) return [table];

    await service.look(table);
    await service.moveDish(other);
    await service.leave();
    yield;
    return [table, other];
  }
}

/** One till breaks after a guest has paid a part: the other one goes on with the table, and asks for the rest only. */
export async function changeTills(
  cashiers: readonly Cashier[],
  manager: Manager,
  random: Random,
  mark: string,
  table: string,
): Promise<Party> {
  const [first, second] = random() < 0.5 ? cashiers : cashiers.toReversed();
  if (!first || !second) throw new Error("It takes two tills");

  const party: Party = { mark, paid: 0, sends: 1, tables: [table] };
  const [before, after] = [
    new TableService(first, random, mark),
    new TableService(SHARES_TABLES ? second : first, random, mark),
  ];

  await before.seat(table, "Libre");
  await before.order();
  await before.leave();
  if (random() < 0.7) party.paid += await before.takePart(table);
  // Whoever goes over to the other till takes a moment: by then the back end knows the table.
  await wait(1500);
  if (SHARES_TABLES) await after.takeOver(table, (await manager.find(mark))?.displayOrderNumber ?? "");

  if (random() < 0.5) {
    await after.look(table);
    await after.order();
    await after.leave();
    party.sends += 1;
  }

  party.paid += (await after.takePayment(table, 1, () => undefined)).total;
  return party;
}
