import { dirname, join, relative, sep } from "node:path";
import { fileURLToPath } from "node:url";

const SRC = fileURLToPath(new URL("../../src/", import.meta.url));

/** The file below `src` that an import names, or nothing for a package. */
function importedFile(name, from) {
  if (name.startsWith("@/")) return name.slice(2);
  return name.startsWith(".") ? join(dirname(from), name) : undefined;
}

/** Of the folders in `order`, from bottom to top, each imports only what stands before it. */
const folderOrder = {
  meta: { schema: [{ type: "array", items: { type: "string" } }] },
  create(context) {
    const [order] = context.options;
    // A room that stands before its own folder, as core/lib before core, is found first.
    const placeOf = (file) => order.findIndex((folder) => `${file.split(sep).join("/")}/`.startsWith(`${folder}/`));
    const file = relative(SRC, context.filename);
    const place = placeOf(file);

    const check = ({ source }) => {
      const imported = source && importedFile(String(source.value), file);
      if (!imported || placeOf(imported) <= place) return;
      context.report({
        node: source,
        message: "This folder stands below that one. To tell a higher one something, offer it a registration.",
      });
    };

    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    };
  },
};

const ENDS = new Set(["ReturnStatement", "ThrowStatement", "ContinueStatement", "BreakStatement"]);

/** Leaves what is around it: what follows is another thought. */
const isGuard = ({ type, alternate, consequent }) =>
  type === "IfStatement" && !alternate && ENDS.has((consequent.body?.at?.(-1) ?? consequent).type);

/** In a function of some length, a blank line stands after its guards. */
const airAfterGuards = {
  meta: { fixable: "whitespace", schema: [{ type: "integer" }] },
  create(context) {
    const [longest = 4] = context.options;

    return {
      BlockStatement({ body }) {
        if (body.length <= longest) return;

        body.slice(0, -1).forEach((guard, index) => {
          const next = body[index + 1];
          if (!isGuard(guard) || isGuard(next) || ENDS.has(next.type)) return;

          const { sourceCode } = context;
          const said = sourceCode.getCommentsBefore(next).filter(({ loc }) => loc.start.line === guard.loc.end.line);
          const end = said.at(-1) ?? guard;
          const after = sourceCode.getTokenAfter(end, { includeComments: true });
          if (after.loc.start.line - end.loc.end.line > 1) return;

          context.report({
            node: guard,
            message: "A blank line belongs after what leaves the function early.",
            fix: (fixer) => fixer.insertTextAfterRange([0, end.range[1]], "\n"),
          });
        });
      },
    };
  },
};

export default {
  meta: { name: "till" },
  rules: { "folder-order": folderOrder, "air-after-guards": airAfterGuards },
};
