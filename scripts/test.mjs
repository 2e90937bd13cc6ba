import { spawnSync } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { browser, build, checkNode, install, root, tools } from "./setup.mjs";

checkNode();
install();
browser();

const passes = (tool, ...args) =>
  spawnSync(process.execPath, [join(root, "node_modules", tool.path), ...args], { cwd: root, stdio: "inherit" })
    .status === 0;

// What the types or the linter find does not keep the tests from running: one run tells everything.
console.log("Types...");
const types = passes(tools.tsc, "--noEmit");
console.log("Lint...");
const lint = passes(tools.oxlint, "--deny-warnings");
const format = passes(tools.oxfmt, "--check", ".");
build();

const folder = mkdtempSync(join(tmpdir(), "varno-results-"));
const report = join(folder, "report.json");
console.log("Tests...");
// The first reporter names only what fails, and shows only what that has printed.
const tests = passes(
  tools.vitest,
  "run",
  "--reporter=minimal",
  "--reporter=./scripts/testing/progress.mjs",
  "--reporter=json",
  `--outputFile.json=${report}`,
  ...process.argv.slice(2),
);
const nothing = { numPassedTests: 0, numFailedTests: 0, numFailedTestSuites: 0, numPendingTests: 0 };
const { numPassedTests, numFailedTests, numFailedTestSuites, numPendingTests } = existsSync(report)
  ? JSON.parse(readFileSync(report, "utf8"))
  : nothing;

rmSync(folder, { recursive: true, force: true });

// A file that does not load has no test to count, and must not pass for a green one.
const failedTests = numFailedTests > 0 || tests ? numFailedTests : Math.max(1, numFailedTestSuites);
const failed = failedTests + Number(!types) + Number(!lint) + Number(!format);
if (!types) console.log("The type check failed: see above.");
if (!lint) console.log("The linter found something: see above.");
if (!format) console.log("Some files are not formatted: npm run format.");
console.log(`${numPassedTests} passed, ${failed} failed${numPendingTests > 0 ? `, ${numPendingTests} skipped` : ""}`);
process.exit(failed === 0 && numPassedTests > 0 ? 0 : 1);
