/*
 * Checks that very large imports and spreadsheets do not keep other tills waiting. While each
 * heavy request runs, longestWait keeps asking for /health and notes the slowest answer; the
 * requests follow one another, so each wait belongs to one job. Their results are checked as well.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";

let server: TestServer;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.dispose());

/**
 * How long another till waits for an answer while this runs, less the time in which the machine works for other
 * programs.
 */
async function longestWait(work: Promise<unknown>): Promise<number> {
  let isDone = false;
  // Also runs when the request fails, so the loop ends either way.
  void work.finally(() => (isDone = true));
  let longest = 0;

  while (!isDone) {
    const from = performance.now();
    const worked = process.cpuUsage();
    await fetch(`${server.url}/health`);
    const { user, system } = process.cpuUsage(worked);
    // CPU time comes in microseconds, hence the division. The smaller value counts: 900 ms on the
    // clock with 200 ms of work is 200.
    longest = Math.max(longest, Math.min(performance.now() - from, (user + system) / 1000));
  }

  return longest;
}

const dishes = (count: number) => ({
  catalog: {
    version: 1,
    categories: [
      { name: "Tout", items: Array.from({ length: count }, (_, n) => ({ name: `Plat ${n}`, price: 10, vatRate: 10 })) },
    ],
  },
  mode: "merge",
});

it("answers other tills while somebody sends a menu or a spreadsheet far longer than any real one", async () => {
  const owner = demoClient(server);
  // Not awaited here: longestWait has to measure while the request is still running.
  const analyze = owner("POST", "/api/admin/menu/import/analyze", dishes(100_000));
  const waits = [await longestWait(analyze)];
  expect((await analyze).body.data.analysis).toMatchObject({ ok: false, findings: [{ code: "TOO_LONG" }] });
  // Exactly the limit of the plan, which still passes whole.
  const imported = owner("POST", "/api/admin/menu/import", dishes(6000));
  waits.push(await longestWait(imported));
  expect((await imported).body.data.created.products).toBe(6000);
  const rows = Array.from({ length: 40_000 }, (_, n) => [n, "Bavette", 12.5]);
  const sheets = owner("POST", "/api/admin/exports/xlsx", {
    fileName: "x",
    sheets: [
      { name: "a", rows },
      { name: "b", rows },
    ],
  });

  waits.push(await longestWait(sheets));
  expect((await sheets).status).toBe(200);
  // Rows without a single cell: 20 sheets of them make two million rows, which must be refused
  // although they hold no values.
  const empty = Array.from({ length: 100_000 }, () => []);
  const huge = owner("POST", "/api/admin/exports/xlsx", {
    fileName: "x",
    sheets: Array.from({ length: 20 }, () => ({ name: "a", rows: empty })),
  });

  waits.push(await longestWait(huge));
  expect(await huge).toMatchObject({
    status: 400,
    body: { message: "Ce tableau est trop grand : choisissez une période plus courte." },
  });
  // Alone on its machine it is half a second.
  expect(Math.max(...waits)).toBeLessThan(3000);
}, 60_000);
