import { act, cleanup, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { Product } from "@/core/menu/menu";
import { newTableLine } from "@/tables/rules/lines";
import { TableLines } from "./TableLines";

const nothing = () => undefined;
/** It is asked for the product of each line that is drawn. */
const products = new Map<string, Product>();
const drawn = vi.spyOn(products, "get");
const props = {
  tableId: "1",
  products,
  shortages: new Map(),
  notedId: undefined,
  noteLineId: null,
  canVoid: true,
  canMove: true,
  canDiscount: true,
  onNote: nothing,
  onShowInfo: nothing,
  onRequest: nothing,
};

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it("draws five lines of a long table anew for a tap, and no more when a dish is taken out and its place closes", () => {
  const dish = (at: number) =>
    newTableLine({ menuItemId: `dish-${at}`, name: `Plat ${at}`, price: 5, quantity: 1 }, `line-${at}`);
  const lines = Array.from({ length: 60 }, (_, at) => dish(at));
  const { rerender } = render(<TableLines {...props} lines={lines} />);

  const linesDrawnBy = (change: () => void) => {
    drawn.mockClear();
    change();
    return drawn.mock.calls.length;
  };

  const show = (now: typeof lines) => linesDrawnBy(() => rerender(<TableLines {...props} lines={now} />));

  const counted = lines.map((line, at) => (at === 12 ? { ...line, quantity: 2 } : line));
  expect(show(counted)).toBe(5);
  const ordered = [...counted, dish(60)];
  expect(show(ordered)).toBe(1);
  expect(show(ordered.filter((_, at) => at !== 12))).toBe(5);
  expect(screen.getAllByRole("article")).toHaveLength(61);
  expect(linesDrawnBy(() => act(() => void vi.advanceTimersByTime(3000)))).toBe(4);
  expect(screen.getAllByRole("article")).toHaveLength(60);
});

it("says that an ingredient is left out, also where an order of another app names it alone", () => {
  const selectedOptions = [{ id: "oignon", name: "Oignons", price: 0, removed: true }];
  const burger = { menuItemId: "burger", name: "Burger", price: 15, quantity: 1, selectedOptions };
  render(<TableLines {...props} lines={[newTableLine(burger, "line")]} />);
  expect(screen.getByText("+ Sans Oignons")).toBeDefined();
});
