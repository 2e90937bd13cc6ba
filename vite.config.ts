import { fileURLToPath } from "node:url";
import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";
import { hostPage } from "./scripts/vite/hostPage.ts";
import { licenses } from "./scripts/vite/licenses.ts";
import { olderStyles } from "./scripts/vite/olderStyles.ts";
import { productionRouter } from "./scripts/vite/productionRouter.ts";
import { tillChunks } from "./scripts/vite/tillChunks.ts";

const backEnd = process.env.BACK_END ?? "http://127.0.0.1:3000";
const served = ["/api", "/health", "/uploads", "/shell-bridge"];

export default defineConfig({
  // The page may be served from any folder: a tablet's web view opens it from its own files.
  base: "./",
  plugins: [react(), tailwindcss(), olderStyles(), hostPage(), licenses(), productionRouter()],
  resolve: { alias: { "@": fileURLToPath(new URL("./src", import.meta.url)) } },
  build: {
    target: "es2022",
    // The page's content policy refuses data: fonts and scripts, so nothing is inlined.
    assetsInlineLimit: 0,
    // Safari never asks again for a file that it could not fetch ahead, not even when the page is loaded anew. Of those
    // that it needs at once, `index.html` takes care itself.
    modulePreload: { resolveDependencies: (_file, files, { hostType }) => (hostType === "html" ? files : []) },
    // The reader of iPhone photos is that large, and fetched only by whoever brings one.
    chunkSizeWarningLimit: 3200,
    rolldownOptions: {
      // A package carries one that means nothing in a bundle. Whoever starts the till for the first time reads the
      // warnings.
      checks: { moduleLevelDirective: false },
      input: ["index.html", "confidentialite.html"],
      // A page that takes one shared control through their common door does not wait for the others.
      treeshake: { moduleSideEffects: [{ test: /\/src\/ui\/(kit|dialogs)\//, sideEffects: false }] },
      output: { codeSplitting: { groups: [{ debugName: "till", name: tillChunks() }] } },
    },
  },
  server: {
    port: 5173,
    proxy: {
      ...Object.fromEntries(served.map((path) => [path, { target: backEnd }])),
      "/socket.io": { target: backEnd, ws: true },
    },
  },
});
