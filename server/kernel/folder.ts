import { existsSync, mkdirSync, rmSync, statfsSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import Database from "libsql";
import { diskFull, isDiskFull, StartError } from "./errors";
import type { Row } from "./row";
import { EVERYBODY, type Store } from "./store";

export const dataFile = (dataDir: string): string => join(dataDir, "varno.db");

/** Less than the first write needs. */
const FULL_BYTES = 256 * 1024;

function isFull(dataDir: string): boolean {
  try {
    const { bavail, bsize } = statfsSync(dataDir);
    return bavail * bsize < FULL_BYTES;
  } catch {
    return false;
  }
}

/** SQLite reports the same error for a full disk and for a folder that this user may not write to. */
export const unwritable = (dataDir: string) =>
  new StartError(
    isFull(dataDir)
      ? diskFull().message
      : `The data folder ${dataDir} cannot be written to. Set DATA_DIR to a folder that you may write to.`,
  );

const LOCK = "varno.lock";

/**
 * What stands beside the data file of a restaurant that has worked: its last sales, its photos, its printers, and the
 * lock below.
 */
const BESIDE = ["varno.db-wal", "uploads", "printers", "shell", LOCK];

/**
 * Stands there until the very first start has made the data file. A start that was killed before left nothing that
 * anybody could miss.
 */
const FIRST_START = "varno.new";

const isEmpty = (path: string): boolean => statSync(path).isFile() && statSync(path).size === 0;

/**
 * A first start that failed before anything was written. Because of what it left, the next one would believe that the
 * data file was lost.
 */
function clearIfUnused(dataDir: string): void {
  const path = dataFile(dataDir);
  if (existsSync(path) && !isEmpty(path)) return;
  for (const left of [
    path,
    `${path}-journal`,
    `${path}-wal`,
    `${path}-shm`,
    join(dataDir, LOCK),
    join(dataDir, `${LOCK}-journal`),
    join(dataDir, FIRST_START),
  ])
    if (existsSync(left)) rmSync(left);
}

/**
 * Without its data file a folder would be filled with a new demo restaurant, and the log with the last sales be
 * deleted: it holds nothing that the new file knows.
 */
function refuseLostData(dataDir: string): void {
  const path = dataFile(dataDir);
  const isThere = existsSync(path);
  if (isThere && !isEmpty(path)) return;

  const left = BESIDE.filter((name) => existsSync(join(dataDir, name)));
  if (left.length === 0 || existsSync(join(dataDir, FIRST_START))) return;
  throw new StartError(
    `The data file ${path} is ${isThere ? "empty" : "missing"}, but ${left.join(", ")} of a restaurant ${left.length > 1 ? "are" : "is"} still there. Nothing was changed: put back varno.db or a copy of the whole folder, or set DATA_DIR to a new folder to begin anew.`,
  );
}

const ADDRESS = "running-at";

/** Told to whoever starts a second server on the folder. */
export function tellAddress(store: Store, url: string): void {
  try {
    if (store.setting(EVERYBODY, ADDRESS, "") !== url) store.saveSetting(EVERYBODY, ADDRESS, url);
  } catch (error) {
    // The till sells on with a full disk as far as it can: it must start too.
    if (!isDiskFull(error)) throw error;
  }
}

function addressOf(dataDir: string): string | undefined {
  try {
    const db = new Database(dataFile(dataDir));

    try {
      db.exec("PRAGMA query_only = ON");
      const row = db
        .prepare("SELECT body FROM records WHERE restaurant_id = ? AND kind = 'setting' AND id = ?")
        .get(EVERYBODY, ADDRESS) as Row | undefined;

      return row && (JSON.parse(String(row.body)) as { value: string }).value;
    } finally {
      db.close();
    }
  } catch {
    // It has only just begun to start, and has no address yet.
    return undefined;
  }
}

/** The data file is on the disk: from now on it is missed when it is gone. */
export const endFirstStart = (dataDir: string): void => rmSync(join(dataDir, FIRST_START), { force: true });

/**
 * Takes the folder for this process, and gives back what releases it. Two servers on one data file refuse each other's
 * writes. The lock is the operating system's, on an empty file: it ends with the process, however that ends, so nothing
 * is left that would hinder the start after a power cut.
 */
export function takeFolder(dataDir: string): () => void {
  try {
    mkdirSync(dataDir, { recursive: true });
  } catch {
    throw new StartError(
      `The data folder ${dataDir} cannot be created. Set DATA_DIR to a folder that you may write to.`,
    );
  }

  refuseLostData(dataDir);
  // What is gone from a folder that had data was taken by somebody, and the log beside it may be all that is left.
  const isNew = !existsSync(join(dataDir, LOCK)) || existsSync(join(dataDir, FIRST_START));
  let lock: Database.Database | undefined;

  try {
    // Before the lock, which would else look like what is left of a restaurant.
    if (!existsSync(dataFile(dataDir))) writeFileSync(join(dataDir, FIRST_START), "");
    const file = new Database(join(dataDir, LOCK));
    lock = file;
    file.exec("BEGIN IMMEDIATE");

    return () => {
      if (!file.open) return;
      file.exec("ROLLBACK");
      file.close();
      if (isNew) clearIfUnused(dataDir);
    };
  } catch (error) {
    lock?.close();

    if (!/BUSY|LOCKED/.test((error as { code?: string }).code ?? "")) {
      const refusal = unwritable(dataDir);
      if (isNew) clearIfUnused(dataDir);
      throw refusal;
    }

    const address = addressOf(dataDir);
    throw new StartError(
      `VARNO is already running ${address ? `at ${address} ` : ""}with the data folder ${dataDir}. Open that address, or stop the other one first.`,
    );
  }
}
