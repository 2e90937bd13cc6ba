/*
 * Tries `openDatabase` and `checkLater` on real files, in a new folder for each test. Helpers put
 * a foreign, unreleased, newer or damaged file in place, and the tests look at the refusal, the
 * bytes left on disk or the notes that data steps wrote. `DATA_STEPS` and `console` are shared
 * with the code under test, so a test that changes them puts them back.
 */
import {
  chmodSync,
  closeSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readFileSync,
  rmSync,
  writeFileSync,
  writeSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "libsql";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { checkLater } from "./checkLater";
import { closeDatabase, openDatabase } from "./database";
import { DATA_STEPS } from "./dataSteps";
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

/** As builds before the first release kept it. */
function unreleased() {
  const db = new Database(file());
  // With no data steps, 1 is also the version of a current file. Only the application id, which is
  // not set here, tells the two apart.
  db.exec("CREATE TABLE records (restaurant_id TEXT, kind TEXT, id TEXT, body TEXT); PRAGMA user_version = 1");
  db.close();
}

function newer() {
  const db = openDatabase(folder);
  // One above the newest known version, which is 1 plus the number of steps.
  db.exec(`PRAGMA user_version = ${DATA_STEPS.length + 2}`);
  closeDatabase(db);
}

function damaged() {
  const db = openDatabase(folder);
  const store = new Store(db);
  for (let id = 0; id < 400; id += 1) store.kind("order").put("r", { id: `${id}` });
  db.close();
  // The first 8192 bytes stay whole, so the look at the head passes and `quick_check` has to find
  // the damage. The 400 records make the file long enough: `fill` throws if its end lies beyond
  // the buffer.
  writeFileSync(file(), readFileSync(file()).fill(0xff, 8192, 40_000));
}

it.each([
  ["a text", () => writeFileSync(file(), "Photos of last summer"), /is not a VARNO data file/],
  ["another program's data", otherProgram, /by another program/],
  ["data of before the first release", unreleased, /before the first release/],
  ["data of a newer version", newer, /by a newer version/],
  ["damaged data", damaged, /is damaged/],
])("refuses %s in its place and leaves it untouched", (_name, prepare, refusal) => {
  prepare();
  const before = readFileSync(file());
  expect(() => openDatabase(folder)).toThrow(StartError);
  expect(() => openDatabase(folder)).toThrow(refusal);
  expect(readFileSync(file()).equals(before)).toBe(true);
});

it("takes data of an earlier version through each step once, and none of a step that fails", () => {
  const db = openDatabase(folder);
  new Store(db).kind("order").put("r", { id: "1" });
  closeDatabase(db);
  const steps = DATA_STEPS as Array<(typeof DATA_STEPS)[number]>;
  const released = steps.length;
  const said = vi.spyOn(console, "log").mockImplementation(() => {});
  const addNote = (note: string) => (data: Database.Database) =>
    data.exec(`UPDATE records SET body = json_set(body, '$.note', coalesce(body ->> '$.note', '') || '${note}')`);

  const noteAfter = () => {
    const opened = openDatabase(folder);
    const order = new Store(opened).kind("order").get("r", "1");
    closeDatabase(opened);
    return (order as { note?: string }).note;
  };

  try {
    steps.push(addNote("a"));
    expect(noteAfter()).toBe("a");
    // Each step commits together with its version number. So "b" stays when the next step throws,
    // while the "c" written just before the throw is rolled back. The following start begins at
    // the replaced step and gives "abd", and the one after it runs nothing.
    steps.push(addNote("b"), (data) => {
      addNote("c")(data);
      throw new Error("A step with a fault");
    });
    expect(noteAfter).toThrow("A step with a fault");
    steps[released + 2] = addNote("d");
    expect([noteAfter(), noteAfter()]).toEqual(["abd", "abd"]);
  } finally {
    steps.length = released;
    said.mockRestore();
  }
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
    // The rights come back first: the other user may not change the folder's mode, and `afterEach`
    // needs a writable folder to empty it.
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

it("finds damage in the data file beside the selling, and none in a sound one", async () => {
  const db = openDatabase(folder);
  const orders = new Store(db).kind("order");
  for (let id = 0; id < 2000; id++) orders.put("r", { id: `${id}` });
  // Copies the log into the data file. Pages still in the log would be read in place of those
  // overwritten below, and could hide the damage.
  closeDatabase(db);
  const told = vi.fn();
  const said = vi.spyOn(console, "error").mockImplementation(() => {});
  checkLater(folder, told);
  // A sound file gives no signal at all, so the test can only wait a while and see that nothing
  // was told.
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
