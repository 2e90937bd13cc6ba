import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { FastifyInstance, FastifyReply, FastifyRequest } from "fastify";
import type { PrinterSearch, ShellResult } from "@/core/platform/desktopShell";
import { hasToken, isOwnPage, mayReadToken, newShellToken } from "./access";
import { ConfigFile } from "./configFile";
import { hardwareId } from "./hardwareId";
import { PrinterArea } from "./printer/printerArea";
import { MaybeSentError } from "./printer/printerError";
import { COUNTER_PRINTER, KITCHEN_PRINTER, VirtualPrinters } from "./printer/virtualPrinters";
import { SlowCalls } from "./slowCalls";

export interface DesktopShellOptions {
  dataDir: string;
  /** The built till: its page is served with the bridge in it. */
  webDir: string;
  /** Where the virtual network printer listens. */
  printerPort?: number;
}

const PAGE_SCRIPT = fileURLToPath(new URL("./page/bridge.js", import.meta.url));
const MAX_TICKET_BYTES = 25 * 1024 * 1024;
const MAX_REMEMBERED_PRINTS = 500;

/**
 * Gives the till in a browser on this machine what a desktop program has: printers, a drawer, a configuration, an
 * identity. To be handed to `startServer` as its extension.
 */
export const desktopShell =
  ({ dataDir, webDir, printerPort = 9100 }: DesktopShellOptions) =>
  async (app: FastifyInstance): Promise<void> => {
    const folder = join(dataDir, "shell");
    mkdirSync(folder, { recursive: true });
    const token = newShellToken();
    const virtual = new VirtualPrinters(join(dataDir, "printers"));
    const printers = new PrinterArea(virtual);
    const config = new ConfigFile(join(folder, "config.json"), {
      printerCaisse: COUNTER_PRINTER,
      printerKitchen: KITCHEN_PRINTER,
      autoPrintKitchen: true,
    });

    /** The page asks again after a lost answer: a ticket with the same number is printed once. */
    const prints = new Map<string, Promise<ShellResult>>();
    const startedAt = Date.now();

    const printOnce = async (id: unknown, payload: unknown, handedOverAt: unknown): Promise<ShellResult> => {
      const known = prints.get(String(id));
      if (known) return known;
      // Handed over before this program was started: it may have come out.
      if (typeof handedOverAt === "number" && handedOverAt < startedAt)
        return { success: false, error: new MaybeSentError().message };

      const result = printers.print(payload);
      prints.set(String(id), result);
      const [oldest] = prints.keys();
      if (prints.size > MAX_REMEMBERED_PRINTS && oldest !== undefined) prints.delete(oldest);
      return result;
    };

    const slowCalls = new SlowCalls();
    const calls: Readonly<Record<string, (...args: unknown[]) => unknown>> = {
      "shell/ready": () => true,
      "config/read": () => config.read(),
      "config/write": (changes) => config.write(changes),
      "system/getHardwareId": () => hardwareId(join(folder, "machine-id")),
      "printer/print": printOnce,
      "printer/test": (path, message, feedLines) => printers.test(path, message, feedLines),
      "printer/detect": (search) => printers.detect((search ?? {}) as PrinterSearch),
      "printer/scanInfo": () => printers.scanInfo(),
      "printer/openDrawer": (path) => printers.openDrawer(path),
    };

    // Asked before the body is read: a ticket with its pictures is long, and a stranger's would hold up the till.
    const onRequest = async (request: FastifyRequest, reply: FastifyReply) => {
      if (!isOwnPage(request) || !hasToken(request, token))
        return reply.status(403).send({ message: "Only the till of this machine may call its shell" });
    };

    app.post<{ Params: { area: string; call: string } }>(
      "/shell-bridge/:area/:call",
      { onRequest, bodyLimit: MAX_TICKET_BYTES },
      async (request, reply) => {
        const name = `${request.params.area}/${request.params.call}`;
        const call = Object.hasOwn(calls, name) ? calls[name] : undefined;
        if (!call) return reply.status(404).send({ message: `The shell has no ${name}` });

        const args = Array.isArray(request.body) ? (request.body as unknown[]) : [];
        return slowCalls.answer(Promise.resolve(call(...args)));
      },
    );
    app.post<{ Params: { number: string } }>("/shell-bridge/later/:number", { onRequest }, async (request, reply) => {
      const answer = await slowCalls.ask(request.params.number);
      return answer ?? reply.status(404).send({ message: "The shell was started anew since" });
    });

    app.get("/shell-bridge/page.js", (_request, reply) =>
      reply.type("text/javascript; charset=utf-8").header("cache-control", "no-cache").send(readFileSync(PAGE_SCRIPT)),
    );

    const page = join(webDir, "index.html");

    if (existsSync(page)) {
      for (const url of ["/", "/index.html"]) {
        app.get(url, (request, reply) => {
          const html = readFileSync(page, "utf8");
          const bridge = `<meta name="varno-shell" content="${token}"><script src="/shell-bridge/page.js"></script>`;

          // Before the till's own scripts, which ask at once whether there is a shell.
          return reply
            .type("text/html; charset=utf-8")
            .headers({
              "cache-control": "no-store",
              "content-security-policy": "frame-ancestors 'self'",
              vary: "Origin, Sec-Fetch-Site, Sec-Fetch-Dest",
            })
            .send(mayReadToken(request) ? html.replace("<title>", () => `${bridge}<title>`) : html);
        });
      }
    }

    const port = await virtual.listen(printerPort);
    if (port === undefined)
      console.warn(`Port ${printerPort} is taken: there is no virtual network printer this time.`);
    app.addHook("onClose", async () => virtual.close());
  };
