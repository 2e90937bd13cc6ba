import { fileURLToPath } from "node:url";
import { demoSignIn } from "./demo/signIn";
import { StartError } from "./kernel/errors";
import { startServer } from "./server";

function portSetting(): number {
  const port = Number(process.env.PORT ?? 3000);
  if (Number.isInteger(port) && port >= 0 && port < 65_536) return port;
  throw new StartError(`PORT is "${process.env.PORT}": it must be a whole number from 0 to 65535.`);
}

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url));

try {
  const server = await startServer({
    dataDir: process.env.DATA_DIR ?? folder("../data"),
    host: process.env.HOST ?? "127.0.0.1",
    port: portSetting(),
    webDir: folder("../dist"),
  });
  console.log(`VARNO is running at ${server.url}`);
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
