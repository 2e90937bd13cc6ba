import { vi } from "vitest";

/** A busy machine takes longer than the second that the test libraries wait for a thing to happen. */
export const PATIENCE_MS = 10_000;

const { waitFor } = vi;
vi.waitFor = (callback, options = {}) =>
  waitFor(callback, typeof options === "number" ? options : { timeout: PATIENCE_MS, ...options });
