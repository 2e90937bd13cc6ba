import { readdirSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

interface ModuleGraph {
  getModuleInfo: (id: string) => { importedIds: readonly string[] } | null;
}

const source = (path: string) => fileURLToPath(new URL(`../../src/${path}`, import.meta.url));

/** What a till fetches between its start and the first sale. */
const REGISTER = ["app/routes/SignedIn.tsx", "app/layout/DashboardPage.tsx", "register/ManualOrderPage.tsx"].map(source);
/** The sign-in screen and the customers' windows: they must not run all of the register for the sake of one of its modules. */
const OTHERS = [
  source("app/start/main.tsx"),
  ...readdirSync(source("displays"), { recursive: true, encoding: "utf8" })
    .filter((name) => name.endsWith("Page.tsx"))
    .map((name) => join(source("displays"), name)),
];

function importedBy(graph: ModuleGraph, entries: readonly string[]): Set<string> {
  const found = new Set<string>();
  const add = (id: string) => {
    if (found.has(id)) return;
    found.add(id);
    for (const imported of graph.getModuleInfo(id)?.importedIds ?? []) add(imported);
  };
  for (const entry of entries) add(entry);
  return found;
}

let register: { graph: ModuleGraph; modules: Set<string> } | undefined;

/**
 * Names the file of a module. By itself the bundler makes fifty small files of the register, one for each set of
 * pages that share something: on a slow tablet asking for them takes longer than running them.
 */
export function registerChunk(id: string, graph: ModuleGraph): string | null {
  if (register?.graph !== graph) {
    const others = importedBy(graph, OTHERS);
    register = { graph, modules: new Set([...importedBy(graph, REGISTER)].filter((module) => !others.has(module))) };
  }
  return register.modules.has(id) ? "register" : null;
}
