import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { demoClient } from "../server/testing/demoClient";
import { desktopShell } from "../shell/desktopShell";
import { type FormerDevice, formerDevice, profileOf } from "./formerDevice";
import { openTill, startTill, type Till } from "./harness";

const dataDir = mkdtempSync(join(tmpdir(), "varno-earlier-"));
const webDir = fileURLToPath(new URL("../dist", import.meta.url));
let till: Till;
let device: FormerDevice;

beforeAll(async () => {
  till = await startTill({ demo: "quick", dataDir, webDir, extend: desktopShell({ dataDir, webDir, printerPort: 0 }) });
  const page = await openTill(till);
  await page.waitForFunction(
    () => localStorage.getItem("caisse_combos_cache") && localStorage.getItem("caisse_admin_menus_cache"),
  );
  device = await formerDevice(till, await page.evaluate(() => ({ ...localStorage }) as Record<string, string>));
  await page.context().close();
}, 120_000);
afterAll(async () => {
  await till.close();
  rmSync(dataDir, { recursive: true, force: true });
});

const open = async (stored: Record<string, string>, edits: object[] = []) => {
  const context = await till.newDevice({ storageState: profileOf(till.server.url, { stored, edits }) });
  const page = await context.newPage();
  await page.goto(`${till.server.url}/#/manual`);
  return page;
};

it("goes on with all that an earlier version has left on the till", async () => {
  const { store } = till.server.context;
  const page = await open(device.stored, device.edits);
  await page.getByRole("button", { name: /^Encaisser 7,65/ }).waitFor();
  expect(await page.getByPlaceholder(/Note cuisine/).inputValue()).toBe("pressé");
  expect(await page.locator("html").getAttribute("class")).toContain("dark");
  await page.getByText(/1\s+vente\(s\) refusee\(s\)/).waitFor();

  const spool = join(dataDir, "printers", "cuisine");
  const tickets = () =>
    readdirSync(spool)
      .filter((name) => name.endsWith(".txt"))
      .map((name) => readFileSync(join(spool, name), "utf8").replace(/\s+/g, " "));

  await expect
    .poll(tickets, { timeout: 30_000 })
    .toEqual([expect.stringMatching(/TABLE 7 .*1x Curry.*NOTE: sans sel/)]);

  const { orders, payments, categories } = kinds(store);
  const sales = () =>
    orders.list(COMPTOIR.id).filter(({ items }) => items.some(({ productId }) => productId === "terrine"));

  await expect.poll(() => sales().map(({ status }) => status), { timeout: 30_000 }).toEqual(["PAID"]);
  await expect
    .poll(() => categories.list(COMPTOIR.id).filter(({ name }) => name === "Brunch").length, { timeout: 30_000 })
    .toBe(1);
  expect(await page.getByText(/le client a payé/).count()).toBe(0);

  await page.goto(`${till.server.url}/#/tables/table-5`);
  await page.getByText("20,90 €", { exact: true }).waitFor();
  const { openedAt } = JSON.parse(device.stored.caisse_cash_session ?? "");
  const expectedCash = async () =>
    (await demoClient(till.server)("GET", `/api/admin/cash/x-report?openedAt=${openedAt}`)).body.xReport.expectedCash;

  // The float (100), the sale (17) and the soup (8.90), without what was paid for bread (12).
  expect(await expectedCash()).toBe("113.90");
  await page.getByRole("button", { name: "Appeler l'addition" }).click();
  const bill = page.getByRole("dialog", { name: "Addition de la table" });
  await bill.getByRole("button", { name: /2 parts payées/ }).click();
  const shares = page.getByRole("dialog", { name: "Parts payées" });
  await shares.getByText("Heure non enregistrée (ancienne version)").waitFor();
  await shares.getByRole("button", { name: "Fermer" }).first().click();
  await bill.getByRole("button", { name: "Tout sélectionner" }).click();
  await bill.getByRole("button", { name: /^Espèces/ }).click();
  await page.getByRole("button", { name: "Valider le paiement espèces" }).click();
  await expect.poll(() => page.url(), { timeout: 30_000 }).toMatch(/#\/tables$/);

  const taken = (means: string) =>
    payments
      .list(COMPTOIR.id)
      .filter(({ method }) => method === means)
      .reduce((sum, { amount }) => sum + amount, 0);

  expect([taken("CASH"), taken("COUNTER")].map((sum) => sum.toFixed(2))).toEqual(["46.80", "5.00"]);

  expect(await expectedCash()).toBe("134.80");
  await page.context().close();
});

/** What says who is signed in, and where: without it the till asks for it. */
const SESSION = /^(caisse_(token|user|api_url|last_restaurant_id)|brivon_device_id)$/;

const withoutFields = (value: unknown): unknown => {
  if (Array.isArray(value)) return [null, {}, 7];
  if (typeof value !== "object" || value === null) return null;
  const fields = Object.entries(value).map(([field, inner]) => [field, withoutFields(inner)]);
  return fields.length > 0 ? Object.fromEntries(fields) : null;
};

function damaged(text: string): string {
  try {
    return JSON.stringify(withoutFields(JSON.parse(text)));
  } catch {
    return "?";
  }
}

it.each([
  ["texts that were cut off", (text: string) => text.slice(0, text.length / 2)],
  ["other values", () => "42"],
  ["records without their fields", damaged],
])("opens and sells whatever else the device has stored: %s", async (_case, damage) => {
  const stored = Object.fromEntries(
    Object.entries(device.stored).map(([key, text]) => [key, SESSION.test(key) ? text : damage(text)]),
  );
  const sold = () => kinds(till.server.context.store).payments.list(COMPTOIR.id).length;
  const before = sold();
  const page = await open(stored);
  await page
    .locator("main .tile")
    .filter({ hasText: /terrine de campagne/i })
    .first()
    .click();
  await page.getByRole("button", { name: /^Encaisser/ }).click();
  await page.keyboard.press("F1");
  await page.getByRole("button", { name: "Valider le paiement espèces" }).click();
  await expect.poll(sold, { timeout: 30_000 }).toBe(before + 1);

  // Money and unsent work is kept for somebody who can read it.
  for (const key of [
    "caisse_table_data",
    "caisse_offline_queue",
    "caisse_offline_rejected",
    "caisse_kitchen_retry_queue",
  ])
    expect.soft(await page.evaluate((name) => localStorage.getItem(name), `${key}_unreadable`), key).toBe(stored[key]);
  await page.context().close();
});
