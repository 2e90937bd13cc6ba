import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import type { Plugin } from "vite";

/** The publisher's own details on the privacy page, each a setting of the build. */
const privacySettings = () => ({
  SUPPORT_EMAIL: process.env.VITE_SUPPORT_EMAIL || "support@varno.example",
  PRIVACY_EMAIL: process.env.VITE_PRIVACY_EMAIL || "confidentialite@varno.example",
  PRIVACY_DATE: process.env.VITE_PRIVACY_DATE || "1er janvier 2026",
  LEGAL_IDENTITY: process.env.VITE_LEGAL_IDENTITY || "VARNO",
  LEGAL_ADDRESS: process.env.VITE_LEGAL_ADDRESS || "adresse communiquée sur demande",
  LEGAL_REGISTRATION: process.env.VITE_LEGAL_REGISTRATION || "communiqué sur demande",
  TERMINAL_PROVIDER: process.env.VITE_TERMINAL_PROVIDER || "celui choisi par le restaurant",
});

const escapeHtml = (text: string) => text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll('"', "&quot;");

/**
 * What the static pages need from the build: `assets.json`, the names of all built files, so that the asset cache
 * worker can keep the whole till; an early connection to the default server; the publisher's details.
 */
export function hostPage(): Plugin {
  return {
    name: "varno-host-page",
    generateBundle: {
      order: "post",
      handler(_options, bundle) {
        const files = Object.keys(bundle).filter((name) => name.startsWith("assets/") && !name.endsWith(".map"));
        this.emitFile({ type: "asset", fileName: "assets.json", source: JSON.stringify(files.sort()) });
      },
    },
    // Compressed once here: the back end of a restaurant is a small machine, and a tablet's network is slow.
    writeBundle({ dir = "dist" }, bundle) {
      for (const name of Object.keys(bundle).filter((file) => /\.(js|css)$/.test(file))) {
        const path = join(dir, name);
        writeFileSync(`${path}.gz`, gzipSync(readFileSync(path), { level: 9 }));
      }
    },
    transformIndexHtml: {
      order: "pre",
      handler(html, { path }) {
        if (path.endsWith("confidentialite.html")) {
          return Object.entries(privacySettings()).reduce(
            (page, [name, value]) => page.replaceAll(`{{${name}}}`, escapeHtml(value)),
            html,
          );
        }

        const server = process.env.VITE_PRODUCT_API_URL;
        if (!server) return html;

        const href = new URL(server).origin;

        return [
          { tag: "link", attrs: { rel: "preconnect", href, crossorigin: true }, injectTo: "head" },
          { tag: "link", attrs: { rel: "dns-prefetch", href }, injectTo: "head" },
        ];
      },
    },
  };
}
