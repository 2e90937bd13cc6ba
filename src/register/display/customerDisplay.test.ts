import { renderHook } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { postDisplayMessage } from "@/core/display/displayTransport";
import { formatPhone, normalizePhoneFr } from "@/core/lib/phone";
import type { Product } from "@/core/menu/menu";
import { authStore } from "@/core/session/authStore";
import { openPageOnBackEnd } from "@/core/testing/backEnd";
import { testProduct } from "@/core/testing/testProduct";
import { deliveryDraftStore } from "@/register/delivery/deliveryDraftStore";
import { serviceModeStore } from "@/register/serviceModeStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR } from "../../../server/demo/signIn";
import type { TestServer } from "../../../server/testing/testServer";
import { CartStore } from "../cart/CartStore";
import { currentAmounts } from "../checkout/checkoutAmounts";
import { checkoutStore } from "../checkout/checkoutStore";
import { applyCustomerCommand } from "./applyCustomerCommand";
import { applyLoyaltyPhone } from "./applyLoyaltyPhone";
import { askGuestFor } from "./cartOnDisplay";
import { customerDisplayFlowStore } from "./customerDisplayFlowStore";
import { activeGroupSummary, buildComposePreview, groupSelectionLabels, parsePreviewMessage } from "./displayPreview";
import { buildDisplaySteps, DISPLAY_STEP_TIMEOUTS, parseDisplayStep, parseFlowAnswer } from "./displaySteps";
import { parseUpsellRules, pickUpsellOffer } from "./upsell";
import { useCustomerDisplayOrdering } from "./useCustomerDisplayOrdering";
import { useDisplayCheckoutFlow } from "./useDisplayCheckoutFlow";
import { UPSELL_OFFER_MS, useUpsellOffers } from "./useUpsellOffers";

const flow = () => customerDisplayFlowStore.getState();
const cart = () => CartStore.getState();

const product = (id: string, fields: Partial<Product> = {}): Product =>
  testProduct(id, { price: 4, categoryId: "plats", ...fields });

/** A second screen of the desktop shell, and what the till told it. */
const shown: Array<Record<string, unknown>> = [];
let isOpen = true;
beforeEach(() => {
  isOpen = true;
  shown.length = 0;
  const done = async () => ({ success: true });
  globalThis.varnoShell = {
    display: {
      open: done,
      close: done,
      isOpen: async () => isOpen,
      update: async (data: unknown) => void shown.push(data as Record<string, unknown>),
      onSyncRequest: () => undefined,
      onAction: () => undefined,
      ready: done,
      sendAction: done,
      onUpdate: () => undefined,
      offUpdate: () => undefined,
    },
  } as never;
  cart().clear();
  cart().addItem({ menuItemId: "soupe", name: "Soupe", price: 8 });
});
afterEach(() => {
  vi.useRealTimers();
  flow().stop();
  globalThis.varnoShell = undefined;
});

it("invites the customer to pay until the payment is given up", async () => {
  const onReportError = () => undefined;
  const { result, rerender } = renderHook((props) => useDisplayCheckoutFlow({ ...props, onReportError }), {
    initialProps: { isPaymentOpen: true, isPaying: true },
  });

  result.current.start();
  await vi.waitFor(() => expect(flow().step).not.toBeNull());
  flow().finish();
  rerender({ isPaymentOpen: false, isPaying: true });
  expect(flow().step).toBe("done");
  rerender({ isPaymentOpen: false, isPaying: false });
  expect(flow().step).toBeNull();
});

it("shows the amount that the cashier will ask for", () => {
  vi.useFakeTimers();

  const next = (change: () => void) => {
    change();
    vi.advanceTimersByTime(200);
    return shown.at(-1);
  };

  const { setMode } = serviceModeStore.getState();
  expect(next(() => cart().setTip(2))).toMatchObject({ total: 10, tip: 2, deliveryFee: 0, creditNote: 0 });
  expect(next(() => deliveryDraftStore.getState().setField("zoneFee", 3.5))).toMatchObject({ total: 10 });
  expect(next(() => setMode("DELIVERY"))).toMatchObject({ total: 13.5, deliveryFee: 3.5 });
  expect(next(() => cart().setCreditNote({ code: "AV1", available: 5 }))).toMatchObject({
    total: 8.5,
    deliveryFee: 3.5,
    creditNote: 5,
  });
  expect(shown.at(-1)?.total).toBe(currentAmounts().restToPay);
  // Two guests share the bill.
  expect(next(() => askGuestFor(4))).toMatchObject({ total: 4, subtotal: 0 });
  expect(next(() => askGuestFor(null))).toMatchObject({ total: 8.5, subtotal: 8 });
  checkoutStore.setState({ isProcessing: true });
  expect(next(() => cart().addItem({ menuItemId: "next", name: "Café of the next customer", price: 2 }))).toMatchObject(
    { total: 8.5, items: [{}] },
  );
  checkoutStore.setState({ isProcessing: false });
  // Refused, the first customer's order waits: nobody pays for both.
  expect(next(() => undefined)).toMatchObject({ total: 2, items: [{ name: "Café of the next customer" }] });
  expect(next(() => cart().setTip(1))).toMatchObject({ total: 3, items: [{}] });
  const messages = shown.length;
  cart().clear();
  next(() => deliveryDraftStore.getState().reset());
  next(() => setMode("DINE_IN"));
  // Nothing may follow the empty cart: it would wipe off the thanks.
  expect(shown.slice(messages)).toEqual([{ items: [], total: 0, mode: "display" }]);
});

it("lets the customer order only while the register is there to hear of it", () => {
  deviceSettingsStore.getState().setCustomerDisplayMode("interactive");
  const mode = () => shown.findLast((message) => "mode" in message)?.mode;
  vi.useFakeTimers();
  const { unmount } = renderHook(() => useCustomerDisplayOrdering([]));
  vi.advanceTimersByTime(200);
  expect(mode()).toBe("interactive");
  // The cashier goes to the tables.
  unmount();
  vi.advanceTimersByTime(200);
  expect(mode()).toBe("display");
  deviceSettingsStore.getState().setCustomerDisplayMode("display");
});

it("takes the dish that the customer was composing when the cashier left the register, and none after a logout", async () => {
  /** The till began to listen before there was a shell. */
  const tap = (menuItemId: string) => {
    postDisplayMessage({ type: "action", action: { type: "add-item", menuItemId, options: [] } });
    return Promise.resolve();
  };

  deviceSettingsStore.getState().setCustomerDisplayMode("interactive");
  const items = [product("burger"), product("tarte")];
  const { unmount } = renderHook(() =>
    useCustomerDisplayOrdering([{ id: "plats", name: "Plats", active: true, items } as never]),
  );

  unmount();
  await tap("burger");
  // Back at the register, one tap is one dish.
  renderHook(() =>
    useCustomerDisplayOrdering([{ id: "plats", name: "Plats", active: true, items } as never]),
  ).unmount();
  await tap("tarte");
  expect(cart().items.map(({ menuItemId, quantity }) => [menuItemId, quantity])).toEqual([
    ["soupe", 1],
    ["burger", 1],
    ["tarte", 1],
  ]);
  authStore.getState().logout();
  const before = cart().items;
  await tap("tarte");
  expect(cart().items).toBe(before);
  deviceSettingsStore.getState().setCustomerDisplayMode("display");
});

it("forgets an order as soon as it is out of the register, though the kitchen has not been told yet", async () => {
  vi.useFakeTimers();
  await flow().start({ loyaltyEnabled: true, tipEnabled: false, onReportError: () => undefined });
  checkoutStore.setState({ isProcessing: true });
  cart().removeSold(cart());
  vi.advanceTimersByTime(1000);
  expect(shown.at(-1)).toMatchObject({ items: [], total: 0 });
  cart().addItem({ menuItemId: "tarte", name: "Tarte", price: 6 });
  vi.advanceTimersByTime(1000);
  expect(shown.at(-1)).toMatchObject({ items: [{ name: "Tarte" }], total: 6 });
  checkoutStore.setState({ isProcessing: false });
});

describe("the questions of a payment", () => {
  const start = (options: { loyaltyEnabled?: boolean; tipEnabled?: boolean; onReportError?: () => void } = {}) =>
    flow().start({ loyaltyEnabled: true, tipEnabled: true, onReportError: () => undefined, ...options });

  it("are asked in order, each answer only to its own question", async () => {
    vi.useFakeTimers();
    await start();
    expect([flow().steps, flow().step]).toEqual([["loyalty", "confirm", "tip"], "loyalty"]);
    flow().handleAction({ type: "confirm" });
    expect(flow().step).toBe("loyalty");
    flow().handleAction({ type: "loyalty-skip" });
    flow().handleAction({ type: "confirm" });
    flow().handleAction({ type: "tip", amount: 2 });
    expect([flow().step, flow().isConfirmed, cart().tip]).toEqual(["done", true, 2]);
    vi.advanceTimersByTime(200);
    expect(shown.at(-1)).toMatchObject({ tip: 2, prompt: { step: "pay" } });
    cart().clear();
    expect([flow().step, flow().steps]).toEqual([null, []]);
  });

  it("ask for no number once the cashier has chosen the customer, and one answer ends one question", async () => {
    await start({ tipEnabled: false });
    cart().setCustomer({ id: "paul", name: "Paul" });
    expect(flow().step).toBe("loyalty");
    const bob = { id: "bob", name: "Bob", phone: "0639980201" };
    cart().setCustomer(bob);
    flow().handleAction({ type: "loyalty-phone", phone: "0699999999" });
    expect([flow().step, cart().customer]).toEqual(["confirm", bob]);

    cart().setCustomer(null);
    await start({ tipEnabled: false });
    flow().handleAction({ type: "loyalty-phone", phone: "0699999999" });
    expect([flow().step, cart().customer?.phone]).toEqual(["confirm", "0699999999"]);
  });

  it("end by themselves, which is no confirmation", async () => {
    vi.useFakeTimers();
    await start({ tipEnabled: false });
    vi.advanceTimersByTime(DISPLAY_STEP_TIMEOUTS.loyalty);
    expect(flow().step).toBe("confirm");
    vi.advanceTimersByTime(DISPLAY_STEP_TIMEOUTS.confirm);
    expect([flow().step, flow().isConfirmed]).toEqual(["done", false]);
    await start();
    expect([flow().step, flow().isConfirmed]).toEqual(["loyalty", false]);
  });

  it("are not asked when the payment was quicker than the screen, or when there is none", async () => {
    const late = start();
    flow().finish();
    await late;
    expect(flow().step).toBeNull();
    isOpen = false;
    await start();
    expect(flow().step).toBeNull();
  });

  it("end when the customer finds an error, and when the cart goes on with the next customer's lines", async () => {
    const onReportError = vi.fn();
    await start({ loyaltyEnabled: false, onReportError });
    flow().handleAction({ type: "report-error" });
    expect([flow().step, onReportError.mock.calls.length]).toEqual([null, 1]);

    await start();
    flow().finish();
    const sold = cart();
    cart().addItem({ menuItemId: "tarte", name: "Tarte", price: 6 });
    cart().removeSold(sold);
    expect([cart().items.map(({ name }) => name), flow().step]).toEqual([["Tarte"], null]);
  });

  it.each([
    [{ loyaltyEnabled: true, hasCustomerPhone: true, tipEnabled: true }, ["confirm", "tip"]],
    [{ loyaltyEnabled: false, hasCustomerPhone: false, tipEnabled: false }, ["confirm"]],
  ])("leave out what is known: %j", (facts, steps) => expect(buildDisplaySteps(facts)).toEqual(steps));

  it("take only sound answers", () => {
    const read = (message: unknown) => parseFlowAnswer(message);
    expect(read({ type: "loyalty-phone", phone: "+33 6 12 34 56 78" })).toEqual({
      type: "loyalty-phone",
      phone: "0612345678",
    });
    for (const refused of [
      { type: "loyalty-phone", phone: "06123" },
      { type: "tip", amount: 150 },
      { type: "tip", amount: Number.NaN },
      { type: "tip", amount: "2" },
      { type: "add-item" },
      "confirm",
    ])
      expect(read(refused)).toBeUndefined();
    expect(read({ type: "tip", amount: 0 })).toEqual({ type: "tip", amount: 0 });
    expect([normalizePhoneFr("0012345678"), formatPhone("0612345678")]).toEqual([undefined, "06 12 34 56 78"]);
    expect([
      parseDisplayStep({ step: "tip", options: [0, -1, "2"] }),
      parseDisplayStep({ step: "tip", options: [3] }),
      parseDisplayStep({ step: "other" }),
    ]).toEqual([{ step: "tip", options: [1, 2, 5] }, { step: "tip", options: [3] }, undefined]);
  });
});

describe("with the restaurant's records", () => {
  let server: TestServer;
  beforeAll(async () => {
    server = await openPageOnBackEnd();
    const { sessions } = server.context;
    const token = sessions.open(COMPTOIR.id, sessions.accounts.get(COMPTOIR.id, "claire"));
    authStore
      .getState()
      .setAuth(token, { id: "claire", email: "", name: "Claire", role: "ADMIN", restaurantId: COMPTOIR.id }, "");
  });
  afterAll(async () => {
    authStore.getState().logout();
    await server.dispose();
  });

  it("a suggestion leaves the screen by itself, and may still be taken by who is choosing its options", async () => {
    const items = [product("burger", { categoryId: "burgers" }), product("limonade")];
    const { result, unmount } = renderHook(() => useUpsellOffers(new Map(items.map((item) => [item.id, item]))));
    await vi.waitFor(() => {
      cart().clear();
      cart().addItem({ menuItemId: "burger", name: "Burger", price: 12 });
      expect(result.current.offer?.products).toEqual([items[1]]);
    });
    result.current.dismiss();
    expect(result.current.offer).toBeUndefined();

    vi.useFakeTimers();
    cart().clear();
    cart().addItem({ menuItemId: "burger", name: "Burger", price: 12 });
    vi.advanceTimersByTime(UPSELL_OFFER_MS);
    expect(shown.filter(({ kind }) => kind === "upsell").at(-1)).toEqual({ kind: "upsell", offer: null });
    expect(result.current.offer?.products).toEqual([items[1]]);
    cart().clear();
    expect(result.current.offer).toBeUndefined();
    unmount();
  });

  it("a phone number brings the customer's record, or joins the customer whom the cashier chose, or stands alone", async () => {
    await applyLoyaltyPhone("0639980112");
    expect(cart().customer).toMatchObject({ id: "camille-roux", name: "Camille Roux" });
    await applyLoyaltyPhone("0699999999");
    expect(cart().customer).toEqual({ id: "", name: "06 99 99 99 99", phone: "0699999999" });

    const ann = { id: "ann", name: "Ann", customerGroupId: "team" };
    cart().setCustomer(ann);
    await applyLoyaltyPhone("0699999999");
    expect(cart().customer).toEqual({ ...ann, phone: "0699999999" });
  });

  it.each<[string, () => void]>([
    [
      "was cleared and filled again",
      () => {
        cart().clear();
        cart().addItem({ menuItemId: "soupe", name: "Soupe", price: 8 });
      },
    ],
    [
      "was given to another customer by the cashier",
      () => cart().setCustomer({ id: "nadia-benali", name: "Nadia Benali" }),
    ],
    ["is being paid", () => checkoutStore.setState({ isProcessing: true })],
  ])("a customer is dropped who is found after the cart %s", async (_name, change) => {
    const search = applyLoyaltyPhone("0639980112");
    expect(cart().customer).toMatchObject({ id: "", phone: "0639980112" });
    change();
    await search;
    expect(cart().customer?.id).not.toBe("camille-roux");
    checkoutStore.setState({ isProcessing: false });
  });
});

describe("what the customer may do to the cart", () => {
  const cola = product("cola");
  const burger = product("burger", {
    optionGroups: [
      {
        id: "cuisson",
        name: "Cuisson",
        type: "SINGLE",
        minSelect: 1,
        maxSelect: 1,
        freeCount: 0,
        items: [
          { id: "bleu", name: "Bleu", price: 0.5, isDefault: false, image: null, productId: null, isAvailable: true },
        ],
      },
    ],
  });
  const itemsById = new Map([cola, burger, product("fini", { active: false })].map((item) => [item.id, item]));
  const offer = { ruleId: "r", message: "?", products: [cola] };
  const add = (menuItemId: string, extra: object = {}) => ({
    type: "add-item" as const,
    menuItemId,
    options: [],
    ...extra,
  });

  it.each([
    ["any product, in the interactive mode", true, add("cola"), true],
    ["nothing, on a screen that only shows", false, add("cola"), false],
    ["the suggestion, on a screen that only shows", false, add("cola", { upsell: true }), true],
    [
      "nothing else under the name of a suggestion",
      false,
      add("burger", { upsell: true, options: [{ id: "bleu" }] }),
      false,
    ],
    ["no product without its required option", true, add("burger"), false],
    ["a product with its option", true, add("burger", { options: [{ id: "bleu" }] }), true],
    ["no product off sale", true, add("fini"), false],
    ["no unknown product", true, add("autre"), false],
  ])("adds %s", (_name, interactive, command, isDone) => {
    expect(applyCustomerCommand(command, { itemsById, interactive, upsellOffer: offer })).toBe(isDone);
    expect(cart().items.filter(({ addedBy }) => addedBy === "customer")).toHaveLength(isDone ? 1 : 0);
  });

  it("raises only the customer's own lines, and nothing while they pay", async () => {
    const context = { itemsById, interactive: true, upsellOffer: undefined };
    applyCustomerCommand(add("burger", { options: [{ id: "bleu" }] }), context);
    const [soup, own] = cart().items;
    if (!soup || !own) throw new Error("two lines expected");

    expect(own.price).toBe(4.5);
    const set = (cartId: string, quantity: number) =>
      applyCustomerCommand({ type: "set-quantity", cartId, quantity }, context);

    expect([set(own.cartId, 3), set(own.cartId, 2), set(soup.cartId, 2)]).toEqual([true, false, false]);
    cart().setLineDiscount(own.cartId, { type: "free", value: 0 });
    expect(set(own.cartId, 4)).toBe(true);
    expect(cart().items.map(({ quantity, lineDiscount }) => [quantity, lineDiscount?.type])).toEqual([
      [1, undefined],
      [3, "free"],
      [1, undefined],
    ]);
    await flow().start({ loyaltyEnabled: false, tipEnabled: false, onReportError: () => undefined });
    expect([set(own.cartId, 4), applyCustomerCommand(add("cola"), context)]).toEqual([false, false]);
  });
});

describe("a suggestion", () => {
  const rules = parseUpsellRules({
    rules: [
      {
        id: "burgers",
        triggerCategoryIds: ["burgers"],
        suggestedProductIds: ["fini", "cola", "eau", "the", "jus"],
        message: " ",
      },
      { id: "tout", suggestedProductIds: ["cola"], message: "Soif ?" },
      { name: "without id" },
      "noise",
    ],
  });
  const itemsById = new Map(
    [product("fini", { active: false }), ...["cola", "eau", "the", "jus"].map((id) => product(id))].map((item) => [
      item.id,
      item,
    ]),
  );

  const pick = (addedItem: Product, inCart: string[] = [], offered: string[] = []) => {
    const offer = pickUpsellOffer({
      rules,
      addedItem,
      categoryIndex: new Map([["smash", ["smashs", "burgers"]]]),
      itemsById,
      cartMenuItemIds: new Set(inCart),
      alreadyOfferedRuleIds: new Set(offered),
      now: new Date(),
    });

    return offer && [offer.ruleId, offer.message, ...offer.products.map(({ id }) => id)];
  };

  const burger = product("burger", { categoryId: "burgers" });

  it("comes from the first rule that matches, and is made once", () => {
    expect(pick(burger)).toEqual(["burgers", "Avec ceci ?", "cola", "eau", "the"]);
    // One of a subcategory.
    expect(pick(product("smash", { categoryId: "smashs" }))?.[0]).toBe("burgers");
    expect(pick(burger, ["cola", "the"])).toEqual(["burgers", "Avec ceci ?", "eau", "jus"]);
    expect(pick(burger, [], ["burgers"])).toBeUndefined();
    expect(pick(product("tarte"))).toEqual(["tout", "Soif ?", "cola"]);
    expect(pick(product("cola"))).toBeUndefined();
  });
});

it("shows a product while it is composed", () => {
  const option = (id: string, isAvailable = true) => ({
    id,
    name: id,
    price: 1,
    isDefault: true,
    image: null,
    productId: null,
    isAvailable,
  });
  const group = {
    id: "i",
    name: "Ingrédients",
    type: "INGREDIENT" as const,
    minSelect: 0,
    maxSelect: null,
    freeCount: 0,
    items: [option("Tomate"), option("Oignon"), option("Rupture", false)],
  };
  const sauces = {
    ...group,
    id: "s",
    name: "Sauces",
    type: "MULTIPLE" as const,
    minSelect: 1,
    maxSelect: 3,
    items: [option("Ketchup")],
  };
  const preview = buildComposePreview({
    item: product("burger", { optionGroups: [group, sauces] }),
    selected: { i: [option("Oignon")] },
    activeGroupId: "i",
    totalPrice: 5,
  });

  expect(preview).toMatchObject({
    kind: "compose",
    basePrice: 4,
    price: 5,
    groups: [
      { ingredient: true, required: false, hint: "Touchez pour retirer", active: true },
      { required: true, hint: "0/3", active: false },
    ],
  });
  expect(preview.groups.map(groupSelectionLabels)).toEqual([["Sans Tomate"], []]);
  expect(activeGroupSummary(preview)).toBe("Ingrédients : Sans Tomate");
  expect(parsePreviewMessage({ kind: "preview", product: preview })).toEqual({ product: preview });
  expect([
    parsePreviewMessage({ kind: "preview", product: { kind: "compose" } }),
    parsePreviewMessage({ items: [] }),
  ]).toEqual([{ product: undefined }, undefined]);
});
