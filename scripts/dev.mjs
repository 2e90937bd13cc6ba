import { spawn } from "node:child_process";
import { readdirSync, watch } from "node:fs";
import { join } from "node:path";
import { checkNode, install, root, tools } from "./setup.mjs";

checkNode();
install();

// The page of the hot reload asks the back end for everything else, wherever that was told to be.
const host = ["", "0.0.0.0", "::"].includes(process.env.HOST ?? "") ? "127.0.0.1" : process.env.HOST;
const env = { BACK_END: `http://${host}:${process.env.PORT || 3000}`, ...process.env };
const start = (...args) => spawn(process.execPath, args, { cwd: root, stdio: "inherit", env });

/** What the back end is made of: its own files, and the rules that it shares with the page. */
const SOURCES = ["server", "shell", "src/core", "src/i18n", "src/pricing", "src/printing/model", "src/printing/render"];
const watched = new Set();
let backEnd;
let isOutdated = false;
let soon;

function startBackEnd() {
  isOutdated = false;
  for (const source of SOURCES) watchFolder(join(root, source));
  backEnd = start("--import", "tsx", "server/main.ts", ...process.argv.slice(2));

  // A mistake that ends it is mended in the next change.
  backEnd.on("exit", () => {
    backEnd = undefined;
    if (isOutdated) startBackEnd();
  });
}

function restartBackEnd() {
  if (!backEnd) return startBackEnd();
  if (!isOutdated) backEnd.kill("SIGTERM");
  isOutdated = true;
}

/**
 * Folder by folder: Node's own --watch follows a file, and on Linux loses it when an editor or git puts a new one in
 * its place.
 */
function watchFolder(folder) {
  if (!watched.has(folder))
    watch(folder, (_event, name) => {
      if (!name?.endsWith(".ts") || name.endsWith(".test.ts")) return;
      clearTimeout(soon);
      soon = setTimeout(restartBackEnd, 200);
    });

  watched.add(folder);
  for (const entry of readdirSync(folder, { withFileTypes: true }))
    if (entry.isDirectory()) watchFolder(join(folder, entry.name));
}

startBackEnd();
const page = start(`node_modules/${tools.vite.path}`);

const stop = (code) => {
  isOutdated = false;
  for (const child of [backEnd, page]) child?.kill("SIGTERM");
  process.exit(code ?? 0);
};

for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => stop(0));
page.on("exit", stop);
