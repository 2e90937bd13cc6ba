import { spawn } from "node:child_process";
import { build, checkNode, install, root } from "./setup.mjs";

checkNode();
install();
build();

// The server answers Ctrl-C itself; this process only waits for its end.
const server = spawn(process.execPath, ["--import", "tsx", "server/main.ts", ...process.argv.slice(2)], {
  cwd: root,
  stdio: "inherit",
});

for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => server.kill(signal));
server.on("exit", (code) => process.exit(code ?? 1));
