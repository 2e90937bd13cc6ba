import { type RefObject, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { digitOf } from "@/core/lib/digitKey";
import { useHandTyping } from "@/ui/keyboard";

export const PIN_LENGTH = 4;

/** Takes the digits; answers with what was wrong, or with nothing. */
export type SubmitPin = (pin: string) => Promise<string | undefined> | string | undefined;

/** Keys that belong to a field, or to a dialog that stands before the pad. */
const isTakenElsewhere = (target: EventTarget | null) =>
  target instanceof Element &&
  target.closest('input, textarea, select, [contenteditable="true"], [aria-modal="true"]') !== null;

/** The four digits being typed, by finger or by keyboard. The fourth one submits. */
export function usePinEntry(onSubmit: SubmitPin, pad: RefObject<HTMLElement | null>) {
  const [digits, setDigits] = useState("");
  const [isBusy, setBusy] = useState(false);
  const [problem, setProblem] = useState<string>();
  // Two quick taps arrive before the screen is drawn again: the truth is here, the state only shows it.
  const typed = useRef("");
  const busy = useRef(false);

  const change = (next: string) => {
    typed.current = next;
    setDigits(next);
  };

  const submit = async () => {
    if (busy.current || typed.current.length < PIN_LENGTH) return;
    busy.current = true;
    setBusy(true);

    try {
      const wrong = await onSubmit(typed.current);

      if (wrong) {
        setProblem(wrong);
        change("");
      }
    } finally {
      busy.current = false;
      setBusy(false);
    }
  };

  const type = (digit: string) => {
    if (busy.current || typed.current.length >= PIN_LENGTH) return;
    setProblem(undefined);
    change(typed.current + digit);
    if (typed.current.length === PIN_LENGTH) void submit();
  };

  const erase = () => {
    if (!busy.current) change(typed.current.slice(0, -1));
  };

  const typeByHand = useHandTyping((key) => {
    const digit = digitOf(key);
    if (digit !== undefined) type(digit);
    else if (key.key === "Backspace") erase();
    else if (key.key === "Enter") void submit();
  });
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const isShortcut = event.ctrlKey || event.metaKey || event.altKey;
    if (isShortcut || event.repeat || isTakenElsewhere(event.target)) return;

    // Enter on a button beside the pad presses that button.
    const isElsewhere =
      event.target instanceof Element &&
      event.target.closest("button") !== null &&
      !pad.current?.contains(event.target);

    if (event.key === "Enter" && isElsewhere) return;

    // A scanner's digits would count as wrong codes, and lock people out.
    typeByHand(event);
    if (digitOf(event) !== undefined || ["Backspace", "Enter"].includes(event.key)) event.preventDefault();
  });

  // With the pad's first picture, not after it: quick fingers are ahead of the screen.
  useLayoutEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener("keydown", listener);
    return () => window.removeEventListener("keydown", listener);
  }, []);

  return { digits, isBusy, problem, type, erase, submit };
}
