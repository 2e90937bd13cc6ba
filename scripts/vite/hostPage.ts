import type { Plugin } from "vite";

/**
 * What the host page and its asset cache worker need from the build: `assets.json`, the names of all built
 * files, so that the till can be opened offline after one visit; and an early connection to the default server.
 */
export function hostPage(defaultServer = process.env.VITE_PRODUCT_API_URL): Plugin {
  return {
    name: "varno-host-page",
    apply: "build",
    generateBundle: {
      order: "post",
      handler(_options, bundle) {
        const files = Object.keys(bundle).filter((name) => name.startsWith("assets/") && !name.endsWith(".map"));
        this.emitFile({ type: "asset", fileName: "assets.json", source: JSON.stringify(files.sort()) });
      },
    },
    transformIndexHtml: () => {
      if (!defaultServer) return [];
      const href = new URL(defaultServer).origin;
      return [
        { tag: "link", attrs: { rel: "preconnect", href, crossorigin: true }, injectTo: "head" },
        { tag: "link", attrs: { rel: "dns-prefetch", href }, injectTo: "head" },
      ];
    },
  };
}
