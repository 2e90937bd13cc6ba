/*
 * Starts the server from environment variables and the command line, then stays up until a signal
 * closes it. The order matters: the server has to be running before its address can be printed and
 * its context used for the kiosks and the sign-in. A StartError anywhere on the way ends the
 * process with its message and exit code 1; other errors are thrown on.
 */
import { networkInterfaces } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { desktopShell } from "../shell/desktopShell";
import { startDemoKiosks } from "./demo/kiosks";
import { demoSignIn } from "./demo/signIn";
import { StartError } from "./kernel/errors";
import { readOrigins } from "./kernel/origins";
import { startServer } from "./server";
import { makeRestaurant } from "./settings/newRestaurant";

/**
 * An unset or empty PORT gives 3000, but "0" is a non-empty string and stays 0, which lets the
 * system choose a free port. "80a" becomes NaN and is refused. Call it inside the try below, where
 * its StartError is caught.
 */
function portSetting(): number {
  const port = Number(process.env.PORT || 3000);
  if (Number.isInteger(port) && port >= 0 && port < 65_536) return port;
  throw new StartError(`PORT is "${process.env.PORT}": it must be a whole number from 0 to 65535.`);
}

/** With `--desktop`, the till in a browser on this machine has what a desktop program has: see `shell/`. */
const isDesktop = process.argv.includes("--desktop");

const host = process.env.HOST || "127.0.0.1";

/** With HOST=0.0.0.0 the other devices of the restaurant reach the till too, under these addresses. */
function networkAddresses(url: string): string[] {
  if (host !== "0.0.0.0" && host !== "::") return [];
  const addresses = Object.values(networkInterfaces()).flatMap((list) => list ?? []);

  // Only the host name is replaced, so each address keeps the scheme and port of the running
  // server.
  return addresses
    .filter(({ family, internal }) => family === "IPv4" && !internal)
    .map(({ address }) => Object.assign(new URL(url), { hostname: address }).origin);
}

/**
 * Resolved from this module, so the working directory does not matter.
 */
const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url));

try {
  const dataDir = process.env.DATA_DIR || folder("../data");
  const webDir = folder("../dist");
  // A name of nothing but spaces trims to an empty string and counts as not set.
  const restaurant = process.env.RESTAURANT?.trim();
  const server = await startServer({
    dataDir,
    host,
    port: portSetting(),
    webDir,
    allowedOrigins: readOrigins(process.env.ALLOWED_ORIGINS),
    ...(restaurant ? { demo: "none" } : {}),
    ...(isDesktop ? { extend: desktopShell({ dataDir, webDir }) } : {}),
  });

  console.log(`VARNO is running at ${server.url}`);
  server.settle();
  startDemoKiosks(server.context);
  const addresses = networkAddresses(server.url);
  if (addresses.length > 0) console.log(`Other devices open ${addresses.join(" or ")}`);
  if (isDesktop) console.log(`Desktop shell: the virtual printers keep their tickets in ${join(dataDir, "printers")}`);
  const signIn = restaurant ? makeRestaurant(server.context, restaurant) : demoSignIn(server.context);
  if (signIn) console.log(signIn);
  // Ctrl-C reaches this process from the terminal and once more from the one that started it.
  let closing: Promise<void> | undefined;

  const stop = () => {
    closing ??= server.close().then(() => process.exit(0));
  };

  process.on("SIGINT", stop);
  process.on("SIGTERM", stop);
} catch (error) {
  if (!(error instanceof StartError)) throw error;
  console.error(error.message);
  process.exit(1);
}
