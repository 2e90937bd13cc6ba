import { afterAll, beforeAll, expect, it, onTestFinished } from "vitest";
import { becomePlain, openTill, signIn, startTill, type Till, unlock } from "./harness";

let till: Till;
beforeAll(async () => {
  till = await startTill();
});
afterAll(() => till.close());

it("sets the week at one till and moves the business day of another that is open", async () => {
  till.server.isPlain = false;
  onTestFinished(() => becomePlain(till));
  const page = await openTill(till);
  const other = await (await till.newDevice()).newPage();
  await other.goto(till.server.url);
  await signIn(other);
  await unlock(other);
  await other.goto(`${till.server.url}/#/stats`);
  await other.getByRole("heading", { name: "Statistiques" }).first().waitFor();

  await page.goto(`${till.server.url}/#/settings?section=etablissement`);

  const setTime = async (field: string, hour: string) => {
    await page.getByRole("button", { name: field }).first().click();
    await page.getByRole("button", { name: hour, exact: true }).click();
    await page.getByRole("button", { name: ":00", exact: true }).click();
  };

  const dayOf = (time: number) =>
    new Intl.DateTimeFormat("fr", { weekday: "long", timeZone: "Europe/Paris" })
      .format(time)
      .replace(/^./, (letter) => letter.toUpperCase());

  await page.getByRole("switch", { name: "Dimanche : fermé" }).click();
  // Before the business day begins, it is still yesterday.
  for (const day of [dayOf(Date.now()), dayOf(Date.now() - 86_400_000)]) await setTime(`${day} : fermeture`, "02");
  await page.getByText("Journée de caisse : de 03:00 à 03:00 le lendemain").waitFor();
  await page.getByRole("button", { name: "Enregistrer", exact: true }).click();
  await page.getByText("Horaires d'ouverture enregistrés").waitFor();
  await other.getByText(/^Période analysée : du .* 03:00 au .* 03:00$/).waitFor();
  await other.getByRole("button", { name: "Heures d'ouverture : 11:00 à 02:00" }).waitFor();
});

it("asks what becomes of the edits on every way out, and loses nothing to a change of mind", async () => {
  const page = await openTill(till);
  await page.getByRole("button", { name: "Historique" }).click();
  await page.getByRole("heading", { name: "Historique des commandes" }).waitFor();
  // By hand, as a scanned or written address comes: such a page has no place in the router's own count.
  await page.evaluate(() => {
    window.location.hash = "#/settings?section=etablissement";
  });
  const name = page.getByPlaceholder("Nom de l'établissement");
  await name.fill("Le Comptoir d'à côté");
  const question = page.getByRole("alertdialog", { name: "Modifications non enregistrees" });
  const address = () => page.evaluate(() => window.location.hash);
  const ways: Array<() => Promise<unknown>> = [
    () => page.evaluate(() => window.history.back()),
    () => page.getByRole("button", { name: "A emporter" }).click(),
    () => page.getByRole("button", { name: "Tables", exact: true }).click(),
    () => page.evaluate(() => void (window.location.hash = "#/tables")),
  ];

  for (const leave of ways) {
    await leave();
    await question.getByRole("button", { name: "Annuler" }).click();
    await question.waitFor({ state: "detached" });
    expect([await address(), await name.inputValue()]).toEqual([
      "#/settings?section=etablissement",
      "Le Comptoir d'à côté",
    ]);
  }

  expect(await page.getByRole("button", { name: "Sur place" }).getAttribute("aria-pressed")).toBe("true");

  await page.evaluate(() => window.history.back());
  await question.getByRole("button", { name: "Quitter sans enregistrer" }).click();
  await page.getByRole("heading", { name: "Historique des commandes" }).waitFor();
  // Without edits nobody is asked.
  await page.evaluate(() => window.history.forward());
  await name.waitFor();
  expect(await name.inputValue()).toBe("Le Comptoir du Marché");
  await page.evaluate(() => window.history.back());
  await page.getByRole("heading", { name: "Historique des commandes" }).waitFor();
});
