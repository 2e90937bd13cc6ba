import { cleanup, fireEvent, render, renderHook, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, it, vi } from "vitest";
import type { MenuCategory, Product } from "@/core/menu/menu";
import { testProduct } from "@/core/testing/testProduct";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { usePhotoTiles } from "../usePhotoTiles";
import { CatalogPanel, type CatalogPanelProps } from "./CatalogPanel";
import { TileArea } from "./TileArea";
import { useAreaSize } from "./useAreaSize";

afterEach(cleanup);

const product = (name: string, changes: Partial<Product> = {}): Product => testProduct(name, { price: 5, ...changes });
const category = (id: string, items: Product[], children?: MenuCategory[]): MenuCategory => ({
  id,
  name: id,
  parentId: null,
  image: null,
  items,
  ...(children ? { children } : {}),
});

function open(changes: Partial<CatalogPanelProps> = {}) {
  const props = {
    search: "",
    onSearchChange: vi.fn(),
    categories: [
      category("Boissons", [], [category("Jus", [product("Orange"), product("Pomme")]), category("Vide", [])]),
      category("Plats", []),
    ],
    activeCategoryId: "Boissons",
    onSelectCategory: vi.fn(),
    onSelectSubCategory: vi.fn<(id: string | null) => void>(),
    isLoading: false,
    hasResults: true,
    showImages: true,
    emptyMessage: "Rien",
    displayedItems: [
      product("Cola"),
      product("Bière", { stock: { quantity: 0, isAvailable: true, temporaryUnavailableUntil: null } }),
    ],
    onAddItem: vi.fn(),
    onShowItemInfo: vi.fn(),
    ...changes,
  } satisfies CatalogPanelProps;
  const view = render(<CatalogPanel {...props} />);

  return {
    props,
    view,
    user: userEvent.setup(),
    button: (name: string | RegExp) => screen.getByRole<HTMLButtonElement>("button", { name }),
  };
}

it("sells what is in stock, and tells of everything", async () => {
  const { props, user, button } = open();
  await user.click(button(/^Cola/));
  await user.click(button(/^Bière/));
  expect(props.onAddItem).toHaveBeenCalledExactlyOnceWith(props.displayedItems[0]);
  expect(screen.getByText("Rupture")).toBeDefined();
  await user.click(button("Informations sur Bière"));
  expect(props.onShowItemInfo).toHaveBeenCalledExactlyOnceWith(props.displayedItems[1]);
  expect(props.onAddItem).toHaveBeenCalledTimes(1);
});

it.each([
  ["is not known yet", [], true],
  [
    "has none",
    [category("Plats", [product("Curry")]), category("Boissons", [], [category("Jus", [product("Kiwi")])])],
    false,
  ],
  [
    "has one anywhere",
    [
      category("Plats", [product("Curry")]),
      category("Boissons", [], [category("Jus", [product("Kiwi", { image: "kiwi.jpg" })])]),
    ],
    true,
  ],
])("leaves room for pictures, or not, in all categories alike: the menu %s", (_, menu, hasRoom) => {
  expect(renderHook(() => usePhotoTiles(menu)).result.current).toBe(hasRoom);
});

it("marks the tile that a finger touches, unless the finger scrolls", async () => {
  const tile = open().button(/^Cola/);
  fireEvent.pointerDown(tile);
  expect(tile.dataset.pressed).toBe("");
  fireEvent.pointerCancel(tile);
  expect(tile.dataset.pressed).toBeUndefined();
  fireEvent.pointerDown(tile);
  await waitFor(() => expect(tile.dataset.pressed).toBeUndefined());
});

it("offers the sub-categories that hold something, and puts the tabs away for a search", async () => {
  const { props, view, user, button } = open();
  expect(button(/^Boissons/).textContent).toBe("Boissons1");
  await user.click(button(/^Jus/));
  await user.click(button("Tous"));
  expect(vi.mocked(props.onSelectSubCategory).mock.calls).toEqual([["Jus"], [null]]);
  expect(screen.queryByRole("button", { name: /^Vide/ })).toBeNull();
  view.rerender(<CatalogPanel {...props} search=" co" />);
  expect(screen.queryByRole("button", { name: /^Boissons/ })).toBeNull();
  await user.click(button("Effacer la recherche"));
  expect(props.onSearchChange).toHaveBeenCalledWith("");
});

it("does not draw its tiles again when only the screen around it changes", () => {
  const item = product("Cola");
  const read = vi.fn(() => "Cola");
  Object.defineProperty(item, "name", { get: read });
  const { props, view } = open({ displayedItems: [item] });
  const draws = read.mock.calls.length;
  expect(draws).toBeGreaterThan(0);
  // As after a tap: every callback is a new one.
  view.rerender(<CatalogPanel {...props} onAddItem={vi.fn()} onShowItemInfo={vi.fn()} />);
  expect(read).toHaveBeenCalledTimes(draws);
});

it("leaves the tabs of the next category their room at once, for a second thumb touches a dish before the next frame", () => {
  const Tabs = ({ category }: { category: string }) => {
    const [ref, size] = useAreaSize(category);
    return <nav ref={ref}>{size?.height}</nav>;
  };

  const { rerender } = render(<Tabs category="Desserts" />);
  const tabs = screen.getByRole("navigation");
  vi.spyOn(tabs, "clientHeight", "get").mockReturnValue(44);
  rerender(<Tabs category="Entrées" />);
  expect(tabs.textContent).toBe("44");
});

it("shows a category from its top, also one that was left scrolled down", () => {
  const area = (place: string, items: Product[]) => (
    <TileArea
      {...{ place, items, width: 900, height: 350, isSearch: false, extraTiles: null, extraTileCount: 0, sections: [] }}
      showImages
      onAdd={vi.fn()}
    />
  );
  const wines = area(
    "Vins",
    Array.from({ length: 200 }, (_, index) => product(`Vin ${index}.`)),
  );
  const first = () => screen.queryByRole("button", { name: /^Vin 0/ });
  const view = render(wines);
  const scroller = first()!.closest(".overflow-y-auto")!;
  scroller.scrollTop = 1500;
  fireEvent.scroll(scroller);
  expect(first()).toBeNull();
  view.rerender(area("Thés", [product("Assam")]));
  view.rerender(wines);
  expect(first()).not.toBeNull();
});

it("goes back to the top of the open category when it is asked for once more", async () => {
  const { user, button } = open();
  const scroller = button(/^Cola/).closest(".overflow-y-auto")!;
  scroller.scrollTop = 400;
  fireEvent.scroll(scroller);
  await user.click(button(/^Boissons/));
  expect(scroller.scrollTop).toBe(0);
});

it("says why there is nothing to sell, and offers to try again", async () => {
  const nothing = { categories: [], displayedItems: [], hasResults: false };
  const onRetry = vi.fn();
  const { user, button } = open({ ...nothing, loadError: true, onRetry });
  await user.click(button("Reessayer"));
  expect(onRetry).toHaveBeenCalledOnce();
  cleanup();
  open(nothing);
  expect(screen.getByText("Rien")).toBeDefined();
});

it("shows on its tiles what the till was set up to show", () => {
  const item = product("Cola", {
    allergens: ["gluten"],
    optionGroups: [{ id: "g", name: "G", type: "SINGLE", minSelect: 0, maxSelect: null, freeCount: 0, items: [] }],
  });

  open({ displayedItems: [item] });
  expect(screen.getByText("Options")).toBeDefined();
  cleanup();
  deviceSettingsStore.getState().setDisplayOption("optionsLabel", false);
  deviceSettingsStore.getState().setDisplayOption("productInfoButton", false);
  open({ displayedItems: [item] });
  expect(screen.queryByText("Options")).toBeNull();
  expect(screen.queryByRole("button", { name: /^Informations/ })).toBeNull();
});
