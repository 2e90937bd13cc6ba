import { createBarcodeDetector, isEditableTarget, isShiftKey } from "./barcodeDetector";
import { isAmountField, isEditableField, type TextField, writeFieldValue } from "./fields";

/** From this many characters on, typed faster than any hand, it is a scanner. */
const SCAN_LENGTH = 6;
/** And from so many on when Enter comes as fast: short codes are as dangerous in an amount or as a PIN. */
const SHORT_SCAN_LENGTH = 3;
const MAX_GAP_MS = 60;

export type TypedKey = Pick<KeyboardEvent, "key" | "code">;

/**
 * For a pad that is also typed on: hands the keys of a person over, and none of a scanner's. Characters wait a moment
 * until it is clear who types them.
 */
export function createHandTyping() {
  let onKey: (key: TypedKey) => void = () => undefined;
  let run: TypedKey[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  const end = (scanLength = SCAN_LENGTH): boolean => {
    clearTimeout(timer);
    const typed = run;
    run = [];
    if (typed.length >= scanLength) return false;

    for (const key of typed) onKey(key);
    return true;
  };

  return {
    /** Who the keys are for from now on. */
    listen: (next: typeof onKey): void => void (onKey = next),
    feed: ({ key, code }: TypedKey): void => {
      if (isShiftKey(key)) return;
      if (key.length === 1) {
        run.push({ key, code });
        clearTimeout(timer);
        timer = setTimeout(() => end(), MAX_GAP_MS);
      } else if (end(key === "Enter" ? SHORT_SCAN_LENGTH : SCAN_LENGTH)) onKey({ key, code });
    },
    stop: (): void => clearTimeout(timer),
  };
}

/**
 * A search or a note keeps the focus after typing: what is scanned meanwhile is meant for the page. Such fields say
 * `data-scans`.
 */
const isPassedByScans = (target: EventTarget | null): target is TextField =>
  isEditableField(target) && target.dataset.scans !== undefined;

/**
 * A scan presses no button, and stays in no field for an amount: 3 017 620 € would leave the drawer. It belongs into a
 * field for text, which may look for an article.
 */
export function keepScansOut(): () => void {
  const detector = createBarcodeDetector({ minLength: SHORT_SCAN_LENGTH, maxGapMs: MAX_GAP_MS });
  let before = { field: null as TextField | null, value: "", lastAt: 0 };

  const listen = (event: KeyboardEvent) => {
    const { key, timeStamp, ctrlKey, altKey, metaKey, target } = event;
    if (isShiftKey(key)) return;

    const field = isAmountField(target) || isPassedByScans(target) ? target : null;
    const isLate = timeStamp - before.lastAt > MAX_GAP_MS;
    // The Enter may be slower than the code: what stood in the field before still has to be known.
    const isNewRun = isLate && key !== "Enter";
    if (field && (field !== before.field || isNewRun)) before = { field, value: field.value, lastAt: timeStamp };
    before.lastAt = timeStamp;
    const code = detector.feed({
      key,
      timeStamp,
      ctrlKey,
      altKey,
      metaKey,
      isEditable: !field && isEditableTarget(target),
    });

    if (code === null) return;
    // A few characters and a later Enter are a quick hand's, and so are a few letters of a search.
    if (code.length < SCAN_LENGTH && (isLate || isPassedByScans(target))) return;

    event.preventDefault();
    if (!field) return;

    if (!isPassedByScans(field)) event.stopPropagation();
    writeFieldValue(field, before.value);
  };

  globalThis.addEventListener("keydown", listen, true);
  return () => globalThis.removeEventListener("keydown", listen, true);
}
