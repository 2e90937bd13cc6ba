// Loaded before all else into the process of each test file, and into every process that it starts: see
// vitest.config.ts.
import { setClockAhead } from "./setClockAhead.mjs";

// The clock goes on from that moment. A process that the test starts inherits the difference, and so shows the same
// time.
process.env.TEST_CLOCK_AHEAD ??= String(Date.parse(process.env.TEST_NOW) - Date.now());
setClockAhead(Number(process.env.TEST_CLOCK_AHEAD));

// Newer versions of Node.js have storages of their own, and the test's page only gets those that are missing.
delete globalThis.localStorage;
delete globalThis.sessionStorage;
