// @vitest-environment node
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative } from "node:path";
import { fileURLToPath } from "node:url";
import ts from "typescript";
import { expect, it } from "vitest";

const ROOT = fileURLToPath(new URL("../../", import.meta.url));
const FOLDERS = ["src", "server", "shell", "e2e", "bench", "scripts"];
/** Started by the page, by a tool or by hand. */
const isEntry = (path: string) =>
  /^(src\/app\/start\/main\.tsx|e2e|bench|scripts|[^/]+$)/.test(path) || /\.test\.tsx?$/.test(path);

interface Export {
  name: string;
  /** Where it comes from, when it is handed on. */
  from?: { path: string; name: string };
  /** The file itself uses it too. */
  isUsedHere: boolean;
  /** What stands at its head. */
  comment: string;
}

interface Source {
  path: string;
  exports: Map<string, Export>;
  /** Files whose exports are all handed on. */
  handsOn: string[];
  /** `name` is "*" where the whole module is taken, and empty where it only runs. */
  imports: Array<{ path: string; name: string }>;
  packages: Set<string>;
  /** Texts without spaces: tools are told by them which file or package to start. */
  texts: Set<string>;
  words: Set<string>;
}

const sourcePaths = FOLDERS.flatMap((folder) =>
  readdirSync(join(ROOT, folder), { recursive: true, encoding: "utf8" })
    .map((path) => `${folder}/${path}`)
    .filter((path) => /\.(tsx?|m?js)$/.test(path) && !path.endsWith(".d.ts")),
).concat(readdirSync(ROOT).filter((path) => path.endsWith(".config.ts")));
const known = new Set(sourcePaths);

/** The file that an import names, or nothing for a package. */
function resolve(from: string, name: string): string | undefined {
  if (!name.startsWith(".") && !name.startsWith("@/")) return undefined;
  const path = name.startsWith("@/") ? `src/${name.slice(2)}` : relative(ROOT, join(ROOT, dirname(from), name));
  return ["", ".ts", ".tsx", "/index.ts", "/index.tsx"].map((ending) => path + ending).find((file) => known.has(file));
}

const packageOf = (name: string) =>
  name
    .split("/")
    .slice(0, name.startsWith("@") ? 2 : 1)
    .join("/");

function read(path: string): Source {
  const text = readFileSync(join(ROOT, path), "utf8");
  const file = ts.createSourceFile(
    path,
    text,
    ts.ScriptTarget.Latest,
    true,
    path.endsWith("x") ? ts.ScriptKind.TSX : ts.ScriptKind.TS,
  );
  const source: Source = {
    path,
    exports: new Map(),
    handsOn: [],
    imports: [],
    packages: new Set(),
    texts: new Set(),
    words: new Set(),
  };
  const counts = new Map<string, number>();
  const declare = (name: string, from?: Export["from"], comment = "") =>
    source.exports.set(name, { name, isUsedHere: false, comment, ...(from ? { from } : {}) });

  const target = (specifier: ts.Expression | undefined): string | undefined => {
    if (!specifier || !ts.isStringLiteral(specifier)) return undefined;
    const found = resolve(path, specifier.text);
    if (!found && !specifier.text.startsWith(".")) source.packages.add(packageOf(specifier.text));
    return found;
  };

  const visit = (node: ts.Node): void => {
    if (ts.isIdentifier(node)) counts.set(node.text, (counts.get(node.text) ?? 0) + 1);

    if (ts.isStringLiteral(node) && !node.text.includes(" ")) {
      source.texts.add(node.text);
      const started = /\.(ts|js)$/.test(node.text)
        ? (resolve(path, node.text) ?? (known.has(node.text) ? node.text : undefined))
        : undefined;

      if (started) source.imports.push({ path: started, name: "" });
    }

    if (ts.isImportDeclaration(node)) {
      const from = target(node.moduleSpecifier);
      if (from) source.imports.push({ path: from, name: "" });
      const { importClause: clause } = node;
      if (from && clause?.name) source.imports.push({ path: from, name: "default" });
      const bindings = clause?.namedBindings;
      if (from && bindings)
        for (const name of ts.isNamespaceImport(bindings)
          ? ["*"]
          : bindings.elements.map((element) => (element.propertyName ?? element.name).text))
          source.imports.push({ path: from, name });
      return;
    }

    if (ts.isExportDeclaration(node)) {
      const from = target(node.moduleSpecifier);

      if (!node.exportClause) {
        if (from) source.handsOn.push(from);
      } else if (ts.isNamedExports(node.exportClause)) {
        for (const { name, propertyName } of node.exportClause.elements)
          declare(name.text, from ? { path: from, name: (propertyName ?? name).text } : undefined);
      }

      return;
    }

    // `import("./x")`, `vi.mock(import("./x"))` and `typeof import("./x")`.
    if (ts.isCallExpression(node) && node.expression.kind === ts.SyntaxKind.ImportKeyword) {
      const from = target(node.arguments[0]);
      if (from) source.imports.push({ path: from, name: "*" });
    }

    if (ts.isImportTypeNode(node) && ts.isLiteralTypeNode(node.argument)) {
      const from = target(node.argument.literal as ts.Expression);
      if (from) source.imports.push({ path: from, name: "*" });
    }

    if (ts.canHaveModifiers(node) && ts.getModifiers(node)?.some(({ kind }) => kind === ts.SyntaxKind.ExportKeyword)) {
      const comment = text.slice(node.getFullStart(), node.getStart());

      if (ts.isVariableStatement(node)) {
        for (const { name } of node.declarationList.declarations) {
          if (ts.isIdentifier(name)) declare(name.text, undefined, comment);
          else
            for (const element of name.elements)
              if (ts.isBindingElement(element) && ts.isIdentifier(element.name)) declare(element.name.text);
        }
      } else if ("name" in node && node.name && ts.isIdentifier(node.name as ts.Node))
        declare((node.name as ts.Identifier).text, undefined, comment);
    }

    ts.forEachChild(node, visit);
  };

  visit(file);
  source.words = new Set(counts.keys());
  for (const one of source.exports.values()) one.isUsedHere = (counts.get(one.name) ?? 0) > 1;
  return source;
}

const sources = new Map(sourcePaths.map((path) => [path, read(path)]));

/** The exports that none of these files uses. */
function unusedExports(isUser: (path: string) => boolean): Array<Export & { path: string }> {
  const used = new Set<string>();

  const use = (path: string, name: string): void => {
    const key = `${path} ${name}`;
    const source = sources.get(path);
    if (!source || used.has(key)) return;

    used.add(key);
    const { from } = source.exports.get(name) ?? {};
    if (from) use(from.path, from.name);
    else if (!source.exports.has(name)) for (const next of source.handsOn) use(next, name);
  };

  // A module fetched later is handed around before its parts are named.
  const isNamedElsewhere = (path: string, name: string) =>
    [...sources.values()].some((source) => source.path !== path && source.words.has(name));
  const namesOf = (path: string): string[] => [
    ...(sources.get(path)?.exports.keys() ?? []),
    ...(sources.get(path)?.handsOn ?? []).flatMap(namesOf),
  ];

  for (const { path: user, imports } of sources.values()) {
    for (const { path, name } of isUser(user) ? imports : []) {
      if (name !== "*") use(path, name);
      else for (const each of namesOf(path)) if (isNamedElsewhere(path, each)) use(path, each);
    }
  }

  return [...sources.values()].flatMap(({ path, exports }) =>
    isEntry(path)
      ? []
      : [...exports.values()]
          .filter(({ name, isUsedHere }) => !isUsedHere && !used.has(`${path} ${name}`))
          .map((one) => ({ ...one, path })),
  );
}

const named = ({ path, name }: { path: string; name: string }) => `${path}: ${name}`;

it("exports nothing that nobody imports", () => {
  expect(unusedExports(() => true).map(named)).toEqual([]);
});

it("says so where only tests use something", () => {
  const isOfTests = (path: string) => /\.test\.tsx?$|\/testing\//.test(path);
  const unsaid = unusedExports((path) => !isOfTests(path)).filter(
    ({ path, from, comment }) => !isOfTests(path) && !from && !/only tests/i.test(comment),
  );

  expect(unsaid.map(named)).toEqual([]);
});

it("depends on no package that nobody uses", () => {
  const { dependencies, devDependencies } = JSON.parse(readFileSync(join(ROOT, "package.json"), "utf8")) as Record<
    "dependencies" | "devDependencies",
    Record<string, string>
  >;
  // The linter finds by itself what reads the types for it, and names it among its peers.
  const others = ["src/ui/styles/theme.css", ".oxlintrc.json", "node_modules/oxlint/package.json"]
    .map((path) => readFileSync(join(ROOT, path), "utf8"))
    .join();

  const isUsed = (name: string): boolean => {
    if (name.startsWith("@types/")) return name === "@types/node" || isUsed(name.slice("@types/".length));

    return (
      others.includes(`"${name}`) ||
      [...sources.values()].some(
        ({ packages, texts }) => packages.has(name) || [...texts].some((text) => packageOf(text) === name),
      )
    );
  };

  expect(Object.keys({ ...dependencies, ...devDependencies }).filter((name) => !isUsed(name))).toEqual([]);
});

it("sends nobody who reads the docs to a file that is gone", () => {
  const pages = readdirSync(join(ROOT, "docs")).filter((name) => name.endsWith(".md"));

  const gone = pages.flatMap((page) => {
    const text = readFileSync(join(ROOT, "docs", page), "utf8");
    const named = Array.from(text.matchAll(/`([\w./-]+\.(?:tsx?|mjs))`/g), ([, path]) => path);

    return named
      .filter((path) => !sourcePaths.some((known) => `/${known}`.endsWith(`/${path}`)))
      .map((path) => `docs/${page}: ${path}`);
  });

  expect(pages.length).toBeGreaterThan(0);
  expect(gone).toEqual([]);
});

it("keeps no file that nobody imports", () => {
  const imported = new Set(
    [...sources.values()].flatMap(({ imports, handsOn, exports }) => [
      ...imports.map(({ path }) => path),
      ...handsOn,
      ...[...exports.values()].flatMap(({ from }) => (from ? [from.path] : [])),
    ]),
  );

  expect([...sources.keys()].filter((path) => !isEntry(path) && !imported.has(path))).toEqual([]);
});
