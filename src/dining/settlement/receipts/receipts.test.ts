import { expect, it } from "vitest";
import type { TableLine } from "@/tables/store/tableData";
import { buildPaidItemsReceipt } from "./paidItemsReceipt";

const line: TableLine = {
  id: "l1",
  menuItemId: "curry",
  name: "Curry",
  price: 10,
  quantity: 3,
  paidQuantity: 0,
  sent: true,
};
const base = { tableName: "T4", lines: [line], selection: [{ itemId: "l1", quantity: 2 }], vatRateOf: () => 10 };

it("explains why a guest paid less than their items cost", () => {
  expect(buildPaidItemsReceipt({ ...base, leg: { method: "CASH", amount: 18 } })).toMatchObject({
    totalAmount: 18,
    discountAmount: 2,
    items: [{ totalPrice: 20, taxRate: 10 }],
  });
  const loyalty = { phone: "06", pointsRedeemed: 40, redeemValue: 4, rewardName: null };
  expect(buildPaidItemsReceipt({ ...base, leg: { method: "CASH", amount: 14 }, loyalty })).toMatchObject({
    discountAmount: 2,
    loyaltyDiscountAmount: 4,
  });
  const legs = [
    { method: "CASH" as const, amount: 12 },
    { method: "COUNTER" as const, amount: 10 },
  ];
  const mixed = buildPaidItemsReceipt({ ...base, leg: { method: "MIXED", amount: 22 }, legs, tip: 2 });
  expect(mixed).toMatchObject({ totalAmount: 20, tip: 2, paymentLines: legs });
  expect(mixed).not.toHaveProperty("discountAmount");
  // A beer of four for three has made no curry cheaper.
  const beer = { ...line, id: "l2", menuItemId: "blonde", price: 4 };
  const round = buildPaidItemsReceipt({
    ...base,
    lines: [line, beer],
    selection: [
      { itemId: "l1", quantity: 1, worth: 10 },
      { itemId: "l2", quantity: 1, worth: 3 },
    ],
    vatRateOf: (id) => (id === "blonde" ? 20 : 10),
    leg: { method: "CASH", amount: 13 },
  });

  expect(round?.vat?.tvaBreakdown).toMatchObject({ 10: { ttc: 10 }, 20: { ttc: 3 } });
  expect(
    buildPaidItemsReceipt({
      ...base,
      selection: [{ itemId: "gone", quantity: 1 }],
      leg: { method: "CASH", amount: 1 },
    }),
  ).toBeNull();
});
