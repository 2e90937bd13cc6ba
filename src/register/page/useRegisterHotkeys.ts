import { useEffect, useRef } from "react";
import { topDialog } from "@/ui/dialogs/topDialog";
import { isEditableTarget } from "@/ui/keyboard";
import { CartStore } from "../cart/CartStore";
import { checkoutStore } from "../checkout/checkoutStore";

/** What the payment dialog's buttons choose, by their keys. */
const PAYMENT_KEYS = { F1: "CASH", F2: "CARD", F3: "COUNTER", F4: "MIXED", F5: "MEAL_VOUCHER" } as const;

/** The browser has uses of its own for them: F5 would load the page again in the middle of a payment. */
const isTillKey = (key: string) => Object.hasOwn(PAYMENT_KEYS, key) || key === "F8" || key === "F12";

export type KeyedPayment = (typeof PAYMENT_KEYS)[keyof typeof PAYMENT_KEYS];

interface RegisterKeys {
  /** What the pay button does. */
  pay: () => void;
  clearCart: () => void;
  choosePayment: (method: KeyedPayment) => void;
  /** Closes the topmost dialog. */
  escape: () => void;
}

const isDialogOpen = () => topDialog() !== undefined;

function actionOf(key: string, { pay, clearCart, choosePayment, escape }: RegisterKeys): (() => void) | undefined {
  if (key === "Escape") return escape;

  const { dialog, isProcessing, isPayLaterOpen } = checkoutStore.getState();
  if (isProcessing || CartStore.getState().items.length === 0) return undefined;
  // Whatever is open has the floor: a key must not pay or empty the cart behind it.
  if (key === "F12") return isDialogOpen() ? undefined : pay;
  if (key === "F8") return isDialogOpen() ? undefined : clearCart;
  if (dialog !== "payment" || isPayLaterOpen || !Object.hasOwn(PAYMENT_KEYS, key)) return undefined;
  return () => choosePayment(PAYMENT_KEYS[key as keyof typeof PAYMENT_KEYS]);
}

/**
 * Whoever pays by heart goes on typing when F12 has opened nothing, as while the sale before is still being booked:
 * their Enter must not sell the dish that was touched last once more.
 */
function leaveLastTile(): void {
  if (!isDialogOpen() && document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

/** The till's function keys, while the register is shown. Keys typed into a field stay the field's. */
export function useRegisterHotkeys(keys: RegisterKeys): void {
  const latest = useRef(keys);
  useEffect(() => {
    latest.current = keys;
  });
  useEffect(() => {
    const listen = (event: KeyboardEvent) => {
      // Escape has closed the dialog that was on top.
      if (event.defaultPrevented) return;

      if (isTillKey(event.key)) event.preventDefault();
      if (isEditableTarget(event.target)) return;

      const action = actionOf(event.key, latest.current);

      if (!action) {
        if (isTillKey(event.key)) leaveLastTile();
        return;
      }

      event.preventDefault();
      action();
    };

    globalThis.addEventListener("keydown", listen);
    return () => globalThis.removeEventListener("keydown", listen);
  }, []);
}
