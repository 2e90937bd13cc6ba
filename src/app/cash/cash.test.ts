import { expect, it } from "vitest";
import { typeAmount } from "@/payments/cash/amountKeypad";
import { cashMovementReasonText } from "./cashMovements";

it.each([
  ["12.567", "0", "12.56"],
  ["0005", "0", "5"],
  [".5.5", "0", "0.55"],
  ["5", "100", "1005"],
  ["←", "0.5", "0."],
  ["←←", "5", "0"],
])("types %s after %s as %s", (keys, before, after) => {
  expect([...keys].reduce(typeAmount, before)).toBe(after);
});

it("adds a note to the reason of a movement, within what the server keeps", () => {
  expect(cashMovementReasonText("Fournitures", "   ")).toBe("Fournitures");
  expect(cashMovementReasonText("Fournitures", " lait ")).toBe("Fournitures — lait");
  expect(cashMovementReasonText("Autre", "x".repeat(300))).toHaveLength(200);
});
