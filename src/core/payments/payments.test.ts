import { expect, it } from "vitest";
import { parseLoyaltyResult } from "./loyaltyResult";
import { formatLoyaltyResult } from "./loyaltyText";
import { buildOfflinePriceLines, getOfflinePaymentBlocker, type OfflineSale } from "./offlineSaleRules";
import {
  cardAmountToCharge,
  checkServerTotal,
  mixedCardRuleError,
  orderErrorMessage,
  tpeUnavailableMessage,
} from "./paymentRules";

const mixed = (...payments: Array<[method: "CASH" | "CARD" | "MEAL_VOUCHER", amount: number]>) => ({
  payments: payments.map(([method, amount]) => ({ method, amount })),
});

it("knows what the terminal must take", () => {
  const parts = mixed(["CARD", 4.1], ["CASH", 3], ["CARD", 2.25]);
  expect([
    cardAmountToCharge("CARD", undefined, 12),
    cardAmountToCharge("MIXED", parts, 12),
    cardAmountToCharge("MEAL_VOUCHER", { complementMethod: "CARD", cardAmount: 5 }, 12),
    cardAmountToCharge("MEAL_VOUCHER", { complementMethod: "CASH", cardAmount: 5 }, 12),
  ]).toEqual([12, 6.35, 5, 0]);
  expect([mixedCardRuleError("MIXED", parts) !== undefined, mixedCardRuleError("MIXED", mixed(["CARD", 1]))]).toEqual([
    true,
    undefined,
  ]);
  expect(tpeUnavailableMessage({ provider: "sumup", connected: false, message: "hors ligne" })).toBe(
    "TPE indisponible : hors ligne",
  );
});

it("lets a total differ by one cent, whatever floating point makes of it", () => {
  expect(
    [10.01, 9.99, 1.11, 10.02].map(
      (serverTotal) => checkServerTotal({ localTotal: serverTotal === 1.11 ? 1.1 : 10, serverTotal }).ok,
    ),
  ).toEqual([true, true, true, false]);
  expect(orderErrorMessage({ response: { data: { error: "Plus de stock" } } })).toBe("Plus de stock");
});

const cashSale: OfflineSale = {
  method: "CASH",
  payload: { restaurantId: "r", items: [] },
  cardAmountToCharge: 0,
  creditNoteApplied: 0,
  isEditing: false,
};
const payload = (fields: object) => ({ payload: { ...cashSale.payload, ...fields } });

it.each<[string, Partial<OfflineSale>, RegExp | undefined]>([
  ["a cash sale", {}, undefined],
  ["cash and meal voucher", { method: "MIXED", details: mixed(["CASH", 1], ["MEAL_VOUCHER", 2]) }, undefined],
  ["an edited order, also in cash", { isEditing: true, method: "CARD" }, /Modification|edited/],
  ["a card", { method: "CARD" }, /Carte integree|terminal/],
  ["a credit note", { creditNoteApplied: 5 }, /Avoir|Credit notes/],
  ["loyalty points", payload({ loyaltyRedeem: { phone: "1", points: 5 } }), /fidelite|Loyalty/],
  ["a customer group", payload({ customerGroupId: "g" }), /groupe|group/],
  ["a delivery", payload({ serviceMode: "DELIVERY" }), /Livraison|Delivery/],
  ["a split payment without parts", { method: "MIXED", details: { payments: [] } }, /partage|Split/],
])("decides offline about %s", (_name, sale, refusal) => {
  const blocker = getOfflinePaymentBlocker({ ...cashSale, ...sale });
  if (refusal) expect(blocker).toMatch(refusal);
  else expect(blocker).toBeUndefined();
});

it("prices the lines of an offline sale with their discounts and deals", () => {
  const items = [
    { cartId: "a", menuItemId: "p", price: 12, quantity: 2, lineDiscount: { type: "percent" as const, value: 50 } },
    { cartId: "b", menuItemId: "q", price: 3, quantity: 0 },
  ];
  const applications = [
    { name: "Midi", allocations: [{ key: "a", discount: 1 }] },
    {
      name: "Duo",
      allocations: [
        { key: "a", discount: 2 },
        { key: "b", discount: 0 },
      ],
    },
  ];
  const priced = buildOfflinePriceLines({
    items,
    formula: { applications, lineDiscounts: new Map([["a", 3]]) },
    discountAmount: 1.005,
    total: 8,
    vatRateOf: (id) => (id === "p" ? 10 : null),
  });

  expect(priced.lines).toEqual([
    {
      unitPrice: 4.5,
      totalPrice: 9,
      taxRate: 10,
      lineDiscount: { type: "percent", value: 50, amount: 12, originalUnitPrice: 12 },
      formula: { name: "Midi + Duo", amount: 3 },
    },
    { unitPrice: 3, totalPrice: 0, lineDiscount: null, formula: null },
  ]);
});

it("reads a loyalty result and refuses to guess", () => {
  expect([
    parseLoyaltyResult({ mode: "POINTS", balance: "10" }),
    parseLoyaltyResult({ mode: "MILES", balance: 1 }),
  ]).toEqual([undefined, undefined]);
  expect(
    parseLoyaltyResult({
      mode: "STAMPS",
      balance: 3.9,
      pointsEarned: -3,
      stampsRequired: 0,
      balanceEuros: 2,
      rewardName: " ",
    }),
  ).toEqual({
    mode: "STAMPS",
    balance: 3,
    pointsEarned: 0,
    balanceEuros: null,
    stampsRequired: null,
    rewardName: null,
    rewardsAvailable: null,
    nextReward: null,
  });
});

it.each([
  [{ mode: "POINTS", pointsEarned: 1, balance: 1, balanceEuros: 0.5 }, "+1 point fidélité — solde 1 point (0,50 €)"],
  [{ mode: "POINTS", balance: 2 }, "Solde fidélité : 2 points"],
  [{ mode: "STAMPS", balance: 7, stampsRequired: 10 }, "7/10 tampons — encore 3 avant votre récompense offert"],
  [
    { mode: "STAMPS", balance: 10, stampsRequired: 10, rewardName: "café" },
    "Carte complète : votre café est offert à votre prochaine commande (en caisse)",
  ],
  [{ mode: "STAMPS", balance: 4 }, undefined],
  [
    { mode: "REWARDS", balance: 80, nextReward: { name: "Tarte", pointsCost: 100, missing: 20 } },
    "Solde fidélité : 80 points · encore 20 points avant vos Tarte offertes",
  ],
  [
    { mode: "REWARDS", balance: 0, rewardsAvailable: 2 },
    "Solde fidélité : 0 point · 2 récompenses disponibles en caisse",
  ],
])("words %j for the customer", (answer, text) => {
  expect(formatLoyaltyResult(parseLoyaltyResult(answer))).toBe(text);
});

it("writes without accents for printers that have none", () => {
  expect(formatLoyaltyResult(parseLoyaltyResult({ mode: "POINTS", pointsEarned: 2, balance: 2 }), true)).toBe(
    "+2 points fidelite - solde 2 points",
  );
});
