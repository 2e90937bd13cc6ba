import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "libsql";
import { afterEach, beforeEach, expect, it } from "vitest";
import { openDatabase } from "./database";
import { StartError } from "./errors";
import { Store } from "./store";

let folder = "";
const file = () => join(folder, "varno.db");
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "varno-data-"));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

function otherProgram() {
  const db = new Database(file());
  db.exec("CREATE TABLE albums (title TEXT); INSERT INTO albums VALUES ('Été')");
  db.close();
}

function damaged() {
  const db = openDatabase(folder);
  const store = new Store(db);
  for (let id = 0; id < 400; id += 1) store.kind("order").put("r", { id: `${id}` });
  db.close();
  writeFileSync(file(), readFileSync(file()).fill(0xff, 8192, 40_000));
}

it.each([
  ["a text", () => writeFileSync(file(), "Photos of last summer")],
  ["another program's data", otherProgram],
  ["damaged data", damaged],
])("refuses %s in its place and leaves it untouched", (_name, prepare) => {
  prepare();
  const before = readFileSync(file());
  expect(() => openDatabase(folder)).toThrow(StartError);
  expect(readFileSync(file()).equals(before)).toBe(true);
});

it("refuses a folder in the place of the file", () => {
  mkdirSync(file());
  expect(() => openDatabase(folder)).toThrow(StartError);
});

it("refuses data that it may read but not change", () => {
  openDatabase(folder).close();
  chmodSync(file(), 0o444);
  chmodSync(folder, 0o555);
  // The administrator may write everywhere, so the file is opened as somebody else.
  const isRoot = process.geteuid?.() === 0;
  if (isRoot) process.seteuid?.(65_534);

  try {
    expect(() => openDatabase(folder)).toThrow(/cannot be written to/);
  } finally {
    if (isRoot) process.seteuid?.(0);
    chmodSync(folder, 0o755);
  }
});

it("keeps a subject's tables when the first call that needs them is refused", () => {
  const db = openDatabase(folder);
  const store = new Store(db);
  const notes = () =>
    store.withSchema("CREATE TABLE IF NOT EXISTS notes (text TEXT)").prepare("SELECT COUNT(*) AS n FROM notes").get();

  expect(() =>
    store.transaction(() => {
      notes();
      throw new Error("refused");
    }),
  ).toThrow("refused");
  expect(notes()).toMatchObject({ n: 0 });
  db.close();
});
