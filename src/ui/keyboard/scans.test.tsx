import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createHandTyping, keepScansOut } from ".";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/** On a French keyboard people and scanners press Shift for each digit. */
const KEYBOARDS: Array<[string, (key: string) => string[]]> = [
  ["without Shift", (key) => [key]],
  ["with Shift", (key) => (/^\d$/.test(key) ? ["Shift", key] : [key])],
];

it.each(KEYBOARDS)("hands a pad what a person types, however fast, and nothing of a scan, %s", (_name, pressesFor) => {
  const onKey = vi.fn();
  const { feed, listen } = createHandTyping();
  listen(({ key }) => onKey(key));

  const type = (keys: string[], gap: number) => {
    onKey.mockClear();

    for (const key of keys) {
      for (const pressed of pressesFor(key)) feed({ key: pressed, code: "" });
      vi.advanceTimersByTime(gap);
    }

    vi.advanceTimersByTime(100);
    return onKey.mock.calls.flat().join(" ");
  };

  expect(type([..."1234"], 10)).toBe("1 2 3 4");
  expect(type([..."12", "Backspace", "Enter"], 5)).toBe("1 2 Backspace Enter");
  expect(type([..."1234567"], 80)).toBe("1 2 3 4 5 6 7");
  expect(type([..."3017620422003", "Enter"], 5)).toBe("");
  expect(type([..."3017620422003"], 5)).toBe("");
  // A short code ends with an Enter at once; no PIN does.
  expect(type([..."4210", "Enter"], 5)).toBe("");
  expect(type([..."4210", "Enter"], 80)).toBe("4 2 1 0 Enter");
});

it.each(KEYBOARDS)(
  "keeps a scan out of amounts, notes and searches and off buttons, and leaves other texts alone, %s",
  (_name, pressesFor) => {
    const onPress = vi.fn();
    const onSubmit = vi.fn((event: Event) => event.preventDefault());
    render(
      <form onSubmit={(event) => onSubmit(event.nativeEvent)}>
        <input aria-label="Montant" inputMode="decimal" defaultValue="12" />
        <input aria-label="Texte" />
        <input aria-label="Note" data-scans defaultValue="sans sel" />
        <button type="button" onClick={onPress}>
          Payer
        </button>
      </form>,
    );
    const stop = keepScansOut();
    /** False when the Enter at the end does nothing more. */
    const heard = vi.fn();
    globalThis.addEventListener("keydown", ({ key }) => key === "Enter" && heard());
    let now = 0;

    const press = (target: HTMLElement, key: string, gap: number) => {
      const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
      Object.defineProperty(event, "timeStamp", { value: (now += gap) });
      return fireEvent(target, event);
    };

    const scan = (target: HTMLElement, code = "421000", gap = 5, gapOfEnter = gap) => {
      now += 1000;

      for (const key of code) {
        for (const [index, pressed] of pressesFor(key).entries()) press(target, pressed, index === 0 ? gap : 1);
        if (target instanceof HTMLInputElement) fireEvent.input(target, { target: { value: target.value + key } });
      }

      return press(target, "Enter", gapOfEnter);
    };

    const amount = screen.getByLabelText<HTMLInputElement>("Montant");
    const text = screen.getByLabelText<HTMLInputElement>("Texte");
    const note = screen.getByLabelText<HTMLInputElement>("Note");
    for (const code of ["421000", "04210", "4210", "421"])
      expect([code, scan(amount, code), amount.value]).toEqual([code, false, "12"]);
    expect(scan(screen.getByRole("button"))).toBe(false);
    expect(scan(screen.getByRole("button"), "4210")).toBe(false);
    expect([scan(text), text.value]).toEqual([true, "421000"]);
    heard.mockClear();
    // What it was meant for hears of it all the same.
    expect([scan(note), note.value, heard.mock.calls.length]).toEqual([false, "sans sel", 1]);
    expect([scan(note, "eau"), note.value]).toEqual([true, "sans seleau"]);
    // A person, and a quick one.
    expect([scan(amount, "500", 90), amount.value]).toEqual([true, "12500"]);
    expect([scan(amount, "500", 30, 200), amount.value]).toEqual([true, "12500500"]);
    stop();
  },
);
