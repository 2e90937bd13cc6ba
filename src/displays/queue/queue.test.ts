import { expect, it } from "vitest";
import {
  applyQueueEvent,
  mergeQueueAnswer,
  type QueueOrder,
  queueNumber,
  queueSourceLabel,
  splitQueueColumns,
  sweepCompleted,
} from "./queueOrders";

const server = (id: string, status: string, more: object = {}) => ({ id, orderNumber: `POS-${id}`, status, ...more });

const play = (...events: ReadonlyArray<readonly [Parameters<typeof applyQueueEvent>[1], object, number?]>) => {
  let orders: readonly QueueOrder[] = [];
  const chimes = events.map(([event, payload, at = 0]) => {
    const change = applyQueueEvent(orders, event, payload, at);
    orders = change.orders;
    return change.chimes;
  });

  return { orders, chimes };
};

const shown = (orders: readonly QueueOrder[]) => {
  const { preparing, ready, completed } = splitQueueColumns(orders);
  return [preparing, ready, completed].map((column) => column.map(queueNumber).join(" "));
};

it("follows an order from the kitchen to the customer, and chimes once", () => {
  const { orders, chimes } = play(
    ["order:created", server("1", "PAID")],
    ["order:updated", server("1", "PREPARING")],
    ["order:updated", server("1", "READY")],
    ["order:updated", server("1", "READY")],
    ["order:updated", server("2", "READY")],
    ["order:created", server("3", "READY")],
    ["order:updated", server("1", "COMPLETED"), 1000],
    ["order:updated", server("9", "COMPLETED"), 1000],
  );

  expect(chimes).toEqual([false, false, true, false, true, false, false, false]);
  expect(shown(orders)).toEqual(["", "2 3", "1"]);
  expect(shown(sweepCompleted(orders, 31_000))).toEqual(["", "2 3", "1"]);
  expect(shown(sweepCompleted(orders, 31_001))).toEqual(["", "2 3", ""]);
});

it("keeps an order that was called back after it had been handed over", () => {
  const { orders, chimes } = play(
    ["order:created", server("1", "READY")],
    ["order:updated", server("1", "COMPLETED"), 0],
    ["order:recalled", server("1", "COMPLETED"), 20_000],
  );

  expect(chimes.at(-1)).toBe(true);
  expect(shown(sweepCompleted(orders, 90_000))).toEqual(["", "1", ""]);
});

it("takes away what is refunded, cancelled or not paid yet", () => {
  const { orders } = play(
    ["order:created", server("1", "READY")],
    ["order:created", server("2", "READY")],
    ["order:created", server("3", "READY")],
    ["order:refunded", { orderId: "1" }],
    ["order:updated", server("2", "CANCELLED")],
    ["order:updated", server("3", "AWAITING_PAYMENT")],
  );

  expect(orders).toEqual([]);
});

it("believes an event rather than the list that was on its way", () => {
  const { orders } = play(
    ["order:created", server("1", "PREPARING")],
    ["order:created", server("4", "PREPARING")],
    ["order:updated", server("1", "READY")],
    ["order:updated", server("2", "CANCELLED")],
  );
  const answer = [
    server("1", "PREPARING"),
    server("2", "READY"),
    server("3", "READY"),
    server("5", "AWAITING_PAYMENT"),
  ];

  expect(shown(mergeQueueAnswer(orders, answer, new Set(["1", "2"])))).toEqual(["", "3 1", ""]);
});

it.each([
  [{ source: "KIOSK", kiosk: { name: "Entrée" } }, "Entrée"],
  [{ source: "kiosk" }, "Borne"],
  [{ source: "TABLE_QR" }, "QR table"],
  [{ source: "CLICK_COLLECT" }, "Click & Collect"],
  [{ source: "POS", paymentMethod: "DELIVERY" }, "Livraison"],
  [{ source: "POS", serviceMode: "TAKEAWAY" }, "A emporter"],
  [{}, "Caisse"],
])("names where an order came from: %j", (fields, label) => {
  const [order] = play(["order:created", server("1", "READY", fields)]).orders;
  expect(order && queueSourceLabel(order)).toBe(label);
});
