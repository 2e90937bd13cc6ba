import { closeSync, constants, cpSync, fsyncSync, openSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { performance } from "node:perf_hooks";
import { wait } from "@/core/lib/wait";
import { COMPTOIR } from "../../server/demo/signIn";
import { type Figure, judge, readBudgets } from "../figures";
import { BackEnd } from "./backEnd";
import { customerId, makeYears } from "./folder";
import { manyTills } from "./manyTills";

/*
 * What somebody does with years of data, while another till sells: how long each answer takes, and how long a sale
 * waits for it.
 */

const LONGEST_WAIT_MS = 100;
const MOST_MEMORY_MB = 300;
const DAY_MS = 86_400_000;

const kept = process.env.YEARS_DIR || join(tmpdir(), "varno-years");
await makeYears(kept);
// Kept by an earlier version, it is brought up to this one's first: that is no part of a usual start.
const preparing = new BackEnd(kept);
await preparing.start();
await preparing.rest();
await preparing.end("SIGTERM");
const folder = `${kept}.run`;
rmSync(folder, { recursive: true, force: true });
cpSync(kept, folder, { recursive: true, mode: constants.COPYFILE_FICLONE });
// Otherwise the disk is still busy with the copy while the first sales are written.
const copy = openSync(join(folder, "varno.db"), "r+");
fsyncSync(copy);
closeSync(copy);

const backEnd = new BackEnd(folder);
const budgets = new Map(readBudgets("Budgets with years of data").map(({ name, budget }) => [name, budget]));
let isMet = true;

/** One sale after the other, as a busy till makes them, and the longest that one of its requests took. */
async function sellUntil(done: () => boolean): Promise<number> {
  let longest = 0;

  const post = async (path: string, body: object) => {
    const asked = performance.now();
    const answer = await backEnd.ask("POST", path, body);
    const { order } = (await answer.json()) as { order?: { id: string } };
    if (!order) throw new Error(`${path} answered ${answer.status}`);

    longest = Math.max(longest, performance.now() - asked);
    return order.id;
  };

  while (!done()) {
    const orderId = await post("/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [],
      customItems: [{ name: "Café", price: 2, quantity: 1 }],
    });

    await post("/api/payments/counter", { orderId });
    await post("/api/payments/counter/confirm", { orderId, paymentMethod: "CASH", deviceId: "other-till" });
    await wait(20);
  }

  return longest;
}

/** Compares a figure with its line of the table of budgets. */
function tell(name: string, figure: Figure): void {
  const budget = budgets.get(name) ?? "";
  budgets.delete(name);
  const { text, isMet: isFine } = judge(budget, figure);
  isMet &&= isFine;
  console.log(`${isFine ? "ok  " : "OVER"}  ${name}: ${text} (budget ${budget})`);
}

/** Measures a line of the table of budgets while another till sells. */
async function measure(name: string, work: () => Promise<unknown>): Promise<void> {
  const budget = budgets.get(name);
  budgets.delete(name);
  const before = await backEnd.memory();
  let memory = before;
  let isOver = false;
  const selling = sellUntil(() => isOver);
  await wait(100);
  const watching = (async () => {
    while (!isOver) {
      memory = Math.max(memory, await backEnd.memory());
      await wait(200);
    }
  })();
  const started = performance.now();
  await work();
  const seconds = (performance.now() - started) / 1000;
  isOver = true;
  await watching;
  const longest = await selling;
  const answer = judge(budget ?? "", { amount: seconds, unit: "s" });
  const isFine = answer.isMet && longest <= LONGEST_WAIT_MS && memory - before <= MOST_MEMORY_MB;
  isMet &&= isFine;
  console.log(
    `${isFine ? "ok  " : "OVER"}  ${name}: ${answer.text} (budget ${budget}); another till's longest wait ${Math.round(longest)} ms (${LONGEST_WAIT_MS} ms); ${Math.round(memory - before)} MB more (${MOST_MEMORY_MB} MB)`,
  );
}

/** Reads the whole answer without keeping it in memory, like a browser that saves a file. */
async function get(path: string): Promise<void> {
  const answer = await backEnd.ask("GET", path);
  if (!answer.ok) throw new Error(`${path} answered ${answer.status}: ${await answer.text()}`);
  for await (const _part of answer.body ?? []) continue;
}

async function send(method: string, path: string, body?: object): Promise<unknown> {
  const answer = await backEnd.ask(method, path, body);
  if (!answer.ok) throw new Error(`${path} answered ${answer.status}: ${await answer.text()}`);
  return answer.json();
}

const day = (ago: number) => new Date(Date.now() - ago * DAY_MS).toISOString().slice(0, 10);
const year = `from=${day(365)}&to=${day(0)}`;
const month = `from=${new Date(Date.now() - 30 * DAY_MS).toISOString()}`;

try {
  tell("start → somebody can sign in", { amount: (await backEnd.start()) / 1000, unit: "s" });
  // Nobody is signed in and on a page of the back office before.
  await wait(3000);
  await measure("first customer after the start", () => get(`/api/admin/customers/${customerId(0)}`));
  await measure("first page of a member after the start", () => get(`/api/admin/team/members/lea/activity?${month}`));
  tell("50 tills with 20 sales a second → each answer, 99th percentile", {
    amount: await manyTills(backEnd),
    unit: "ms",
  });
  await measure("search in the history that finds nothing", () =>
    get("/api/admin/orders?search=introuvable&status=ALL"),
  );
  await measure("the history of a month as a file", () => get(`/api/admin/orders/export?${month}`));
  await measure("the whole history as a file", () => get("/api/admin/orders/export"));
  await measure("sales of a year, CSV", () => get(`/api/admin/fiscal/export?format=csv&${year}`));
  await measure("sales of a year, Excel", () => get(`/api/admin/fiscal/export?format=xlsx&${year}`));
  await measure("accounting entries of a year", () => get(`/api/admin/fiscal/fec?${year}`));
  await measure("sales of all years, CSV", () => get("/api/admin/fiscal/export?format=csv"));
  await measure("sales of all years, Excel", () => get("/api/admin/fiscal/export?format=xlsx"));
  await measure("accounting entries of all years", () => get("/api/admin/fiscal/fec"));
  await measure("assistant: best guests of a year", () =>
    send("POST", "/api/admin/assistant/chat", { message: "Qui sont mes meilleurs clients de l'année ?" }),
  );
  await measure("customers of seven days", () => get("/api/admin/stats/customers?days=7"));
  await measure("customers of a year", () => get("/api/admin/stats/customers?days=365"));
  await measure("refunds and discounts of a year", () => get("/api/admin/cash/controls?days=365"));

  for (const [name, path] of [
    ["products", "top-products"],
    ["categories", "category-sales"],
    ["payment methods", "payment-methods"],
    ["hours", "revenue-by-hour"],
    ["team and channels", "operational"],
  ]) {
    await measure(`${name} of a year`, () => get(`/api/admin/stats/${path}?${year}`));
  }

  await measure("Z report of a year", () =>
    get(`/api/admin/cash/report?type=Z&zLevel=YEARLY&from=${day(365)}T00:00:00.000Z&to=${day(1)}T00:00:00.000Z`),
  );
  await measure("loyalty takes in past orders", () =>
    send("POST", "/api/admin/loyalty/convert-history", { months: 24, dryRun: false }),
  );
  await measure("a customer is forgotten", () => send("DELETE", `/api/admin/customers/${customerId(1)}`));
  await measure("every hash computed again", () => get("/api/admin/fiscal/chain-status"));
  for (const name of budgets.keys()) console.log(`OVER  ${name}: not measured`);
  isMet &&= budgets.size === 0;
} finally {
  await backEnd.end("SIGTERM");
  rmSync(folder, { recursive: true, force: true });
}

process.exitCode = isMet ? 0 : 1;
