import { useEffect, useRef } from "react";
import { createBarcodeDetector, isEditableTarget } from "@/ui/keyboard";
import { scannerStore } from "./scannerStore";

/** What a scanner types into a search or a note is a scan all the same, and is taken out of the field again. */
const isForScans = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && target.dataset.scans !== undefined;

/** Hands over each code that a keyboard scanner types anywhere on the page, outside text fields. */
export function useBarcodeScanner(onScan: (code: string) => void, enabled = true): void {
  const latest = useRef(onScan);
  useEffect(() => {
    latest.current = onScan;
  });
  useEffect(() => {
    if (!enabled) return undefined;

    const detector = createBarcodeDetector();

    const listen = (event: KeyboardEvent) => {
      const { key, timeStamp, ctrlKey, altKey, metaKey, target } = event;
      const code = detector.feed({
        key,
        timeStamp,
        ctrlKey,
        altKey,
        metaKey,
        isEditable: isEditableTarget(target) && !isForScans(target),
      });

      if (code === null) return;

      // The Enter that ends a scan would press whatever button has the focus.
      event.preventDefault();
      scannerStore.getState().recordScan();
      latest.current(code);
    };

    globalThis.addEventListener("keydown", listen);
    return () => globalThis.removeEventListener("keydown", listen);
  }, [enabled]);
}
