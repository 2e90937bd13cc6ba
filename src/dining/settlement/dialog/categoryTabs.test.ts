import { expect, it } from "vitest";
import type { MenuCategory } from "@/core/menu/menu";
import { buildCategoryPathIndex, categoryTabCounts, matchesCategoryFilter, OTHER_CATEGORY } from "./categoryTabs";

const category = (id: string, items: string[], children: MenuCategory[] = []) =>
  ({ id, name: id, items: items.map((item) => ({ id: item })), children }) as unknown as MenuCategory;
const paths = buildCategoryPathIndex([
  category(
    "boissons",
    ["eau"],
    [category("sodas", ["cola"]), category("vins", ["rouge"], [category("vieux", ["porto"])])],
  ),
  category("plats", ["curry", "cola"]),
]);
const line = (product: string, count: number, selected = 0) => ({ path: paths.get(product), count, selected });

it("counts what is to pay by category, in the order of the menu", () => {
  const lines = [line("curry", 2), line("cola", 1, 1), line("porto", 3), line("gone", 1), line("eau", 1)];
  const { tops, subs, active } = categoryTabCounts(lines, { top: "boissons", sub: "plats" });
  expect(tops).toEqual([
    { id: "boissons", name: "boissons", count: 5, selected: 1 },
    { id: "plats", name: "plats", count: 2, selected: 0 },
    { id: OTHER_CATEGORY, name: null, count: 1, selected: 0 },
  ]);
  expect(subs.map(({ id, count }) => [id, count])).toEqual([
    ["sodas", 1],
    ["vins", 3],
  ]);
  expect(active).toEqual({ top: "boissons", sub: null });
  // The last dishes of a category were paid.
  expect(categoryTabCounts([line("curry", 1)], { top: "boissons", sub: null }).active.top).toBeNull();
});

it("shows the dishes of the chosen tab", () => {
  const shown = (top: string | null, sub: string | null = null) =>
    ["curry", "cola", "porto", "gone"].filter((product) => matchesCategoryFilter(paths.get(product), { top, sub }));

  expect([shown(null), shown("boissons"), shown("boissons", "vins"), shown(OTHER_CATEGORY)]).toEqual([
    ["curry", "cola", "porto", "gone"],
    ["cola", "porto"],
    ["porto"],
    ["gone"],
  ]);
});
