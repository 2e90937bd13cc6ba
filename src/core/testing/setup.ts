import "fake-indexeddb/auto";
import { afterEach } from "vitest";

// React's test renderer asks for this flag before it batches updates.
(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true;

afterEach(() => {
  globalThis.localStorage?.clear();
});
