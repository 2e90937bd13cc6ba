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

export default { meta: { name: "till" }, rules: { "folder-order": folderOrder } };
