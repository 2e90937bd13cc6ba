import { randomOf } from "../../server/demo/random";
import type { BackEnd } from "./backEnd";
import type { Cashier, Sale } from "./cashier";
import type { Calendar } from "./clock";
import { goThroughDoors, type Passage } from "./doors";
import { nextGuest, PAYMENTS } from "./guests";
import type { Manager } from "./manager";
import { markOf } from "./marks";
import { money } from "./money";
import { changeTills, dine, type Party } from "./parties";
import { dineAtTablets } from "./tablets";
import { dineOutside } from "./terrace";
import { changeMember, type Closing, closeTill, deviceIdOf, finishWork } from "./till";
import { dineTogether } from "./together";
import { type Trouble, TROUBLES } from "./troubles";
import type { Visitors } from "./visitors";

export interface Restaurant {
  backEnd: BackEnd;
  calendar: Calendar;
  cashiers: readonly Cashier[];
  /** For the waiters who serve with one, once the rush is over. */
  openTablets: () => Promise<Cashier[]>;
  manager: Manager;
  visitors: Visitors;
  kitchenTickets: () => string[];
  log: (text: string) => void;
}

export interface Plan {
  seed: number;
  /** The guests of a day at the counters. */
  guests: number;
  /** The orders of a day that go through every door of both tills, once the rush is over. */
  passages: number;
  days: number;
  /** What goes wrong with which guest: "A0012". */
  troubles: Readonly<Record<string, Trouble>>;
}

/** What the people in the restaurant know of a day. */
export interface Evening {
  date: string;
  from: Date;
  sales: Sale[];
  parties: Party[];
  passages: Passage[];
  /** The marks of the orders that guests placed themselves. */
  outside: string[];
  closings: Closing[];
  kitchenTickets: string[];
  /** Everything that the tills said. */
  heard: string[];
}

/** Each till has its corner of the dining room. The last table is that of a waiter with the app. */
const CORNERS = [
  ["5", "6", "2"],
  ["8", "9", "3"],
];
/** In the order of the team. */
const MANAGER = 1;
/** The tables that are served with the tablets. */
const TABLET_TABLES = ["6", "3"];
const PARTY_EVERY = 4;
const ONLINE_EVERY = 5;
const QR_EVERY = 10;
/** So many guests later than a table was served, it pays. */
const MEAL = 3;
/** So many portions of a dish are there each evening. */
const FEW = 2;
const COMPLAINT_EVERY = 6;

/** Nobody counts this till's drawer on the second evening: the next closing is that of two days. */
export const isLeftOpen = ({ days }: Pick<Plan, "days">, day: number, till: string): boolean =>
  till === "B" && day === 1 && days > 2;

/** Two tills and a customer's screen sell to so many guests, and are closed. */
export async function playEvening(restaurant: Restaurant, plan: Plan, day: number, date: string): Promise<Evening> {
  const { seed, guests, passages, troubles } = plan;
  const { backEnd, calendar, cashiers, openTablets, manager, visitors, kitchenTickets, log } = restaurant;
  const evening: Evening = {
    date,
    from: calendar.now(),
    sales: [],
    parties: [],
    passages: [],
    outside: [],
    closings: [],
    kitchenTickets: [],
    heard: [],
  };
  const ticketsBefore = kitchenTickets().length;
  const isTroubled = Object.keys(troubles).length > 0;
  const before = cashiers.map(({ heard }) => heard.length);
  const ownGuests = Math.ceil(guests / cashiers.length);

  /** The tables whose guests have not paid. */
  let eating: Array<{ mark: string; deviceId: string }> = [];

  const collect = async () => {
    const leaving = eating;
    eating = [];
    for (const table of leaving) if (!(await manager.collectAtTable(table.mark, table.deviceId))) eating.push(table);
  };

  await manager.countStock("oeuf-parfait", FEW);
  await manager.beginHappyHour(calendar.now());

  const work = async (cashier: Cashier, index: number) => {
    const random = randomOf(seed + index + 100 * day);
    const deviceId = await deviceIdOf(cashier);
    const [table = "", other = "", served = ""] = CORNERS[index] ?? [];
    let party: AsyncGenerator<void, Party> | undefined;

    const attend = async () => {
      const step = await party?.next();
      if (!step?.done) return;

      log(`${step.value.mark} dined: ${step.value.paid}`);
      evening.parties.push(step.value);
      party = undefined;
    };

    for (let own = 0; own < ownGuests; own += 1) {
      const count = day * ownGuests + own;
      const mark = markOf(cashier.till, count);
      const trouble = troubles[mark];
      const wanted = PAYMENTS[count % PAYMENTS.length] ?? "exact";
      const guest = nextGuest(random, mark, trouble && wanted === "later" ? "exact" : wanted, trouble !== undefined);
      if (guest.payment === "credit-note" && !trouble) guest.creditNote = manager.creditNotes.shift();
      const start = performance.now();
      const answer = trouble
        ? await TROUBLES[trouble]({ backEnd, cashier, guest })
        : await cashier.serve(guest, isTroubled);
      const sale: Sale = { mark, till: cashier.till, payment: guest.payment, ...answer };
      evening.sales.push(sale);
      log(
        `${mark} ${trouble ?? ""} ${sale.payment} ${sale.due} ${Math.round(performance.now() - start)} ms: ${sale.said.join(" / ")}`,
      );
      if (sale.payment === "table") eating.push({ mark, deviceId });

      if (own % PARTY_EVERY === 1 && !party) {
        const isReserved = own === 1 && (day > 0 || random() < 0.6);
        const arrival = isReserved ? "reserved" : random() < 0.4 ? "served" : "free";
        // On other days they called the day before.
        if (isReserved && day === 0) await manager.reserve(`table-${table}`, `Famille ${mark}`, calendar.now());
        const isCut = isTroubled && random() < 0.3;

        const beforeLastPayment = () => {
          if (isCut) void backEnd.cutPower(2000);
        };

        party = dine(cashier, random, `P${mark}`, [arrival === "served" ? served : table, other], {
          arrival,
          waiter: visitors,
          beforeLastPayment,
        });
      }

      await attend();
      // The menu changes while its dishes lie in carts.
      if (index === 0 && own === Math.floor(ownGuests / 2)) await manager.changePrice("terrine", 8.5 + (day + 1) / 10);
      if (count % PAYMENTS.length === MEAL) await collect();
      if (count % COMPLAINT_EVERY === 5)
        await manager.settleComplaint(markOf(cashier.till, count - 3), deviceId, random);
      if (count % QR_EVERY === 7) evening.outside.push(await manager.orderAtTable(`Q${mark}`));
      if (own % ONLINE_EVERY === 2) evening.outside.push(await visitors.orderOnline(count, `W${mark}`));
    }

    while (party) await attend();
  };

  await Promise.all(cashiers.map(work));
  await manager.endHappyHour();
  // Later on they are no longer among the latest orders, by which the manager finds them.
  await collect();
  const random = randomOf(seed + 50 + 100 * day);

  for (let count = 0; count < passages; count += 1) {
    const passage = await goThroughDoors(
      { backEnd, cashiers, manager },
      random,
      markOf("D", day * passages + count),
      kitchenTickets().length - ticketsBefore,
    );

    log(`${passage.mark} ${money(passage.given)}: ${passage.steps.join(", ")}`);
    evening.passages.push(passage);
    const terrace = await dineOutside(
      { backEnd, cashiers, manager },
      random,
      markOf("T", day * passages + count),
      count + 1,
      CORNERS[1]?.[0] ?? "",
    );

    log(`${terrace.mark} dined outside, ${terrace.way}: ${terrace.paid}`);
    evening.parties.push(terrace);
    if (count % 2 === 0) await manager.apologize(terrace.mark);
    const shared = await dineTogether(
      { backEnd, cashiers, manager },
      random,
      markOf("S", day * passages + count),
      CORNERS[1]?.[1] ?? "",
      kitchenTickets().length - ticketsBefore,
    );

    log(`${shared.mark} was served by two, ${shared.way}: ${shared.paid}`);
    evening.parties.push(shared);
    if (count % 2 === 1)
      evening.parties.push(
        await changeTills(cashiers, manager, random, markOf("E", day * passages + count), CORNERS[0]?.[0] ?? ""),
      );
  }

  const tablets = passages > 0 ? await openTablets() : [];

  for (let count = 0; count < passages; count += 1) {
    const parties = await dineAtTablets(
      cashiers[0] as Cashier,
      manager,
      tablets.map((tablet, index) => ({
        tablet,
        table: TABLET_TABLES[index] ?? "",
        mark: markOf(tablet.till, day * passages + count),
        random: randomOf(random() * 1e9),
      })),
      kitchenTickets().length - ticketsBefore,
    );

    for (const { mark, way, paid } of parties) log(`${mark} was served with a tablet, ${way}: ${paid}`);
    evening.parties.push(...parties);
  }

  const tills = [...cashiers, ...tablets];
  for (const till of tills) await finishWork(till);
  await collect();
  for (const tablet of tablets) await changeMember(tablet, MANAGER);
  for (const till of tills)
    if (!isLeftOpen(plan, day, till.till)) evening.closings.push(await closeTill(till, manager));
  if (day + 1 < plan.days)
    for (const [table] of CORNERS)
      await manager.reserve(`table-${table}`, `Famille ${table} du ${day + 2}e soir`, calendar.openingOf(day + 1));
  evening.kitchenTickets = kitchenTickets().slice(ticketsBefore);
  evening.heard = tills.flatMap(({ heard }, index) => heard.slice(before[index]));
  for (const { device } of tablets) await device.close();
  for (const text of evening.heard) if (text.startsWith("(again)")) log(text);
  return evening;
}
