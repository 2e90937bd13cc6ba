import { closeSync, existsSync, openSync, readSync, statSync } from "node:fs";
import Database from "libsql";
import { DATA_STEPS } from "./dataSteps";
import { isDiskFull, StartError } from "./errors";
import { dataFile, unwritable } from "./folder";
import type { Row } from "./row";

// No `WITHOUT ROWID` for the long records: they would then be stored in the tree of their keys, and every sale and
// every reading would go through a dozen pages to find one.
const SCHEMA = `
CREATE TABLE IF NOT EXISTS records (
  restaurant_id TEXT NOT NULL,
  kind TEXT NOT NULL,
  id TEXT NOT NULL,
  -- What a list is filtered and sorted by, copied out of the body so that fifty thousand orders stay quick.
  ref TEXT,
  state TEXT,
  at TEXT NOT NULL,
  body TEXT NOT NULL,
  PRIMARY KEY (restaurant_id, kind, id)
);
CREATE INDEX IF NOT EXISTS records_by_time ON records (restaurant_id, kind, at);
CREATE INDEX IF NOT EXISTS records_by_state ON records (restaurant_id, kind, state, at);
CREATE INDEX IF NOT EXISTS records_by_ref ON records (kind, ref);
CREATE TABLE IF NOT EXISTS answers (
  restaurant_id TEXT NOT NULL,
  key TEXT NOT NULL,
  status INTEGER NOT NULL,
  body TEXT NOT NULL,
  at TEXT NOT NULL,
  -- Who asked, and for what.
  given_to TEXT NOT NULL,
  PRIMARY KEY (restaurant_id, key)
);
CREATE INDEX IF NOT EXISTS answers_by_day ON answers (substr(at, 1, 10));
CREATE TABLE IF NOT EXISTS counters (
  restaurant_id TEXT NOT NULL,
  name TEXT NOT NULL,
  value INTEGER NOT NULL,
  PRIMARY KEY (restaurant_id, name)
) WITHOUT ROWID;
`;

const MAGIC = "SQLite format 3\0";

/** "VARN", at the head of each of our data files: that of another program is never taken for one. */
const APPLICATION = 0x56_41_52_4e;
const APPLICATION_AT = 68;

const damaged = (path: string) =>
  new StartError(
    `The data file ${path} is damaged or is not a VARNO data file. It was left untouched: put back a copy of the whole folder, or set DATA_DIR to another one.`,
  );

/** A file that is not ours must never be opened for writing: opening would already change it. */
function refuseForeignFile(dataDir: string, path: string) {
  const head = Buffer.alloc(APPLICATION_AT + 4);
  let length: number;

  try {
    const file = openSync(path, "r");
    length = readSync(file, head, 0, head.length, 0);
    closeSync(file);
  } catch (error) {
    throw (error as { code?: string }).code === "EISDIR" ? damaged(path) : unwritable(dataDir);
  }

  if (length === 0) return;
  if (head.toString("latin1", 0, MAGIC.length) !== MAGIC) throw damaged(path);
  if (head.readUInt32BE(APPLICATION_AT) !== APPLICATION)
    throw new StartError(
      `The data file ${path} was written before the first release of VARNO, or by another program. Nothing was changed: set DATA_DIR to another folder, or move this one away to begin anew.`,
    );
}

/** Read whole in a tenth of a second. */
const SMALL_BYTES = 64 * 1024 * 1024;

/**
 * Whether the whole file is read before anybody sells. That of years takes half a minute after a reboot: it is read
 * later (`checkLater`), unless it is shorter than its own header says. Either it was cut, or the power failed while the
 * log was being copied into it: then the log still has the rest, and the check passes.
 */
function isQuickOrCut(path: string): boolean {
  const { size } = statSync(path);
  if (size < SMALL_BYTES) return true;

  const head = Buffer.alloc(32);
  const file = openSync(path, "r");
  readSync(file, head, 0, head.length, 0);
  closeSync(file);
  const pageBytes = head.readUInt16BE(16);
  return size < head.readUInt32BE(28) * (pageBytes === 1 ? 65_536 : pageBytes);
}

/** Marks a new file as ours, and brings that of an earlier version to this one's. */
function bringToVersion(db: Database.Database, path: string): void {
  const version = Number((db.prepare("PRAGMA user_version").get() as Row).user_version);
  const ours = 1 + DATA_STEPS.length;
  if (version === 0) return void db.exec(`PRAGMA application_id = ${APPLICATION}; PRAGMA user_version = ${ours}`);
  if (version > ours)
    throw new StartError(
      `The data file ${path} was written by a newer version of VARNO. Nothing was changed: start that version again, or put back the copy of the whole folder that you made before it.`,
    );

  for (const [index, step] of DATA_STEPS.entries()) {
    if (index + 1 < version) continue;

    console.log("Preparing the data for this version. The till opens when it is done.");
    db.exec("BEGIN IMMEDIATE");
    step(db);
    db.exec(`PRAGMA user_version = ${index + 2}; COMMIT`);
  }
}

/**
 * Nobody repeats a write after ninety days of trade. Days, and no span of time: one answer that a wrong clock dated a
 * year ahead would otherwise outlive all the others. This is also the first write of each start: a file that may only
 * be read fails here.
 */
const FORGET_OLD_ANSWERS =
  "DELETE FROM answers WHERE substr(at, 1, 10) < (SELECT DISTINCT substr(at, 1, 10) AS day FROM answers ORDER BY day DESC LIMIT 1 OFFSET 89)";

/** Some statements are put together from what somebody searches for: those must not pile up for months. */
const MOST_STATEMENTS = 500;

/**
 * Each statement is prepared once: to prepare the same ones at every sale took an eighth of the server's time. So one
 * that is read row by row (`iterate`) must not be run again meanwhile: its rows would begin anew.
 */
function keepStatements(db: Database.Database): void {
  const prepare = db.prepare.bind(db);
  const kept = new Map<string, ReturnType<typeof prepare>>();
  db.prepare = ((sql: string) => {
    // A statement outlives its file: work that ends late would write into one that another server has taken.
    const known = db.open ? kept.get(sql) : undefined;
    if (known) return known;

    const statement = prepare(sql);
    if (kept.size >= MOST_STATEMENTS) kept.clear();
    kept.set(sql, statement);
    return statement;
  }) as typeof db.prepare;
}

export function openDatabase(dataDir: string): Database.Database {
  const path = dataFile(dataDir);
  if (existsSync(path)) refuseForeignFile(dataDir, path);
  // Looked at before the data file is opened: if this process closed a second handle on it later, it would lose its
  // locks.
  const isReadWhole = existsSync(path) && isQuickOrCut(path);
  let db: Database.Database | undefined;

  try {
    db = new Database(path);
    keepStatements(db);

    if (isReadWhole) {
      const health = db.prepare("PRAGMA quick_check(1)").get() as Row | undefined;
      if (Object.values(health ?? {})[0] !== "ok") throw damaged(path);
    }

    bringToVersion(db, path);
    db.exec("PRAGMA journal_mode = WAL");
    // An answered "done" must survive a power cut, not only a killed process.
    db.exec("PRAGMA synchronous = FULL");
    // What the log grew to during one long reading is given back to the disk.
    db.exec("PRAGMA journal_size_limit = 67108864");
    db.exec(SCHEMA);
    db.exec(FORGET_OLD_ANSWERS);
    return db;
  } catch (error) {
    // A step that failed. A closed file would still hold its lock.
    if (db?.inTransaction) db.exec("ROLLBACK");
    db?.close();
    if (error instanceof StartError || isDiskFull(error)) throw error;

    const code = (error as { code?: string }).code ?? "";
    if (/CORRUPT|NOTADB/.test(code) || /malformed|not a database/i.test(String(error))) throw damaged(path);
    throw code ? unwritable(dataDir) : error;
  }
}

/** Another connection to the same data, for reading beside the one that writes. */
export function openForReading(dataDir: string): Database.Database {
  const db = new Database(dataFile(dataDir), { timeout: 5000 });
  db.exec("PRAGMA query_only = ON");
  // 64 MB: with the usual 2 MB, figures that jump back and forth in the file read the same pages again and again.
  db.exec("PRAGMA cache_size = -65536");
  keepStatements(db);
  return db;
}

/**
 * Whoever copies the data file alone after a stop gets the last sales too: until then they are in the log beside it.
 */
export function closeDatabase(db: Database.Database): void {
  if (!db.open) return;

  try {
    db.exec("PRAGMA wal_checkpoint(TRUNCATE)");
  } catch (error) {
    // On a full disk, for one. The next start goes on from the log.
    console.error("The last sales stay in the log beside the data file", error);
  }

  db.close();
}
