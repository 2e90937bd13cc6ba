import type { Plugin } from "vite";

/**
 * The router's package gives every browser the files with warnings for developers, though it has others. In those, each
 * component is made and named in a way that the bundler takes for work to be done: it would keep all that nobody uses.
 */
export const productionRouter = (): Plugin => ({
  name: "varno-production-router",
  enforce: "pre",
  apply: "build",
  async resolveId(source, importer) {
    if (source !== "react-router") return null;
    const found = await this.resolve(source, importer, { skipSelf: true });
    return found && { ...found, id: found.id.replace("/dist/development/", "/dist/production/") };
  },
  transform: {
    filter: { id: /\/react-router\/dist\/production\// },
    handler: (code) =>
      code
        .replace(/^\w+\.displayName = .*;$/gm, "")
        .replace(/^(var \w+ = )(React\d*\.\w+\()/gm, "$1/* @__PURE__ */ $2"),
  },
});
