import { availableParallelism } from "node:os";
import { fileURLToPath } from "node:url";
import { defineConfig } from "vitest/config";

const alias = { "@": fileURLToPath(new URL("./src", import.meta.url)) };

/**
 * Every test file begins on the same Wednesday afternoon in the demo restaurant's time zone, whatever the machine says:
 * no timed menu, no happy hour, and no end of a day in sight. A test about another moment or zone sets it itself.
 * TEST_NOW and TEST_ZONE move all of them, to look for what the till does wrong there.
 */
const env = {
  TEST_NOW: process.env.TEST_NOW || "2026-12-16T15:30:00+01:00",
  TZ: process.env.TEST_ZONE || "Europe/Paris",
  NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ""} --import=${new URL("./scripts/testing/machine.mjs", import.meta.url).href}`,
};

/** Limits for what hangs, wide enough for a busy machine: a test that passes never waits for them. */
const patience = (limit: number) => ({
  setupFiles: ["src/core/testing/patience.ts"],
  testTimeout: limit,
  hookTimeout: limit,
  expect: { poll: { timeout: 10_000 } },
});

export default defineConfig({
  resolve: { alias },
  test: {
    env,
    // Only what fails has something to say.
    reporters: ["minimal"],
    silent: "passed-only",
    projects: [
      {
        resolve: { alias },
        test: {
          name: "till",
          environment: "happy-dom",
          include: ["src/**/*.test.{ts,tsx}"],
          ...patience(60_000),
          setupFiles: ["src/core/testing/setup.ts"],
        },
      },
      {
        resolve: { alias },
        test: {
          name: "server",
          environment: "node",
          include: ["{server,shell,scripts}/**/*.test.ts"],
          ...patience(60_000),
        },
      },
      {
        resolve: { alias },
        test: {
          name: "journeys",
          environment: "node",
          include: ["e2e/**/*.test.ts"],
          globalSetup: ["scripts/testing/builtTill.mjs"],
          // After the others, and few at a time: each has a back end and a browser of several processes.
          sequence: { groupOrder: 1 },
          maxWorkers: Math.max(1, Math.floor(availableParallelism() / 2)),
          ...patience(120_000),
          setupFiles: ["src/core/testing/patience.ts", "e2e/failurePictures.ts"],
        },
      },
    ],
  },
});
