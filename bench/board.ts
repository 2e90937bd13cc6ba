import type { Page } from "playwright-core";
import { demoPassword } from "../server/demo/signIn";
import { kinds } from "../server/model";
import { type Figures, onTablet, percentile } from "./figures";
import { timeWork } from "./slowdown";
import { type MeasuredTill, openRegister } from "./till";

const MOVES = 30;
const PAUSE_MS = 300;

/**
 * Notes when the last column says that it holds one more, and how long each frame of the screen kept people waiting.
 */
function watchBoard() {
  const seen: number[] = [];
  const frames: Array<[at: number, lasted: number]> = [];
  Object.assign(window, { seen, frames });

  const drawn = (before: number) => {
    requestAnimationFrame(() => {
      const now = performance.now();
      frames.push([Date.now(), now - before]);
      drawn(now);
    });
  };

  drawn(performance.now());
  const column = document.querySelector("section[aria-label='Prêt']");
  if (!column) throw new Error("The board is not shown");

  const note = () => {
    const count = Number(column.querySelector("h2 + span")?.textContent);
    while (seen.length < count) seen.push(Date.now());
  };

  new MutationObserver(note).observe(column, { subtree: true, childList: true, characterData: true });
}

const openBoard = async (till: MeasuredTill): Promise<Page> => {
  const page = await openRegister(till);
  await page.goto(`${till.server.url}#/`);
  await page.getByRole("region", { name: "Prêt" }).getByRole("article").first().waitFor();
  await page.waitForTimeout(3000);
  await (await page.context().newCDPSession(page)).send("Emulation.setCPUThrottlingRate", { rate: till.slowdown });
  return page;
};

/** Another till hands out orders, while this one shows all of them. */
export async function measureBoard(till: MeasuredTill): Promise<Figures> {
  const { server, restaurant } = till;
  const page = await openBoard(till);

  const call = async (method: string, path: string, body: object, token = "") => {
    const response = await fetch(server.url + path, {
      method,
      headers: { "content-type": "application/json", ...(token ? { authorization: `Bearer ${token}` } : {}) },
      body: JSON.stringify(body),
    });

    if (!response.ok) throw new Error(await response.text());
    return response.json() as Promise<{ token: string }>;
  };

  const { token } = await call("POST", "/api/auth/login", {
    email: restaurant.members[0]?.email,
    password: demoPassword(),
  });
  const { orders } = kinds(server.context.store);
  for (const order of orders.list(restaurant.id, { state: "READY" }))
    await call("PUT", `/api/admin/kds/${order.id}/status`, { status: "COMPLETED" }, token);
  // Their places stay empty for three seconds: until then the column holds their cards too.
  await page.waitForTimeout(4000);
  const pace = async () => percentile(await page.evaluate(timeWork, { times: 9 }), 0.5);
  const before = await pace();
  await page.evaluate(watchBoard);
  const moved: number[] = [];

  for (const order of orders.list(restaurant.id, { state: "PREPARING" }).slice(0, MOVES)) {
    moved.push(Date.now());
    await call("PUT", `/api/admin/kds/${order.id}/status`, { status: "READY" }, token);
    await page.waitForTimeout(PAUSE_MS);
  }

  await page.waitForTimeout(1000);
  const { seen, frames } = await page.evaluate(() => {
    const watched = window as unknown as { seen: number[]; frames: Array<[at: number, lasted: number]> };
    return { seen: watched.seen, frames: watched.frames };
  });

  const middle = (before + (await pace())) / 2;
  await page.context().close();
  const times = moved.map((at, index) => (seen[index] ?? Number.POSITIVE_INFINITY) - at);
  const pauses = moved.map((at) =>
    Math.max(...frames.filter(([end]) => end >= at && end < at + PAUSE_MS).map(([, lasted]) => lasted)),
  );

  return {
    "order moved on another till → seen on the board, 95th percentile": {
      amount: percentile(times, 0.95) / 1000,
      unit: "s",
    },
    "order moved on another till → longest pause of the board, 95th percentile": {
      amount: onTablet({ time: percentile(pauses, 0.95), pace: middle }),
      unit: "ms",
    },
  };
}
