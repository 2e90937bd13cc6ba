// @vitest-environment node
import { afterAll, beforeAll, expect, it } from "vitest";
import { kinds } from "../model";
import { startTestServer, type TestServer } from "../testing/testServer";
import { playCustomers } from "./onlineOrders";
import { COMPTOIR } from "./signIn";

/**
 * One server for the file: the checks count what has piled up on it.
 */
let server: TestServer;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.dispose());

it("places orders as customers do, on every way that they have", async () => {
  const lines: string[] = [];
  // Passes the words as a command line would and collects what the command says.
  const play = (...args: string[]) => playCustomers(args, { url: server.url, say: (line) => lines.push(line) });
  // A rush of three takes the first three channels in turn: web, kiosk and delivery.
  await play("rush", "3");
  await play("table", "T3", "frites=sans sel");
  await play("counter", "the");
  const placed = kinds(server.context.store)
    .orders.list(COMPTOIR.id)
    .map(({ source, status, paymentStatus, kitchenNote = "", kioskName = "" }) =>
      [source, status, paymentStatus, kitchenNote || kioskName].join(" "),
    );

  // Sorted as text, so the order of placing does not matter.
  expect(placed.sort()).toEqual([
    "CLICK_COLLECT PAID SUCCEEDED ",
    "DELIVERY PAID SUCCEEDED ",
    "KIOSK AWAITING_PAYMENT PENDING Borne entrée",
    "KIOSK PAID SUCCEEDED Borne entrée",
    "TABLE_QR PREPARING PENDING Table T3",
  ]);
  // One line is said per order placed.
  expect(lines).toHaveLength(5);
  // Both of these fail with a message instead of placing an order.
  await expect(play("web", "licorne")).rejects.toThrow("not on the menu");
  await expect(play("web")).rejects.toThrow("Usage");
});
