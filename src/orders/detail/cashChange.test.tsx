/*
 * Renders the cash keypad with different totals and checks the change it announces, the amount due
 * it shows, its handling of keyboard input and the order of its note buttons.
 */
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, it, vi } from "vitest";
import { CashChangeKeypad } from "./CashChangeKeypad";

// A keypad left over from an earlier case would give getByRole two matches, and it would throw.
afterEach(cleanup);

// With 42.90 to pay, no key leaves 43 suggested, hence 0.10. Typing 5 and 0 starts afresh at 50,
// while a point extends the suggestion to 43.5.
it.each([
  ["the suggested amount", [], "0.10"],
  ["what is typed over it", ["5", "0"], "7.10"],
  ["its cents", [".", "5"], "0.60"],
  ["what is typed over a note", ["50 €", "1", "0", "0"], "57.10"],
])("says the change of %s", (_what, keys, change) => {
  render(<CashChangeKeypad total={42.9} isPaying={false} onConfirm={vi.fn()} onBack={vi.fn()} />);
  // A string name must match in full, so "5" does not hit "50 €".
  for (const name of keys) fireEvent.click(screen.getByRole("button", { name }));
  expect(screen.getByRole("button", { name: /^Confirmer/ }).textContent).toContain(`rendu ${change}`);
});

it("says what is to be paid while the money is counted", () => {
  render(<CashChangeKeypad total={72.9} isPaying={false} onConfirm={vi.fn()} onBack={vi.fn()} />);
  expect(screen.getByText("À payer").textContent).toContain("72.90");
});

it("is typed on a keyboard as on its pad", async () => {
  render(<CashChangeKeypad total={12.3} isPaying={false} onConfirm={vi.fn()} onBack={vi.fn()} />);
  await userEvent.keyboard("20");
  expect(await screen.findByRole("button", { name: /rendu 7.70/ })).toBeDefined();
});

it.each([2.4, 12.3, 60])("has each note in its place when the order costs %d", (total) => {
  render(<CashChangeKeypad total={total} isPaying={false} onConfirm={vi.fn()} onBack={vi.fn()} />);
  const notes = screen.getAllByRole("button", { name: /^\d+ €$/ });
  expect(notes.map(({ textContent }) => textContent)).toEqual(["5 €", "10 €", "20 €", "50 €"]);
});
