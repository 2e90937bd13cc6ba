import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { install, root, tools } from "./setup.mjs";

install();
const passes = (tool, ...args) =>
  spawnSync(process.execPath, [join(root, "node_modules", tool.path), ...args], { cwd: root, stdio: "inherit" })
    .status === 0;

const isFormatted = passes(tools.oxfmt, "--check", ".");
if (!isFormatted) console.log("npm run format writes them as they should be.");
const isClean = passes(tools.oxlint, "--deny-warnings");
// A text without its English, or an English one that nobody needs any more.
const areTextsWhole = passes(
  tools.vitest,
  "run",
  "--project=till",
  "--reporter=minimal",
  "src/i18n/englishTexts.test.ts",
);

const faults = [!isFormatted && "the format", !isClean && "the linter", !areTextsWhole && "the texts"].filter(Boolean);
// What comes last may be the good news of another tool.
if (faults.length > 0) console.error(`Not clean, see above: ${faults.join(", ")}.`);
process.exit(faults.length > 0 ? 1 : 0);
