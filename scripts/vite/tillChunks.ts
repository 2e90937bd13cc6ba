import { fileURLToPath } from "node:url";

const source = (path: string) => fileURLToPath(new URL(`../../src/${path}`, import.meta.url));
const PAGE = source("app/start/main.tsx");
const TILL = source("app/routes/till.ts");
const DISPLAY = source("displays/customer/CustomerDisplayPage.tsx");

const ICON = /lucide-react\/.*\/icons\/(.+)\.m?js$/;
/** The shared controls come through one door, which names them all. */
const CONTROL = /\/src\/ui\/kit\/([A-Z]\w+)\.tsx$/;
const DOOR = /\/index\.ts$/;
const NAMED_IMPORT = /import\s*\{([^}]*)\}\s*from\s*"/g;

interface ModuleGraph {
  getModuleInfo(id: string): { importedIds: readonly string[]; code: string | null } | null;
}

/** Everything that runs before the module does. */
function reachedFrom(start: string, graph: ModuleGraph): ReadonlySet<string> {
  const reached = new Set([start]);
  for (const id of reached) for (const imported of graph.getModuleInfo(id)?.importedIds ?? []) reached.add(imported);
  return reached;
}

/** What these modules import by name, as "clipboardlist": whoever asks for one icon or control reaches them all. */
function namedBy(modules: ReadonlySet<string>, graph: ModuleGraph): ReadonlySet<string> {
  const code = [...modules].filter((id) => !id.includes("node_modules") && !DOOR.test(id)).map((id) => graph.getModuleInfo(id)?.code ?? "");
  const names = code.flatMap((text) => [...text.matchAll(NAMED_IMPORT)].flatMap(([, list = ""]) => list.split(",")));
  return new Set(names.map((name) => name.trim().split(" ")[0]?.toLowerCase() ?? ""));
}

/**
 * The file that a module of the till is built into. Left to itself the bundler makes a file of every part that two
 * pages share, and a slow tablet asks for thirty of them before it shows the register.
 */
export function tillChunks(): (id: string, graph: ModuleGraph) => string | null {
  let sets: Record<"page" | "till" | "display" | "pageNames", ReadonlySet<string>> | undefined;
  return (id, graph) => {
    if (!sets) {
      const page = reachedFrom(PAGE, graph);
      sets = { page, till: reachedFrom(TILL, graph), display: reachedFrom(DISPLAY, graph), pageNames: namedBy(page, graph) };
    }
    const named = (ICON.exec(id)?.[1]?.replaceAll("-", "") ?? CONTROL.exec(id)?.[1])?.toLowerCase();
    if (named && !sets.pageNames.has(named)) return "selling";
    if (sets.page.has(id)) return "app";
    if (!sets.till.has(id)) return null;
    return sets.display.has(id) ? "selling" : "till";
  };
}
