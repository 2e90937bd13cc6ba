import { cleanup, fireEvent, render } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { CartStore } from "../cart/CartStore";
import { checkoutStore, closeCheckoutDialogs } from "../checkout/checkoutStore";
import { useRegisterHotkeys } from "./useRegisterHotkeys";

const did: string[] = [];
const note = (what: string) => () => void did.push(what);

function Register({ isAsking = false }) {
  useRegisterHotkeys({
    pay: note("pay"),
    clearCart: note("clear"),
    choosePayment: (method) => did.push(method),
    escape: note("escape"),
  });

  return (
    <>
      <input aria-label="Note" />
      <button type="button">Limonade</button>
      {isAsking && <div role="dialog" aria-modal="true" />}
    </>
  );
}

const press = (key: string, target: Element = document.body) => {
  did.length = 0;
  const isLeftAlone = fireEvent.keyDown(target, { key });
  // Also where they do nothing: F5 would load the page again in the middle of a payment.
  expect([key, isLeftAlone]).toEqual([key, key === "a" || (key === "Escape" && did.length === 0)]);
  return did.join();
};

afterEach(() => {
  cleanup();
  closeCheckoutDialogs();
  checkoutStore.setState({ isProcessing: false });
  CartStore.getState().clear();
  vi.restoreAllMocks();
});

it("acts for the cart that is there, and for nothing else", () => {
  const { getByLabelText, rerender } = render(<Register />);
  expect(["F12", "F8", "F1"].map((key) => press(key))).toEqual(["", "", ""]);
  CartStore.getState().addItem({ menuItemId: "cola", name: "Cola", price: 3 });
  expect(["F12", "F8", "F1", "F5", "Escape", "a"].map((key) => press(key))).toEqual([
    "pay",
    "clear",
    "",
    "",
    "escape",
    "",
  ]);
  // Typed into a field, a key is the field's.
  expect(["F8", "F12", "Escape"].map((key) => press(key, getByLabelText("Note")))).toEqual(["", "", ""]);
  rerender(<Register isAsking />);
  expect(["F12", "F8"].map((key) => press(key))).toEqual(["", ""]);
});

it("leaves the dish that was touched last when a key can do nothing: the Enter that follows would sell it again", () => {
  const { getByText } = render(<Register />);
  const dish = getByText("Limonade");
  CartStore.getState().addItem({ menuItemId: "cola", name: "Cola", price: 3 });
  checkoutStore.setState({ isProcessing: true });
  dish.focus();
  expect(press("F12", dish)).toBe("");
  expect(document.activeElement).toBe(document.body);
  checkoutStore.setState({ isProcessing: false });
  dish.focus();
  expect(press("F12", dish)).toBe("pay");
});

it("chooses the payment while its dialog is open, once", () => {
  render(<Register isAsking />);
  CartStore.getState().addItem({ menuItemId: "cola", name: "Cola", price: 3 });
  checkoutStore.setState({ dialog: "payment" });
  expect(["F1", "F2", "F3", "F4", "F5"].map((key) => press(key))).toEqual([
    "CASH",
    "CARD",
    "COUNTER",
    "MIXED",
    "MEAL_VOUCHER",
  ]);
  checkoutStore.setState({ isPayLaterOpen: true });
  expect(press("F1")).toBe("");
  checkoutStore.setState({ isPayLaterOpen: false, isProcessing: true });
  expect(press("F1")).toBe("");
});
