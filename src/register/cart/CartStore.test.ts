import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { CustomerGroup } from "@/customers/records";
import type { CartLine } from "@/pricing/cartLine";

const shown = vi.fn();
let store: typeof import("./CartStore");
const cart = () => store.CartStore.getState();
const names = () => cart().items.map((line) => `${line.quantity} ${line.name}${line.lineDiscount ? " -" : ""}`);

/** The till as it starts: everything it keeps comes from the device's storage. */
async function start() {
  vi.resetModules();
  store = await import("./CartStore");
  await import("../display/cartOnDisplay");
  shown.mockClear();
}

const cafe = { menuItemId: "cafe", name: "Café", price: 2 };
const burger = (...options: string[]) => ({
  menuItemId: "burger",
  name: "Burger",
  price: 10 + options.length,
  selectedOptions: options.map((id) => ({ id, name: id, price: 1 })),
});
const police: CustomerGroup = {
  id: "police",
  name: "Police",
  discountPercent: 10,
  scope: "ALL",
  categoryIds: [],
  productIds: [],
  stackable: true,
  active: true,
};
const points = { phone: "0612345678", accountId: "a", points: 100, eurosPer100: 5, redemptionEuros: 5 };

/** A burger and a coffee for 8. */
async function offerLunch(): Promise<void> {
  const { formulasStore } = await import("@/pricing/formulasStore");
  const { BLANK_FORMULA } = await import("@/pricing/blankFormula");
  const of = (id: string) => ({ role: "COMPONENT" as const, name: id, quantity: 1, productIds: [id], categoryIds: [] });
  const groups = [of("burger"), of("cafe")];
  formulasStore.setState({
    formulas: [{ ...BLANK_FORMULA, id: "midi", name: "Midi", kind: "FIXED_PRICE", price: 8, groups }],
  });
}

beforeEach(async () => {
  vi.useFakeTimers({ now: new Date("2026-03-02T11:00:00Z") });
  shown.mockReset().mockResolvedValue({ success: true });
  globalThis.varnoShell = {
    display: { update: shown, onSyncRequest: () => undefined, onAction: () => undefined },
  } as never;
  await start();
});
afterEach(() => {
  vi.useRealTimers();
  delete globalThis.varnoShell;
});

describe("adding products", () => {
  it("counts up what is the same thing, in whatever order its options were chosen", () => {
    cart().addItem(burger("sauce", "bacon"));
    cart().addItem(burger("bacon", "sauce"));
    cart().addItem(burger("bacon"));
    cart().addItem({ ...burger("bacon"), addedBy: "customer" });
    expect(cart().items.map((line) => [line.quantity, line.addedBy])).toEqual([
      [2, undefined],
      [1, undefined],
      [1, "customer"],
    ]);
    expect(new Set(cart().items.map((line) => line.cartId)).size).toBe(3);
  });

  it("keeps apart a dish with what it usually has, and one without that", () => {
    const kebab = { menuItemId: "kebab", name: "Kebab", price: 8 };
    const usual = { id: "onions", name: "Oignons", price: 0, isDefault: true };
    const leftOut = { ...usual, name: "Sans Oignons", isDefault: false, removed: true as const };
    for (const option of [usual, leftOut, leftOut]) cart().addItem({ ...kebab, selectedOptions: [option] });
    expect(cart().items.map(({ quantity }) => quantity)).toEqual([1, 2]);
  });

  it("keeps apart what an option that is a dish itself is made without", () => {
    const half = (...without: string[]) => ({
      ...burger(),
      selectedOptions: [{ id: "half", name: "Half", price: 0, subOptions: burger(...without).selectedOptions }],
    });

    for (const dish of [half(), half("onions"), half("olives"), half("olives")]) cart().addItem(dish);
    expect(cart().items.map(({ quantity }) => quantity)).toEqual([1, 1, 2]);
  });

  it.each<[string, (id: string) => void]>([
    ["a note", (id) => cart().setItemNote(id, "bien chaud")],
    ["a discount", (id) => cart().setLineDiscount(id, { type: "free", value: 0 })],
    ["a hold", (id) => cart().setItemHold(id, true, 10)],
    ["a course", (id) => cart().setItemCourse(id, 2)],
  ])("starts a new line beside one with %s", (_name, change) => {
    cart().addItem(cafe);
    change("cafe");
    cart().addItem(cafe);
    expect(cart().items.map((line) => line.cartId)).toEqual(["cafe", expect.stringMatching(/^cafe#[0-9a-f]{8}$/)]);
  });

  it("takes free items with a name and a possible price only", () => {
    for (const [name, price] of [
      ["", 5],
      ["Divers", 0],
      ["Divers", -1],
      ["Divers", 10_000],
      ["Divers", Number.NaN],
      ["Divers", 9999],
    ] as const)
      cart().addCustomItem(name, price);
    expect(cart().items.map((line) => line.price)).toEqual([9999]);
    expect(cart().items[0]?.menuItemId).toMatch(/^custom-/);
  });
});

describe("changing lines", () => {
  it("prices by quantity and by service mode without losing its way", () => {
    cart().addItem(cafe);
    cart().applyTierDeltas(() => -1.5);
    cart().addItem(cafe);
    expect(cart().items).toMatchObject([{ quantity: 2, price: 0.5, tierDelta: -1.5 }]);
    // Takeaway is cheaper than the tier leaves room for.
    cart().repriceItems(() => -1);
    cart().applyTierDeltas(() => 0);
    expect(cart().items[0]?.price).toBe(1);
    cart().repriceItems(() => 1);
    expect(cart().items[0]?.price).toBe(2);
  });

  it("forgets the quantity's price with the old options", () => {
    cart().addItem(burger("bacon"));
    cart().applyTierDeltas(() => -3);
    cart().updateItemOptions("burger:bacon", [], 10);
    cart().applyTierDeltas(() => 0);
    expect(cart().items[0]?.price).toBe(10);
  });

  it("splits off the discounted part of a line", () => {
    cart().addItem(cafe);
    cart().updateQuantity("cafe", 5);
    cart().setLineDiscount("cafe", { type: "percent", value: 50 }, 2);
    expect(cart().items.map((line) => [line.cartId, line.quantity, line.lineDiscount?.value])).toEqual([
      ["cafe", 3, undefined],
      ["cafe-part", 2, 50],
    ]);
    cart().setLineDiscount("cafe-part", null);
    expect(store.cartTotals().total).toBe(10);
  });

  it("puts five coffees on offer right to two", () => {
    cart().addItem(cafe);
    cart().updateQuantity("cafe", 5);
    cart().setLineDiscount("cafe", { type: "free", value: 0 });
    cart().setLineDiscount("cafe", { type: "free", value: 0 }, 2);
    expect(cart().items.map((line) => [line.quantity, line.lineDiscount?.type])).toEqual([
      [3, undefined],
      [2, "free"],
    ]);
  });

  it("gives the better of a dish's discount and its formula, whichever comes last", async () => {
    await offerLunch();
    cart().addItem(burger());
    cart().setLineDiscount("burger", { type: "percent", value: 10 });
    const { total } = store.cartTotals();
    cart().addItem(cafe);
    expect(store.cartTotals()).toMatchObject({ total: 8, isFormulaBetter: true });
    cart().removeItem("cafe");
    expect(store.cartTotals().total).toBe(total);
    cart().addItem(cafe);
    cart().setLineDiscount("burger", { type: "percent", value: 50 });
    expect(store.cartTotals().total).toBe(7);
    cart().setLineDiscount("burger", { type: "percent", value: 20 });
    expect(store.cartTotals().total).toBe(8);
  });

  it("keeps courses between 1 and 9 and drops them with a hold; quantity 0 removes", () => {
    cart().addItem(cafe);

    const course = (value: number) => {
      cart().setItemCourse("cafe", value);
      return cart().items[0]?.courseNumber;
    };

    expect([course(0), course(10), course(9)]).toEqual([null, null, 9]);
    cart().setItemHold("cafe", true);
    expect(cart().items[0]).toMatchObject({ isHeld: true, courseNumber: null });
    cart().updateQuantity("cafe", 0);
    expect(cart().items).toEqual([]);
  });
});

describe("customer and loyalty", () => {
  const customer = (id: string, customerGroupId: string | null) => ({ id, name: id, customerGroupId });

  it("takes a group away with the customer it came with, and leaves one chosen by hand", () => {
    cart().setCustomer(customer("ana", "police"));
    cart().setCustomerGroup({ ...police, source: "customer" });
    cart().setCustomer(customer("bob", "police"));
    expect(cart().customerGroup?.id).toBe("police");
    cart().setCustomer(customer("eve", "unknown"));
    expect(cart().customerGroup).toBeNull();
    cart().setCustomerGroup({ ...police, source: "manual" });
    cart().setCustomer(null);
    expect(cart().customerGroup?.id).toBe("police");
  });

  it("spends no more points than the cart is worth", () => {
    cart().addItem(burger());
    cart().setLoyalty(points);
    expect(store.cartTotals().total).toBe(5);
    cart().setDiscount({ type: "amount", value: 8 });
    expect(cart().loyalty).toMatchObject({ points: 40, redemptionEuros: 2 });
    cart().removeItem("burger");
    expect(cart().loyalty).toBeNull();
  });

  it("asks the next guest for no tip of one who took nothing in the end", () => {
    cart().addItem(cafe);
    cart().setTip(5);
    cart().removeItem("cafe");
    expect(store.cartTotals().total).toBe(0);
    cart().addItem(burger());
    expect(store.cartTotals().total).toBe(10);
  });

  it("keeps the tip of an order whose only dish is exchanged", () => {
    cart().addItem(cafe);
    cart().setEditedOrder({ id: "order", takenAt: "2026-03-02T11:00:00Z", unresolvedLines: [] });
    cart().setTip(5);
    cart().removeItem("cafe");
    cart().addItem(burger());
    expect(store.cartTotals().total).toBe(15);
  });
});

describe("a restart", () => {
  it("brings the cart back, without what belongs to one visit", async () => {
    cart().addItem(burger());
    cart().setKitchenNote("vite");
    cart().setTip(-5);
    cart().setTip(1);
    cart().setLoyalty(points);
    cart().setCustomerGroup({ ...police, source: "manual" });
    cart().setGuestName("Ana");
    cart().setCreditNote({ code: "A", available: 5 });
    const { items } = cart();
    await start();
    expect(cart()).toMatchObject({
      items,
      kitchenNote: "vite",
      tip: 1,
      loyalty: points,
      customerGroup: { id: "police" },
      guestName: "",
      creditNote: null,
    });
  });

  it("asks the guests who have not paid yet for no more than before", async () => {
    cart().addItem(burger());
    cart().setCreditNote({ code: "A", available: 5 });
    cart().setSplit({ payments: [{ method: "CASH", amount: 2, group: 1 }], legs: [], selection: {} });
    await start();
    expect(cart()).toMatchObject({ creditNote: { code: "A", available: 5 }, split: { payments: [{ amount: 2 }] } });
    cart().setSplit(null);
    await start();
    expect(cart()).toMatchObject({ creditNote: null, split: null });
  });

  it("starts from what can still be read", async () => {
    const line = { cartId: "a", menuItemId: "a", name: "A", price: 1, quantity: 1, image: null } as CartLine;
    localStorage.setItem(
      "caisse_cart_draft",
      JSON.stringify({ items: [line, line, { cartId: "b" }, null], tip: "x", loyalty: { points: 3 }, customer: 4 }),
    );
    await start();
    expect(cart()).toMatchObject({ items: [line, { name: "A" }], tip: 0, loyalty: null, customer: null });
    expect(cart().items[1]?.cartId).not.toBe("a");

    const complaint = vi.spyOn(console, "error").mockImplementation(() => undefined);
    localStorage.setItem("caisse_cart_draft", "{");
    localStorage.setItem("caisse_cart", JSON.stringify([line]));
    await start();
    expect(names()).toEqual(["1 A"]);
    expect(complaint).toHaveBeenCalledWith(expect.stringContaining("[CartStore]"), expect.anything());
    complaint.mockRestore();
  });

  it("moves to a window that opens beside this one, and stays each window's own over a reload", async () => {
    cart().addItem(cafe);
    const draft = localStorage.getItem("caisse_cart_draft");
    const taken = (newValue: string | null) =>
      globalThis.dispatchEvent(new StorageEvent("storage", { key: "caisse_cart_taken_at", newValue: `9 ${newValue}` }));

    taken("another cart");
    expect(names()).toEqual(["1 Café"]);
    taken(draft);
    expect([names(), localStorage.getItem("caisse_cart_draft")]).toEqual([[], draft]);

    cart().addItem(burger());
    globalThis.dispatchEvent(new Event("pagehide"));
    localStorage.setItem("caisse_cart_draft", draft ?? "");
    await start();
    expect(names()).toEqual(["1 Burger"]);
  });

  it("is one window's alone when the browser brings two of them back at once", async () => {
    cart().addItem(cafe);
    const draft = localStorage.getItem("caisse_cart_draft");
    const takenElsewhere = (turn: string) =>
      globalThis.dispatchEvent(
        new StorageEvent("storage", { key: "caisse_cart_taken_at", newValue: `${turn} ${draft}` }),
      );

    await start();
    takenElsewhere("0-earlier");
    expect(names()).toEqual(["1 Café"]);
    takenElsewhere("9-later");
    expect(names()).toEqual([]);
  });

  it("finds the cart for which guests have paid, whatever another window sells meanwhile", async () => {
    cart().addItem(burger());
    cart().setSplit({ payments: [{ method: "CASH", amount: 2, group: 1 }], legs: [], selection: {} });
    const paid = localStorage.getItem("caisse_cart_draft");
    globalThis.dispatchEvent(new StorageEvent("storage", { key: "caisse_cart_taken_at", newValue: `9 ${paid}` }));

    cart().addItem(cafe);
    expect(localStorage.getItem("caisse_cart_draft")).toBe(paid);
    cart().clear();
    await start();
    expect(cart()).toMatchObject({ items: [{ menuItemId: "burger" }], split: { payments: [{ amount: 2 }] } });

    // Its own window ends it.
    cart().removeSold(cart());
    await start();
    expect(cart()).toMatchObject({ items: [], split: null });
  });

  it("keeps selling when the device cannot write", () => {
    const complaint = vi.spyOn(console, "error").mockImplementation(() => undefined);
    vi.stubGlobal("localStorage", {
      setItem: () => {
        throw new Error("full");
      },
    });
    cart().addItem(cafe);
    expect(names()).toEqual(["1 Café"]);
    expect(complaint).toHaveBeenCalledWith(expect.stringContaining("[CartStore]"));
    vi.unstubAllGlobals();
    complaint.mockRestore();
  });
});

it("shows the customer one message for a burst of taps, and empties the screen at once", () => {
  cart().addItem(cafe);
  cart().addItem(cafe);
  cart().addItem(burger());
  expect(shown).not.toHaveBeenCalled();
  vi.advanceTimersByTime(150);
  expect(shown).toHaveBeenCalledTimes(1);
  expect(shown.mock.calls[0]?.[0]).toMatchObject({
    total: 14,
    subtotal: 14,
    prompt: null,
    mode: "display",
    items: [{ quantity: 2 }, { quantity: 1 }],
  });
  cart().addItem(cafe);
  cart().clear();
  vi.advanceTimersByTime(1000);
  expect(shown).toHaveBeenCalledTimes(2);
  expect(shown.mock.calls[1]?.[0]).toEqual({ items: [], total: 0, mode: "display" });
  expect(localStorage.getItem("caisse_cart_draft")).toBeNull();
});

describe("what comes in while a sale is being paid", () => {
  it("is the next order", () => {
    cart().addItem(cafe);
    cart().addItem(burger());
    cart().setCustomer({ id: "ana", name: "Ana" });
    cart().setLoyalty(points);
    cart().setTip(2);
    const sold = cart();
    cart().addItem(cafe);
    cart().addItem({ menuItemId: "the", name: "Thé", price: 3 });
    cart().setLineDiscount("burger", { type: "free", value: 0 });
    cart().setKitchenNote("sans sucre");
    cart().removeSold(sold);
    expect(names()).toEqual(["1 Café", "1 Thé"]);
    expect(cart()).toMatchObject({ kitchenNote: "sans sucre", customer: null, loyalty: null, tip: 0 });
    expect(JSON.parse(localStorage.getItem("caisse_cart") ?? "")).toHaveLength(2);
  });

  it("is nothing more often than not: the cart is then as good as cleared", () => {
    cart().addItem(cafe);
    cart().updateQuantity("cafe", 4);
    const sold = cart();
    cart().setLineDiscount("cafe", { type: "free", value: 0 }, 1);
    cart().removeSold(sold);
    expect(cart().items).toEqual([]);
    expect(localStorage.getItem("caisse_cart_draft")).toBeNull();
    expect(shown).toHaveBeenLastCalledWith({ items: [], total: 0, mode: "display" });
  });

  it("costs already what it will once that sale is booked, and leaves its dishes alone", async () => {
    await offerLunch();
    const { checkoutStore } = await import("../checkout/checkoutStore");
    const { currentAmounts } = await import("../checkout/checkoutAmounts");
    const { servedCart } = await import("./serving");
    const due = () => currentAmounts().restToPay;
    cart().addItem(burger());
    cart().setTip(1);
    checkoutStore.setState({ isProcessing: true });
    const sold = cart();
    cart().updateQuantity("burger", 2);
    cart().removeItem("burger");
    expect([names(), due()]).toEqual([["1 Burger"], 11]);

    // Together with the burger that is being paid, this coffee would be a lunch.
    cart().addItem(cafe);
    expect(due()).toBe(2);
    cart().addItem(burger());
    expect(due()).toBe(8);
    cart().addItem(burger());
    const next = servedCart(cart()).items;
    expect([next.map(({ quantity }) => quantity), due()]).toEqual([[1, 2], 18]);
    cart().removeSold(sold);
    expect([cart().items, due()]).toEqual([next, 18]);
    checkoutStore.setState({ isProcessing: false });
  });
});

it("leaves nothing to the next member who signs in", async () => {
  const { switchRestaurantSession } = await import("@/core/session/restaurantSession");
  cart().addItem(cafe);
  switchRestaurantSession("resto-1", null);
  expect(cart().items).toEqual([]);
});
