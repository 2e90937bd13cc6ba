import { expect, it } from "vitest";
import { spreadsheetPhone, spreadsheetText } from "./spreadsheetText";

it.each([
  ["0639980202", "06 39 98 02 02"],
  ["06.39.98.02.02", "06 39 98 02 02"],
  ["+33 6 39 98 02 02", "+33 6 39 98 02 02"],
  ["+33639980202", "+33 6 39 98 02 02"],
  ["+33-639", "+33 639"],
  ["=1+1", "'=1+1"],
  ["+33-6+SUM(A1)", "'+33-6+SUM(A1)"],
  [null, ""],
])("writes the number %j as a text that is neither an amount nor a formula: %j", (phone, written) => {
  expect(spreadsheetText(spreadsheetPhone(phone))).toBe(written);
});

it("lets no other text run as a formula", () => {
  expect(["+3", "+33639", "-2 desserts", "@a", "Thé"].map(spreadsheetText)).toEqual([
    "'+3",
    "'+33639",
    "'-2 desserts",
    "'@a",
    "Thé",
  ]);
});
