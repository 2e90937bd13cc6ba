import { spawnSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { browser, build, checkNode, install, root, runTool, tools } from "./setup.mjs";

checkNode();
install();
browser();

console.log("Types...");
runTool(tools.tsc, "--noEmit");
console.log("Lint...");
runTool(tools.oxlint, "--deny-warnings");
build();

const folder = mkdtempSync(join(tmpdir(), "varno-results-"));
const report = join(folder, "report.json");
const tests = spawnSync(
  process.execPath,
  [join(root, "node_modules", tools.vitest.path), "run", "--reporter=default", "--reporter=json", `--outputFile.json=${report}`, ...process.argv.slice(2)],
  { cwd: root, stdio: "inherit" },
);
const { numPassedTests, numFailedTests, numFailedTestSuites, numPendingTests } = JSON.parse(readFileSync(report, "utf8"));
rmSync(folder, { recursive: true, force: true });

// A file that does not load has no test to count, and must not pass for a green one.
const failed = numFailedTests > 0 || tests.status === 0 ? numFailedTests : Math.max(1, numFailedTestSuites);
console.log(`${numPassedTests} passed, ${failed} failed${numPendingTests > 0 ? `, ${numPendingTests} skipped` : ""}`);
process.exit(tests.status === 0 && numPassedTests > 0 ? 0 : 1);
