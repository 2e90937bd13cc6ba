import { afterAll, beforeAll, expect, it } from "vitest";
import { openTill, signIn, startTill, type Till, unlock } from "./harness";

let till: Till;
beforeAll(async () => {
  till = await startTill();
});
afterAll(() => till.close());

it("sets the week at one till and moves the business day of another that is open", async () => {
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
  const dayOf = (time: number) => new Intl.DateTimeFormat("fr", { weekday: "long", timeZone: "Europe/Paris" }).format(time).replace(/^./, (letter) => letter.toUpperCase());
  await page.getByRole("switch", { name: "Dimanche : fermé" }).click();
  // Before the business day begins, it is still yesterday.
  for (const day of [dayOf(Date.now()), dayOf(Date.now() - 86_400_000)]) await setTime(`${day} : fermeture`, "02");
  await page.getByText("Journée de caisse : de 03:00 à 03:00 le lendemain").waitFor();
  await page.getByRole("button", { name: "Enregistrer", exact: true }).click();
  await page.getByText("Horaires d'ouverture enregistrés").waitFor();
  await other.getByText(/^Période analysée : .* 02:00$/).waitFor();
  expect(await other.getByText(/^Période analysée/).textContent()).toContain("11:00");
}, 60_000);
