import { spawn } from "node:child_process";
import { checkNode, install, root, tools } from "./setup.mjs";

checkNode();
install();

// The page of the hot reload asks the back end for everything else, wherever that was told to be.
const host = ["", "0.0.0.0", "::"].includes(process.env.HOST ?? "") ? "127.0.0.1" : process.env.HOST;
const env = { BACK_END: `http://${host}:${process.env.PORT || 3000}`, ...process.env };

const children = [
  ["--import", "tsx", "--watch-path=server", "--watch-path=shell", "server/main.ts", ...process.argv.slice(2)],
  [`node_modules/${tools.vite.path}`],
].map((args) => spawn(process.execPath, args, { cwd: root, stdio: "inherit", env }));

const stop = (code) => {
  for (const child of children) child.kill("SIGTERM");
  process.exit(code ?? 0);
};

for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => stop(0));
for (const child of children) child.on("exit", stop);
