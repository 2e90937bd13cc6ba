import { expect, it, onTestFinished } from "vitest";
import { digestSecret } from "../server/kernel/secrets";
import { openCash, startTill } from "./harness";

const OWNER = { id: "anne", name: "Anne", email: "anne@chez-anne.example", role: "ADMIN" as const };

it.each([{ additions: false }, { additions: true }])(
  "leads the owner of an empty restaurant from the sign-in to the first sale and to the restaurant's name (additions: $additions)",
  async ({ additions }) => {
    const till = await startTill({ additions, demo: "none" });
    onTestFinished(till.close);
    const { sessions } = till.server.context;
    sessions.accounts.put("chez-anne", {
      ...OWNER,
      active: true,
      passwordDigest: digestSecret("un-mot-de-passe"),
      createdAt: new Date().toISOString(),
    });
    const page = await (await till.newDevice()).newPage();
    // An address that somebody made up opens the till too.
    await page.goto(`${till.server.url}/caisse`);
    await page.getByLabel("Email").fill(OWNER.email);
    await page.getByLabel("Mot de passe", { exact: true }).fill("un-mot-de-passe");
    await page.getByRole("button", { name: "Se connecter" }).click();
    await openCash(page);

    await page.getByRole("link", { name: "Creez votre menu" }).click();
    await page.getByRole("button", { name: "Utiliser un template" }).click();
    await page.getByRole("dialog").getByText("Snack", { exact: true }).click();
    await page.getByRole("button", { name: "Appliquer le template" }).click();
    await page.getByRole("dialog").waitFor({ state: "detached" });

    await page.getByRole("button", { name: "Caisse" }).first().click();
    await page
      .getByRole("button", { name: /^Jambon-beurre/i })
      .first()
      .click();
    await page.getByRole("button", { name: /^Encaisser/ }).click();
    await page.getByRole("button", { name: "Espèces" }).first().click();
    await page.getByRole("button", { name: "Valider le paiement espèces" }).click();
    await page.getByText("Commande encaissee").waitFor();

    await page.evaluate(() => {
      window.location.hash = "#/settings";
    });
    await page.getByRole("button", { name: /Nom de l'établissement/ }).click();
    const name = page.getByPlaceholder("Nom de l'établissement");
    await name.waitFor();
    expect(await name.inputValue()).toBe("");
  },
);
