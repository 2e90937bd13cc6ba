/*
 * Takes the newer built-ins away before each test, so that importing the module has to supply
 * them, and puts the saved descriptors back afterwards. The test first proves that a method is
 * really gone, then checks the replacements' results and that the source list stays as it was.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";

const NEW = [
  [Array.prototype, ["toReversed", "toSorted", "toSpliced", "with"]],
  [URL, ["canParse"]],
  [AbortSignal, ["timeout"]],
  [Element.prototype, ["checkVisibility"]],
] as const;
const own = NEW.flatMap(([holder, names]) =>
  names.map((name) => [holder, name, Object.getOwnPropertyDescriptor(holder, name)] as const),
);

beforeEach(() => {
  for (const [holder, name] of own) Reflect.deleteProperty(holder, name);
});
afterEach(() => {
  // A member the environment never had has no descriptor to put back.
  for (const [holder, name, is] of own) if (is) Object.defineProperty(holder, name, is);
});

it("gives an older browser what it lacks, and lets no loop over a list meet it", async () => {
  const list = [3, 1, 2];
  expect(() => list.toReversed()).toThrow(TypeError);
  // Imported here and not at the top, because the module fills the gaps while it is evaluated and
  // must find them open.
  await vi.importActual("./olderBrowsers");

  expect([list.toReversed(), list.toSorted(), list.toSorted((a, b) => b - a)]).toEqual([
    [2, 1, 3],
    [1, 2, 3],
    [3, 2, 1],
  ]);
  expect([list.toSpliced(1, 1), list.toSpliced(0, 0, 7, 8), list.with(-1, 9)]).toEqual([
    [3, 2],
    [7, 8, 3, 1, 2],
    [3, 1, 9],
  ]);
  expect(list).toEqual([3, 1, 2]);
  expect(Object.keys(Array.prototype)).toEqual([]);

  expect(["https://varno.example", "varno", ""].map((text) => URL.canParse(text))).toEqual([true, false, false]);
  const late = AbortSignal.timeout(5);
  await vi.waitFor(() => expect(late.reason).toMatchObject({ name: "TimeoutError" }));

  const hidden = document.createElement("p");
  hidden.getClientRects = () => [] as unknown as DOMRectList;
  expect([hidden, document.body].map((element) => element.checkVisibility())).toEqual([false, true]);
});
