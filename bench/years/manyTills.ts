import { performance } from "node:perf_hooks";
import { io } from "socket.io-client";
import { wait } from "@/core/lib/wait";
import { COMPTOIR } from "../../server/demo/signIn";
import { percentile } from "../figures";
import type { BackEnd } from "./backEnd";

const TILLS = 50;
const SALES_A_SECOND = 20;
const SECONDS = 30;
/** The program is warm by then, as it is in the middle of an evening. */
const WARM_UP_SECONDS = 5;
const MENU = ["linguine", "eau-plate", "expresso"] as const;

/** A till with a session and an event channel of its own. */
async function openTill(backEnd: BackEnd, index: number) {
  const deviceId = `till-${index}`;
  const token = await backEnd.signIn(COMPTOIR.members[index % COMPTOIR.members.length]?.email ?? "", deviceId);
  const channel = io(backEnd.url, { auth: { token }, transports: ["websocket"], forceNew: true });
  return { deviceId, token, channel };
}

type Till = Awaited<ReturnType<typeof openTill>>;

/** Fifty tills with twenty sales a second between them: in how many milliseconds 99 of 100 requests are answered. */
export async function manyTills(backEnd: BackEnd): Promise<number> {
  const tills: Till[] = [];
  for (let index = 0; index < TILLS; index++) tills.push(await openTill(backEnd, index));
  const times: number[] = [];
  const started = performance.now();

  const post = async ({ token }: Till, path: string, body: object) => {
    const asked = performance.now();
    const answer = await backEnd.ask("POST", path, body, token);
    const { order } = (await answer.json()) as { order?: { id: string } };
    if (!order) throw new Error(`${path} answered ${answer.status}`);

    if (asked - started > WARM_UP_SECONDS * 1000) times.push(performance.now() - asked);
    return order.id;
  };

  const sell = async (till: Till) => {
    const { deviceId } = till;
    const orderId = await post(till, "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: MENU.map((productId) => ({ productId, quantity: 1 })),
    });

    await post(till, "/api/payments/counter", { orderId, deviceId });
    await post(till, "/api/payments/counter/confirm", { orderId, paymentMethod: "CARD", deviceId });
  };

  const sales: Array<Promise<void>> = [];

  try {
    for (let sale = 0; sale < SALES_A_SECOND * SECONDS; sale++) {
      // By the clock: a slow answer does not put off the sales of others.
      await wait(started + (sale * 1000) / SALES_A_SECOND - performance.now());
      sales.push(sell(tills[sale % TILLS] as Till));
    }

    await Promise.all(sales);
  } finally {
    for (const { channel } of tills) channel.disconnect();
  }

  return percentile(times, 0.99);
}
