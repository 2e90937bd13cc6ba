import { mkdirSync } from "node:fs";
import { openTill, startTill } from "./harness";
import { playCustomers } from "../server/demo/onlineOrders";
import { kinds } from "../server/model";
import { COMPTOIR } from "../server/demo/signIn";
mkdirSync("/tmp/board", { recursive: true });
const till = await startTill({ demo: "full" });
try {
  const say = () => undefined;
  await playCustomers(["rush", "12"], { url: till.server.url, say });
  const page = await openTill(till);
  page.on("pageerror", (e) => console.log("ERR", String(e)));
  page.on("console", (m) => m.type() === "error" && console.log("CON", m.text()));
  await page.goto(`${till.server.url}#/`);
  await page.waitForTimeout(2500);
  await page.screenshot({ path: "/tmp/board/1.png" });
  const { orders } = kinds(till.server.context.store);
  console.log(orders.list(COMPTOIR.id).filter((o) => o.status === "PAID").length);
  await page.getByRole("button", { name: /^Commande #/ }).first().click();
  await page.waitForTimeout(1200);
  await page.screenshot({ path: "/tmp/board/2.png" });
  await page.setViewportSize({ width: 1024, height: 768 });
  await page.waitForTimeout(500);
  await page.screenshot({ path: "/tmp/board/3.png" });
  await page.getByRole("button", { name: "Fermer" }).first().click();
  await page.waitForTimeout(300);
  await page.screenshot({ path: "/tmp/board/4.png" });
  await page.setViewportSize({ width: 390, height: 800 });
  await page.waitForTimeout(500);
  await page.screenshot({ path: "/tmp/board/5.png" });
} finally {
  await till.close();
}
