import { execFile } from "node:child_process";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { dataFile } from "./folder";

const PROGRAM = join(dirname(fileURLToPath(import.meta.url)), "./checkFile.js");

/**
 * Checks the whole data file in another process while the tills sell, and calls `tellDamage` if it is damaged. The
 * function that it gives back stops the check.
 */
export function checkLater(dataDir: string, tellDamage: () => void): () => void {
  const path = dataFile(dataDir);
  const reading = execFile(process.execPath, [PROGRAM, path], (error, found) => {
    if (reading.killed || (!error && found === "ok")) return;
    if (error && !/CORRUPT|NOTADB|malformed|not a database/i.test(error.message))
      return console.error("The data file could not be checked", error);
    console.error(
      `The data file ${path} is damaged: ${found || "parts of it cannot be read"}. Stop the program, keep a copy of the whole folder, and put back your last copy of before.`,
    );
    tellDamage();
  });

  return () => void reading.kill();
}
