import { basename } from "node:path";
import { afterEach } from "vitest";
import { devices } from "./harness";

/** Each page that a failed journey has open: a wait that ran out says nothing of what it met. */
afterEach(async ({ task }) => {
  if (task.result?.state !== "fail") return;
  const name = `${basename(task.file.name, ".test.ts")} ${task.name}`.replaceAll(/[^\p{L}\d]+/gu, "-").slice(0, 100);

  for (const [index, page] of devices.flatMap((device) => device.pages()).entries()) {
    const path = `e2e/screenshots/${name}-${index + 1}.png`;
    // One that no longer answers has none.
    await page.screenshot({ path, timeout: 5000 }).then(
      () => console.error(`What page ${index + 1} showed: ${path}`),
      () => undefined,
    );
  }
});
