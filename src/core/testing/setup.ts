import "fake-indexeddb/auto";
import { afterEach } from "vitest";

// React's test renderer asks for this flag before it batches updates.
(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true;

// Newer browsers answer a scroll with a promise: an effect that hands it on would fail at its clean-up.
if (globalThis.Element) Object.assign(Element.prototype, { scrollIntoView: () => Promise.resolve() });

afterEach(() => {
  globalThis.localStorage?.clear();
  globalThis.sessionStorage?.clear();
});
