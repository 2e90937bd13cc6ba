import { browser, build, checkNode, install, run } from "./setup.mjs";

checkNode();
install();
// `years` asks the back end alone, so it needs neither the built till nor a browser.
const isYears = process.argv[2] === "years";

if (!isYears) {
  browser();
  build();
}

run(process.execPath, ["--import", "tsx", isYears ? "bench/years/main.ts" : "bench/main.ts"]);
