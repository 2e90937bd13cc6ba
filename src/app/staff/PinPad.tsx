import { Delete } from "lucide-react";
import { type ComponentProps, useLayoutEffect, useRef } from "react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { PIN_LENGTH, type SubmitPin, usePinEntry } from "./usePinEntry";

const KEY =
  "flex h-[clamp(52px,11dvh,84px)] items-center justify-center rounded-lg font-display transition-colors duration-75";

/**
 * A key answers before the finger lifts, and the right PIN changes the screen at once: the click that ends the
 * same touch would press whatever the next screen has there.
 */
function swallowClickOfThisTouch() {
  const touch = new AbortController();
  const options = { capture: true, signal: touch.signal };
  const end = () => setTimeout(() => touch.abort(), 50);
  window.addEventListener("click", (event) => event.detail > 0 && event.stopPropagation(), options);
  window.addEventListener("pointerdown", () => touch.abort(), options);
  window.addEventListener("pointerup", end, options);
  window.addEventListener("pointercancel", end, options);
}

/** Answers to the finger's touch, not to its lifting: quick typists have two fingers on the pad at once. */
function PadKey({ onPress, className, ...rest }: ComponentProps<"button"> & { onPress: () => void }) {
  return (
    <button
      type="button"
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        swallowClickOfThisTouch();
        onPress();
      }}
      // A press without a pointer: keyboard, screen reader.
      onClick={(event) => {
        if (event.detail === 0) onPress();
      }}
      className={cn(KEY, ds.focusRing, className)}
      {...rest}
    />
  );
}

const DIGIT =
  "border border-border bg-surface text-3xl font-semibold text-main active:bg-action active:text-action-foreground";

export interface PinPadProps {
  onSubmit: SubmitPin;
  submitLabel?: string;
}

export function PinPad({ onSubmit, submitLabel }: PinPadProps) {
  const pad = useRef<HTMLDivElement>(null);
  const keys = useRef<HTMLDivElement>(null);
  const { digits, isBusy, problem, type, erase, submit } = usePinEntry(onSubmit, pad);
  useLayoutEffect(() => keys.current?.focus(), []);

  return (
    <div ref={pad} className="mx-auto flex w-full max-w-[340px] flex-col items-center sideways:contents">
      <div role="img" aria-label={tr("{{p0}} chiffres saisis", { p0: digits.length })} className="flex gap-5 py-2">
        {Array.from({ length: PIN_LENGTH }, (_, index) => (
          <span
            key={index}
            className={cn(
              "size-4 rounded-full border-2 transition-colors duration-75",
              index < digits.length ? "border-action-text bg-action-text" : "border-light",
              isBusy && "animate-pulse",
            )}
          />
        ))}
      </div>
      <p role="alert" className="flex min-h-12 items-center text-center text-sm font-medium text-error">
        {problem}
      </p>
      {/* A keypad reads the same way in every language. */}
      <div
        ref={keys}
        role="group"
        aria-label={tr("Code PIN")}
        tabIndex={-1}
        dir="ltr"
        data-taps="type"
        className="grid w-full grid-cols-3 gap-2.5 sideways:col-start-2 sideways:row-span-4 sideways:row-start-1"
      >
        {["1", "2", "3", "4", "5", "6", "7", "8", "9"].map((digit) => (
          <PadKey key={digit} onPress={() => type(digit)} className={DIGIT}>
            {digit}
          </PadKey>
        ))}
        <PadKey
          onPress={erase}
          aria-label={tr("Effacer")}
          title={tr("Effacer")}
          className="bg-surface-2 text-muted can-hover:text-main active:bg-border"
        >
          <Delete aria-hidden size={26} />
        </PadKey>
        <PadKey onPress={() => type("0")} className={DIGIT}>
          0
        </PadKey>
        <PadKey
          onPress={() => void submit()}
          disabled={isBusy || digits.length < PIN_LENGTH}
          className="min-w-0 bg-action px-1 text-base font-semibold text-action-foreground disabled:bg-surface-2 disabled:text-muted"
        >
          {isBusy ? "…" : (submitLabel ?? "OK")}
        </PadKey>
      </div>
    </div>
  );
}
