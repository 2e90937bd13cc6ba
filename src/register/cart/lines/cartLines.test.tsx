import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { useStore } from "zustand";
import type { FormulaApplication } from "@/pricing/formulaEngine";
import { lineDiscountDialog } from "../../lazyParts";
import { CartStore } from "../CartStore";
import { CartLines } from "./CartLines";

const DEAL = [
  {
    formulaId: "menu",
    name: "Menu",
    saving: 2,
    allocations: ["curry", "cola"].map((key) => ({ key, quantity: 1 })),
  },
] as unknown as FormulaApplication[];

function Cart() {
  const items = useStore(CartStore, (state) => state.items);
  const [editingNoteId, setEditingNoteId] = useState<string | null>(null);
  const isComplete = items.some(({ cartId }) => cartId === "cola");

  return (
    <CartLines
      items={items}
      applications={isComplete ? DEAL : []}
      editingNoteId={editingNoteId}
      setEditingNoteId={setEditingNoteId}
    />
  );
}

beforeEach(async () => {
  await lineDiscountDialog.load();
  vi.useFakeTimers();
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  CartStore.getState().clear();
});

const wait = (ms: number) => act(() => void vi.advanceTimersByTime(ms));
const sell = (menuItemId: string) =>
  act(() => CartStore.getState().addItem({ menuItemId, name: menuItemId, price: 5 }));
const names = () => screen.getAllByRole("button", { name: /^Retirer / }).map((bin) => bin.getAttribute("aria-label"));

/** The soup comes where the drink of a deal stood, and leaves the frame once nobody is on the way to it. */
function exchange(): void {
  for (const dish of ["curry", "cola", "tarte"]) sell(dish);
  render(<Cart />);
  fireEvent.click(screen.getByRole("button", { name: "Retirer cola" }));
  sell("soupe");
  expect(names()).toEqual(["Retirer curry", "Retirer soupe", "Retirer tarte"]);
}

const SETTLED = ["Retirer curry", "Retirer tarte", "Retirer soupe"];

it("leaves the line where it is while somebody writes its note", () => {
  exchange();
  fireEvent.click(screen.getAllByRole("button", { name: "Ajouter une note" })[1] as HTMLElement);
  wait(100);
  const field = screen.getByRole<HTMLInputElement>("textbox");
  fireEvent.change(field, { target: { value: "allergie " } });
  wait(10_000);
  expect(document.activeElement).toBe(field);
  fireEvent.keyDown(field, { key: "Enter" });
  wait(3000);
  expect(names()).toEqual(SETTLED);
  expect(CartStore.getState().items.at(-1)).toMatchObject({ menuItemId: "soupe", note: "allergie " });
});

it("leaves the line where it is while somebody gives it a discount", () => {
  exchange();
  fireEvent.click(screen.getAllByTitle("Remise sur cet article")[1] as HTMLElement);
  wait(10_000);
  expect(screen.getByRole("dialog")).toBeDefined();
  fireEvent.keyDown(document.body, { key: "Escape" });
  wait(3000);
  expect(screen.queryByRole("dialog")).toBeNull();
  expect(names()).toEqual(SETTLED);
});

it("keeps no room for what the customer before has bought", () => {
  for (const dish of ["curry", "cola", "tarte"]) sell(dish);
  render(<Cart />);
  const sold = { ...CartStore.getState() };
  // Their card is being charged.
  for (const dish of ["soupe", "planche"]) sell(dish);
  act(() => CartStore.getState().removeSold(sold));
  expect(screen.getAllByRole("article")).toHaveLength(2);
  sell("eau");
  expect(names()).toEqual(["Retirer soupe", "Retirer planche", "Retirer eau"]);
});
