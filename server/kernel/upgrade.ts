import { statfsSync } from "node:fs";
import type Database from "libsql";
import type { Row } from "./row";

/*
 * The first start of a version on the data of an earlier one. With years of sales it takes a while, so it says what it
 * does.
 */

const say = (text: string) =>
  console.log(`Preparing the data for this version, the till opens when it is done: ${text}`);

/** How much of the data file is in use, and how much of it can be written to again. */
export const spaceIn = (db: Database.Database) =>
  db
    .prepare(
      "SELECT (page_count - freelist_count) * page_size AS used, freelist_count * page_size AS free FROM pragma_page_count, pragma_freelist_count, pragma_page_size",
    )
    .get() as { used: number; free: number };

/** What is done in a moment needs no words. */
export const QUICK_BYTES = 64 * 1024 * 1024;

/** Makes the tables and indexes that the data file does not have yet. */
export function makeMissing(db: Database.Database, schemas: readonly string[]): void {
  const known = new Set((db.prepare("SELECT name FROM sqlite_master").all() as Row[]).map(({ name }) => name));
  const missing = schemas
    .flatMap((schema) => schema.split(";"))
    .flatMap((statement) => {
      const [, name] = /IF NOT EXISTS (\w+)/.exec(statement) ?? [];
      return name === undefined || known.has(name) ? [] : { name, statement };
    });
  const isLong = spaceIn(db).used > QUICK_BYTES;
  missing.forEach(({ name, statement }, index) => {
    if (isLong) say(`${name}, ${index + 1} of ${missing.length}`);
    db.exec(statement);
  });
}

const COPIED_AT_ONCE = 20_000;
/** Room for so many: they are written into the log beside the data file before they get into it. */
const LOG_BYTES = 512 * 1024 * 1024;

/**
 * Indexes of a few records each, such as the refunds, are filled while the records are copied: to make them afterwards
 * reads all records once for each. The large ones are made quicker afterwards, in their own order.
 */
function moveSmallIndexes(db: Database.Database, table: string, draft: string): void {
  const small = db
    .prepare("SELECT name, sql FROM sqlite_master WHERE type = 'index' AND tbl_name = ? AND sql LIKE '% WHERE %'")
    .all(table) as Row[];

  for (const { name, sql } of small)
    db.exec(
      `BEGIN IMMEDIATE; DROP INDEX ${String(name)}; ${String(sql).replace(` ON ${table} `, ` ON ${draft} `)}; COMMIT`,
    );
}

/**
 * Earlier versions kept whole records in the tree of their keys, which had them read a dozen pages for each. They are
 * copied into a table of the same name. Until the last step the old one is whole: after a power cut it begins anew.
 */
export function rebuildOldTables(db: Database.Database, dataDir: string): void {
  for (const [table, key] of [
    ["records", "restaurant_id, kind, id"],
    ["answers", "restaurant_id, key"],
  ] as const) {
    const sql = String(
      (db.prepare("SELECT sql FROM sqlite_master WHERE name = ?").get(table) as Row | undefined)?.sql ?? "",
    );

    if (!/WITHOUT ROWID/.test(sql)) continue;
    const draft = `${table}_draft`;
    // What a start that was cut short has copied would else fill the disk for good.
    db.exec(`DROP TABLE IF EXISTS ${draft}`);
    const { used, free } = spaceIn(db);
    const needed = Math.max(used - free, Math.min(used, LOG_BYTES));
    const { bavail, bsize } = statfsSync(dataDir);

    if (bavail * bsize < needed) {
      console.log(
        `The data can be read much faster once ${Math.ceil(needed / 1e9)} GB are free on the disk: the next start then sees to it.`,
      );
      return;
    }

    const count = (name: string) => Number((db.prepare(`SELECT COUNT(*) AS n FROM ${name}`).get() as Row).n);
    const total = count(table);
    db.exec(sql.replace(table, draft).replace(/\)\s*WITHOUT ROWID/, ")"));
    moveSmallIndexes(db, table, draft);
    const columns = (db.prepare(`PRAGMA table_info(${table})`).all() as Row[]).map(({ name }) => name).join(", ");
    const last = db.prepare(`SELECT ${key} FROM ${draft} ORDER BY rowid DESC LIMIT 1`).raw();
    const marks = key.replace(/\w+/g, "?");

    for (let done = 0; done < total; done += COPIED_AT_ONCE) {
      if (used > QUICK_BYTES) say(`${table}, ${Math.floor((100 * done) / total)} %`);
      const after = last.get() as unknown[] | undefined;
      db.prepare(
        `INSERT INTO ${draft} (${columns}) SELECT ${columns} FROM ${table} ${after ? `WHERE (${key}) > (${marks})` : ""} ORDER BY ${key} LIMIT ${COPIED_AT_ONCE}`,
      ).run(...(after ?? []));
    }

    if (count(draft) !== total) throw new Error(`${table} could not be copied whole`);
    db.exec(`BEGIN IMMEDIATE; DROP TABLE ${table}; ALTER TABLE ${draft} RENAME TO ${table}; COMMIT`);
  }
}
