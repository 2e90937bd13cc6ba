// Runs on a bare Node.js: nothing from node_modules may be imported here.
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";

export const root = fileURLToPath(new URL("..", import.meta.url));
const at = (...path) => join(root, ...path);

/** Runs a command with its output on screen; stops this process when it fails. */
export function run(command, args, options = {}) {
  const result = spawnSync(command, args, { cwd: root, stdio: "inherit", ...options });
  if (result.status !== 0) process.exit(result.status ?? 1);
}

export const tools = {
  vite: { path: "vite/bin/vite.js" },
  tsc: { path: "typescript/bin/tsc" },
  oxlint: { path: "oxlint/bin/oxlint" },
  oxfmt: { path: "oxfmt/bin/oxfmt" },
  vitest: { path: "vitest/vitest.mjs" },
};

export function checkNode() {
  const [major, minor] = process.versions.node.split(".").map(Number);

  if (major < 20 || (major === 20 && minor < 19)) {
    console.error(`VARNO needs Node.js 20.19 or later; this is ${process.versions.node}.`);
    process.exit(1);
  }
}

const digestOf = (files) => {
  const hash = createHash("sha256");
  for (const file of files)
    hash
      .update(file)
      .update("\0")
      .update(readFileSync(at(file)))
      .update("\0");
  return hash.digest("hex");
};

const filesBelow = (folder) =>
  readdirSync(at(folder), { withFileTypes: true, recursive: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath ?? entry.path, entry.name).slice(root.length))
    .sort();

const isFresh = (stamp, digest) => existsSync(stamp) && readFileSync(stamp, "utf8") === digest;

const packagesOf = (lock) => (existsSync(at(lock)) ? JSON.parse(readFileSync(at(lock), "utf8")).packages : {});

/** npm notes what it has put there, whoever asked for it. Optional packages are for other machines too. */
function isInstalled() {
  const there = packagesOf("node_modules/.package-lock.json");

  return Object.entries(packagesOf("package-lock.json")).every(
    ([path, { version, optional }]) => path === "" || (there[path] ? there[path].version === version : optional),
  );
}

/** Installs exactly what the lock file names, when that is not what is there. */
export function install() {
  if (isInstalled()) return;
  console.log("Installing the packages that VARNO needs (once)...");
  run(
    process.platform === "win32" ? "npm.cmd" : "npm",
    ["ci", "--include=dev", "--no-audit", "--no-fund", "--loglevel=error"],
    {
      shell: process.platform === "win32",
    },
  );
}

/** Builds the till when its sources changed since the last build. */
export function build() {
  const sources = [
    "index.html",
    "confidentialite.html",
    "vite.config.ts",
    "package-lock.json",
    ...filesBelow("scripts/vite"),
    ...filesBelow("src").filter((file) => !/\.test\.tsx?$/.test(file)),
    ...filesBelow("public"),
  ];
  const settings = Object.entries(process.env)
    .filter(([name]) => name.startsWith("VITE_"))
    .sort();
  const digest = digestOf(sources) + JSON.stringify(settings);
  const stamp = at("dist", ".varno-built");
  if (isFresh(stamp, digest)) return;

  console.log("Building the till...");
  // The tests set NODE_ENV, and a till built with theirs would be one for developers.
  run(process.execPath, [at("node_modules", tools.vite.path), "build", "--logLevel", "warn"], {
    env: { ...process.env, NODE_ENV: "production" },
  });
  mkdirSync(at("dist"), { recursive: true });
  writeFileSync(stamp, digest);
}

const BROWSERS = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable", "microsoft-edge"];

function findBrowser() {
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH;
  const folders = (process.env.PATH ?? "").split(delimiter);
  return BROWSERS.flatMap((name) => folders.map((folder) => join(folder, name))).find((path) => existsSync(path));
}

/** The browser for the journeys: a setting, the PATH, or on a Debian machine as root its package. */
export function browser() {
  let path = findBrowser();

  if (!path && existsSync("/etc/debian_version") && process.getuid?.() === 0) {
    console.log("Installing Chromium for the browser journeys (once)...");
    run("apt-get", ["update", "-qq"], { stdio: ["ignore", "ignore", "inherit"] });
    run("apt-get", ["install", "-y", "-qq", "chromium"], {
      stdio: ["ignore", "ignore", "inherit"],
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    });
    path = findBrowser();
  }

  if (!path) {
    console.error(
      "The browser journeys need Chromium: install it, or set CHROMIUM_PATH to a Chromium or Chrome program.",
    );
    process.exit(1);
  }

  process.env.CHROMIUM_PATH = path;
}
