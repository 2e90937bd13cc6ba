/*
 * Runs the demo's waiter through tsx, with the command line's arguments passed on.
 */
import { checkNode, install, run } from "./setup.mjs";

checkNode();
install();
run(process.execPath, ["--import", "tsx", "server/demo/waiter.ts", ...process.argv.slice(2)]);
