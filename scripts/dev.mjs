import { spawn } from "node:child_process";
import { checkNode, install, root, tools } from "./setup.mjs";

checkNode();
install();

const children = [
  ["--import", "tsx", "--watch-path=server", "--watch-path=shell", "server/main.ts", ...process.argv.slice(2)],
  [`node_modules/${tools.vite.path}`],
].map((args) => spawn(process.execPath, args, { cwd: root, stdio: "inherit" }));

const stop = (code) => {
  for (const child of children) child.kill("SIGTERM");
  process.exit(code ?? 0);
};
for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => stop(0));
for (const child of children) child.on("exit", stop);
