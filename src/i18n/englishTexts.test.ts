// @vitest-environment node
import { readdirSync, readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import ts from "typescript";
import { expect, it } from "vitest";
import { englishTexts } from "./en";

/** Which arguments of a translating call are French texts. */
const TEXT_ARGUMENTS: Readonly<Record<string, readonly number[]>> = {
  tr: [0],
  adminTr: [0],
  customerTranslate: [0],
  trPlural: [1, 2],
  adminTrPlural: [1, 2],
  customerPlural: [1, 2],
  // A refusal of the back end reaches people through the translator too.
  ApiError: [2],
};

interface Use {
  text: string;
  at: string;
}

const folder = (name: string) => fileURLToPath(new URL(`../../${name}/`, import.meta.url));

function sources(name: string): Array<{ path: string; code: string }> {
  return readdirSync(folder(name), { recursive: true, encoding: "utf8" })
    .filter((path) => /\.(tsx?|js)$/.test(path) && !/\.test\.tsx?$/.test(path) && !path.startsWith("i18n"))
    .map((path) => ({ path: `${name}/${path}`, code: readFileSync(folder(name) + path, "utf8") }));
}

/**
 * The texts that an argument can be: itself, or either side of a choice. A text put together at run time has no key.
 */
function literals(node: ts.Expression | undefined): Array<string | null> {
  if (!node) return [];
  if (ts.isStringLiteral(node) || ts.isNoSubstitutionTemplateLiteral(node)) return [node.text];
  if (ts.isTemplateExpression(node)) return [null];
  if (ts.isParenthesizedExpression(node)) return literals(node.expression);
  if (ts.isConditionalExpression(node)) return [...literals(node.whenTrue), ...literals(node.whenFalse)];

  if (ts.isBinaryExpression(node)) {
    if (node.operatorToken.kind !== ts.SyntaxKind.PlusToken) return [...literals(node.left), ...literals(node.right)];
    return [...literals(node.left), ...literals(node.right)].length > 0 ? [null] : [];
  }

  return [];
}

const valuesOf = (node: ts.Node): Array<[name: string, value: ts.Expression]> => {
  if (ts.isAsExpression(node) || ts.isSatisfiesExpression(node)) return valuesOf(node.expression);
  if (ts.isArrayLiteralExpression(node)) return node.elements.map((value, index) => [String(index), value]);
  if (!ts.isObjectLiteralExpression(node)) return [];

  return node.properties.flatMap((each) =>
    ts.isPropertyAssignment(each) ? [[each.name.getText(), each.initializer]] : [],
  );
};

/**
 * Many texts stand in a list, and reach the translator by a variable: the reasons for a cancelled dish, the names of
 * states. Where nearly all entries have their English, or the same field of all entries, the others lack it.
 */
function missingInList(list: ts.Node): string[] {
  const columns = new Map<string, string[]>();

  for (const [, entry] of valuesOf(list)) {
    for (const [name, value] of [["", entry] as const, ...valuesOf(entry)])
      if (ts.isStringLiteralLike(value) && value.text) columns.set(name, [...(columns.get(name) ?? []), value.text]);
  }

  return [...columns.values()].flatMap((texts) => {
    const missing = texts.filter((text) => !Object.hasOwn(englishTexts, text));
    return missing.length * 3 < texts.length ? missing : [];
  });
}

/** Attributes that somebody reads or hears. */
const READ_OUT = /^(alt|placeholder|hint|title|subtitle|description|.*[lL]abel)$/;

/** What a screen shows as it is written here, since it stands in no call. */
function shownAsWritten(node: ts.Node | undefined): string[] {
  if (!node) return [];
  if (ts.isJsxText(node) || ts.isStringLiteralLike(node)) return [node.text];
  if (ts.isJsxExpression(node) || ts.isParenthesizedExpression(node)) return shownAsWritten(node.expression);
  if (ts.isConditionalExpression(node)) return [node.whenTrue, node.whenFalse].flatMap(shownAsWritten);

  if (ts.isTemplateExpression(node)) {
    return [
      node.head.text,
      ...node.templateSpans.flatMap(({ expression, literal }) => [...shownAsWritten(expression), literal.text]),
    ];
  }

  return ts.isBinaryExpression(node) && /^(\?\?|\|\||&&|\+)$/.test(node.operatorToken.getText())
    ? [node.left, node.right].flatMap(shownAsWritten)
    : [];
}

function translatedTexts(): { uses: Use[]; shown: Use[]; written: Set<string>; builtAtRunTime: string[] } {
  const uses: Use[] = [];
  const shown: Use[] = [];
  /** Every text of the code: many reach the translator by a variable. */
  const written = new Set<string>();
  const builtAtRunTime: string[] = [];

  for (const { path, code } of [...sources("src"), ...sources("server"), ...sources("shell")]) {
    const file = ts.createSourceFile(
      path,
      code,
      ts.ScriptTarget.Latest,
      true,
      path.endsWith("x") ? ts.ScriptKind.TSX : ts.ScriptKind.TS,
    );

    const lineOf = (node: ts.Node) => `${path}:${file.getLineAndCharacterOfPosition(node.getStart()).line + 1}`;
    const show = (node: ts.Node | undefined) =>
      shown.push(...shownAsWritten(node).map((text) => ({ text: text.trim(), at: lineOf(node ?? file) })));

    const visit = (node: ts.Node) => {
      if (ts.isStringLiteralLike(node)) written.add(node.text);
      // The lists of the back end are the columns of files for a French office.
      if (path.startsWith("src/")) uses.push(...missingInList(node).map((text) => ({ text, at: lineOf(node) })));

      if (
        ts.isJsxText(node) ||
        (ts.isJsxExpression(node) && !ts.isJsxAttribute(node.parent)) ||
        (ts.isJsxAttribute(node) && READ_OUT.test(node.name.getText()))
      ) {
        show(ts.isJsxAttribute(node) ? node.initializer : node);
      }

      if ((ts.isCallExpression(node) || ts.isNewExpression(node)) && ts.isIdentifier(node.expression)) {
        const name = node.expression.text;
        if (name === "toast") show(node.arguments?.[0]);
        // The back end names what it did not find: "Produit introuvable".
        if (name === "notFound")
          uses.push(...literals(node.arguments?.[0]).map((what) => ({ text: `${what} introuvable`, at: path })));
        const positions = Object.hasOwn(TEXT_ARGUMENTS, name) ? TEXT_ARGUMENTS[name] : undefined;

        for (const position of positions ?? []) {
          for (const text of literals(node.arguments?.[position])) {
            if (text === "") continue;
            if (text !== null) uses.push({ text, at: lineOf(node) });
            else if (name !== "ApiError") builtAtRunTime.push(lineOf(node));
          }
        }
      }

      if (
        path.startsWith("server/") &&
        ts.isPropertyAssignment(node) &&
        node.name.getText() === "label" &&
        /\.kind\b/.test(node.parent.parent.getText().split("(")[0] ?? "")
      ) {
        uses.push(...literals(node.initializer).map((what) => ({ text: `${what} introuvable`, at: path })));
      }

      ts.forEachChild(node, visit);
    };

    visit(file);
  }

  return { uses, shown, written, builtAtRunTime };
}

const placeholders = (text: string) => [
  ...new Set(Array.from(text.matchAll(/\{\{(\w+)\}\}/g), (match) => match[1] ?? "")),
];

/** `article{{p1}}` carries a French plural ending; English may do without it. */
const isEnding = (french: string, name: string) => !new RegExp(`(^|[^\\p{L}])\\{\\{${name}\\}\\}`, "u").test(french);

const edges = (text: string) => [/^\s*/.exec(text)?.[0], /\s*$/.exec(text)?.[0]];

function fault(french: string, english: string): string | undefined {
  const wanted = placeholders(french);
  const given = placeholders(english);
  if (
    given.some((name) => !wanted.includes(name)) ||
    wanted.some((name) => !given.includes(name) && !isEnding(french, name))
  )
    return "other placeholders";
  if (String(edges(french)) !== String(edges(english))) return "other spaces at its ends";
  if (french.includes("€") !== english.includes("€")) return "€ lost or added";
  return undefined;
}

const { uses, shown, written, builtAtRunTime } = translatedTexts();

it("has an English text for every French one", () => {
  const missing = uses
    .filter(({ text }) => !Object.hasOwn(englishTexts, text))
    .map(({ text, at }) => `${at} ${JSON.stringify(text)}`);

  expect(missing).toEqual([]);
});

/** Without their accents, which some texts do without. An e-mail address is the same in every language. */
const wordsOf = (text: string) =>
  text
    .replace(/\{\{\w+\}\}|\S+@\S+/g, " ")
    .normalize("NFD")
    .replace(/\p{M}/gu, "")
    .toLowerCase()
    .match(/\p{L}{2,}/gu) ?? [];

it("shows no French that has not passed the translator", () => {
  const english = new Set(Object.values(englishTexts).flatMap(wordsOf));
  const french = new Set(
    Object.keys(englishTexts)
      .flatMap(wordsOf)
      .filter((word) => !english.has(word)),
  );
  const isFrench = (text: string) =>
    (Object.hasOwn(englishTexts, text) && englishTexts[text] !== text) ||
    wordsOf(text).some((word) => french.has(word));

  expect(shown.length).toBeGreaterThan(0);
  expect(shown.filter(({ text }) => isFrench(text)).map(({ text, at }) => `${at} ${JSON.stringify(text)}`)).toEqual([]);
});

/** Stands in the records of earlier versions. */
const STORED = ["Changement de numéro de téléphone"];

it("has no English text for a French one that is gone", () => {
  const used = new Set([...written, ...STORED, ...uses.map(({ text }) => text)]);
  expect(Object.keys(englishTexts).filter((french) => !used.has(french))).toEqual([]);
});

it("passes whole texts to the translator, with placeholders for what changes", () => {
  expect(uses.length).toBeGreaterThan(0);
  expect(builtAtRunTime).toEqual([]);
});

it("keeps placeholders, edge spaces and the euro sign", () => {
  const faults = Object.entries(englishTexts).flatMap(([french, english]) => {
    const found = fault(french, english);
    return found ? [`${JSON.stringify(french)} → ${JSON.stringify(english)}: ${found}`] : [];
  });

  expect(faults).toEqual([]);
});

it("gives a French text one English only", async () => {
  const files = readdirSync(folder("src/i18n/en")).filter((name) => name !== "index.ts");
  const seen = new Map<string, { english: string; file: string }>();
  const twice: string[] = [];

  for (const file of files) {
    const texts =
      Object.values(
        (await import(`./en/${file.replace(".ts", "")}.ts`)) as Record<string, Record<string, string>>,
      )[0] ?? {};

    for (const [french, english] of Object.entries(texts)) {
      const earlier = seen.get(french);
      if (earlier && earlier.english !== english)
        twice.push(
          `${JSON.stringify(french)}: ${JSON.stringify(earlier.english)} in ${earlier.file}, ${JSON.stringify(english)} in ${file}`,
        );
      seen.set(french, { english, file });
    }
  }

  expect(twice).toEqual([]);
});
