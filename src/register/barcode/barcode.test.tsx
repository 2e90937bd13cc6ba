import { fireEvent, render } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { scannedKeys } from "@/core/testing/scannedKeys";
import { createBarcodeDetector } from "@/ui/keyboard";
import { lastScanLabel, scannerStore } from "./scannerStore";
import { useBarcodeScanner } from "./useBarcodeScanner";

/** Types the keys one after the other, `gap` ms apart. */
function type(keys: string[], gap = 10, changes: object = {}) {
  const detector = createBarcodeDetector();

  return keys
    .map((key, index) =>
      detector.feed({
        key,
        timeStamp: 1000 + index * gap,
        ctrlKey: false,
        altKey: false,
        metaKey: false,
        isEditable: false,
        ...changes,
      }),
    )
    .at(-1);
}

it.each<[string, string | null | undefined, string | null]>([
  ["six characters", type([..."123456", "Enter"]), "123456"],
  ["five characters", type([..."12345", "Enter"]), null],
  ["a hand at the keyboard", type([..."123456", "Enter"], 61), null],
  ["another key in between", type([..."123", "Tab", ..."456", "Enter"]), null],
  [
    "Shift before each digit, as on a French keyboard",
    type([..."123456"].flatMap((digit) => ["Shift", digit]).concat("Enter")),
    "123456",
  ],
  ["typing in a field", type([..."123456", "Enter"], 10, { isEditable: true }), null],
])("tells a scan from %s", (_name, code, expected) => {
  expect(code).toBe(expected);
});

it("starts again at the character that came too late", () => {
  const detector = createBarcodeDetector();
  const feed = (key: string, timeStamp: number) =>
    detector.feed({ key, timeStamp, ctrlKey: false, altKey: false, metaKey: false, isEditable: false });

  feed("9", 0);
  [..."123456"].forEach((key, index) => feed(key, 61 + index));
  expect(feed("Enter", 70)).toBe("123456");
});

it("hears a scan anywhere on the page, but not in a field, nor while it is off", () => {
  const onScan = vi.fn();

  function Screen({ isOn }: { isOn: boolean }) {
    useBarcodeScanner(onScan, isOn);
    return <input aria-label="note" />;
  }

  expect(lastScanLabel(scannerStore.getState().lastScanAt)).toBe("Aucun scan détecté");
  const { getByLabelText, rerender } = render(<Screen isOn />);
  const scan = (target: Element) =>
    scannedKeys("3017620422003")
      .map((event) => fireEvent(target, event))
      .at(-1);

  scan(getByLabelText("note"));
  expect(onScan).not.toHaveBeenCalled();
  // The Enter of a scan must not press the focused button.
  expect(scan(document.body)).toBe(false);
  expect(onScan).toHaveBeenCalledExactlyOnceWith("3017620422003");
  expect(lastScanLabel(scannerStore.getState().lastScanAt)).toMatch(/^Dernier scan \d\d:\d\d$/);
  rerender(<Screen isOn={false} />);
  scan(document.body);
  expect(onScan).toHaveBeenCalledOnce();
});
