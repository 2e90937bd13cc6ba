/*
 * Feeds small stylesheets to the step for older browsers and compares the whole text that comes
 * out, so a rule lost or moved shows too.
 */
import { expect, it } from "vitest";
import { forOlderBrowsers } from "./olderStyles";

const MIXES = "@supports (color:color-mix(in lab, red, red))";
const LIST = "@container not (min-width:42rem){.wide{display:none}.narrow{width:1px}}";
const OLDER_LIST = "@supports not (container-type:size){.wide{display:none}.narrow{width:1px}}";

// In the second case the first rule also colours `.ring`, so it has to stay, and the plain tint
// must follow it to win.
it.each([
  [
    "a tint",
    `.bg-error\\/10{background-color:var(--color-error)}${MIXES}{.bg-error\\/10{background-color:color-mix(in oklab, var(--color-error) 10%, transparent)}}`,
    `.bg-error\\/10{background-color:rgb(var(--color-error-rgb)/10%)}${MIXES}{.bg-error\\/10{background-color:color-mix(in oklab, var(--color-error) 10%, transparent)}}`,
  ],
  [
    "a tint that shares its rule with the whole colour",
    `.ring,.ring\\/40{--ring:var(--color-error)}${MIXES}{.ring\\/40{--ring:color-mix(in oklab, var(--color-error) 40%, transparent)}}`,
    `.ring,.ring\\/40{--ring:var(--color-error)}.ring\\/40{--ring:rgb(var(--color-error-rgb)/40%)}${MIXES}{.ring\\/40{--ring:color-mix(in oklab, var(--color-error) 40%, transparent)}}`,
  ],
])("gives older browsers %s, and the others what they had", (_, tint, expected) => {
  // `#b42323` gives 180 35 35, as b4 is 11 × 16 + 4; `#fff` is first doubled to `ffffff`.
  expect(forOlderBrowsers(`:root{--color-error:#b42323;--color-link:#fff}${tint}${LIST}`)).toBe(
    `:root{--color-error:#b42323;--color-error-rgb:180 35 35;--color-link:#fff;--color-link-rgb:255 255 255}${expected}${LIST}${OLDER_LIST}`,
  );
});

// The colour satisfies the first step, so the error must name the second.
it("fails a build whose styles it no longer understands", () => {
  expect(() => forOlderBrowsers(`:root{--color-error:#b42323}${LIST}`.replace("min-width:", "width>="))).toThrow(
    "withNarrowLists",
  );
});
