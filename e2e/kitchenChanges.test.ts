import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../server/demo/signIn";
import { demoClient } from "../server/testing/demoClient";
import { desktopShell } from "../shell/desktopShell";
import { openTill, startTill, type Till } from "./harness";

const dataDir = mkdtempSync(join(tmpdir(), "varno-changes-"));
const webDir = fileURLToPath(new URL("../dist", import.meta.url));
let till: Till;
let pages: Page[];

beforeAll(async () => {
  till = await startTill({
    additions: true,
    demo: "quick",
    dataDir,
    webDir,
    extend: desktopShell({ dataDir, webDir, printerPort: 0 }),
  });
  pages = await Promise.all([openTill(till), openTill(till, COMPTOIR.members[1])]);
  for (const page of pages) await page.getByRole("button", { name: /Suivi$/ }).click();
});
afterAll(async () => {
  await till.close();
  rmSync(dataDir, { recursive: true, force: true });
});

const spool = join(dataDir, "printers", "cuisine");
const tickets = () =>
  (existsSync(spool) ? readdirSync(spool) : [])
    .filter((name) => name.endsWith(".txt"))
    .sort()
    .map((name) => readFileSync(join(spool, name), "utf8").replace(/\s+/g, " "));

it("two tills with a kitchen printer: each change of an order comes out once, and reads as what is to be done", async () => {
  const call = demoClient(till.server);
  const { order } = (
    await call("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [
        { productId: "curry", quantity: 1 },
        { productId: "creme-brulee", quantity: 1, isHeld: true, note: "bougie" },
      ],
    })
  ).body;

  await call("POST", "/api/payments/counter", { orderId: order.id });
  await call("POST", "/api/payments/counter/confirm", {
    orderId: order.id,
    paymentMethod: "CASH",
    deviceId: "elsewhere",
  });

  const [first, second] = pages;
  await second
    ?.getByRole("region", { name: "À préparer", exact: true })
    .getByRole("button", { name: "Envoyer", exact: true })
    .click();
  const called = new RegExp(
    `MODIFICATION.*N° #?${order.displayOrderNumber} .*1x Crème brûlée à la vanille > MAINTENANT > NOTE: bougie`,
  );

  await expect.poll(tickets, { timeout: 10_000 }).toEqual([expect.stringMatching(called)]);

  await call("POST", `/api/admin/orders/${order.id}/refund`, { reason: "Client parti" });
  await expect
    .poll(tickets, { timeout: 10_000 })
    .toEqual([
      expect.stringMatching(called),
      expect.stringMatching(/ANNULATION.*RETIRE: Curry.*Motif: Client parti.*RETIRE: Crème brûlée/i),
    ]);
  // The other till has asked for them too.
  await first?.waitForTimeout(3000);
  expect(tickets()).toHaveLength(2);
});
