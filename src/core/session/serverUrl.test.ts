/*
 * Checks which server address the till starts with, given the page's host, the build settings and
 * the stored address. The module under test reads its settings into constants when it is
 * evaluated, so a test sets page and environment first and only then calls `load`. Resetting the
 * module registry before each test makes that import evaluate them afresh.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";

const setPage = (url: string) =>
  (globalThis as unknown as { happyDOM: { setURL: (url: string) => void } }).happyDOM.setURL(url);

const load = () => import("./serverUrl");

beforeEach(() => vi.resetModules());
afterEach(() => {
  vi.unstubAllEnvs();
  globalThis.varnoNative = undefined;
});

it("uses the page's own origin where the build names no server", async () => {
  setPage("http://192.168.1.20:3000/");
  const { resolveInitialApiUrl, absoluteApiUrl, DEFAULT_API_URL } = await load();
  expect(DEFAULT_API_URL).toBe("");
  expect(resolveInitialApiUrl(null)).toBe("");
  expect(absoluteApiUrl("")).toBe("http://192.168.1.20:3000");
  expect(resolveInitialApiUrl(" https://own.server.test// ")).toBe("https://own.server.test");
  setPage("http://localhost:3100/");
  // The back end has moved to another port of this machine: the page knows which.
  expect(resolveInitialApiUrl("http://localhost:3000/")).toBe("");
});

it("follows the servers that a build names", async () => {
  vi.stubEnv("VITE_PRODUCT_WEB_DOMAIN", "till.test");
  vi.stubEnv("VITE_PRODUCT_API_URL", "https://api.till.test/");
  vi.stubEnv("VITE_MAKER_WEB_DOMAIN", "maker.test");
  vi.stubEnv("VITE_MAKER_API_URL", "https://api.maker.test");
  setPage("http://192.168.1.20/");
  const { resolveInitialApiUrl: resolve } = await load();
  const local = "http://localhost:3000";
  expect(resolve(null)).toBe("https://api.maker.test");
  // Chosen by hand, and empty: the page's own origin.
  expect(resolve("")).toBe("");
  // The slashes go first, so this equals the maker's address and is exchanged for the product's.
  expect(resolve("https://api.maker.test//")).toBe("https://api.till.test");
  // A stored development address yields to a different local fallback; with the same one there is
  // nothing to change.
  expect(resolve(local, "http://127.0.0.1:4000")).toBe("http://127.0.0.1:4000");
  expect(resolve(local, local)).toBe(local);
  globalThis.varnoNative = { isNative: () => true, getPlatform: () => "android", plugins: {} };
  expect(["", null, "http://127.0.0.1:8080/", "HTTPS://LOCALHOST"].map((stored) => resolve(stored))).toEqual(
    Array(4).fill("https://api.till.test"),
  );
  // After `localhost` only a port, a slash or the end counts as this machine, so this host is
  // kept.
  expect(resolve("http://localhost.evil.test")).toBe("http://localhost.evil.test");
  globalThis.varnoNative = undefined;
  setPage("https://Caisse.Till.test/");
  expect(resolve("https://own.server.test")).toBe("https://api.till.test");
  // The dot before the domain matters: without it `nottill.test` would pass for a host under
  // `till.test`.
  setPage("https://nottill.test/");
  expect(resolve("https://own.server.test")).toBe("https://own.server.test");
});
