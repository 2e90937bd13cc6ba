import type { Plugin } from "vite";

/**
 * axios has two ways to a server, and every browser takes its first. The other one would only make the till's first
 * file longer.
 */
export const oneTransport = (): Plugin => ({
  name: "varno-one-transport",
  enforce: "pre",
  load: (id) =>
    id.endsWith("/axios/lib/adapters/fetch.js")
      ? "export const getFetch = () => false; export const isFetchAdapter = () => false;"
      : null,
});
