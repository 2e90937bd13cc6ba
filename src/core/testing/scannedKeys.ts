let now = 0;

/**
 * The keys of a scanner, Enter at the end. They say themselves how fast they came, whatever the test's machine is busy
 * with between them.
 */
export function scannedKeys(code: string): KeyboardEvent[] {
  // The code before is long over.
  now += 1000;

  return [...code, "Enter"].map((key) => {
    const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
    Object.defineProperty(event, "timeStamp", { value: (now += 5) });
    return event;
  });
}
