import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { openTill, startTill, type Till, watchErrors } from "./harness";

let till: Till;
beforeAll(async () => {
  till = await startTill({ demo: "quick" });
});
afterAll(() => till.close());

const placeOf = (id: string) => {
  const { x, y } = kinds(till.server.context.store).tables.get(COMPTOIR.id, id);
  return [x, y];
};

async function openEditor(): Promise<Page> {
  const page = await openTill(till);
  await page.goto(`${till.server.url}/#/tables`);
  await page.getByRole("button", { name: "Editer le plan" }).click();
  await page.locator("#table-table-1").waitFor();
  return page;
}

async function drag(page: Page, id: string, dx: number, dy: number) {
  const box = await page.locator(`#table-${id}`).boundingBox();
  if (!box) throw new Error(`${id} is not on the plan`);

  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + dx, y + dy, { steps: 8 });
  await page.mouse.up();
}

it("changes the plan by hand, for every till, and gives the room a picture", async () => {
  const page = await openEditor();
  const errors = watchErrors(page);
  const other = await openTill(till);
  await other.goto(`${till.server.url}/#/tables`);

  const before = [placeOf("table-1"), placeOf("table-2")];
  await page.locator("#table-table-1").click();
  await page.locator("#table-table-2").click({ modifiers: ["Shift"] });
  await drag(page, "table-1", 0, 25);
  await expect.poll(() => placeOf("table-2")).not.toEqual(before[1]);
  expect((placeOf("table-1")[1] ?? 0) - (before[0]?.[1] ?? 0)).toBe(
    (placeOf("table-2")[1] ?? 0) - (before[1]?.[1] ?? 0),
  );
  await page.keyboard.press("Control+z");
  await expect.poll(() => [placeOf("table-1"), placeOf("table-2")]).toEqual(before);

  // Twice within a second, over a slow network.
  await page.getByRole("group", { name: "2 elements selectionnes" }).getByRole("button", { name: "Fermer" }).click();
  await page.route("**/api/admin/floor/**", async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 400));
    await route.continue();
  });
  await drag(page, "table-10", 0, 60);
  const first = await page.locator("#table-table-10").boundingBox();
  await drag(page, "table-10", 100, 0);
  const second = await page.locator("#table-table-10").boundingBox();
  expect(second?.x).toBeGreaterThan(first?.x ?? 0);
  await expect.poll(() => placeOf("table-10")[0]).toBeGreaterThan(400);
  const shownAt = (window: Page) =>
    window.evaluate(
      () =>
        (
          JSON.parse(localStorage.getItem("caisse_table_data") ?? "") as {
            tables: Array<{ id: string; x: number; y: number }>;
          }
        ).tables
          .filter(({ id }) => id === "table-10")
          .map(({ x, y }) => [x, y])[0],
    );

  await expect.poll(() => shownAt(other)).toEqual(placeOf("table-10"));
  expect(await shownAt(page)).toEqual(placeOf("table-10"));

  const picture = await page.evaluate(() => {
    const canvas = document.createElement("canvas");
    [canvas.width, canvas.height] = [4000, 2000];
    canvas.getContext("2d")?.fillRect(500, 500, 1500, 1000);
    return canvas.toDataURL("image/png").split(",")[1] ?? "";
  });

  await page
    .locator('input[type="file"]')
    .setInputFiles({ name: "plan.png", mimeType: "image/png", buffer: Buffer.from(picture, "base64") });
  const corner = await page.locator('[data-crop-handle="se"]').boundingBox();
  if (!corner) throw new Error("The frame has no corner");

  await page.mouse.move(corner.x + 20, corner.y + 20);
  await page.mouse.down();
  await page.mouse.move(corner.x - 200, corner.y + 20, { steps: 4 });
  await page.mouse.up();
  await page.getByRole("button", { name: "Utiliser comme fond" }).click();
  await expect
    .poll(() => kinds(till.server.context.store).rooms.get(COMPTOIR.id, "salle").backgroundImage)
    .toMatch(/^\/uploads\//);

  await page.reload();
  const image = page.locator('main img[src*="/uploads/"]');
  await image.waitFor();
  const shape = await image.evaluate((element: HTMLImageElement) => ({
    natural: element.naturalWidth / element.naturalHeight,
    shown: element.clientWidth / element.clientHeight,
    width: element.naturalWidth,
  }));

  expect(shape.width).toBe(1600);
  expect(shape.natural).toBeLessThan(2);
  expect(shape.shown).toBeCloseTo(shape.natural, 2);
  expect(errors).toEqual([]);
});

it("deletes nothing of the room before, and leaves every table in reach of a picture that is flatter than the room", async () => {
  const page = await openEditor();
  await page.locator("#table-table-1").click();
  await page.getByText("Editer :").waitFor();
  // It stands there whatever is selected.
  await page.getByRole("button", { name: /image de fond$/ }).waitFor();
  const room = (name: string) =>
    page.getByRole("group", { name: "Salles" }).getByRole("button", { name: new RegExp(`^${name} ?\\d`) });

  await room("Terrasse").click();
  await page.getByText("Editer :").waitFor({ state: "detached" });
  await page.keyboard.press("Delete");
  await room("Salle").click();
  await page.locator("#table-table-1").waitFor();
  await page.keyboard.press("Delete");
  expect(kinds(till.server.context.store).tables.find(COMPTOIR.id, "table-1")).toBeTruthy();

  const picture = await page.evaluate(() => {
    const canvas = document.createElement("canvas");
    [canvas.width, canvas.height] = [1600, 300];
    canvas.getContext("2d")?.fillRect(0, 0, 1600, 300);
    return canvas.toDataURL("image/png").split(",")[1] ?? "";
  });

  await page
    .locator('input[type="file"]')
    .setInputFiles({ name: "plan.png", mimeType: "image/png", buffer: Buffer.from(picture, "base64") });
  await page.getByRole("button", { name: "Utiliser comme fond" }).click();
  await page.getByRole("button", { name: "Terminer" }).click();
  await page.locator('main img[src*="/uploads/"]').waitFor();

  for (const table of ["1", "6", "10"]) {
    await page
      .getByRole("main")
      .getByRole("button", { name: new RegExp(`^${table}\\b`) })
      .first()
      .click();
    const opening = page.getByRole("dialog", { name: "Ouverture de table" });
    await opening.getByRole("button", { name: "Annuler" }).click();
  }
});

it("lets a finger select several tables, and keeps the plan in its place meanwhile", async () => {
  const page = await openTill(till, undefined, { viewport: { width: 1024, height: 768 }, hasTouch: true });
  await page.goto(`${till.server.url}/#/tables`);
  await page.getByRole("button", { name: "Editer le plan" }).click();
  await page.getByRole("button", { name: "Sélectionner plusieurs éléments" }).click();
  const [first, second] = [page.locator("#table-table-1"), page.locator("#table-table-2")];
  const before = await first.boundingBox();
  await first.tap();
  await page.getByRole("button", { name: "Supprimer la table" }).or(page.getByTitle("Supprimer la table")).waitFor();
  expect(await first.boundingBox()).toEqual(before);
  await second.tap();
  await page.getByText("2 elements selectionnes").waitFor();
  expect(await first.boundingBox()).toEqual(before);
});
