import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { useRef } from "react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { useGaps } from "./useGaps";

const drawn = vi.fn();

function List({ ids }: { ids: string }) {
  drawn();
  const list = useRef<HTMLDivElement>(null);
  const places = useGaps(recordsOf(ids), list);

  return (
    <div ref={list} data-testid="list">
      {places.map(({ id, isGone }) => (isGone ? "_" : id))}
    </div>
  );
}

const known = new Map<string, ReadonlyArray<{ id: string }>>();

/** The same list for the same letters: it has not changed. */
function recordsOf(ids: string) {
  const records = known.get(ids) ?? [...ids].map((id) => ({ id }));
  known.set(ids, records);
  return records;
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const shown = () => screen.getByTestId("list").textContent;
const wait = (ms: number) => act(() => void vi.advanceTimersByTime(ms));

function show(...lists: string[]) {
  const [first = "", ...next] = lists;
  const { rerender } = render(<List ids={first} />);
  for (const ids of next) rerender(<List ids={ids} />);
}

it.each([
  ["two that stand one below the other", ["abcd", "bcd", "cd"], "__cd"],
  ["the last one", ["abc", "ab"], "ab_"],
  ["one, while others come", ["abc", "ac", "acd", "acde"], "a_cde"],
  ["one that another takes the place of", ["abc", "axc"], "axc"],
  ["the last one, and the next that comes", ["abc", "ab", "abd"], "abd"],
  ["one that comes back below", ["abc", "bc", "bca"], "bca"],
  ["none, but all are arranged anew", ["abc", "cab"], "cab"],
])("keeps the place of what goes: %s", (_what, lists, places) => {
  show(...lists);
  expect(shown()).toBe(places);
  wait(3000);
  expect(shown()).toBe(lists.at(-1));
});

it("draws a list once for each change that takes nothing out", () => {
  drawn.mockClear();
  show("abc", "abcd", "abcde");
  wait(10_000);
  expect(drawn).toHaveBeenCalledTimes(3);
});

it("closes up once nobody goes on in the list, nor writes there", () => {
  show("abc", "bc");

  for (let press = 0; press < 5; press += 1) {
    wait(2000);
    fireEvent.pointerDown(screen.getByTestId("list"));
  }

  expect(shown()).toBe("_bc");
  const note = screen.getByTestId("list").appendChild(document.createElement("input"));
  note.focus();
  wait(10_000);
  expect(shown()).toBe("_bc");
  note.remove();
  wait(3000);
  expect(shown()).toBe("bc");
});
