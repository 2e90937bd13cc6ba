import { fileURLToPath } from "node:url";
import { type Browser, type BrowserContext, chromium, type Page } from "playwright-core";
import type { ServerOptions } from "../server/server";
import { startTestServer, type TestServer } from "../server/testing/testServer";

export interface Till {
  server: TestServer;
  browser: Browser;
  /** A device of its own: its own storage, language and screen. Several pages of one device are its windows. */
  newDevice: (options?: Parameters<Browser["newContext"]>[0]) => Promise<BrowserContext>;
  close: () => Promise<void>;
}

/** The built till on a real back end with the demo restaurants, and a real browser to use it with. */
export async function startTill(options: Partial<ServerOptions> = {}): Promise<Till> {
  const server = await startTestServer({ webDir: fileURLToPath(new URL("../dist", import.meta.url)), ...options });
  const browser = await chromium.launch({
    executablePath: process.env.CHROMIUM_PATH ?? "/usr/bin/chromium",
    // till.test stands for the address of this machine in the restaurant's network.
    args: ["--host-resolver-rules=MAP till.test 127.0.0.1", "--disable-gpu", "--disable-quic", "--no-first-run", "--disable-background-networking", "--disable-component-update", "--disable-sync"],
  });
  return {
    server,
    browser,
    newDevice: (device) => browser.newContext({ viewport: { width: 1280, height: 800 }, locale: "fr-FR", timezoneId: "Europe/Paris", ...device }),
    close: async () => {
      await browser.close();
      await server.dispose();
    },
  };
}

/** Fails the test on anything the page reports as an error: a refused script, an exception, a missing file. */
export function watchErrors(page: Page): string[] {
  const errors: string[] = [];
  page.on("pageerror", (error) => errors.push(String(error)));
  page.on("console", (message) => {
    if (message.type() === "error") errors.push(message.text());
  });
  return errors;
}
