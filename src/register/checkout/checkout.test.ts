import { describe, expect, it } from "vitest";
import { orderNumberText } from "@/core/business/displayOrderNumber";
import {
  type CheckoutPaymentInput,
  creditNoteAppliedAmount,
  isCashInvolved,
  normalizeCheckoutPayment,
} from "@/payments/collect/paymentDetails";
import type { CartLine } from "@/pricing/cartLine";
import { buildOrderInput, type OrderSnapshot } from "./orderInput";

describe("a payment as the server takes it", () => {
  const note = { code: "AV1", applied: 10 };
  it.each<[string, CheckoutPaymentInput, object]>([
    [
      "cash",
      { method: "CASH", details: { cashAmount: 50 }, restToPay: 30 },
      { method: "CASH", details: { cashAmount: 50 } },
    ],
    [
      "a voucher with a complement",
      { method: "MEAL_VOUCHER", details: { voucherAmount: 25, complementMethod: "CASH" }, restToPay: 30 },
      {
        method: "MIXED",
        details: {
          voucherAmount: 25,
          complementMethod: "CASH",
          payments: [
            { method: "MEAL_VOUCHER", amount: 25 },
            { method: "CASH", amount: 5 },
          ],
        },
      },
    ],
    [
      "a voucher that covers all",
      { method: "MEAL_VOUCHER", details: { voucherAmount: 25 }, restToPay: 20 },
      { method: "MEAL_VOUCHER", details: { voucherAmount: 25 } },
    ],
    [
      "a voucher that may pay nothing",
      { method: "MEAL_VOUCHER", details: { voucherAmount: 0, complementMethod: "CASH" }, restToPay: 30 },
      {
        method: "MIXED",
        details: { voucherAmount: 0, complementMethod: "CASH", payments: [{ method: "CASH", amount: 30 }] },
      },
    ],
    [
      "a credit note and a card",
      { method: "CARD", creditNote: note, restToPay: 15 },
      {
        method: "MIXED",
        details: {
          creditNoteCode: "AV1",
          payments: [
            { method: "CREDIT_NOTE", amount: 10 },
            { method: "CARD", amount: 15 },
          ],
        },
      },
    ],
    [
      "a credit note that covers all",
      { method: "COUNTER", details: { cashAmount: 3 }, creditNote: note, restToPay: 0 },
      { method: "CREDIT_NOTE", details: { creditNoteCode: "AV1" } },
    ],
    [
      "a split without a list of legs, beside a credit note",
      { method: "MIXED", details: { cashAmount: 4, cardAmount: 6 }, creditNote: note, restToPay: 10 },
      {
        method: "MIXED",
        details: {
          cashAmount: 4,
          cardAmount: 6,
          creditNoteCode: "AV1",
          payments: [
            { method: "CREDIT_NOTE", amount: 10 },
            { method: "CASH", amount: 4 },
            { method: "CARD", amount: 6 },
          ],
        },
      },
    ],
  ])("%s", (_name, input, expected) => {
    expect(normalizeCheckoutPayment(input)).toEqual(expected);
  });

  it("uses no more of a credit note than there is or is owed", () => {
    expect([
      creditNoteAppliedAmount(10, 25),
      creditNoteAppliedAmount(30, 25),
      creditNoteAppliedAmount(0, 25),
      creditNoteAppliedAmount(10, 0),
    ]).toEqual([10, 25, 0, 0]);
  });

  it("opens the drawer for cash only", () => {
    expect([
      isCashInvolved("CASH"),
      isCashInvolved("MIXED", { payments: [{ method: "CASH", amount: 1 }] }),
      isCashInvolved("MEAL_VOUCHER", { complementMethod: "CASH" }),
    ]).toEqual([true, true, false]);
    expect([
      orderNumberText({ displayOrderNumber: "12", orderNumber: "A-0012" }),
      orderNumberText({ displayOrderNumber: "", orderNumber: "A-0012" }),
    ]).toEqual(["12", "A-0012"]);
  });
});

describe("an order request", () => {
  const line = (changes: Partial<CartLine> = {}): CartLine => ({
    cartId: "a",
    menuItemId: "a",
    name: "A",
    price: 5,
    quantity: 2,
    image: "a.jpg",
    ...changes,
  });
  const sale: OrderSnapshot = { items: [line()], restaurantId: "r", discountAmount: 0, tip: 0, serviceMode: "DINE_IN" };

  it("says only what is set", () => {
    expect(buildOrderInput({ ...sale, kitchenNote: "  ", guestName: " ", delivery: { address: "1 rue A" } })).toEqual({
      applyFormulas: true,
      items: [{ menuItemId: "a", name: "A", quantity: 2, price: 5 }],
      restaurantId: "r",
      serviceMode: "DINE_IN",
    });
  });

  it("carries everything that is", () => {
    const request = buildOrderInput({
      items: [
        line({
          isHeld: true,
          holdDelayMinutes: 10,
          note: "chaud",
          lineDiscount: { type: "free", value: 0 },
          tierDelta: -1,
        }),
        line({ isHeld: false, holdDelayMinutes: 10, courseNumber: 2, comboMenuId: "a" }),
      ],
      restaurantId: "r",
      kitchenNote: " vite ",
      discountAmount: 1.2,
      loyalty: { phone: "06", accountId: "l", points: 20, eurosPer100: 5, redemptionEuros: 1 },
      tip: 2,
      posId: "3",
      customer: { id: "c", name: "Ana", phone: "06" },
      customerGroupId: "g",
      guestName: "Autre",
      serviceMode: "DELIVERY",
      delivery: { zoneId: "z", address: " 1 rue A ", city: " " },
    });

    expect(request).toEqual({
      applyFormulas: true,
      items: [
        {
          menuItemId: "a",
          name: "A",
          quantity: 2,
          price: 5,
          isHeld: true,
          holdDelayMinutes: 10,
          lineDiscount: { type: "free", value: 0 },
          note: "chaud",
        },
        { menuItemId: "a", name: "A", quantity: 2, price: 5, courseNumber: 2, comboMenuId: "a", comboSelections: [] },
      ],
      restaurantId: "r",
      kitchenNote: "vite",
      discount: { type: "amount", value: 1.2 },
      loyaltyRedeem: { phone: "06", points: 20 },
      tip: 2,
      posId: "3",
      customerId: "c",
      customerGroupId: "g",
      customerName: "Ana",
      customerPhone: "06",
      serviceMode: "DELIVERY",
      deliveryZoneId: "z",
      deliveryAddress: "1 rue A",
    });
  });
});
