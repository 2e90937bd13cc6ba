import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { BACK_OFFICE } from "./backOfficeScreens";
import { openTill, startTill, type Till } from "./harness";
import { findViolations, type Screen, visit } from "./screens";
import { SERVICE } from "./serviceScreens";

/** Every list is a journey of its own; a new screen of the till is one line in its list. */
const HOUSE: Readonly<Record<string, readonly Screen[]>> = {
  "the service": SERVICE,
  "the back office": BACK_OFFICE,
};

let till: Till;
let page: Page;
beforeAll(async () => {
  till = await startTill({ additions: true, demo: "full" });
  // What fades in is fainter than it will be.
  page = await openTill(till, undefined, { viewport: { width: 1024, height: 768 }, reducedMotion: "reduce" });
});
afterAll(() => till.close());

it.each(Object.entries(HOUSE))(
  "%s can be read and used by everybody",
  async (_, screens) => {
    const found: Record<string, string[]> = {};

    for (const screen of screens) {
      await visit(page, screen);
      const violations = await findViolations(page);
      if (violations.length > 0) found[screen.name] = violations;
    }

    expect(found).toEqual({});
  },
  600_000,
);
