import type { Browser, BrowserContextOptions } from "playwright-core";
import { openCash, scrollBetweenPresses, signIn, unlock } from "../../e2e/harness";
import { COMPTOIR } from "../../server/demo/signIn";
import { Cashier } from "./cashier";
import type { Calendar } from "./clock";
import { tap } from "./guests";
import { giveHands, touch } from "./hands";
import type { Manager, Report } from "./manager";

/** For a machine that does much else. */
const PATIENCE_MS = 300_000;

export const TABLET: BrowserContextOptions = { viewport: { width: 1024, height: 768 }, hasTouch: true };

export async function openTill(
  browser: Browser,
  calendar: Calendar,
  url: string,
  name: string,
  member: number,
  screen: BrowserContextOptions = { viewport: { width: 1280, height: 800 } },
): Promise<Cashier> {
  const device = await browser.newContext({ ...screen, locale: "fr-FR", timezoneId: "Europe/Paris" });

  device.setDefaultTimeout(PATIENCE_MS);
  await device.addInitScript(scrollBetweenPresses);
  const heard: string[] = [];
  await giveHands(device, (text) => heard.push(text));
  await calendar.keep(device);
  const page = await device.newPage();
  page.on("pageerror", (error) => heard.push(`PAGE ERROR ${error.stack}`));
  await page.goto(url);
  await signIn(page);
  const cashier = new Cashier(name, device, page, heard, member);
  await beginWork(cashier);
  return cashier;
}

/** The first thing of the day. */
export async function beginWork(cashier: Cashier): Promise<void> {
  await unlock(cashier.page, COMPTOIR.members[cashier.member]);
  await openCash(cashier.page);
  await cashier.page.evaluate(() => void (location.hash = "/manual"));
  await cashier.register.waitFor();
}

export const deviceIdOf = ({ page }: Cashier): Promise<string> =>
  page.evaluate(() => localStorage.getItem("brivon_device_id") ?? "");

/** The customer's screen: another window of the till. */
export async function openCustomerDisplay({ page, device, register }: Cashier): Promise<void> {
  await page.getByRole("button", { name: "Plus", exact: true }).click();
  await page.getByRole("button", { name: "Écran client" }).first().click();
  const opened = device.waitForEvent("page");
  await page
    .getByRole("dialog")
    .getByRole("button", { name: /^Affichage/ })
    .click();
  await (await opened).getByText("Bienvenue au Comptoir").waitFor();
  await page.getByRole("button", { name: "Caisse", exact: true }).click();
  await register.waitFor();
}

/** What a till still has to do: sales to send, kitchen tickets to print. */
const QUEUES = [
  "caisse_offline_queue",
  "caisse_kitchen_retry_queue",
  "caisse_kitchen_done_pending",
  "caisse_table_sends",
  "caisse_open_kitchen_prints",
];

export async function finishWork({ page }: Cashier): Promise<void> {
  await page.waitForFunction((keys) => keys.every((key) => (localStorage.getItem(key) ?? "[]") === "[]"), QUEUES);
  await page.waitForTimeout(3000);
}

/** Somebody else goes on at a till: whoever only sells may not count its drawer. */
export async function changeMember({ page }: Cashier, member: number): Promise<void> {
  await page.getByRole("button", { name: "Changer de compte" }).click();
  await unlock(page, COMPTOIR.members[member]);
}

export interface Closing {
  till: string;
  deviceId: string;
  x: Report;
  z: Report;
}

/** Counts the drawer and closes it. The till then waits for whoever comes next. */
export async function closeTill(cashier: Cashier, manager: Manager): Promise<Closing> {
  const deviceId = await deviceIdOf(cashier);
  const { x, readClosing } = await manager.countDrawer(deviceId);
  await touch(
    cashier.page,
    [
      tap("^Cloture$"),
      tap("^2$"),
      tap("^0$", 2),
      tap("^Cloturer la caisse"),
      { read: "Rapport Z — Clôture" },
      tap("^Fermer$"),
    ],
    60_000,
  );
  return { till: cashier.till, deviceId, x, z: await readClosing() };
}
