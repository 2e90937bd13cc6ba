import type { Plugin } from "vite";

/** The router's package gives every browser the files with warnings for developers, though it has others. */
export const productionRouter = (): Plugin => ({
  name: "varno-production-router",
  enforce: "pre",
  apply: "build",
  async resolveId(source, importer) {
    if (source !== "react-router") return null;
    const found = await this.resolve(source, importer, { skipSelf: true });
    return found && { ...found, id: found.id.replace("/dist/development/", "/dist/production/") };
  },
});
