import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { ConnectionStore } from "@/core/connection/connectionStore";
import type { Product } from "@/core/menu/menu";
import { notifStore } from "@/core/notify/notifStore";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd, PASSWORD } from "@/core/testing/backEnd";
import { scannedKeys } from "@/core/testing/scannedKeys";
import { BLANK_FORMULA } from "@/pricing/blankFormula";
import { zonedDayTime } from "@/pricing/formulas";
import { formulasStore } from "@/pricing/formulasStore";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { serviceModeStore } from "@/register/serviceModeStore";
import { kinds, type MenuRecord, type OfferRecord, type ProductRecord } from "../../../server/model";
import { categoryRecord, productRecord } from "../../../server/testing/menuRecords";
import { lookupBarcodeProduct } from "../barcode/lookupBarcodeProduct";
import { CartStore, cartTotals, useCartTotals } from "../cart/CartStore";
import { LineNoteEditor } from "../cart/lines/LineNoteEditor";
import { checkoutStore } from "../checkout/checkoutStore";
import { OfferBanner } from "../page/OfferBanner";
import { useScannedProducts } from "../page/useScannedProducts";
import { sellableProduct, withTiersInPrice } from "./cartPrices";
import { catalogStore } from "./catalogStore";
import { ProductTile } from "./panel/ProductTile";
import { useRegisterCatalog } from "./useRegisterCatalog";

const RESTAURANT = "resto-1";
const createdAt = "2026-01-01T00:00:00.000Z";
let backEnd: BackEnd;
/** Answers for some requests, held back until the test lets them go. */
let hold: ((url: string) => Promise<void> | undefined) | undefined;
let serverBehindMs = 0;

const records = () => kinds(backEnd.context.store);
const addProduct = (id: string, price: number, changes: Partial<ProductRecord> = {}) =>
  records().products.put(RESTAURANT, productRecord(id, price, changes));
const lunch: MenuRecord = {
  id: "midi",
  name: "Midi",
  description: null,
  image: null,
  position: 0,
  active: true,
  scheduleEnabled: true,
  scheduleFrom: "00:00",
  scheduleTo: "00:00",
  scheduleDays: [],
  categoryIds: ["plats"],
  overrides: [{ id: "o", productId: "burger", priceOverride: 9, isVisible: true }],
  createdAt,
  updatedAt: createdAt,
};

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("onSend", async (request, reply) => {
        void reply.header("date", new Date(Date.now() - serverBehindMs).toUTCString());
        await hold?.(request.url);
      });
    },
  });
  backEnd.addMember(RESTAURANT, "ana@example.com");

  for (const id of ["plats", "boissons"]) {
    records().categories.put(RESTAURANT, categoryRecord(id, { order: id === "plats" ? 0 : 1 }));
  }

  addProduct("burger", 12, { takeawayPrice: 10 });
  addProduct("cola", 3, {
    categoryId: "boissons",
    takeawayPrice: 2.5,
    barcode: "3017620422003",
    tieredPricing: [{ minQty: 3, price: 2 }],
  });
  const { token, user } = await loginWithPassword("", "ana@example.com", PASSWORD);
  authStore.getState().setAuth(token, user, "");
});
afterAll(() => backEnd.dispose());
afterEach(cleanup);
beforeEach(async () => {
  hold = undefined;
  records().menus.remove(RESTAURANT, lunch.id);
  serviceModeStore.getState().setMode("DINE_IN");
  CartStore.getState().clear();
  await catalogStore.getState().loadMenu();
});

const product = (id: string) => catalogStore.getState().menuItemById.get(id) as Product;

const add = (id: string) => {
  const { name, price, effectivePrice } = sellableProduct(product(id));
  CartStore.getState().addItem({ menuItemId: id, name, price: effectivePrice ?? price });
};

it("sells a scanned product at the price of its tile", async () => {
  serviceModeStore.getState().setMode("TAKEAWAY");
  const id = (await lookupBarcodeProduct("3017620422003")) ?? "";
  const { result } = renderHook(useRegisterCatalog);
  await waitFor(() => expect(result.current.pricedVisibleCategories).toHaveLength(2));
  const tile = result.current.pricedVisibleCategories[1]?.items[0];
  expect(tile?.effectivePrice).toBe(2.5);
  expect(sellableProduct(product(id))).toEqual(tile);
  expect(await lookupBarcodeProduct("000000")).toBeNull();
});

it("sells what is scanned without the server too, also while the search or a line's note has the cursor", async () => {
  const sold = vi.fn();
  renderHook(() => useScannedProducts(({ id }) => sold(id), false));
  const search = document.body.appendChild(document.createElement("input"));
  search.dataset.scans = "";
  backEnd.faults.dropAnswer = () => true;
  render(<LineNoteEditor note="" onChange={vi.fn()} onClose={vi.fn()} />);
  for (const target of [document.body, search, screen.getByLabelText("Ajouter une note")])
    for (const event of scannedKeys("3017620422003")) fireEvent(target, event);
  await waitFor(() => expect(sold.mock.calls).toEqual([["cola"], ["cola"], ["cola"]]));
  backEnd.faults.dropAnswer = () => false;
  search.remove();
});

it("keeps the cart's prices in step with the service mode and the quantity, whatever screen is open", () => {
  add("cola");
  add("burger");
  CartStore.getState().updateQuantity("cola", 3);
  const prices = () => CartStore.getState().items.map((line) => line.price);
  expect(prices()).toEqual([2, 12]);
  serviceModeStore.getState().setMode("TAKEAWAY");
  expect(prices()).toEqual([2.5, 10]);
  serviceModeStore.getState().setMode("DINE_IN");
  expect(prices()).toEqual([2, 12]);
  add("cola");
  expect(CartStore.getState().items[0]).toMatchObject({ quantity: 4, price: 2 });
  CartStore.getState().updateQuantity("cola", 2);
  expect(cartTotals().total).toBe(18);
});

it("does not take a quantity's price off twice when an order is opened again", () => {
  const line = { cartId: "l", menuItemId: "cola", name: "Cola", price: 2, quantity: 3, image: null };
  CartStore.getState().setItems(withTiersInPrice([line]));
  expect(CartStore.getState().items[0]?.price).toBe(2);
  CartStore.getState().updateQuantity("l", 1);
  expect(CartStore.getState().items[0]?.price).toBe(3);
});

it("shows the menu in force as soon as the back end tells of it, and searches all of it", async () => {
  const { result } = renderHook(useRegisterCatalog);
  await waitFor(() => expect(result.current.isLoading).toBe(false));
  act(() => result.current.setActiveCatId("boissons"));
  expect(result.current.displayedItems.map(({ id }) => id)).toEqual(["cola"]);
  records().menus.put(RESTAURANT, lunch);
  act(() => ConnectionStore.getState().bumpMenuRefresh());
  await waitFor(() => expect(result.current.visibleCategories.map(({ id }) => id)).toEqual(["plats"]));
  // The category that was open is gone: the first one takes its place.
  expect(result.current.displayedItems.map(({ id, effectivePrice }) => [id, effectivePrice])).toEqual([["burger", 9]]);
  act(() => result.current.setSearch(" COLA "));
  expect(result.current.hasCatalogResults).toBe(false);
  expect(result.current.emptyCatalogMessage).toBe('Aucun resultat pour " COLA "');
  expect(result.current.leftOutHint).toBe("À cette heure, la caisse ne vend que : Midi (00:00-00:00).");
  act(() => result.current.setSearch("homard"));
  await waitFor(() => expect(result.current.leftOutHint).toBeUndefined());

  // A scanned bottle is no unknown one.
  renderHook(() => useScannedProducts(vi.fn(), false));
  notifStore.setState({ notifs: [] });
  for (const event of scannedKeys("3017620422003")) fireEvent(document.body, event);
  await waitFor(() => expect(notifStore.getState().notifs[0]?.message).toMatch(/^cola — À cette heure.*Midi/i));
});

it("keeps what is searched for while one customer orders, and shows the next one the categories", () => {
  const { result } = renderHook(useRegisterCatalog);
  const search = (word: string) => act(() => result.current.setSearch(word));
  const setPaying = (isProcessing: boolean) => act(() => checkoutStore.setState({ isProcessing }));
  search("bur");
  act(() => add("burger"));
  act(() => add("burger"));
  expect(result.current.search).toBe("bur");
  setPaying(true);
  expect(result.current.search).toBe("");

  // The next customer's word, while the sale before is booked.
  const sold = CartStore.getState();
  search("col");
  act(() => add("cola"));
  act(() => CartStore.getState().removeSold(sold));
  setPaying(false);
  expect(result.current.search).toBe("col");

  // Emptied on purpose, or moved to a table.
  act(() => CartStore.getState().clear());
  expect(result.current.search).toBe("");
});

it("goes by the restaurant's clock, as the back end does, wherever the till thinks it is", async () => {
  // Three hours around now in Auckland, where neither Europe nor a server's own clock is at that time.
  const hour = Number(zonedDayTime(new Date(), "Pacific/Auckland").time.slice(0, 2));
  const at = (offset: number) => `${String((hour + 24 + offset) % 24).padStart(2, "0")}:00`;
  records().menus.put(RESTAURANT, { ...lunch, scheduleFrom: at(-1), scheduleTo: at(2) });
  await catalogStore.getState().loadMenu();
  expect(sellableProduct(product("burger")).effectivePrice).toBeUndefined();
  businessStore.setState({ timeZone: "Pacific/Auckland" });
  catalogStore.getState().tick();
  expect(sellableProduct(product("burger")).effectivePrice).toBe(9);
  businessStore.setState({ timeZone: "Europe/Paris" });
});

it("puts a dish back on sale at its time, wherever it is on the screen, though the server says nothing new", async () => {
  const temporaryUnavailableUntil = new Date(Date.now() + 90_000).toISOString();
  addProduct("frites", 4, { stock: { quantity: null, isAvailable: false, temporaryUnavailableUntil } });
  const { loadMenu, tick } = catalogStore.getState();
  await loadMenu();

  const Tiles = () =>
    useRegisterCatalog().displayedItems.map((item) => (
      <ProductTile key={item.id} item={item} onAdd={() => undefined} compact />
    ));

  render(<Tiles />);
  const isOff = () => screen.getByRole<HTMLButtonElement>("button", { name: /^frites/i }).disabled;
  const states = [isOff()];
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 60_000 });

  for (const _minute of [1, 2]) {
    act(tick);
    states.push(isOff());
    vi.setSystemTime(Date.now() + 60_000);
  }

  await act(() => loadMenu({ silent: true }));
  expect([...states, isOff()]).toEqual([true, true, false, false]);
  vi.useRealTimers();
  records().products.remove(RESTAURANT, "frites");
  await loadMenu();
});

it("never lets a slow answer bring an older menu back", async () => {
  let letGo = () => {};
  const held = new Promise<void>((resolve) => (letGo = resolve));
  const onItsWay = vi.fn(() => held);
  hold = (url) => (url.startsWith("/api/menu/") ? onItsWay() : undefined);
  const slow = catalogStore.getState().loadMenu({ silent: true });
  await vi.waitFor(() => expect(onItsWay).toHaveBeenCalled());
  hold = undefined;
  addProduct("salade", 8);
  await catalogStore.getState().loadMenu({ silent: true });
  letGo();
  await slow;
  expect(product("salade")).toBeDefined();
  records().products.remove(RESTAURANT, "salade");
});

it("sells from the last menu while the server is away", async () => {
  await backEnd.stop();
  catalogStore.setState({ categories: [], menuItemById: new Map() });
  await catalogStore.getState().loadMenu();
  expect(catalogStore.getState()).toMatchObject({ isLoading: false, loadError: false });
  expect(product("burger").price).toBe(12);
  await backEnd.restart();
});

it("keeps the sales rules of the restaurant, and takes back a change that the server refused", async () => {
  const { load, update } = salesRulesStore.getState();
  await load();
  expect(await update({ discountRoles: "OWNER" })).toBe(true);
  expect(JSON.parse(localStorage.getItem("caisse_sales_rules") ?? "")).toMatchObject({
    discountRoles: "OWNER",
    mealVoucherDailyCap: 25,
  });
  const answers = [update({ mealVoucherDailyCap: -1 }), update({ changeCalculation: false })];
  expect(salesRulesStore.getState().rules).toMatchObject({ mealVoucherDailyCap: -1, changeCalculation: false });
  expect(await Promise.all(answers)).toEqual([false, true]);
  expect(salesRulesStore.getState().rules).toMatchObject({
    discountRoles: "OWNER",
    mealVoucherDailyCap: 25,
    changeCalculation: false,
  });
});

const offer = (id: string, hours: Partial<OfferRecord>) =>
  records().offers.put(RESTAURANT, {
    id,
    name: id,
    description: null,
    image: null,
    badgeText: null,
    discountType: "PERCENT",
    discountValue: 50,
    productIds: [],
    categoryIds: ["boissons"],
    startsAt: createdAt,
    endsAt: null,
    availableFrom: null,
    availableTo: null,
    availableDays: [],
    active: true,
    priority: 0,
    createdAt,
    ...hours,
  });

describe("when a minute begins, whenever the register was opened", () => {
  const BEFORE_MS = 20_000;
  let hours: { availableFrom: string; availableTo: string };

  beforeEach(() => {
    const now = new Date();
    now.setSeconds(40, 0);
    vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout", "setInterval", "clearInterval"], now });
    const next = zonedDayTime(new Date(now.getTime() + BEFORE_MS), businessStore.getState().timeZone).time;
    hours = { availableFrom: next, availableTo: "23:59" };
  });

  afterEach(() => {
    vi.useRealTimers();
    serverBehindMs = 0;
    formulasStore.setState({ formulas: [] });
    records().offers.remove(RESTAURANT, "Happy hour");
  });

  const expectWithinSeconds = async (shown: () => unknown, before: unknown, after: unknown) => {
    await catalogStore.getState().loadMenu({ silent: true });
    expect(shown()).toEqual(before);
    const opened = Date.now();
    vi.advanceTimersByTime(BEFORE_MS);
    await vi.waitFor(() => expect(shown()).toEqual(after));
    expect(Date.now() - opened).toBeLessThan(BEFORE_MS + 5000);
  };

  it("sells at the prices of its menus and offers", async () => {
    records().menus.put(RESTAURANT, { ...lunch, scheduleFrom: hours.availableFrom, scheduleTo: hours.availableTo });
    offer("Happy hour", hours);
    renderHook(useRegisterCatalog);
    const price = (id: string) => sellableProduct(product(id)).effectivePrice ?? product(id).price;
    await expectWithinSeconds(() => [price("burger"), price("cola")], [12, 3], [9, 1.5]);
  });

  it("asks for them once the server has them, where this device's clock is ahead", async () => {
    serverBehindMs = 10_000;
    const { loadMenu } = catalogStore.getState();
    await loadMenu({ silent: true });
    const load = vi.fn(async () => {});
    catalogStore.setState({ loadMenu: load });
    renderHook(useRegisterCatalog);
    load.mockClear();

    const loadsAfter = (ms: number) => {
      vi.advanceTimersByTime(ms);
      return load.mock.calls.length;
    };

    expect([loadsAfter(BEFORE_MS + 5000), loadsAfter(10_000), loadsAfter(45_000)]).toEqual([0, 1, 1]);
    catalogStore.setState({ loadMenu });
  });

  it.each([0, 30_000])("shows in the cart what a payment will ask for by its deals, %i ms ahead", async (ahead) => {
    serverBehindMs = ahead;
    await catalogStore.getState().loadMenu({ silent: true });
    const groups = [{ role: "COMPONENT" as const, name: "", quantity: 1, productIds: ["burger"], categoryIds: [] }];
    const deal = { ...BLANK_FORMULA, ...hours, id: "deal", name: "Midi", kind: "FIXED_PRICE" as const, price: 10 };

    formulasStore.setState({ formulas: [{ ...deal, groups }] });
    add("burger");
    renderHook(useRegisterCatalog);
    const { result } = renderHook(useCartTotals);
    await expectWithinSeconds(() => result.current.total, 12, 10);
  });
});

it("announces the offers that run now, with what they take off, and no other, also when the server is away", async () => {
  const { day } = zonedDayTime(new Date(), businessStore.getState().timeZone);
  offer("All day", {});
  offer("Today", { availableFrom: "00:00", availableTo: "23:59", availableDays: [day] });
  offer("Tomorrow", { availableDays: [(day + 1) % 7] });
  offer("After midnight", { availableFrom: "00:00", availableTo: "00:01" });
  await catalogStore.getState().loadMenu();
  backEnd.faults.dropAnswer = () => true;
  await catalogStore.getState().loadMenu({ silent: true });
  backEnd.faults.dropAnswer = () => false;
  render(<OfferBanner offers={catalogStore.getState().offers} />);
  expect(screen.getAllByRole("listitem").map(({ textContent }) => textContent)).toEqual(["-50% All day", "-50% Today"]);

  // The next person at the till may not see them, and would not hear of their end.
  hold = (url) =>
    url.endsWith("/offers") ? Promise.reject(Object.assign(new Error("Forbidden"), { statusCode: 403 })) : undefined;
  await catalogStore.getState().loadMenu({ silent: true });
  hold = undefined;
  expect(catalogStore.getState().offers).toEqual([]);
  for (const { id } of records().offers.list(RESTAURANT)) records().offers.remove(RESTAURANT, id);
});
