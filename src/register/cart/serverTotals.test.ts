import { act, renderHook } from "@testing-library/react";
import fc from "fast-check";
import { afterAll, beforeAll, expect, it } from "vitest";
import { round2 } from "@/core/lib/money";
import type { Product } from "@/core/menu/menu";
import type { Order, SelectedOption } from "@/core/orders/order";
import { createOrder, fullEditOrder } from "@/core/orders/service/orderService";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd, PASSWORD } from "@/core/testing/backEnd";
import type { CustomerGroup } from "@/customers/records";
import { BLANK_FORMULA } from "@/pricing/blankFormula";
import { formulasStore } from "@/pricing/formulasStore";
import {
  buildRewardRedemption,
  clampRedeemPoints,
  type LoyaltyRedemption,
  withRedemptionEuros,
} from "@/pricing/loyalty";
import {
  defaultGroupSelection,
  isIngredientGroup,
  optionsSurcharge,
  priceOptionSelections,
  toOptionSelection,
  withRemovedOptions,
} from "@/pricing/options";
import { effectivePriceOf } from "@/pricing/productPrice";
import { expectToAddUp } from "@/printing/testing/receiptSums";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { serviceModeStore } from "@/register/serviceModeStore";
import { kinds, LOYALTY_DEFAULTS, LOYALTY_SETTING, type ProductRecord } from "../../../server/model";
import { saveBusinessSettings } from "../../../server/settings/business";
import { categoryRecord, productRecord } from "../../../server/testing/menuRecords";
import { sellableProduct } from "../catalog/cartPrices";
import "../catalog/followPrices";
import { catalogStore } from "../catalog/catalogStore";
import { buildOrderInput } from "../checkout/orderInput";
import { offerReward } from "../loyalty/offerReward";
import { hasOptionGroups, linkedProduct } from "../options/catalogProducts";
import { loadOrderIntoCart } from "../page/editedOrder";
import { useProductPicker } from "../page/useProductPicker";
import { CartStore, cartTotals } from "./CartStore";

const RESTAURANT = "resto-1";
const createdAt = "2026-01-01T00:00:00.000Z";
let backEnd: BackEnd;
let group: CustomerGroup;

/** A menu in which every rule of pricing meets another. */
function fillMenu() {
  const records = kinds(backEnd.context.store);
  const category = (id: string, parentId: string | null = null) =>
    records.categories.put(RESTAURANT, categoryRecord(id, { parentId }));

  category("plats");
  category("boissons");
  category("sodas", "boissons");
  category("desserts");

  const item = (id: string, price: number, more: object = {}) => ({
    id,
    name: id,
    price,
    image: null,
    isDefault: false,
    active: true,
    order: 0,
    productId: null,
    maxQuantity: null,
    catalogId: null,
    ...more,
  });
  const options = (
    id: string,
    type: "SINGLE" | "MULTIPLE" | "QUANTITY" | "INGREDIENT",
    freeCount: number,
    items: ReturnType<typeof item>[],
  ) =>
    records.optionGroups.put(RESTAURANT, {
      id,
      name: id,
      description: null,
      type,
      minSelect: 0,
      maxSelect: null,
      freeCount,
      maxQtyPerItem: null,
      items,
      categoryIds: [],
      order: 0,
      createdAt,
    });

  options("sauces", "MULTIPLE", 1, [item("mayo", 0.5, { isDefault: true }), item("aioli", 0.8), item("truffe", 2.35)]);
  options("suppléments", "QUANTITY", 2, [item("cheddar", 1.1), item("bacon", 1.95)]);
  options("ingrédients", "INGREDIENT", 0, [
    item("oignons", 0, { isDefault: true }),
    item("salade", 0, { isDefault: true }),
  ]);
  options("accompagnement", "SINGLE", 0, [item("frites-option", 1.5, { productId: "frites" }), item("riz", 0)]);

  const product = (id: string, categoryId: string, price: number, more: Partial<ProductRecord> = {}) =>
    records.products.put(RESTAURANT, productRecord(id, price, { categoryId, ...more }));

  product("burger", "plats", 12.9, {
    takeawayPrice: 11.45,
    tieredPricing: [
      { minQty: 2, price: 9.95 },
      { minQty: 4, price: 0.5 },
    ],
    optionGroupIds: ["sauces", "suppléments", "ingrédients", "accompagnement"],
  });
  product("frites", "plats", 3.95, { optionGroupIds: ["sauces"] });
  product("salade-césar", "plats", 9.99, { takeawayPrice: 9.49 });
  product("cola", "sodas", 3.33, {
    tieredPricing: [
      { minQty: 3, price: 2.5 },
      { minQty: 6, price: 2.15 },
    ],
    takeawayPrice: 3,
  });
  product("eau", "boissons", 2.05, { isPromo: true, promoPrice: 1.55 });
  product("bière", "boissons", 4.2, {
    takeawayPrice: 3.9,
    happyHourEnabled: true,
    happyHourPrice: 3.15,
    tieredPricing: [{ minQty: 2, price: 4 }],
  });
  product("tiramisu", "desserts", 6.67, { categoryLinks: [{ categoryId: "plats" }] });

  const set = (id: string, fields: object) =>
    records.formulas.put(RESTAURANT, {
      id,
      name: id,
      ...BLANK_FORMULA,
      stackable: true,
      createdAt,
      ...fields,
    } as never);
  const from = (categoryId: string, role = "COMPONENT", more: object = {}) => ({
    role,
    name: categoryId,
    quantity: 1,
    categoryIds: [categoryId],
    productIds: [],
    ...more,
  });

  set("midi", {
    kind: "FIXED_PRICE",
    price: 13.5,
    order: 1,
    groups: [from("plats"), from("boissons"), from("desserts", "COMPONENT", { optional: true, addOnPrice: 4 })],
  });
  set("trois pour deux", { kind: "BUY_X_GET_Y", buyQuantity: 2, getQuantity: 1, order: 2, groups: [from("boissons")] });
  set("dessert", {
    kind: "PERCENT",
    percent: 33,
    stackable: false,
    order: 3,
    groups: [from("plats", "TRIGGER"), from("desserts", "TARGET")],
  });

  records.menus.put(RESTAURANT, {
    id: "carte du jour",
    name: "carte du jour",
    description: null,
    image: null,
    position: 0,
    active: true,
    scheduleEnabled: true,
    scheduleFrom: "00:00",
    scheduleTo: "00:00",
    scheduleDays: [],
    categoryIds: ["plats", "boissons", "desserts"],
    overrides: [{ id: "o", productId: "salade-césar", priceOverride: 8.75, isVisible: true }],
    createdAt,
    updatedAt: createdAt,
  });
  group = records.customerGroups.put(RESTAURANT, {
    id: "police",
    name: "Police",
    discountPercent: 12.5,
    scope: "SELECTION",
    categoryIds: ["plats", "boissons"],
    productIds: ["tiramisu"],
    stackable: true,
    active: true,
    createdAt,
  });
}

const who = { phone: "0612345678", accountId: "account" };
const reward = { id: "offert", productId: "tiramisu", name: "tiramisu", pointsCost: 50 };

function openLoyalty() {
  const { store } = backEnd.context;
  saveBusinessSettings(store, RESTAURANT, { features: { loyalty: true } });
  kinds(store).loyaltyAccounts.put(RESTAURANT, {
    id: who.accountId,
    phone: who.phone,
    customerName: null,
    points: 1_000_000,
    totalEarned: 0,
    totalRedeemed: 0,
    createdAt,
    updatedAt: createdAt,
  });
}

/** A use of the customer's points as the loyalty panel makes it. */
function loyaltyUse(wish: number | "reward" | null): LoyaltyRedemption | null {
  if (wish === null) return null;

  const isReward = wish === "reward";
  backEnd.context.store.saveSetting(RESTAURANT, LOYALTY_SETTING, {
    ...LOYALTY_DEFAULTS,
    enabled: true,
    mode: isReward ? "REWARDS" : "POINTS",
    rewards: [reward],
  });
  const { loyaltyCartContext } = cartTotals();
  if (isReward) return buildRewardRedemption({ ...who, reward }, loyaltyCartContext);

  const points = clampRedeemPoints(wish, loyaltyCartContext.baseAmount, LOYALTY_DEFAULTS.eurosPer100);
  return points > 0 ? withRedemptionEuros({ ...who, points, eurosPer100: LOYALTY_DEFAULTS.eurosPer100 }) : null;
}

beforeAll(async () => {
  // A plain server is not told what is left out of an option's own choices, nor what is chosen below them.
  backEnd = await openPageOnBackEnd({ additions: true });
  backEnd.addMember(RESTAURANT, "ana@example.com");
  fillMenu();
  openLoyalty();
  const { token, user } = await loginWithPassword("", "ana@example.com", PASSWORD);
  authStore.getState().setAuth(token, user, "");
  await catalogStore.getState().loadMenu();
  await formulasStore.getState().load();
});
afterAll(() => backEnd.dispose());

function currentRequest() {
  const { loyalty, tip, customerGroup } = cart();
  const { lines, hasGroup, discountAmount } = cartTotals();

  return buildOrderInput({
    items: lines,
    restaurantId: RESTAURANT,
    discountAmount,
    loyalty,
    tip,
    customerGroupId: hasGroup ? (customerGroup?.id ?? null) : null,
    serviceMode: serviceModeStore.getState().mode,
  });
}

const totalOf = ({ totalAmount }: Order): number => round2(totalAmount + cart().tip);

/** Chooses options as the picker does; `picks` decides each question in turn. */
function compose(product: Product, picks: Iterator<number>): { options: SelectedOption[]; surcharge: number } {
  const next = (count: number) => (picks.next().value ?? 0) % count;
  const selection = Object.fromEntries(
    product.optionGroups.map((optionGroup) => {
      if (isIngredientGroup(optionGroup))
        return [optionGroup.id, defaultGroupSelection(optionGroup).filter(() => next(2) === 0)];
      const chosen = optionGroup.items.flatMap((item) => {
        const times = next(optionGroup.type === "QUANTITY" ? 4 : 2);
        const linked = linkedProduct(item);
        const plain = toOptionSelection(optionGroup, item);
        if (!linked) return Array.from({ length: times }, () => plain);

        const inner = compose(linked, picks);
        const price = round2(item.price + inner.options.reduce((sum, option) => sum + Math.max(0, option.price), 0));

        return times > 0
          ? [
              {
                ...plain,
                name: `${item.name} · ${inner.options.map(({ name }) => name).join(", ")}`,
                price,
                subOptions: inner.options,
              },
            ]
          : [];
      });

      return [optionGroup.id, optionGroup.type === "SINGLE" ? chosen.slice(0, 1) : chosen];
    }),
  );
  const priced = priceOptionSelections(product.optionGroups, selection);

  return {
    options: product.optionGroups.flatMap((optionGroup) =>
      withRemovedOptions(optionGroup, priced[optionGroup.id] ?? []),
    ),
    surcharge: optionsSurcharge(product.optionGroups, selection),
  };
}

const cart = () => CartStore.getState();
const line = (index: number) => cart().items[index % Math.max(1, cart().items.length)];

const percentOrAmount = fc.record({
  type: fc.constantFrom("percent" as const, "amount" as const),
  value: fc.integer({ min: 0, max: 3000 }).map((value) => value / 100),
});
const step = fc.oneof(
  {
    weight: 6,
    arbitrary: fc.record({
      add: fc.constantFrom("burger", "frites", "salade-césar", "cola", "cola", "eau", "bière", "tiramisu"),
      picks: fc.array(fc.nat(11), { maxLength: 12 }),
    }),
  },
  { weight: 2, arbitrary: fc.record({ index: fc.nat(9), quantity: fc.integer({ min: 1, max: 7 }) }) },
  {
    weight: 1,
    arbitrary: fc.record({ index: fc.nat(9), lineDiscount: percentOrAmount, units: fc.integer({ min: 1, max: 3 }) }),
  },
  { weight: 1, arbitrary: fc.record({ custom: fc.integer({ min: 1, max: 4000 }).map((price) => price / 100) }) },
  { weight: 1, arbitrary: fc.record({ mode: fc.constantFrom("DINE_IN" as const, "TAKEAWAY" as const) }) },
);

type Step = typeof step extends fc.Arbitrary<infer T> ? T : never;

function take(action: Step): void {
  if ("add" in action) {
    const product = sellableProduct(catalogStore.getState().menuItemById.get(action.add) as Product);
    const { options, surcharge } = compose(product, action.picks[Symbol.iterator]());
    const price = round2(effectivePriceOf(product) + surcharge);
    cart().addItem({
      menuItemId: product.id,
      name: product.name,
      price,
      ...(hasOptionGroups(product) ? { selectedOptions: options } : {}),
    });
  } else if ("quantity" in action) cart().updateQuantity(line(action.index)?.cartId ?? "", action.quantity);
  else if ("lineDiscount" in action)
    cart().setLineDiscount(line(action.index)?.cartId ?? "", action.lineDiscount, action.units);
  else if ("custom" in action) cart().addCustomItem("Divers", action.custom);
  else serviceModeStore.getState().setMode(action.mode);
}

function ringUp(
  steps: readonly Step[],
  discount: Parameters<ReturnType<typeof cart>["setDiscount"]>[0],
  hasGroup: boolean,
): void {
  cart().clear();
  steps.forEach(take);
  cart().setDiscount(discount);
  cart().setCustomerGroup(hasGroup ? { ...group, source: "manual" } : null);
  cart().setTip(1.5);
}

it("asks for exactly what the back end charges, and gives a receipt that adds up, whatever was tapped", async () => {
  await fc.assert(
    fc.asyncProperty(
      fc.array(step, { minLength: 1, maxLength: 12 }),
      fc.option(percentOrAmount),
      fc.boolean(),
      fc.option(fc.oneof(fc.nat(900), fc.constant("reward" as const))),
      async (steps, discount, hasGroup, wish) => {
        ringUp(steps, discount, hasGroup);
        if (cart().items.length === 0) return;

        cart().setLoyalty(loyaltyUse(wish));
        const { order } = await createOrder(currentRequest());
        expect(totalOf(order)).toBe(cartTotals().total);
        await expectToAddUp(order);
      },
    ),
    { numRuns: 150 },
  );
}, 60_000);

it("never asks for more because of a reduction, whatever was tapped", () => {
  fc.assert(
    fc.property(
      fc.array(
        step.filter((action) => !("lineDiscount" in action)),
        { minLength: 1, maxLength: 12 },
      ),
      fc.nat(9),
      percentOrAmount,
      fc.integer({ min: 1, max: 7 }),
      fc.constantFrom("dish", "order", "group", "reward"),
      (steps, index, discount, units, kind) => {
        ringUp(steps, null, false);
        if (cart().items.length === 0) return;

        const { total } = cartTotals();
        if (kind === "dish") cart().setLineDiscount(line(index)?.cartId ?? "", discount, units);
        else if (kind === "order") cart().setDiscount(discount);
        else if (kind === "group") cart().setCustomerGroup({ ...group, source: "manual" });
        else cart().setLoyalty(loyaltyUse("reward"));
        expect(cartTotals().total).toBeLessThanOrEqual(total);
      },
    ),
    { numRuns: 300 },
  );
});

it("asks for exactly what the back end charges when an order is changed", async () => {
  await fc.assert(
    fc.asyncProperty(
      fc.array(step, { minLength: 1, maxLength: 6 }),
      fc.array(step, { maxLength: 6 }),
      fc.option(percentOrAmount),
      fc.boolean(),
      async (steps, changes, discount, hasGroup) => {
        ringUp(steps, discount, hasGroup);
        if (cart().items.length === 0) return;

        const { order } = await createOrder(currentRequest());
        editingOrderStore.getState().enterEditMode(order);
        loadOrderIntoCart(order);
        // What the restaurant says of the group comes a moment later.
        if (cart().customerGroup) cart().setCustomerGroup({ ...group, source: "manual" });
        expect(cartTotals().total).toBe(round2(order.totalAmount + 1.5));
        changes.forEach(take);
        const { order: changed } = await fullEditOrder(order, currentRequest());
        expect(round2(changed.totalAmount + 1.5)).toBe(cartTotals().total);
        editingOrderStore.getState().exitEditMode();
      },
    ),
    { numRuns: 100 },
  );
}, 60_000);

it("offers a reward at the price of the service mode, with the options that it is asked for", async () => {
  const { result: picker } = renderHook(useProductPicker);
  const offer = (entry: typeof cola) =>
    act(() =>
      offerReward(
        entry,
        (context) => buildRewardRedemption({ ...who, reward: entry }, context),
        picker.current.addCatalogProduct,
      ),
    );
  const cola = { id: "cola", productId: "cola", name: "cola", price: 3.33, pointsCost: 50 };
  backEnd.context.store.saveSetting(RESTAURANT, LOYALTY_SETTING, {
    ...LOYALTY_DEFAULTS,
    enabled: true,
    mode: "REWARDS",
    rewards: [cola],
  });
  cart().clear();
  serviceModeStore.getState().setMode("TAKEAWAY");
  cart().addItem({ menuItemId: "frites", name: "frites", price: 3.95 });
  offer(cola);
  expect([cart().items[1]?.price, cartTotals().total]).toEqual([3, 3.95]);
  expect(totalOf((await createOrder(currentRequest())).order)).toBe(3.95);

  // Sold out, it would be refused once the money is there.
  cart().clear();
  cart().addItem({ menuItemId: "frites", name: "frites", price: 3.95 });
  const { menuItemById } = catalogStore.getState();
  const soldOut = { ...menuItemById.get("cola"), stock: { quantity: 0 } } as Product;
  catalogStore.setState({ menuItemById: new Map(menuItemById).set("cola", soldOut) });
  offer(cola);
  expect([cart().items.map(({ name }) => name), cart().loyalty]).toEqual([["frites"], null]);
  catalogStore.setState({ menuItemById });

  // The cook must know how a free dish is wanted. Nothing is offered to whoever leaves the question.
  offer({ ...cola, id: "burger", productId: "burger", name: "burger" });
  expect([cart().items.length, cart().loyalty]).toEqual([1, null]);
  const riz = { id: "riz", name: "riz", price: 0, groupId: "accompagnement" };
  const { picked, confirmOptions } = picker.current;
  act(() => void (picked && confirmOptions(picked, [riz], 11.45)));
  expect(cart()).toMatchObject({
    items: [{}, { menuItemId: "burger", selectedOptions: [riz] }],
    loyalty: { rewardProductId: "burger", redemptionEuros: 11.45 },
  });
});
