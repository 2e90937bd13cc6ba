export interface ScannedKey {
  key: string;
  timeStamp: number;
  ctrlKey: boolean;
  altKey: boolean;
  metaKey: boolean;
  isEditable: boolean;
}

/** On a French keyboard a scanner presses Shift for each digit: that key neither ends a code nor is a part of it. */
export const isShiftKey = (key: string): boolean => key === "Shift";

/**
 * Tells a scanner, which types a code and Enter faster than any hand, from a person at the keyboard.
 * `feed` gives the code back with the key that ends it.
 */
export function createBarcodeDetector({ minLength = 6, maxGapMs = 60 } = {}): {
  feed: (key: ScannedKey) => string | null;
} {
  let buffer = "";
  let lastAt = 0;

  return {
    feed: ({ key, timeStamp, ctrlKey, altKey, metaKey, isEditable }) => {
      if (isEditable || ctrlKey || altKey || metaKey) {
        buffer = "";
        return null;
      }

      if (isShiftKey(key)) return null;

      if (key === "Enter") {
        const code = buffer;
        buffer = "";
        return code.length >= minLength ? code : null;
      }

      if (key.length !== 1) {
        buffer = "";
        return null;
      }

      if (timeStamp - lastAt > maxGapMs) buffer = "";
      buffer += key;
      lastAt = timeStamp;
      return null;
    },
  };
}

/** Whatever takes typed text. */
export const isEditableTarget = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches("input, textarea, select"));
