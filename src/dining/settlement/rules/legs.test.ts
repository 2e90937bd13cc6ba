import { expect, it } from "vitest";
import { returnedLegs, withoutLegs, withoutReturned } from "@/tables/rules/money";
import type { PaymentLeg } from "@/tables/store/tableData";
import { allocateLegsToOrders, fitLegsToAmount } from "./legs";

const cash = (amount: number): PaymentLeg => ({ method: "CASH", amount });
const card = (amount: number): PaymentLeg => ({ method: "COUNTER", amount });
const due = (id: string, amount: number) => ({ id, due: amount, tip: 0 });

it("pays orders one after the other with the money in the order in which it came", () => {
  expect(allocateLegsToOrders([due("a", 30), due("b", 20)], [cash(25), card(25)])).toEqual({
    ok: true,
    settlements: [
      { orderId: "a", method: "MIXED", payments: [cash(25), card(5)] },
      { orderId: "b", method: "COUNTER" },
    ],
  });
  // An order that costs nothing is paid with the last means; one method needs no sharing out.
  expect(allocateLegsToOrders([due("a", 10), due("b", 0), due("c", 5)], [cash(12), card(3)])).toMatchObject({
    settlements: [
      { method: "CASH" },
      { orderId: "b", method: "COUNTER" },
      { method: "MIXED", payments: [cash(2), card(3)] },
    ],
  });
  expect(allocateLegsToOrders([due("a", 0)], [])).toEqual({
    ok: true,
    settlements: [{ orderId: "a", method: "COUNTER" }],
  });
});

it.each([
  [20.04, true],
  [20.06, false],
])("lets %d of 20 pass as rounding: %s", (amount, isAccepted) => {
  expect(allocateLegsToOrders([due("a", 30), due("b", 20)], [cash(30), card(amount)]).ok).toBe(isAccepted);
});

it("takes what was settled off the money taken", () => {
  expect(withoutLegs([cash(4), cash(8), card(5)], [cash(10)])).toEqual([cash(2), card(5)]);
});

it("has the last leg of a mixed payment take the rest", () => {
  expect(fitLegsToAmount([cash(10), card(5)], 17)).toEqual([cash(10), card(7)]);
  expect([
    fitLegsToAmount([cash(10), card(5)], 9),
    fitLegsToAmount([cash(10)], 10),
    fitLegsToAmount([cash(0), card(5)], 9),
  ]).toEqual([null, null, null]);
});

it("hands money back from the drawer first", () => {
  const taken = [cash(10), card(20), cash(5)];
  expect(returnedLegs(taken, 7)).toEqual([cash(-7)]);
  expect(returnedLegs(taken, 17)).toEqual([cash(-15), card(-2)]);
  expect(withoutReturned([...taken, ...returnedLegs(taken, 17)])).toEqual([card(18)]);
});
