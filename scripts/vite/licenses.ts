import { readFileSync } from "node:fs";
import type { Plugin } from "vite";

const FILE = "licenses.txt";
const read = (path: string) => readFileSync(new URL(`../../${path}`, import.meta.url), "utf8");

/**
 * The licences of other people's work in the till, which have to go wherever the built till goes. Vite writes down
 * those of the code, and leaves out what comes through the stylesheet, as the fonts do.
 */
export const licenses = (): Plugin => ({
  name: "varno-licenses",
  apply: "build",
  config: () => ({ build: { license: { fileName: FILE } } }),
  generateBundle: {
    order: "post",
    handler(_options, bundle) {
      const list = bundle[FILE];
      if (list?.type !== "asset") return this.error(`${FILE} is missing`);

      for (const [, name] of read("src/ui/styles/theme.css").matchAll(/^@import "([^."][^"]*)"/gm)) {
        const { version, license } = JSON.parse(read(`node_modules/${name}/package.json`)) as Record<string, string>;
        const text = read(`node_modules/${name}/LICENSE`).trim();
        list.source = `${String(list.source)}\n## ${name} - ${version} (${license})\n\n${text}\n`;
      }
    },
  },
});
