import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { afterAll, expect, it } from "vitest";
import { COMPTOIR, demoPassword } from "../demo/signIn";

const dataDir = mkdtempSync(join(tmpdir(), "varno-crash-"));
const server = new URL("../server.ts", import.meta.url).href;
const program = `import { startServer } from ${JSON.stringify(server)}; console.log((await startServer({ dataDir: ${JSON.stringify(dataDir)}, port: 0, demo: "quick" })).url);`;
let running: ChildProcess | undefined;

async function start(): Promise<string> {
  const child = spawn(process.execPath, ["--import", "tsx", "--input-type=module", "--eval", program], {
    stdio: ["ignore", "pipe", "inherit"],
  });

  running = child;

  for await (const line of createInterface({ input: child.stdout })) {
    const url = /http:\/\/\S+/.exec(line)?.[0];
    if (url) return url;
  }

  throw new Error("The back end did not start");
}

async function killAtOnce() {
  const exited = running && once(running, "exit");
  running?.kill("SIGKILL");
  await exited;
  running = undefined;
}

afterAll(async () => {
  await killAtOnce();
  rmSync(dataDir, { recursive: true, force: true });
});

it("still has every order that it answered for, once, after it was killed", async () => {
  let url = await start();

  const post = async (path: string, body: object, token = "") => {
    const answer = await fetch(url + path, {
      method: "POST",
      headers: { "content-type": "application/json", authorization: `Bearer ${token}` },
      body: JSON.stringify(body),
    });

    return (await answer.json()) as {
      token: string;
      order: { id: string; orderNumber: string; status: string; fiscalNumber: number };
      code?: string;
    };
  };

  const { token } = await post("/api/auth/login", { email: COMPTOIR.members[0]?.email, password: demoPassword() });
  const sale = (key: string) => ({
    restaurantId: COMPTOIR.id,
    items: [{ productId: "expresso", quantity: 1 }],
    idempotencyKey: key,
  });

  const paid = (await post("/api/orders", sale("first"), token)).order;
  await post("/api/payments/counter", { orderId: paid.id }, token);
  const { fiscalNumber } = (
    await post("/api/payments/counter/confirm", { orderId: paid.id, paymentMethod: "CASH" }, token)
  ).order;
  const open = (await post("/api/orders", sale("second"), token)).order;
  await killAtOnce();

  url = await start();
  expect((await post("/api/orders", sale("first"), token)).order).toMatchObject({
    id: paid.id,
    status: "PAID",
    fiscalNumber,
  });
  expect((await post("/api/orders", sale("second"), token)).order).toMatchObject({
    id: open.id,
    orderNumber: open.orderNumber,
    status: "PENDING",
  });
  expect((await post("/api/payments/counter/confirm", { orderId: paid.id, paymentMethod: "CASH" }, token)).code).toBe(
    "ORDER_ALREADY_CONFIRMED",
  );
  await post("/api/payments/counter", { orderId: open.id }, token);
  expect(
    (await post("/api/payments/counter/confirm", { orderId: open.id, paymentMethod: "CASH" }, token)).order
      .fiscalNumber,
  ).toBe(fiscalNumber + 1);
}, 60_000);
