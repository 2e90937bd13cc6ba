import "fake-indexeddb/auto";
import processConsole from "node:console";
import { configure } from "@testing-library/dom";
import { afterEach, beforeEach } from "vitest";
import { PATIENCE_MS } from "./patience";

configure({ asyncUtilTimeout: PATIENCE_MS });

// React's test renderer asks for this flag before it batches updates.
(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true;

// Newer browsers answer a scroll with a promise: an effect that hands it on would fail at its clean-up.
if (globalThis.Element) Object.assign(Element.prototype, { scrollIntoView: () => Promise.resolve() });

// The test's browser writes every failed request to the console of the process, past the runner, which shows only what
// a failing test has printed.
const pageErrors: unknown[][] = [];
processConsole.error = (...parts: unknown[]) => void pageErrors.push(parts);
beforeEach(({ onTestFailed }) => {
  pageErrors.length = 0;
  onTestFailed(() => pageErrors.splice(0).forEach((parts) => console.error(...parts)));
});

afterEach(() => {
  globalThis.localStorage?.clear();
  globalThis.sessionStorage?.clear();
});
