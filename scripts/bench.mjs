import { browser, build, checkNode, install, run } from "./setup.mjs";

checkNode();
install();
browser();
build();
run(process.execPath, ["--import", "tsx", "bench/main.ts"]);
