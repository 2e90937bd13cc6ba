import { createHash, randomUUID } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";

const readOr = (path: string) => {
  try {
    return readFileSync(path, "utf8").trim();
  } catch {
    return "";
  }
};

/**
 * Tells this machine from a copy of its disk or of a browser profile. A machine without an identity keeps one in the
 * file.
 */
export function hardwareId(file: string): string {
  let machine = readOr("/etc/machine-id") || readOr(file);

  if (!machine) {
    machine = randomUUID();
    writeFileSync(file, machine);
  }

  // The system's own identifier stays on the machine.
  return createHash("sha256").update(`varno ${machine}`).digest("hex").slice(0, 32);
}
