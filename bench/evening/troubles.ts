import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { fetchedAhead } from "../../e2e/harness";
import { randomOf } from "../../server/demo/random";
import type { BackEnd } from "./backEnd";
import type { Cashier, Sale } from "./cashier";
import { type Guest, tap } from "./guests";
import { touch } from "./hands";
import { markOf } from "./marks";

interface Situation {
  backEnd: BackEnd;
  cashier: Cashier;
  guest: Guest;
}

/** On this machine the page comes from the back end, which may be down. */
async function untilServed(page: Page, load: () => Promise<unknown>): Promise<void> {
  while (
    !(await load()
      .then(() => true)
      .catch(() => false))
  )
    await page.waitForTimeout(500);
}

/** What goes wrong while a guest is served. Each ends with the guest served. */
export const TROUBLES = {
  /** The back end loses its power in the middle of the payment. */
  powerCut: async ({ backEnd, cashier, guest }: Situation) => {
    const due = await cashier.ringUp(guest);
    await backEnd.cutPower(2000);
    return { due, ...(await cashier.conclude(guest)) };
  },
  /** This till alone does not reach the back end any more. */
  networkCut: async ({ cashier, guest }: Situation) => {
    const calls = /\/(api|socket\.io)\//;
    await cashier.device.route(calls, (route) => route.abort());
    const sale = await cashier.serve(guest, true);
    await cashier.device.unroute(calls);
    return sale;
  },
  /** The page is loaded anew in the middle of the payment. The cashier takes the money if the cart is still there. */
  reload: async ({ cashier, guest }: Situation) => {
    const due = await cashier.ringUp(guest);
    await untilServed(cashier.page, () => cashier.page.reload());
    await cashier.register.waitFor();
    await cashier.page.waitForTimeout(500);
    if (await cashier.page.getByText("Panier vide").isVisible())
      return {
        due,
        said: ["(reloaded)", ...cashier.listen()],
        ...(guest.payment === "table" ? { table: guest.table } : {}),
      };

    await cashier.takeCash();
    return { due, ...(await cashier.conclude({ ...guest, payment: "exact" })) };
  },
  /** The bank refuses every card for a moment: the orders await another payment. */
  cardRefused: async ({ backEnd, cashier, guest }: Situation) => {
    await backEnd.setTerminal("refuse");
    const sale = await cashier.serve({ ...guest, payment: "card" }, true);
    await backEnd.setTerminal("accept");
    return sale;
  },
  /** The kitchen's printer is off, and then on again. */
  kitchenOff: (situation: Situation) => withKitchen("off", situation),
  /** The kitchen's printer fails in the middle of a ticket. */
  kitchenJam: (situation: Situation) => withKitchen("maybe-sent", situation),
  /** Somebody opens the till a second time and sells there. */
  secondWindow: async ({ backEnd, cashier, guest }: Situation) => {
    const first = cashier.page;
    cashier.page = await cashier.device.newPage();
    // A desktop program keeps no page: what a window has not fetched by then comes only with the back end.
    await backEnd.whileUp(async () => {
      await cashier.page.goto(first.url());
      await cashier.register.waitFor();
      await fetchedAhead(cashier.page);
    });
    const sale = await cashier.serve(guest, false);
    await cashier.page.waitForTimeout(1500);
    // What it said in its last moment.
    cashier.heard.push(...(await cashier.page.getByRole("alert").allInnerTexts()));
    await cashier.page.close();
    cashier.page = first;
    return sale;
  },
  /** Somebody new practises on the till before: nothing of that is sold, printed or in the drawer. */
  practice: async ({ cashier, guest }: Situation) => {
    const { page, register } = cashier;

    const toggle = async () => {
      await page.evaluate(() => void (location.hash = "/settings?section=caisse"));
      await touch(page, [tap("^Mode formation")]);
      await page.evaluate(() => void (location.hash = "/manual"));
      await register.waitFor();
    };

    await toggle();
    await cashier.ringUp({
      ...guest,
      payment: "exact",
      order: [
        tap("^Sur place"),
        tap("^Desserts"),
        tap("^Fondant", 3),
        { write: "Note pour toute la commande", text: "FORMATION" },
      ],
    });
    await page.getByText("Panier vide").waitFor();
    await toggle();
    return cashier.serve(guest, true);
  },
} satisfies Record<string, (situation: Situation) => Promise<Pick<Sale, "due" | "said"> & Partial<Sale>>>;
export type Trouble = keyof typeof TROUBLES;

async function withKitchen(state: string, { backEnd, cashier, guest }: Situation): Promise<Sale> {
  const file = join(backEnd.dataDir, "printers", "cuisine", "state");
  writeFileSync(file, state);
  const sale = await cashier.serve(guest, true);
  await cashier.page.waitForTimeout(2500);
  writeFileSync(file, "ok");
  return sale;
}

/** One guest in eight meets with a trouble, the same ones for the same seed. */
export function troublesOf(seed: number, guests: number): Record<string, Trouble> {
  const random = randomOf(seed);
  const kinds = Object.keys(TROUBLES) as Trouble[];

  return Object.fromEntries(
    Array.from({ length: Math.floor(guests / 8) }, (_, index) => [
      markOf(random() < 0.5 ? "A" : "B", Math.floor((random() * guests) / 2)),
      kinds[(seed + index) % kinds.length] ?? "reload",
    ]),
  );
}
