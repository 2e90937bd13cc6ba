import { mkdtempSync, openSync, closeSync, rmSync, writeSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "libsql";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { checkLater } from "./checkLater";
import { closeDatabase, openDatabase } from "./database";
import { Store } from "./store";

/** How much the disk has left, where a test says so. */
const disk = vi.hoisted(() => ({ freeBytes: undefined as number | undefined }));
vi.mock("node:fs", async (original) => {
  const fs = await original<typeof import("node:fs")>();

  return {
    ...fs,
    statfsSync: (path: string) =>
      disk.freeBytes === undefined ? fs.statfsSync(path) : { bavail: disk.freeBytes, bsize: 1 },
  };
});

let folder = "";
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "varno-upgrade-"));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const MANY = 100_050;

it("takes over every record of an earlier version, also when its first start was cut short", () => {
  const old = new Database(join(folder, "varno.db"));
  old.exec(`
    CREATE TABLE records (restaurant_id TEXT NOT NULL, kind TEXT NOT NULL, id TEXT NOT NULL, ref TEXT, state TEXT, at TEXT NOT NULL, body TEXT NOT NULL, PRIMARY KEY (restaurant_id, kind, id)) WITHOUT ROWID;
    CREATE TABLE answers (restaurant_id TEXT NOT NULL, key TEXT NOT NULL, status INTEGER NOT NULL, body TEXT NOT NULL, at TEXT NOT NULL, PRIMARY KEY (restaurant_id, key)) WITHOUT ROWID;
    INSERT INTO answers VALUES ('r', 'sale', 200, '{"order":1}', '2026-01-01T10:00:00.000Z');
    CREATE INDEX orders_of_s ON records (restaurant_id, at) WHERE kind = 'order' AND restaurant_id = 's';
    CREATE TABLE records_draft (half TEXT);
    BEGIN;
  `);
  const insert = old.prepare("INSERT INTO records VALUES (?, 'order', ?, NULL, 'PAID', '2026-01-01T10:00:00.000Z', ?)");
  for (let index = 0; index < MANY; index++)
    insert.run(index % 2 === 0 ? "r" : "s", `${index}`, JSON.stringify({ id: `${index}` }));
  old.exec("COMMIT");
  old.close();

  const db = openDatabase(folder);
  const store = new Store(db);
  const orders = store.kind("order");
  expect([orders.count("r"), orders.count("s")]).toEqual([MANY / 2, MANY / 2]);
  expect([orders.find("r", "0"), orders.find("s", `${MANY - 1}`)]).toEqual([{ id: "0" }, { id: `${MANY - 1}` }]);
  expect(store.recall("r", "sale")).toMatchObject({ status: 200, body: { order: 1 } });
  expect(
    db
      .prepare("SELECT COUNT(*) AS n FROM records INDEXED BY orders_of_s WHERE kind = 'order' AND restaurant_id = 's'")
      .get(),
  ).toMatchObject({ n: MANY / 2 });
  expect(
    db
      .prepare(
        "SELECT COUNT(*) AS n FROM sqlite_master WHERE sql LIKE '%records%WITHOUT ROWID%' OR name LIKE '%draft%'",
      )
      .get(),
  ).toMatchObject({ n: 0 });
  closeDatabase(db);
}, 60_000);

it("takes them over on a disk with little room, though half a copy of an earlier start fills it", () => {
  const old = new Database(join(folder, "varno.db"));
  old.exec(`
    CREATE TABLE records (restaurant_id TEXT NOT NULL, kind TEXT NOT NULL, id TEXT NOT NULL, ref TEXT, state TEXT, at TEXT NOT NULL, body TEXT NOT NULL, PRIMARY KEY (restaurant_id, kind, id)) WITHOUT ROWID;
    INSERT INTO records VALUES ('r', 'order', '1', NULL, 'PAID', '2026-01-01T10:00:00.000Z', json_object('id', '1', 'note', hex(zeroblob(500000))));
    CREATE TABLE records_draft AS SELECT body || body FROM records;
  `);
  old.close();
  disk.freeBytes = 1_200_000;
  const db = openDatabase(folder);
  disk.freeBytes = undefined;
  expect(
    db
      .prepare(
        "SELECT COUNT(*) AS n FROM sqlite_master WHERE sql LIKE '%records%WITHOUT ROWID%' OR name LIKE '%draft%'",
      )
      .get(),
  ).toMatchObject({ n: 0 });
  expect(new Store(db).kind("order").find("r", "1")).toMatchObject({ id: "1" });
  closeDatabase(db);
});

it("finds damage in the data file beside the selling, and none in a sound one", async () => {
  const db = openDatabase(folder);
  const orders = new Store(db).kind("order");
  for (let id = 0; id < 2000; id++) orders.put("r", { id: `${id}` });
  closeDatabase(db);
  const told = vi.fn();
  const said = vi.spyOn(console, "error").mockImplementation(() => {});
  checkLater(folder, told);
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(told).not.toHaveBeenCalled();
  const file = openSync(join(folder, "varno.db"), "r+");
  writeSync(file, Buffer.alloc(40_000, 0xff), 0, 40_000, 80_000);
  closeSync(file);
  checkLater(folder, told);
  await vi.waitFor(() => expect(told).toHaveBeenCalledOnce(), { timeout: 15_000 });
  expect(String(said.mock.calls)).toMatch(/is damaged/);
  said.mockRestore();
});
