import { describe, expect, it } from "vitest";
import type { CustomerGroup } from "@/customers/records";
import type { CartLine } from "./cartLine";
import { customerGroupDiscount, customerGroupScopeLabel } from "./groupDiscount";
import {
  buildStampsRedemption,
  cashbackLabel,
  clampPointsChoice,
  clampRedeemPoints,
  getLoyaltyErrorCode,
  isValidRedemption,
  type LoyaltyCartContext,
  type LoyaltyRedemption,
  maxRedeemablePoints,
  parseLoyaltyProgram,
  pointsToEuros,
  revalidateLoyalty,
  rewardValue,
  toLoyaltyRedeem,
} from "./loyalty";

const line = (changes: Partial<CartLine> = {}): CartLine => ({
  cartId: "l",
  menuItemId: "cafe",
  name: "Café",
  price: 4,
  quantity: 1,
  image: null,
  ...changes,
});
const context = (items: CartLine[], changes: Partial<LoyaltyCartContext> = {}): LoyaltyCartContext => ({
  items,
  group: null,
  categoryIndex: new Map(),
  formulaLineDiscounts: new Map(),
  baseAmount: 100,
  ...changes,
});
const group = (changes: Partial<CustomerGroup> = {}): CustomerGroup => ({
  id: "g",
  name: "G",
  discountPercent: 15,
  scope: "ALL",
  categoryIds: [],
  productIds: [],
  stackable: true,
  active: true,
  ...changes,
});
const who = { phone: "0612345678", accountId: "a" };

describe("points", () => {
  it("never gives more than the base can take", () => {
    expect(clampRedeemPoints(300, 12.34, 5)).toBe(246);
    expect(pointsToEuros(246, 5)).toBe(12.3);
    expect(maxRedeemablePoints(1.15, 0.23)).toBe(500);
    expect([clampRedeemPoints(Number.NaN, 10, 5), maxRedeemablePoints(10, 0), pointsToEuros(-4, 5)]).toEqual([0, 0, 0]);
    expect([
      clampPointsChoice(0, 40),
      clampPointsChoice(500, 40),
      clampPointsChoice(Number.NaN, 40),
      clampPointsChoice(3, 0),
    ]).toEqual([1, 40, 40, 0]);
  });

  it("shrink with the cart and go when it is empty", () => {
    const use: LoyaltyRedemption = { ...who, points: 246, eurosPer100: 5, redemptionEuros: 12.3 };
    expect(revalidateLoyalty(use, context([], { baseAmount: 12.34 }))).toBe(use);
    expect(revalidateLoyalty(use, context([], { baseAmount: 5 }))).toMatchObject({ points: 100, redemptionEuros: 5 });
    expect(revalidateLoyalty(use, context([], { baseAmount: 0 }))).toBeNull();
  });
});

describe("an offered product", () => {
  it.each<[string, CartLine, Partial<LoyaltyCartContext>, number | null]>([
    ["is worth one unit", line({ quantity: 3 }), {}, 4],
    ["is worth half on a line at half price", line({ lineDiscount: { type: "percent", value: 50 } }), {}, 2],
    [
      "does not pay for options",
      line({ price: 5.5, selectedOptions: [{ id: "lait", name: "Lait", price: 1.5 }] }),
      {},
      4,
    ],
    ["is net of its formula", line({ quantity: 2 }), { formulaLineDiscounts: new Map([["l", 3]]) }, 2.5],
    ["is net of the customer's group", line(), { group: group({ discountPercent: 25 }) }, 3],
    ["never passes what is left to pay", line(), { baseAmount: 1.2 }, 1.2],
    ["must stand alone, not in a combo", line({ comboMenuId: "c" }), {}, null],
    ["must be in the cart", line({ menuItemId: "the" }), {}, null],
  ])("%s", (_name, item, changes, value) => {
    expect(rewardValue("cafe", context([item], changes))).toBe(value);
  });

  it("is re-valued with the cart, and goes with its line", () => {
    const program = { ...who, stampsRequired: 10, rewardProduct: { id: "cafe", name: "Café" } };
    const use = buildStampsRedemption(program, context([line()]));
    expect(use).toMatchObject({ points: 10, redemptionEuros: 4 });
    expect(revalidateLoyalty(use, context([line({ quantity: 2 })]))).toBe(use);
    expect(revalidateLoyalty(use, context([line({ price: 3 })]))).toMatchObject({ redemptionEuros: 3 });
    expect(revalidateLoyalty(use, context([]))).toBeNull();
    expect(buildStampsRedemption(program, context([line({ lineDiscount: { type: "free", value: 0 } })]))).toBeNull();
  });
});

it("reads programs, and says so when a stamp card is not set up", () => {
  const reward = (id: string, pointsCost: unknown) => ({ id, productId: "p", name: " Dessert ", price: 5, pointsCost });
  expect(
    parseLoyaltyProgram({ mode: "STAMPS", stampsRequired: 10, rewardProduct: { id: "p", name: "P", price: 3 } }),
  ).toMatchObject({ mode: "STAMPS", stampsRequired: 10 });
  expect(parseLoyaltyProgram({ mode: "STAMPS", stampsRequired: 10, rewardProduct: null })).toEqual({
    mode: "STAMPS_UNCONFIGURED",
  });
  expect(
    parseLoyaltyProgram({ mode: "REWARDS", rewards: [reward("b", 200), reward("bad", 0), null, reward("a", 50)] }),
  ).toMatchObject({ rewards: [{ id: "a", name: "Dessert" }, { id: "b" }] });
  expect(parseLoyaltyProgram({ eurosPer100: 5, pointsPerEuro: 0.5 })).toEqual({
    mode: "POINTS",
    eurosPer100: 5,
    cashbackPercent: 2.5,
  });
  expect(parseLoyaltyProgram(null)).toEqual({ mode: "POINTS", eurosPer100: null, cashbackPercent: null });
  expect([cashbackLabel(2.5), cashbackLabel(3)]).toEqual(["Cagnotte 2,5 %", "Cagnotte 3 %"]);
});

it("keeps stored uses of a known shape only, and sends what the server needs", () => {
  const points = { ...who, points: 10, eurosPer100: 5, redemptionEuros: 0.5 };
  const reward = {
    ...who,
    mode: "REWARDS",
    points: 10,
    redemptionEuros: 2,
    rewardId: "r",
    rewardProductId: "p",
    rewardProductName: "P",
  };

  for (const valid of [points, { ...points, mode: "POINTS" }, reward]) expect(isValidRedemption(valid)).toBe(true);
  for (const invalid of [
    null,
    { ...points, points: 0 },
    { ...points, phone: "" },
    { ...points, eurosPer100: undefined },
    { ...reward, rewardId: "" },
    { ...reward, mode: "OTHER" },
  ])
    expect(isValidRedemption(invalid)).toBe(false);
  expect(toLoyaltyRedeem(points)).toEqual({ phone: who.phone, points: 10 });
  expect(toLoyaltyRedeem(reward as LoyaltyRedemption)).toEqual({ phone: who.phone, points: 10, rewardId: "r" });
  expect(getLoyaltyErrorCode({ response: { data: { code: "LOYALTY_DISABLED" } } })).toBe("LOYALTY_DISABLED");
  expect(getLoyaltyErrorCode({ response: { data: { code: "toString" } } })).toBeNull();
});

describe("customer group", () => {
  const index = new Map([["cafe", ["chauds"]]]);
  it.each<[string, Partial<CustomerGroup>, Partial<CartLine>, number]>([
    ["rounds the line as the customer reads it", {}, { price: 3.33, quantity: 3 }, 1.5],
    ["covers combos and free items on the whole menu", {}, { comboMenuId: "c", price: 10 }, 1.5],
    [
      "leaves combos out of a selection",
      { scope: "SELECTION", productIds: ["cafe"] },
      { comboMenuId: "c", price: 10 },
      0,
    ],
    ["takes a product of its category", { scope: "SELECTION", categoryIds: ["chauds"] }, { price: 10 }, 1.5],
    ["does not reach below a parent category", { scope: "SELECTION", categoryIds: ["boissons"] }, { price: 10 }, 0],
  ])("%s", (_name, rule, item, discount) => {
    expect(customerGroupDiscount([line(item)], group(rule), index)).toBe(discount);
  });

  it("says what it covers", () => {
    expect(customerGroupScopeLabel(group())).toBe("Toute la carte");
    expect(customerGroupScopeLabel(group({ scope: "SELECTION", categoryIds: ["a", "b"], productIds: ["p"] }))).toBe(
      "2 categories + 1 produit",
    );
  });
});
