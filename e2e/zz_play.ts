import { createServer } from "node:http";
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { desktopShell } from "../shell/desktopShell";
import { kinds } from "../server/model";
import { COMPTOIR } from "../server/demo/signIn";
import * as harness from "./harness";
const dataDir = "/tmp/dining/data-" + Date.now();
mkdirSync(dataDir, { recursive: true });
const webDir = fileURLToPath(new URL("../dist", import.meta.url));
const till = await harness.startTill({ demo: "quick", dataDir, webDir, extend: desktopShell({ dataDir, webDir, printerPort: 0 }) });
const g: Record<string, unknown> = { till, harness, dataDir, kinds, COMPTOIR, join, readdirSync, readFileSync, writeFileSync };
g.shared = kinds(till.server.context.store);
g.page = await harness.openTill(till);
g.tickets = () => readdirSync(join(dataDir, "printers")).flatMap((p) => readdirSync(join(dataDir, "printers", p)).filter((n) => n.endsWith(".txt")).sort().map((n) => `== ${p} ${n}\n` + readFileSync(join(dataDir, "printers", p, n), "utf8")));
g.shot = (name: string, p = g.page as import("playwright-core").Page) => p.screenshot({ path: `/tmp/dining/${name}.png` });
const AsyncFunction = Object.getPrototypeOf(async () => {}).constructor;
createServer(async (req, res) => {
  let body = "";
  for await (const chunk of req) body += chunk;
  try {
    const value = await new AsyncFunction("g", `with (g) { return await (async () => { ${body} })() }`)(g);
    res.end(typeof value === "string" ? value : JSON.stringify(value, null, 1) ?? "ok");
  } catch (error) { res.end("ERR " + (error as Error).message.slice(0, 1500)); }
}).listen(4120, "127.0.0.1", () => console.log("ready"));
setTimeout(async () => { await till.close(); process.exit(); }, 75 * 60_000);
