import { randomUUID } from "node:crypto";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { COMPTOIR, demoPassword } from "../../server/demo/signIn";
import { openCash, signIn, unlock } from "../../e2e/harness";
import { BackEnd } from "./backEnd";
import { disagreements, Tickets } from "./books";
import { Cashier, type Sale } from "./cashier";
import { type Guest, nextGuest, PAYMENTS, type Random, randomOf } from "./guests";
import { giveHands } from "./hands";

/** For a machine that does much else. */
const PATIENCE_MS = 300_000;

const register = (page: Page) => page.getByRole("button", { name: /^Encaisser/ }).first();

async function openTill(browser: Browser, url: string, name: string, member: number): Promise<Cashier> {
  const device = await browser.newContext({ viewport: { width: 1280, height: 800 }, locale: "fr-FR", timezoneId: "Europe/Paris" });
  device.setDefaultTimeout(PATIENCE_MS);
  const heard: string[] = [];
  await giveHands(device, (text) => heard.push(text));
  const page = await device.newPage();
  await page.goto(url);
  await signIn(page);
  await unlock(page, COMPTOIR.members[member]);
  await openCash(page);
  await register(page).waitFor();
  return new Cashier(name, device, page, heard);
}

const deviceIdOf = ({ page }: Cashier) => page.evaluate(() => localStorage.getItem("brivon_device_id") ?? "");

/** The customer's screen: another window of the till. */
async function openCustomerDisplay({ page, device }: Cashier): Promise<void> {
  await page.getByRole("button", { name: "Plus", exact: true }).click();
  await page.getByRole("button", { name: "Écran client" }).first().click();
  const opened = device.waitForEvent("page");
  await page.getByRole("dialog").getByRole("button", { name: /^Affichage/ }).click();
  await (await opened).getByText("Bienvenue au Comptoir").waitFor();
  await page.getByRole("button", { name: "Caisse", exact: true }).click();
  await register(page).waitFor();
}

interface ListedOrder {
  id: string;
  kitchenNote?: string;
  status: string;
  paymentStatus: string;
  totalAmount: number;
  items: Array<{ id: string }>;
}

/** The manager in the back room, who gives back what guests complain about. */
class Manager {
  private token = "";
  readonly creditNotes: string[] = [];

  constructor(private readonly backEnd: BackEnd) {}

  /** While the back end is down it is asked again, with the same key: nothing is given back twice. */
  private async ask<T>(path: string, body?: unknown): Promise<T> {
    const headers = { "content-type": "application/json", "idempotency-key": randomUUID(), ...(this.token ? { authorization: `Bearer ${this.token}` } : {}) };
    const request = body === undefined ? { headers } : { method: "POST", headers, body: JSON.stringify(body) };
    const response = await this.backEnd.ask(path, request);
    if (!response.ok) throw new Error(`${path}: ${response.status} ${await response.text()}`);
    return (await response.json()) as T;
  }

  /** What a guest orders with the code on the table. Gives back the mark by which the order is found. */
  async orderAtTable(mark: string): Promise<string> {
    await this.ask("/guests/order", { restaurantId: COMPTOIR.id, items: [{ productId: "linguine", quantity: 2 }], kitchenNote: mark, idempotencyKey: mark });
    return mark;
  }

  async signIn(deviceId: string): Promise<void> {
    const { token } = await this.ask<{ token: string }>("/api/auth/login", { email: COMPTOIR.members[0]?.email, password: demoPassword(), clientApp: "caisse-app", deviceId });
    this.token = token;
  }

  private async find(mark: string): Promise<ListedOrder | undefined> {
    const { orders } = await this.ask<{ orders: ListedOrder[] }>("/api/admin/orders?limit=100");
    return orders.find(({ kitchenNote }) => kitchenNote === mark);
  }

  /** The guests of a table pay what it ordered. False as long as the order has not arrived. */
  async collectAtTable(mark: string, deviceId: string): Promise<boolean> {
    const order = await this.find(mark);
    // The till gives the table its deals before it has the kitchen begin.
    if (order?.status !== "PREPARING") return false;
    await this.ask("/api/payments/counter", { orderId: order.id });
    await this.ask("/api/payments/counter/confirm", { orderId: order.id, paymentMethod: "COUNTER", deviceId });
    return true;
  }

  /** Gives money back for an order, or for one of its dishes, or owes the guest a part of it. */
  async settleComplaint(mark: string, deviceId: string, random: Random): Promise<void> {
    const order = await this.find(mark);
    if (order?.paymentStatus !== "SUCCEEDED" || order.totalAmount < 2) return;
    const [dish] = order.items;
    const way = random();
    if (way < 0.5) {
      const { creditNote } = await this.ask<{ creditNote: { code: string } }>("/api/admin/credit-notes", { orderId: order.id, amount: 1.5, reason: "Trop cuit" });
      this.creditNotes.push(creditNote.code);
    } else await this.ask(`/api/admin/orders/${order.id}/refund`, { deviceId, ...(way < 0.75 && dish ? { itemIds: [dish.id] } : {}) });
  }
}

interface Situation {
  backEnd: BackEnd;
  cashier: Cashier;
  guest: Guest;
}

/** On this machine the page comes from the back end, which may be down. */
async function untilServed(page: Page, load: () => Promise<unknown>): Promise<void> {
  while (!(await load().then(() => true).catch(() => false))) await page.waitForTimeout(500);
}

/** What goes wrong while a guest is served. Each ends with the guest served. */
const TROUBLES = {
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
    await register(cashier.page).waitFor();
    await cashier.page.waitForTimeout(500);
    if (await cashier.page.getByText("Panier vide").isVisible()) return { due, said: ["(reloaded)", ...cashier.listen()], ...(guest.payment === "table" ? { table: guest.table } : {}) };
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
  secondWindow: async ({ cashier, guest }: Situation) => {
    const first = cashier.page;
    cashier.page = await cashier.device.newPage();
    await untilServed(cashier.page, () => cashier.page.goto(first.url()));
    await register(cashier.page).waitFor();
    const sale = await cashier.serve(guest, false);
    await cashier.page.waitForTimeout(1500);
    // What it said in its last moment.
    cashier.heard.push(...(await cashier.page.getByRole("alert").allInnerTexts()));
    await cashier.page.close();
    cashier.page = first;
    return sale;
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
  return Object.fromEntries(Array.from({ length: Math.floor(guests / 8) }, (_, index) => [markOf(random() < 0.5 ? "A" : "B", Math.floor((random() * guests) / 2)), kinds[index % kinds.length] ?? "reload"]));
}

const markOf = (till: string, count: number): string => `${till}${String(count).padStart(4, "0")}`;

export interface Plan {
  seed: number;
  guests: number;
  /** What goes wrong with which guest: "A0012". */
  troubles: Readonly<Record<string, Trouble>>;
  log?: (text: string) => void;
}

/** What a till still has to do: sales to send, kitchen tickets to print. */
const QUEUES = ["caisse_offline_queue", "caisse_kitchen_retry_queue", "caisse_kitchen_done_pending", "caisse_open_table_sends", "caisse_open_kitchen_prints"];
const QR_EVERY = 10;
/** So many guests later than a table was served, it pays. */
const MEAL = 3;
const COMPLAINT_EVERY = 6;

/** Two tills and a customer's screen sell to so many guests. Gives back everything in which the books do not agree afterwards. */
export async function playEvening({ seed, guests, troubles, log = () => undefined }: Plan): Promise<string[]> {
  const backEnd = new BackEnd();
  await backEnd.start();
  const tickets = new Tickets(backEnd.dataDir);
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM_PATH ?? "/usr/bin/chromium", args: ["--disable-gpu"] });
  try {
    const cashiers = await Promise.all([openTill(browser, backEnd.url, "A", 0), openTill(browser, backEnd.url, "B", 1)]);
    if (cashiers[0]) await openCustomerDisplay(cashiers[0]);
    const devices = new Map(await Promise.all(cashiers.map(async (cashier) => [await deviceIdOf(cashier), cashier.till] as const)));
    const manager = new Manager(backEnd);
    await manager.signIn([...devices.keys()][0] ?? "");
    const sales: Sale[] = [];
    const outside: string[] = [];
    const isTroubled = Object.keys(troubles).length > 0;

    /** The tables whose guests have not paid. */
    let eating: Array<{ mark: string; deviceId: string }> = [];
    const collect = async () => {
      const leaving = eating;
      eating = [];
      for (const table of leaving) if (!(await manager.collectAtTable(table.mark, table.deviceId))) eating.push(table);
    };

    const work = async (cashier: Cashier, index: number) => {
      const random = randomOf(seed + index);
      cashier.page.on("pageerror", (error) => cashier.heard.push(`PAGE ERROR ${error.stack}`));
      const deviceId = await deviceIdOf(cashier);
      for (let count = 0; count < guests / cashiers.length; count += 1) {
        const mark = markOf(cashier.till, count);
        const trouble = troubles[mark];
        const wanted = PAYMENTS[count % PAYMENTS.length] ?? "exact";
        const guest = nextGuest(random, mark, trouble && wanted === "later" ? "exact" : wanted, trouble !== undefined);
        if (guest.payment === "credit-note" && !trouble) guest.creditNote = manager.creditNotes.shift();
        const start = performance.now();
        const served = trouble ? await TROUBLES[trouble]({ backEnd, cashier, guest }) : await cashier.serve(guest, isTroubled);
        const sale: Sale = { mark, till: cashier.till, payment: guest.payment, ...served };
        sales.push(sale);
        log(`${mark} ${trouble ?? ""} ${sale.payment} ${sale.due} ${Math.round(performance.now() - start)} ms: ${sale.said.join(" / ")}`);
        if (sale.payment === "table") eating.push({ mark, deviceId });
        if (count % PAYMENTS.length === MEAL) await collect();
        if (count % COMPLAINT_EVERY === 5) await manager.settleComplaint(markOf(cashier.till, count - 3), deviceId, random);
        if (count % QR_EVERY === 7) outside.push(await manager.orderAtTable(`Q${mark}`));
      }
    };
    await Promise.all(cashiers.map(work));

    for (const cashier of cashiers) {
      await cashier.page.waitForFunction((keys) => keys.every((key) => (localStorage.getItem(key) ?? "[]") === "[]"), QUEUES);
      await cashier.page.waitForTimeout(3000);
    }
    await collect();
    for (const text of cashiers.flatMap(({ heard }) => heard)) if (text.startsWith("(again)")) log(text);
    await browser.close();
    await backEnd.kill();
    return await disagreements(backEnd.dataDir, { sales, outside, devices, tickets, heard: cashiers.flatMap(({ heard }) => heard) });
  } finally {
    tickets.stop();
    await browser.close();
    await backEnd.dispose();
  }
}
