import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { openTill, startTill, type Till } from "./harness";
import { findViolations, type Screen, visit } from "./screens";

/** The journey of a file that goes through these screens. A new screen of the till is one line in its file. */
export function checkAccessibility(screens: readonly Screen[]): void {
  let till: Till;
  let page: Page;
  beforeAll(async () => {
    till = await startTill({ additions: true, demo: "full" });
    // What fades in is fainter than it will be.
    page = await openTill(till, undefined, { viewport: { width: 1024, height: 768 }, reducedMotion: "reduce" });
  });
  afterAll(() => till.close());

  it("can be read and used by everybody", async () => {
    const found: Record<string, string[]> = {};

    for (const screen of screens) {
      await visit(page, screen);
      const violations = await findViolations(page);
      if (violations.length > 0) found[screen.name] = violations;
    }

    expect(found).toEqual({});
  }, 600_000);
}
