import { type BrowserContextOptions, chromium } from "playwright-core";
import { BackEnd } from "./backEnd";
import { disagreements } from "./books";
import { Calendar } from "./clock";
import { type Evening, isLeftOpen, type Plan, playEvening, type Restaurant } from "./evening";
import { Manager } from "./manager";
import { Tickets } from "./tickets";
import { beginWork, deviceIdOf, openCustomerDisplay, openTill, TABLET } from "./till";
import { Visitors } from "./visitors";

export interface WeekPlan extends Plan {
  log?: (text: string) => void;
}

/**
 * The restaurant opens on so many days, one after the other. Gives back everything in which the books do not agree
 * afterwards.
 */
export async function playWeek({ log = () => undefined, ...plan }: WeekPlan): Promise<string[]> {
  const backEnd = new BackEnd();
  const calendar = new Calendar(backEnd.dataDir);
  let date = await calendar.begin(0);
  await backEnd.start();
  const tickets = new Tickets(backEnd.dataDir);
  const browser = await chromium.launch({
    executablePath: process.env.CHROMIUM_PATH ?? "/usr/bin/chromium",
    args: ["--disable-gpu"],
  });

  try {
    const open = (name: string, member: number, screen?: BrowserContextOptions) =>
      openTill(browser, calendar, backEnd.url, name, member, screen);
    const cashiers = await Promise.all([open("A", 0), open("B", 1)]);
    if (cashiers[0]) await openCustomerDisplay(cashiers[0]);
    const manager = new Manager(backEnd);
    await manager.signIn(cashiers[0] ? await deviceIdOf(cashiers[0]) : "");
    const restaurant: Restaurant = {
      backEnd,
      calendar,
      cashiers,
      openTablets: () => Promise.all([open("F", 2, TABLET), open("G", 3, TABLET)]),
      manager,
      visitors: new Visitors(backEnd),
      kitchenTickets: () => tickets.of("cuisine"),
      log,
    };
    const evenings: Evening[] = [];

    for (let day = 0; day < plan.days; day += 1) {
      if (day > 0) {
        date = await calendar.begin(day);
        for (const cashier of cashiers) if (!isLeftOpen(plan, day - 1, cashier.till)) await beginWork(cashier);
      }

      log(`--- ${date}, ${calendar.now().toISOString()}`);
      evenings.push(await playEvening(restaurant, plan, day, date));
    }

    await browser.close();
    await backEnd.kill();
    return await disagreements(backEnd.dataDir, evenings, tickets);
  } finally {
    tickets.stop();
    await browser.close();
    await backEnd.dispose();
  }
}
