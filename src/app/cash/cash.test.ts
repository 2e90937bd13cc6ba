import { expect, it } from "vitest";
import { eraseAmount, typeAmount } from "@/payments/cash/amountKeypad";
import { cashMovementReasonText } from "./cashMovements";

it.each([
  ["12.567", "0", "12.56"],
  ["0005", "0", "5"],
  [".5.5", "0", "0.55"],
  ["5", "100", "1005"],
])("types %s after %s as %s", (keys, before, after) => {
  expect([...keys].reduce(typeAmount, before)).toBe(after);
});

it("erases back to zero", () => {
  expect([eraseAmount("0.5"), eraseAmount("5"), eraseAmount("0")]).toEqual(["0.", "0", "0"]);
});

it("adds a note to the reason of a movement, within what the server keeps", () => {
  expect(cashMovementReasonText("Fournitures", "   ")).toBe("Fournitures");
  expect(cashMovementReasonText("Fournitures", " lait ")).toBe("Fournitures — lait");
  expect(cashMovementReasonText("Autre", "x".repeat(300))).toHaveLength(200);
});
