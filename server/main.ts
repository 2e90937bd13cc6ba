import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { desktopShell } from "../shell/desktopShell";
import { demoSignIn } from "./demo/signIn";
import { StartError } from "./kernel/errors";
import { startServer } from "./server";

function portSetting(): number {
  const port = Number(process.env.PORT ?? 3000);
  if (Number.isInteger(port) && port >= 0 && port < 65_536) return port;
  throw new StartError(`PORT is "${process.env.PORT}": it must be a whole number from 0 to 65535.`);
}

/** With `--desktop`, the till in a browser on this machine has what a desktop program has: see `shell/`. */
const isDesktop = process.argv.includes("--desktop");

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url));

try {
  const dataDir = process.env.DATA_DIR ?? folder("../data");
  const webDir = folder("../dist");
  const server = await startServer({
    dataDir,
    host: process.env.HOST ?? "127.0.0.1",
    port: portSetting(),
    webDir,
    ...(isDesktop ? { extend: desktopShell({ dataDir, webDir }) } : {}),
  });
  console.log(`VARNO is running at ${server.url}`);
  if (isDesktop) console.log(`Desktop shell: the virtual printers keep their tickets in ${join(dataDir, "printers")}`);
  const signIn = demoSignIn(server.context);
  if (signIn) console.log(signIn);
  const stop = () => void server.close().then(() => process.exit(0));
  process.on("SIGINT", stop);
  process.on("SIGTERM", stop);
} catch (error) {
  if (!(error instanceof StartError)) throw error;
  console.error(error.message);
  process.exit(1);
}
