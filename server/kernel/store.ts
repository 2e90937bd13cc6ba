import { randomUUID } from "node:crypto";
import type Database from "libsql";
import { isDiskFull, notFound } from "./errors";
import type { Row } from "./row";

/** Anything the restaurant keeps: an id and whatever its kind needs. */
export interface StoredRecord {
  id: string;
}

/** How a kind of record is listed: what it is looked up by, its state, and its moment. */
export interface KindOptions<T extends StoredRecord> {
  /** A value that finds the record across restaurants (an e-mail) or inside one (a barcode). */
  ref?: (record: T) => string | null | undefined;
  state?: (record: T) => string | null | undefined;
  at?: (record: T) => string;
  /** What a refusal calls it: "Produit introuvable". */
  label?: string;
  /** Told of each record that is written: keeps an index of the subject's own in step. */
  written?: (restaurantId: string, record: T) => void;
}

export interface ListQuery {
  state?: string | readonly string[];
  /** ISO times: from included, to excluded. */
  from?: string;
  to?: string;
  /**
   * Any of these texts in the stored JSON, such as `fieldText`: for rare marks that have no column of their own. Read
   * with a `from`.
   */
  holding?: readonly string[];
  order?: "oldest" | "newest";
  limit?: number;
  offset?: number;
}

/** How a field stands in the stored JSON. The types find this place too when the field gets another name. */
export const fieldText = <T>(field: keyof T & string, value: string | boolean): string =>
  `${JSON.stringify(field)}:${JSON.stringify(value)}`;

/**
 * One kind of record of every restaurant. All calls are synchronous and run inside the transaction of
 * the endpoint that makes them, so a refusal halfway leaves nothing behind.
 */
export class Kind<T extends StoredRecord> {
  constructor(
    private readonly db: Database.Database,
    private readonly kind: string,
    private readonly options: KindOptions<T> = {},
  ) {}

  find(restaurantId: string, id: string): T | undefined {
    const row = this.db
      .prepare("SELECT body FROM records WHERE restaurant_id = ? AND kind = ? AND id = ?")
      .get(restaurantId, this.kind, id) as Row | undefined;

    return row && this.read(row);
  }

  get(restaurantId: string, id: string): T {
    const record = this.find(restaurantId, id);
    if (!record) throw notFound(this.options.label ?? "Élément");
    return record;
  }

  /** The first record with this ref, with the restaurant that owns it. */
  findByRef(ref: string, restaurantId?: string): { restaurantId: string; record: T } | undefined {
    const row = (
      restaurantId === undefined
        ? this.db
            .prepare("SELECT restaurant_id, body FROM records WHERE kind = ? AND ref = ? LIMIT 1")
            .get(this.kind, ref)
        : this.db
            .prepare("SELECT restaurant_id, body FROM records WHERE kind = ? AND ref = ? AND restaurant_id = ? LIMIT 1")
            .get(this.kind, ref, restaurantId)
    ) as Row | undefined;

    return row && { restaurantId: String(row.restaurant_id), record: this.read(row) };
  }

  list(restaurantId: string, query: ListQuery = {}): T[] {
    const { sql, values } = this.where(restaurantId, query);
    const direction = query.order === "newest" ? "DESC" : "ASC";
    const page = query.limit === undefined ? "" : " LIMIT ? OFFSET ?";
    const paging = query.limit === undefined ? [] : [query.limit, query.offset ?? 0];
    // Without the named index, SQLite reads the whole history in the order of time to find the few records of several
    // states.
    const source = query.state === undefined ? "records" : "records INDEXED BY records_by_state";
    const rows = this.db
      .prepare(`SELECT body FROM ${source} ${sql} ORDER BY at ${direction}, id ${direction}${page}`)
      .all(...values, ...paging) as Row[];

    return rows.map((row) => this.read(row));
  }

  count(restaurantId: string, query: ListQuery = {}): number {
    const { sql, values } = this.where(restaurantId, query);
    return Number((this.db.prepare(`SELECT COUNT(*) AS n FROM records ${sql}`).get(...values) as Row).n);
  }

  /** Every state that records of this kind are in, or those that begin so. */
  states(restaurantId: string, beginning = ""): string[] {
    const rows = this.db
      .prepare(
        "SELECT DISTINCT state FROM records INDEXED BY records_by_state WHERE restaurant_id = ? AND kind = ? AND state >= ? AND state < ?",
      )
      .all(restaurantId, this.kind, beginning, `${beginning}\u{10FFFF}`) as Row[];

    return rows.map((row) => String(row.state));
  }

  /** Stores the record whole, new or not. */
  put(restaurantId: string, record: T): T {
    const { ref, state, at, written } = this.options;
    const moment =
      at?.(record) ??
      (record as { createdAt?: string }).createdAt ??
      this.momentOf(restaurantId, record.id) ??
      new Date().toISOString();

    this.db
      .prepare(
        "INSERT INTO records (restaurant_id, kind, id, ref, state, at, body) VALUES (?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO UPDATE SET ref = excluded.ref, state = excluded.state, at = excluded.at, body = excluded.body",
      )
      .run(
        restaurantId,
        this.kind,
        record.id,
        ref?.(record) ?? null,
        state?.(record) ?? null,
        moment,
        JSON.stringify(record),
      );
    written?.(restaurantId, record);
    return record;
  }

  create(restaurantId: string, fields: Omit<T, "id"> & { id?: string }): T {
    return this.put(restaurantId, { ...fields, id: fields.id ?? randomUUID() } as T);
  }

  patch(restaurantId: string, id: string, changes: Partial<T>): T {
    return this.put(restaurantId, { ...this.get(restaurantId, id), ...changes, id });
  }

  remove(restaurantId: string, id: string): boolean {
    return (
      this.db
        .prepare("DELETE FROM records WHERE restaurant_id = ? AND kind = ? AND id = ?")
        .run(restaurantId, this.kind, id).changes > 0
    );
  }

  private momentOf(restaurantId: string, id: string): string | undefined {
    const row = this.db
      .prepare("SELECT at FROM records WHERE restaurant_id = ? AND kind = ? AND id = ?")
      .get(restaurantId, this.kind, id) as Row | undefined;

    return row && String(row.at);
  }

  private where(restaurantId: string, { state, from, to, holding }: ListQuery) {
    const states = [state ?? []].flat();
    const clauses = ["restaurant_id = ?", "kind = ?"];
    const values: unknown[] = [restaurantId, this.kind];

    if (state !== undefined) {
      clauses.push(`state IN (${states.map(() => "?").join(", ")})`);
      values.push(...states);
    }

    if (from !== undefined) {
      clauses.push("at >= ?");
      values.push(from);
    }

    if (to !== undefined) {
      clauses.push("at < ?");
      values.push(to);
    }

    if (holding !== undefined) {
      clauses.push(`(${holding.map(() => "instr(body, ?) > 0").join(" OR ")})`);
      values.push(...holding);
    }

    return { sql: `WHERE ${clauses.join(" AND ")}`, values };
  }

  private read(row: Row): T {
    return JSON.parse(String(row.body)) as T;
  }
}

/** Who sent a write, and a digest of what it asked for. */
export interface GivenTo {
  memberId: string;
  deviceId?: string;
  content: string;
}

/** In the place of a restaurant, for settings of the data file itself. */
export const EVERYBODY = "";

const PROBE = "disk-probe";
const PROBE_BYTES = 64 * 1024;

/** The data file: its kinds of record, single settings, counters, and transactions around them. */
export class Store {
  private readonly settings: Kind<StoredRecord & { value: unknown }>;
  private readonly schemas = new Set<string>();
  private readonly lastSteps: Array<() => void> = [];
  private isFull = false;

  constructor(
    readonly db: Database.Database,
    /** In the reading thread: tables and indexes are made where the data is written. */
    private readonly isReadOnly = false,
  ) {
    this.settings = this.kind("setting");
  }

  kind<T extends StoredRecord>(name: string, options?: KindOptions<T>): Kind<T> {
    return new Kind<T>(this.db, name, options);
  }

  /** The data file with the tables and indexes that one subject needs beside the records. */
  withSchema(schema: string): Database.Database {
    if (!this.isReadOnly && !this.schemas.has(schema)) {
      this.db.exec(schema);
      // Tables made inside a transaction are gone again when it is rolled back: the next call has to make them anew.
      if (!this.db.inTransaction) this.schemas.add(schema);
    }

    return this.db;
  }

  /** A value of which each restaurant has one (its brand theme, its sales rules). */
  setting<T>(restaurantId: string, name: string, fallback: T): T {
    const stored = this.settings.find(restaurantId, name);
    return stored ? (stored.value as T) : fallback;
  }

  saveSetting<T>(restaurantId: string, name: string, value: T): T {
    this.settings.put(restaurantId, { id: name, value });
    return value;
  }

  /** The restaurants that have a record of this kind. */
  restaurants(kind: string): string[] {
    const rows = this.db.prepare("SELECT DISTINCT restaurant_id FROM records WHERE kind = ?").all(kind) as Row[];
    return rows.map((row) => String(row.restaurant_id));
  }

  /** The next whole number of a gapless series (order numbers, closings, fiscal numbers). */
  next(restaurantId: string, name: string): number {
    const row = this.db
      .prepare(
        "INSERT INTO counters (restaurant_id, name, value) VALUES (?, ?, 1) ON CONFLICT DO UPDATE SET value = value + 1 RETURNING value",
      )
      .get(restaurantId, name) as Row;

    return Number(row.value);
  }

  /** The last number that a series has given; 0 before the first. */
  last(restaurantId: string, name: string): number {
    const row = this.db
      .prepare("SELECT value FROM counters WHERE restaurant_id = ? AND name = ?")
      .get(restaurantId, name) as Row | undefined;

    return Number(row?.value ?? 0);
  }

  /** Work that belongs to every transaction, done at its end. */
  beforeCommit(work: () => void): void {
    this.lastSteps.push(work);
  }

  transaction<T>(work: () => T): T {
    try {
      this.db.exec("BEGIN IMMEDIATE");
      const result = work();
      for (const step of this.lastSteps) step();
      this.db.exec("COMMIT");
      return result;
    } catch (error) {
      if (isDiskFull(error)) this.isFull = true;
      // A transaction that never began, or that a full disk has ended, cannot be rolled back: the error of trying would
      // hide the real one.
      if (this.db.inTransaction) this.db.exec("ROLLBACK");
      throw error;
    }
  }

  /** All that is read in `work` is of one moment, whatever another connection writes meanwhile. */
  reading<T>(work: () => T): T {
    this.db.exec("BEGIN");

    try {
      return work();
    } finally {
      this.db.exec("ROLLBACK");
    }
  }

  /** Whether a write found no room, and one as long as a large order still finds none. */
  isOutOfRoom(): boolean {
    if (!this.isFull) return false;

    try {
      this.transaction(() => this.saveSetting(EVERYBODY, PROBE, " ".repeat(PROBE_BYTES)));
      this.saveSetting(EVERYBODY, PROBE, "");
      this.isFull = false;
    } catch (error) {
      if (!isDiskFull(error)) throw error;
    }

    return this.isFull;
  }

  /** The answer already given to a write with this key, if there was one, and to what and whom it was given. */
  recall(restaurantId: string, key: string): { status: number; body: unknown; givenTo: GivenTo } | undefined {
    const row = this.db
      .prepare("SELECT status, body, given_to FROM answers WHERE restaurant_id = ? AND key = ?")
      .get(restaurantId, key) as Row | undefined;

    return (
      row && {
        status: Number(row.status),
        body: JSON.parse(String(row.body)) as unknown,
        givenTo: JSON.parse(String(row.given_to)) as GivenTo,
      }
    );
  }

  /** The keys of the kept answers for which this holds. It reads them all. */
  answersWhere(restaurantId: string, holds: (body: unknown) => boolean): string[] {
    const keys: string[] = [];

    for (const { key, body } of this.db
      .prepare("SELECT key, body FROM answers WHERE restaurant_id = ?")
      .iterate(restaurantId) as Iterable<Row>) {
      if (holds(JSON.parse(String(body)))) keys.push(String(key));
    }

    return keys;
  }

  /** Changes what a kept answer says. Its write stays known, and is not done again. */
  reword(restaurantId: string, key: string, change: (body: unknown) => unknown): void {
    const known = this.recall(restaurantId, key);
    if (known)
      this.db
        .prepare("UPDATE answers SET body = ? WHERE restaurant_id = ? AND key = ?")
        .run(JSON.stringify(change(known.body)), restaurantId, key);
  }

  remember(restaurantId: string, key: string, givenTo: GivenTo, status: number, body: unknown, at: Date): void {
    this.db
      .prepare(
        "INSERT OR IGNORE INTO answers (restaurant_id, key, status, body, at, given_to) VALUES (?, ?, ?, ?, ?, ?)",
      )
      .run(restaurantId, key, status, JSON.stringify(body ?? null), at.toISOString(), JSON.stringify(givenTo));
  }
}
