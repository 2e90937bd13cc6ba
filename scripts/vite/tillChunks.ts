import { fileURLToPath } from "node:url";

const source = (path: string) => fileURLToPath(new URL(`../../src/${path}`, import.meta.url));
const PAGE = source("app/start/main.tsx");
const TILL = source("app/routes/till.ts");
const DISPLAY = source("displays/customer/CustomerDisplayPage.tsx");
const LOCK = source("app/staff/StaffLockScreen.tsx");

const ICON = /lucide-react\/.*\/icons\/(.+)\.m?js$/;
const ICON_DOOR = /lucide-react\/.*\/lucide-react\.m?js$/;
const ICON_EXPORT = /export\s*\{([^}]*)\}\s*from\s*["']\.\/icons\/([\w-]+)\.m?js/g;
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
  const code = [...modules]
    .filter((id) => !id.includes("node_modules") && !DOOR.test(id))
    .map((id) => graph.getModuleInfo(id)?.code ?? "");
  const names = code.flatMap((text) => [...text.matchAll(NAMED_IMPORT)].flatMap(([, list = ""]) => list.split(",")));
  return new Set(names.map((name) => name.trim().split(" ")[0]?.toLowerCase() ?? ""));
}

/** Every name that an icon's file goes by. */
function iconNames(modules: ReadonlySet<string>, graph: ModuleGraph): ReadonlyMap<string, readonly string[]> {
  const door = [...modules].find((id) => ICON_DOOR.test(id));
  const code = (door && graph.getModuleInfo(door)?.code) ?? "";

  return new Map(
    [...code.matchAll(ICON_EXPORT)].map(([, list = "", file = ""]) => [
      file,
      list.split(",").map((name) => name.replace("default as", "").trim().toLowerCase()),
    ]),
  );
}

/**
 * The file that a module of the till is built into. Left to itself the bundler makes a file of every part that two
 * pages share, and a slow tablet asks for thirty of them before it shows the register.
 */
export function tillChunks(): (id: string, graph: ModuleGraph) => string | null {
  let icons: ReadonlyMap<string, readonly string[]> = new Map();
  let sets: Record<"page" | "till" | "display" | "pageNames" | "tillNames", ReadonlySet<string>> | undefined;

  return (id, graph) => {
    if (!sets) {
      const page = reachedFrom(PAGE, graph);
      icons = iconNames(page, graph);
      const till = reachedFrom(TILL, graph);
      const display = reachedFrom(DISPLAY, graph);
      sets = {
        page,
        till,
        display,
        pageNames: namedBy(page, graph),
        // A locked till starts with its lock, which must not wait for the icons of the back office.
        tillNames: namedBy(new Set([...till, ...display, ...reachedFrom(LOCK, graph)]), graph),
      };
    }

    const control = CONTROL.exec(id)?.[1]?.toLowerCase();
    const names = control ? [control] : icons.get(ICON.exec(id)?.[1] ?? "");
    const isNamedBy = (wanted: ReadonlySet<string>) => names?.some((name) => wanted.has(name));
    // What only the back office shows is one file too, which its pages share.
    if (names && !isNamedBy(sets.pageNames)) return isNamedBy(sets.tillNames) ? "selling" : "office";
    if (sets.page.has(id)) return "app";
    if (!sets.till.has(id)) return null;
    return sets.display.has(id) ? "selling" : "till";
  };
}
