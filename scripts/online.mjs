import { checkNode, install, run } from "./setup.mjs";

checkNode();
install();
run(process.execPath, ["--import", "tsx", "server/demo/online.ts", ...process.argv.slice(2)]);
