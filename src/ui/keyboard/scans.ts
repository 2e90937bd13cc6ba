import { createBarcodeDetector, isEditableTarget } from "./barcodeDetector";
import { isEditableField, type TextField, writeFieldValue } from "./fields";

/** From this many characters on, typed faster than any hand, it is a scanner. */
const SCAN_LENGTH = 6;
const MAX_GAP_MS = 60;

export type TypedKey = Pick<KeyboardEvent, "key" | "code">;

/**
 * For a pad that is also typed on: hands the keys of a person over, and none of a scanner's. Characters wait a moment
 * until it is clear who types them.
 */
export function createHandTyping(hear: (key: TypedKey) => void = () => undefined) {
  let onKey = hear;
  let run: TypedKey[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = (): boolean => {
    clearTimeout(timer);
    const typed = run;
    run = [];
    if (typed.length >= SCAN_LENGTH) return false;
    for (const key of typed) onKey(key);
    return true;
  };
  return {
    /** Who the keys are for from now on. */
    listen: (next: typeof onKey): void => void (onKey = next),
    feed: ({ key, code }: TypedKey): void => {
      if (key.length === 1) {
        run.push({ key, code });
        clearTimeout(timer);
        timer = setTimeout(end, MAX_GAP_MS);
      } else if (end()) onKey({ key, code });
    },
    stop: (): void => clearTimeout(timer),
  };
}

/** A field for an amount or a number of things. A scan belongs into a field for text: it may look for an article. */
const isAmountField = (target: EventTarget | null): target is TextField => isEditableField(target) && (target.type === "number" || target.inputMode === "decimal");

/** A scan presses no button, and stays in no field for an amount: 3 017 620 € would leave the drawer. */
export function keepScansOut(): () => void {
  const detector = createBarcodeDetector({ minLength: SCAN_LENGTH, maxGapMs: MAX_GAP_MS });
  let before = { field: null as TextField | null, value: "", lastAt: 0 };
  const listen = (event: KeyboardEvent) => {
    const { key, timeStamp, ctrlKey, altKey, metaKey, target } = event;
    const field = isAmountField(target) ? target : null;
    if (field && (field !== before.field || timeStamp - before.lastAt > MAX_GAP_MS)) before = { field, value: field.value, lastAt: timeStamp };
    before.lastAt = timeStamp;
    if (detector.feed({ key, timeStamp, ctrlKey, altKey, metaKey, isEditable: !field && isEditableTarget(target) }) === null) return;
    event.preventDefault();
    if (!field) return;
    event.stopPropagation();
    writeFieldValue(field, before.value);
  };
  globalThis.addEventListener("keydown", listen, true);
  return () => globalThis.removeEventListener("keydown", listen, true);
}
