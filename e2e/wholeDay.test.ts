import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Page } from "playwright-core";
import { expect, it, onTestFinished } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { desktopShell } from "../shell/desktopShell";
import { openTill, startTill } from "./harness";

const webDir = fileURLToPath(new URL("../dist", import.meta.url));
const PATIENT = { timeout: 30_000 };

const press = (page: Page, name: string | RegExp) => page.getByRole("button", { name }).first().click();
const goTo = (page: Page, route: string) => page.evaluate((hash) => void (location.hash = hash), route);

async function ring(page: Page, ...dishes: string[]) {
  await press(page, /^Entrées/i);
  for (const dish of dishes) await page.locator("main .tile").filter({ hasText: dish }).first().click();
}

async function payCash(page: Page) {
  await press(page, /^Espèces/);
  await press(page, "Valider le paiement espèces");
}

it.each([
  ["our back end", false],
  ["a restaurant's own server", true],
])(
  "a day with %s: the kitchen hears of everything once, and the Z has every cent",
  { timeout: 300_000 },
  async (_server, plain) => {
    const dataDir = mkdtempSync(join(tmpdir(), "varno-day-"));
    const till = await startTill({
      additions: !plain,
      dataDir,
      extend: desktopShell({ dataDir, webDir, printerPort: 0 }),
    });

    onTestFinished(async () => {
      await till.close();
      rmSync(dataDir, { recursive: true, force: true });
    });
    const page = await openTill(till);
    const { orders, payments } = kinds(till.server.context.store);
    const lastOrder = () => orders.list(COMPTOIR.id, { order: "newest" })[0];
    const spool = join(dataDir, "printers", "cuisine");
    const paper = () =>
      (existsSync(spool) ? readdirSync(spool) : [])
        .filter((name) => name.endsWith(".txt"))
        .sort()
        .map((name) => readFileSync(join(spool, name), "utf8").replace(/\s+/g, " "));
    const expected: unknown[] = [];

    async function kitchenReads(ticket: RegExp) {
      expected.push(expect.stringMatching(ticket));
      await expect.poll(paper, PATIENT).toEqual(expected);
    }

    async function openInHistory(order = lastOrder()) {
      await goTo(page, "#/history");
      await press(page, new RegExp(`#${order?.displayOrderNumber}`));
    }

    // The counter: 8.90 and 8.50 in cash.
    await ring(page, "Soupe", "Terrine");
    await press(page, /^Encaisser/);
    await payCash(page);
    await kitchenReads(/1x Soupe.*1x Terrine/);
    const first = lastOrder();

    // Put off, changed and saved, changed again and paid: 26.30.
    await ring(page, "Soupe");
    await press(page, /^Encaisser/);
    await press(page, "Payer plus tard · choisir le client");
    const search = page.getByRole("dialog", { name: "Rechercher ou créer un client" });
    await search.getByRole("textbox").fill("Nadia");
    await search.getByRole("button", { name: /Nadia Benali/ }).click();
    await press(page, "Remettre la commande");
    await kitchenReads(/1x Soupe/);
    await openInHistory();
    await press(page, "Modifier la commande");
    await page.getByRole("button", { name: "Enregistrer sans encaisser" }).waitFor();
    await ring(page, "Terrine");
    await press(page, "Enregistrer sans encaisser");
    await kitchenReads(/MODIFICATION(?!.*Soupe).*1x AJOUT: Terrine/);
    await page.waitForURL(/#\/history/);
    await openInHistory();
    await press(page, "Modifier la commande");
    await page.getByRole("button", { name: "Enregistrer sans encaisser" }).waitFor();
    await ring(page, "Soupe");
    await press(page, /^Encaisser/);
    await payCash(page);
    await kitchenReads(/MODIFICATION(?!.*Terrine).*Soupe/);

    // A table sends a dish back, and pays the two others by card at its own terminal.
    await goTo(page, "#/tables");
    await page.locator("#table-table-5").click();
    await press(page, "Ouvrir la table");
    await ring(page, "Soupe", "Soupe", "Terrine");
    await press(page, "Envoyer en cuisine (3)");
    await kitchenReads(/2x Soupe.*1x Terrine/);
    await page
      .getByRole("article", { name: /Terrine/ })
      .getByRole("button", { name: "Annuler un article" })
      .click();
    await page.getByRole("dialog", { name: "Annuler un article" }).getByText("Produit indisponible").click();
    await press(page, "Annuler 1 article(s)");
    await press(page, "Envoyer les modifications (1)");
    await kitchenReads(/RETIRE: Terrine.*Produit indisponible/);
    await press(page, "Appeler l'addition");
    const bill = page.getByRole("dialog", { name: "Addition de la table" });
    await bill.getByText("17,80 €", { exact: true }).first().waitFor();
    await press(page, "Tout sélectionner");
    await bill.getByRole("button", { name: /^TPE externe/ }).click();
    await page.waitForURL(/#\/tables$/);

    // The first customer has been served, and gets their money back.
    orders.patch(COMPTOIR.id, first?.id ?? "", { status: "COMPLETED" });
    await openInHistory(first);
    await press(page, "Rembourser la commande");
    await page.getByRole("alertdialog").getByRole("button", { name: "Confirmer" }).click();
    await page
      .getByText(/17,40\s€/)
      .and(page.getByText(/rendre|[Rr]embours/))
      .first()
      .waitFor();

    await page.keyboard.press("Escape");
    await page.getByRole("button", { name: "Cloture", exact: true }).click();
    const closing = page.getByRole("dialog", { name: "Cloture de caisse" });
    await page.keyboard.type("200", { delay: 90 });
    await closing.getByRole("button", { name: "Cloturer la caisse" }).click();
    await closing.getByText("Rapport Z — Clôture").waitFor();
    expect((await closing.locator("dl").first().innerText()).replace(/\s+/g, " ")).toMatch(
      /CA session 44\.10 € Espèces 26\.30 € Carte 17\.80 € .*Especes attendues 176\.30 €/,
    );
    expect(payments.list(COMPTOIR.id).map(({ kind, method, amount }) => `${kind} ${method} ${amount}`)).toEqual([
      "SALE CASH 17.4",
      "SALE CASH 26.3",
      "SALE COUNTER 17.8",
      "REFUND CASH -17.4",
    ]);
    expect([paper(), till.server.missed]).toEqual([expected, []]);
  },
);
