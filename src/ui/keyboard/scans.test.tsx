import { fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createHandTyping, keepScansOut } from ".";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it("hands a pad what a person types, however fast, and nothing of a scan", () => {
  const onKey = vi.fn();
  const { feed } = createHandTyping(({ key }) => onKey(key));
  const type = (keys: string[], gap: number) => {
    onKey.mockClear();
    for (const key of keys) {
      feed({ key, code: "" });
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
});

it("keeps a scan out of amounts and off buttons, and lets it search", () => {
  const onPress = vi.fn();
  const onSubmit = vi.fn((event: Event) => event.preventDefault());
  render(
    <form onSubmit={(event) => onSubmit(event.nativeEvent)}>
      <input aria-label="Montant" inputMode="decimal" defaultValue="12" />
      <input aria-label="Recherche" />
      <button type="button" onClick={onPress}>
        Payer
      </button>
    </form>,
  );
  const stop = keepScansOut();
  /** False when the Enter at the end does nothing more. */
  const scan = (target: HTMLElement) => {
    for (const key of "421000") {
      fireEvent.keyDown(target, { key });
      if (target instanceof HTMLInputElement) fireEvent.input(target, { target: { value: target.value + key } });
    }
    return fireEvent.keyDown(target, { key: "Enter" });
  };
  const amount = screen.getByLabelText<HTMLInputElement>("Montant");
  const search = screen.getByLabelText<HTMLInputElement>("Recherche");
  expect([scan(amount), amount.value]).toEqual([false, "12"]);
  expect(scan(screen.getByRole("button"))).toBe(false);
  expect([scan(search), search.value]).toEqual([true, "421000"]);
  stop();
});
