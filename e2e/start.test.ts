import { afterAll, beforeAll, expect, it } from "vitest";
import { startTill, type Till, watchErrors } from "./harness";

let till: Till;
beforeAll(async () => {
  till = await startTill();
});
afterAll(() => till.close());

it("opens under the page's own content policy without an error", async () => {
  const page = await (await till.newDevice()).newPage();
  const errors = watchErrors(page);
  await page.goto(till.server.url);
  await page.getByText("VARNO").first().waitFor();
  expect(errors).toEqual([]);
});

it("comes by itself when the server went away while the page was loading", async () => {
  const page = await (await till.newDevice()).newPage();
  let lost = 0;
  await page.route(/\/assets\/.*\.js$/, (route) => (lost++ === 0 ? route.abort() : route.continue()));
  await page.goto(till.server.url);
  await page.getByLabel("Email").waitFor();
  expect(lost).toBeGreaterThan(1);
});
