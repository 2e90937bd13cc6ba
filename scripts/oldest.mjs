import { chmodSync, existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { brotliDecompressSync } from "node:zlib";
import { browser, checkNode, install, root, run, tools } from "./setup.mjs";

/** Chrome 109. Playwright finds nothing on the page of an older one. */
const PACKAGE = "@sparticuz/chromium@109.0.6";
const folder = join(root, "node_modules", ".oldest-browser");
const program = join(folder, "chromium");

checkNode();
install();
// Today's one brings the libraries that both need.
browser();

if (!existsSync(program)) {
  console.log("Fetching the oldest browser (once)...");
  run("npm", [
    "install",
    "--prefix",
    folder,
    "--no-audit",
    "--no-fund",
    "--ignore-scripts",
    "--loglevel=error",
    PACKAGE,
  ]);
  const packed = readFileSync(join(folder, "node_modules", "@sparticuz", "chromium", "bin", "chromium.br"));
  writeFileSync(`${program}.part`, brotliDecompressSync(packed));
  chmodSync(`${program}.part`, 0o755);
  renameSync(`${program}.part`, program);
}

run(
  process.execPath,
  [join(root, "node_modules", tools.vitest.path), "run", "--project=journeys", ...process.argv.slice(2)],
  {
    env: { ...process.env, CHROMIUM_PATH: program },
  },
);
