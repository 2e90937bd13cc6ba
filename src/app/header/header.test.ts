import { expect, it } from "vitest";
import type { Order } from "@/core/orders/order";
import { formatDuration } from "./connection/formatDuration";
import { isModulePath, showsBottomNav } from "./navigation";
import { buildOrderIndicators } from "./orderIndicators";
import { availableServiceModes, coerceServiceMode } from "./serviceModes";

it.each([
  ["/", true, true],
  ["/tables", true, true],
  ["/tables/12", true, true],
  ["/tables/12", false, false],
  ["/customers/42", false, true],
  ["/reservations", false, true],
  ["/settingsx", true, false],
  ["/kiosks", true, false],
  ["/foo", true, false],
])("knows whether %s has the navigation bar (tables: %s)", (path, hasTables, shown) => {
  expect(showsBottomNav(path, hasTables)).toBe(shown);
});

it("takes a record's page for part of its module", () => {
  expect([isModulePath("/customers/42"), isModulePath("/manual")]).toEqual([true, false]);
});

it.each([
  [null, true, ["DINE_IN", "TAKEAWAY", "DELIVERY"]],
  [["unheard of"], true, ["DINE_IN", "TAKEAWAY", "DELIVERY"]],
  [["counter"], true, ["DINE_IN", "TAKEAWAY"]],
  [["delivery", "takeaway"], true, ["TAKEAWAY", "DELIVERY"]],
  [["delivery"], false, ["DINE_IN"]],
])("offers for %j (delivery: %s) the modes %j", (types, hasDelivery, modes) => {
  expect(availableServiceModes(types, hasDelivery)).toEqual(modes);
});

it("leaves a mode that is no longer offered", () => {
  expect([
    coerceServiceMode("DELIVERY", ["TAKEAWAY"]),
    coerceServiceMode("TAKEAWAY", ["DINE_IN", "TAKEAWAY"]),
    coerceServiceMode("DELIVERY", []),
  ]).toEqual(["TAKEAWAY", "TAKEAWAY", "DINE_IN"]);
});

it.each([
  [0, "0s"],
  [-5000, "0s"],
  [3_600_000, "1h"],
  [3_725_999, "1h 2m 5s"],
  [90_061_000, "1j 1h 1m 1s"],
])("writes %d ms as %s", (ms, text) => {
  expect(formatDuration(ms)).toBe(text);
});

it("shows the kitchen's stages before the orders to be paid, three at most", () => {
  const orders = (count: number, status: Order["status"]) =>
    Array.from({ length: count }, () => ({ status, items: [{ isHeld: false }] }) as Order);
  const shown = (list: Order[]) => buildOrderIndicators(list).map(({ key, count }) => [key, count]);
  expect(
    shown([...orders(3, "PAID"), ...orders(1, "PREPARING"), ...orders(2, "READY"), ...orders(4, "AWAITING_PAYMENT")]),
  ).toEqual([
    ["to-prepare", 3],
    ["preparing", 1],
    ["ready", 2],
  ]);
  expect(shown([...orders(1, "PREPARING"), ...orders(4, "AWAITING_PAYMENT")])).toEqual([
    ["preparing", 1],
    ["awaiting", 4],
  ]);
});
