/*
 * Checks the rules of stock on plain values, with neither page nor back end: which alerts arise
 * and in what order, how rows are counted, filtered, sorted and grouped, and how badges and
 * movements are worded. Small builders supply a valid default, so a case names only what matters
 * to it.
 */
import { describe, expect, it } from "vitest";
import { formatMovementDelta } from "@/back_office/shared/stock/movementText";
import { getStockBadge } from "@/back_office/shared/stock/StockBadge";
import { countOpenAlerts, deriveStockAlerts, missingCount } from "./alerts/stockAlerts";
import {
  filterStockRows,
  groupRowsByCategory,
  sortStockItems,
  sortStockProducts,
  type StockOverviewRow,
  summarizeStock,
} from "./stockRows";

/**
 * Counted, on sale and with a threshold of 5 unless told otherwise. The one-letter names let
 * `names` write an order as a single word, such as "cbad".
 */
const row = (name: string, quantity: number | null, more: Partial<StockOverviewRow> = {}): StockOverviewRow => ({
  entityType: "product",
  id: name,
  name,
  categoryName: "",
  quantity,
  isAvailable: true,
  temporaryUnavailableUntil: null,
  lowStockThreshold: 5,
  lastRestockedAt: null,
  ...more,
});
const names = (rows: readonly StockOverviewRow[]) => rows.map(({ name }) => name).join("");

describe("alerts", () => {
  const source = (quantity: number | null, more = {}) => ({
    id: "a",
    name: "A",
    quantity,
    lowStockThreshold: 5,
    ...more,
  });

  // Expected are kind, detail and missing amount. With the threshold at 5, the low and out alerts
  // here fill up to 10 (3 left lacks 7, -2 lacks 12), while advice to reorder fills up to 5 (0
  // lacks 5, -2 lacks 7) unless the product names its own amount, as 12 does.
  it.each([
    ["low", source(3), [["low", "3 restants (seuil 5)", 7]]],
    ["the last one", source(1), [["low", "1 restant (seuil 5)", 9]]],
    [
      "out, to reorder",
      source(0, { autoReorder: true }),
      [
        ["out", "En rupture", 10],
        ["reorder", "Fournisseur : non renseigne", 5],
      ],
    ],
    [
      "oversold",
      source(-2, { autoReorder: true, supplierName: "B" }),
      [
        ["out", "En rupture", 12],
        ["reorder", "Fournisseur : B", 7],
      ],
    ],
    [
      "an amount to reorder",
      source(5, { autoReorder: true, reorderQuantity: 12 }),
      [
        ["low", "5 restants (seuil 5)", 5],
        ["reorder", "Fournisseur : non renseigne", 12],
      ],
    ],
    ["an option without a threshold", source(1, { lowStockThreshold: 0 }), []],
    ["not counted", source(null), []],
  ])("%s", (_what, product, expected) => {
    expect(deriveStockAlerts([product], []).map((alert) => [alert.kind, alert.detail, missingCount(alert)])).toEqual(
      expected,
    );
  });

  it("stand in the order of their urgency, and advice is not counted", () => {
    const alerts = deriveStockAlerts(
      [source(2, { name: "Z", autoReorder: true }), source(0, { name: "B" })],
      [source(0, { name: "a" })],
    );

    // Products and options are mixed: urgency decides first, then the name without regard to case,
    // which puts the option "a" before the product "B".
    expect(alerts.map(({ kind, name }) => `${kind} ${name}`)).toEqual(["out a", "out B", "low Z", "reorder Z"]);
    // Four alerts, but the reorder of Z only advises and is left out, which makes three.
    expect(countOpenAlerts(alerts)).toBe(3);
  });
});

it("counts, filters and sorts what is left", () => {
  // One row for each case: uncounted, exactly at the threshold, oversold, and just above the
  // threshold.
  const rows = [row("d", null), row("b", 5, { categoryName: "Vins" }), row("c", -1), row("a", 6)];
  expect(summarizeStock(rows)).toEqual({ total: 4, tracked: 3, out: 1, low: 1, unlimited: 1 });
  // "VIN" is found through the category of "b". "a " finds nothing, since the trailing space is
  // part of the search.
  expect([
    names(filterStockRows(rows, "", "low")),
    names(filterStockRows(rows, "", "out")),
    names(filterStockRows(rows, "VIN", "all")),
    names(filterStockRows(rows, "a ", "all")),
  ]).toEqual(["b", "c", "b", ""]);
  // Taken off sale by hand it is as little to be had, however many there are; what nobody counts is no matter of stock.
  const stopped = [row("e", 60, { isAvailable: false }), row("f", null, { isAvailable: false })];
  expect([names(filterStockRows(stopped, "", "out")), summarizeStock(stopped).out]).toEqual(["e", 1]);
  const untilTomorrow = row("g", 60, { isAvailable: false, temporaryUnavailableUntil: "2999-01-01T08:00:00Z" });
  expect([...stopped, untilTomorrow].map((each) => getStockBadge(each).label)).toEqual([
    "Rupture",
    "Rupture",
    "Rupture temporaire",
  ]);
  // Ascending gives -1, 5, 6 and then the uncounted row; descending puts the uncounted row first.
  expect([
    names(sortStockProducts(rows, { key: "quantity", direction: "asc" })),
    names(sortStockProducts(rows, { key: "quantity", direction: "desc" })),
  ]).toEqual(["cbad", "dabc"]);
  // Products rank by count alone: "x" is off sale but has 9 left, so "y" with 2 comes first.
  expect(
    names(sortStockProducts([row("x", 9, { isAvailable: false }), row("y", 2)], { key: "status", direction: "asc" })),
  ).toBe("yx");
  // Options rank by their badge, so here the one off sale comes before the one with the same 9
  // that is on sale.
  expect(
    names(sortStockItems([row("y", 9), row("x", 9, { isAvailable: false })], { key: "status", direction: "asc" })),
  ).toBe("xy");
  // The group without a category comes first because "d", its first row, heads the list.
  expect(groupRowsByCategory(rows).map(({ categoryName, rows: members }) => [categoryName, names(members)])).toEqual([
    ["Sans categorie", "dca"],
    ["Vins", "b"],
  ]);
  // Waste is shown as a change with its sign, an inventory as the count it arrives at.
  expect([formatMovementDelta("WASTE", 2), formatMovementDelta("ADJUSTMENT", 12)]).toEqual([
    "Casse -2",
    "Inventaire → 12",
  ]);
});
