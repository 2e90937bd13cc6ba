import { describe, expect, it } from "vitest";
import type { MenuCategory, Product } from "@/core/menu/menu";
import { testProduct } from "@/core/testing/testProduct";
import {
  activeMenuCategories,
  isMenuActiveNow,
  isProductInMenu,
  type Menu,
  menuCategoryIds,
  menuPriceOverrides,
  menusInForce,
} from "./menuSelection";
import { applyMenuPrice, tierPriceDelta } from "./productPrice";
import { isWithinSchedule } from "./schedule";

const product = (id: string, categoryId: string, changes: Partial<Product> = {}): Product =>
  testProduct(id, { categoryId, ...changes });
const category = (id: string, items: Product[], children: MenuCategory[] = []): MenuCategory => ({
  id,
  name: id,
  parentId: null,
  image: null,
  items,
  children,
});
const menu = (changes: Partial<Menu> = {}): Menu => ({
  id: "m",
  name: "Midi",
  active: true,
  scheduleEnabled: true,
  categoryLinks: [],
  productOverrides: [],
  ...changes,
});

const soda = product("cola", "sodas");
const tree = [
  category("boissons", [product("eau", "boissons")], [category("sodas", [soda])]),
  category("plats", [product("burger", "plats")]),
  category("vide", []),
];

describe("a weekly slot", () => {
  const at = (day: number, time: string) => new Date(`2026-03-0${day + 1}T${time}:00`); // 1 March 2026 is a Sunday.
  it.each<[string, string | null, string | null, number[], Date, boolean]>([
    ["in its hours", "12:00", "14:00", [], at(1, "12:00"), true],
    ["at its end", "12:00", "14:00", [], at(1, "14:00"), false],
    ["on another day", "12:00", "14:00", [2], at(1, "13:00"), false],
    ["overnight, in the evening", "22:00", "02:00", [5], at(5, "23:00"), true],
    ["overnight, in the small hours of the same day", "22:00", "02:00", [5], at(5, "01:00"), true],
    ["overnight, the day after", "22:00", "02:00", [5], at(6, "01:00"), false],
    ["all day, when it ends where it starts", "09:00", "09:00", [], at(1, "03:00"), true],
    ["without an end", "09:00", null, [], at(1, "03:00"), true],
    ["unreadable", "midi", "14:00", [], at(1, "20:00"), true],
  ])("%s", (_name, from, to, days, moment, expected) => {
    expect(isWithinSchedule(from, to, days, moment)).toBe(expected);
  });

  it("puts a menu in force, if it has one", () => {
    const now = at(1, "13:00");
    const lunch = menu({ scheduleFrom: "12:00", scheduleTo: "14:00" });
    const always = menu({ scheduleEnabled: false });
    expect(menusInForce([lunch, always, menu({ active: false })], now)).toEqual([lunch]);
    expect(isMenuActiveNow(always, now)).toBe(true);
  });

  it("is the restaurant's hour where a zone is given", () => {
    const noonInParis = new Date("2026-03-02T11:30:00Z");
    expect([
      isWithinSchedule("12:00", "14:00", [1], noonInParis, "Europe/Paris"),
      isWithinSchedule("12:00", "14:00", [1], noonInParis, "Asia/Tokyo"),
    ]).toEqual([true, false]);
  });
});

it("lets the later menu set the price, and hidden or unreadable entries none", () => {
  const entries = (...productOverrides: Menu["productOverrides"]) => menu({ productOverrides });
  const prices = menuPriceOverrides([
    entries(
      { productId: "a", priceOverride: 5 },
      { productId: "b", priceOverride: "7.50" },
      { productId: "c", priceOverride: 4, isVisible: false },
    ),
    null,
    entries(
      { productId: "a", priceOverride: 6 },
      { productId: "d", priceOverride: "" },
      { productId: "e", priceOverride: -1 },
    ),
  ]);

  expect(Object.fromEntries(prices)).toEqual({ a: 6, b: 7.5 });
});

describe("what the register shows while menus are in force", () => {
  const shown = (...menus: Menu[]) =>
    activeMenuCategories(tree, menus).map(({ name, items }) => `${name}: ${items.map(({ id }) => id).join(" ")}`);

  it.each<[string, Menu[], string[]]>([
    ["everything without one", [], ["boissons: eau", "plats: burger", "vide: "]],
    ["its categories", [menu({ categoryLinks: [{ categoryId: "plats" }] })], ["plats: burger"]],
    [
      "its own products first, unless their category is there",
      [
        menu({
          categoryLinks: [{ categoryId: "plats" }],
          productOverrides: [{ productId: "cola" }, { productId: "burger" }],
        }),
      ],
      ["Midi: cola", "plats: burger"],
    ],
    [
      "no sub-category by itself, but its products",
      [menu({ categoryLinks: [{ categoryId: "sodas" }], productOverrides: [{ productId: "cola" }] })],
      ["Midi: cola"],
    ],
    [
      "everything, when it brings nothing",
      [
        menu(),
        menu({
          categoryLinks: [{ categoryId: "gone" }, { categoryId: "vide" }],
          productOverrides: [{ productId: "gone" }],
        }),
      ],
      ["boissons: eau", "plats: burger", "vide: "],
    ],
    [
      "only what another one brings",
      [menu(), menu({ name: "Soir", productOverrides: [{ productId: "burger" }] })],
      ["Soir: burger"],
    ],
    [
      "two menus under one name",
      [
        menu({ productOverrides: [{ productId: "eau" }] }),
        menu({ productOverrides: [{ productId: "burger" }, { productId: "eau" }] }),
      ],
      ["Menus: eau burger"],
    ],
  ])("%s", (_name, menus, categories) => {
    expect(shown(...menus)).toEqual(categories);
  });

  it("covers linked categories with all that is below them", () => {
    const drinks = menu({ categoryLinks: [{ categoryId: "boissons" }, { categoryId: "ailleurs" }] });
    expect([...menuCategoryIds(drinks, tree)]).toEqual(["boissons", "sodas", "ailleurs"]);
    expect(
      [
        soda,
        { id: "x", categoryId: "plats", categoryLinks: [{ categoryId: "sodas" }] },
        product("burger", "plats"),
      ].map((item) => isProductInMenu(item, drinks, tree)),
    ).toEqual([true, true, false]);
  });
});

describe("the price of the moment", () => {
  const takeaway = product("p", "c", {
    takeawayPrice: 8,
    tieredPricing: [
      { minQty: 3, price: 9 },
      { minQty: 6, price: 7.5 },
    ],
  });

  it.each<[string, Product, "DINE_IN" | "TAKEAWAY" | "DELIVERY", number | null, number, number]>([
    ["its own", takeaway, "DINE_IN", null, 10, -1],
    ["takeaway, which has no tiers", takeaway, "TAKEAWAY", null, 8, 0],
    ["delivery costs as much as here", takeaway, "DELIVERY", null, 10, -1],
    ["a menu's above all", takeaway, "TAKEAWAY", 6, 6, 0],
    [
      "an offer, also to take away",
      { ...takeaway, price: 9, originalPrice: 12, effectivePrice: 9 },
      "TAKEAWAY",
      null,
      9,
      0,
    ],
    ["that offer, here", { ...takeaway, price: 9, originalPrice: 12, effectivePrice: 9 }, "DINE_IN", null, 9, 0],
    ["given away by a menu", takeaway, "DINE_IN", 0, 0, 0],
  ])("%s", (_name, item, mode, override, price, deltaForThree) => {
    const priced = applyMenuPrice(item, mode, override);
    expect(priced.effectivePrice ?? priced.price).toBe(price);
    expect(tierPriceDelta(item, mode, override, 3)).toBe(deltaForThree);
  });

  it("goes by the highest tier reached", () => {
    expect([2, 3, 5, 6, 60].map((quantity) => tierPriceDelta(takeaway, "DINE_IN", null, quantity))).toEqual([
      0, -1, -1, -2.5, -2.5,
    ]);
  });
});
