/*
 * Starts real servers on a throwaway data folder, leaves that folder in a certain state, and
 * checks what the next start makes of it. Several tests bring the state about by running a server
 * in a child process and killing it, so that no orderly stop can tidy up. The rules under test are
 * mostly those of takeFolder: the lock, the mark of a very first start, and the refusal to fill a
 * folder whose data file is lost. A refusal is read from the message of the rejected start, and a
 * sale on the next server shows that the folder still works.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { afterEach, beforeEach, expect, it } from "vitest";
import { COMPTOIR } from "../demo/signIn";
import { startServer } from "../server";
import { demoClient } from "../testing/demoClient";
import { startTestServer } from "../testing/testServer";
import { openDatabase } from "./database";
import { eraseAtStop } from "./erasure";
import { EVERYBODY, Store } from "./store";

let folder = "";
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "varno-folder-"));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const sell = async (server: Awaited<ReturnType<typeof startTestServer>>) =>
  (
    await demoClient(server)("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [{ productId: "the", quantity: 1 }],
    })
  ).body.order as { id: string };

/**
 * Read as latin1, each byte becomes one character, so two listings are equal only if the files
 * hold the same bytes. Folders themselves are not listed.
 */
const contents = () =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => [entry.name, readFileSync(join(entry.parentPath, entry.name), "latin1")]);

/**
 * The name "uploads" is one of those that refuseLostData looks for beside the data file; what the
 * photo holds does not matter.
 */
const photo = () => {
  mkdirSync(join(folder, "uploads"));
  writeFileSync(join(folder, "uploads", "photo.png"), "x");
};

// None of these folders holds varno.new, so what is found there counts as the remains of a
// restaurant and not of an interrupted first start. A data file of zero bytes is as good as lost,
// but the message then says "empty".
it.each([
  ["the log of the last sales", "missing", () => writeFileSync(join(folder, "varno.db-wal"), "the last sales")],
  ["photos", "missing", photo],
  ["photos", "empty", () => (photo(), writeFileSync(join(folder, "varno.db"), ""))],
])("makes no new restaurant beside %s when the data file is %s", async (_name, state, prepare) => {
  prepare();
  const before = contents();
  await expect(startServer({ dataDir: folder, port: 0, demo: "quick" })).rejects.toThrow(
    new RegExp(`is ${state}.*put back`),
  );
  // The refusal has to come before takeFolder writes its mark and its lock, or a second try would
  // find other contents than the first.
  expect(contents()).toEqual(before);
});

it("has every sale in the one data file after a stop", async () => {
  const server = await startTestServer({ dataDir: folder });
  const { id } = await sell(server);
  await server.stop();
  const copy = join(folder, "copy");
  mkdirSync(copy);
  // Only varno.db is copied, without a log beside it. The sale is found in the copy only if the
  // stop has brought the log into the data file.
  copyFileSync(join(folder, "varno.db"), join(copy, "varno.db"));
  const other = await startTestServer({ dataDir: copy });
  expect(other.context.store.kind("order").find(COMPTOIR.id, id)).toBeDefined();
  await other.stop();
  rmSync(join(folder, "varno.db"));
  // The stop clears nothing away while the data file has contents, so what stood beside it is
  // still there and gives the loss away.
  await expect(startServer({ dataDir: folder, port: 0, demo: "quick" })).rejects.toThrow(/is missing/);
});

it("refuses a second server on the folder with the address of the first, and none after a power cut", async () => {
  // A process of its own is needed because it is killed later. JSON.stringify turns the paths into
  // string literals, so backslashes and quotes in them survive.
  const program = `import { startServer } from ${JSON.stringify(new URL("../server.ts", import.meta.url).href)}; console.log((await startServer({ dataDir: ${JSON.stringify(folder)}, port: 0, demo: "quick" })).url);`;
  const first = spawn(process.execPath, ["--import", "tsx", "--input-type=module", "--eval", program], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  // The address is printed once startServer has resolved, so the folder is locked by the time this
  // line goes on.
  const [said] = (await once(first.stdout, "data")) as [Buffer];
  const url = String(said).trim();
  await expect(startServer({ dataDir: folder, port: 0, demo: "quick" })).rejects.toThrow(`already running at ${url}`);
  // The refused start closes only its own connection to the lock, and the first server must go on
  // answering.
  expect((await fetch(`${url}/health`)).status).toBe(200);
  const ended = once(first, "exit");
  first.kill("SIGKILL");
  // The operating system gives the lock back when the process ends. A start before that could
  // still be refused.
  await ended;
  const next = await startTestServer({ dataDir: folder });
  // The lock also holds between two starts in one process, since takeFolder opens a connection of
  // its own at each call.
  await expect(startServer({ dataDir: folder, port: 0 })).rejects.toThrow(/already running/);
  await sell(next);
  await next.stop();
});

const startIn = (dataDir: string) =>
  spawn(
    process.execPath,
    [
      "--import",
      "tsx",
      "--input-type=module",
      "--eval",
      `import { startServer } from ${JSON.stringify(new URL("../server.ts", import.meta.url).href)}; await startServer({ dataDir: ${JSON.stringify(dataDir)}, port: 0, demo: "quick" });`,
    ],
    { stdio: "inherit" },
  );

it("begins again after a very first start that was killed at once", async () => {
  // Two moments of a first start: the lock is there but perhaps no data file yet, and then the
  // data file is there but perhaps unfinished. The mark varno.new is written before both, which is
  // how the next start knows that nothing was lost.
  for (const left of ["varno.lock", "varno.db"]) {
    const first = startIn(folder);
    // Looks again at every turn of the event loop, to kill the child as soon as the file appears.
    while (!existsSync(join(folder, left))) await setImmediate();
    const ended = once(first, "exit");
    first.kill("SIGKILL");
    await ended;
    const next = await startTestServer({ dataDir: folder });
    await sell(next);
    await next.stop();
    // From now on there is something to lose.
    rmSync(join(folder, "varno.db"));
    await expect(startServer({ dataDir: folder, port: 0, demo: "quick" })).rejects.toThrow(/is missing/);
    rmSync(folder, { recursive: true });
    mkdirSync(folder);
  }
}, 120_000);

it("says that a port is taken before it writes the data file anew, which may take minutes", async () => {
  const [other, own] = await Promise.all([startTestServer(), startTestServer({ dataDir: folder })]);
  await own.stop();

  // Opens the data file without a server, so none may be running on the folder. The callback must
  // be synchronous, because the file is closed as soon as it returns.
  const reading = <T>(read: (store: Store) => T): T => {
    const db = openDatabase(folder);
    const result = read(new Store(db));
    db.close();
    return result;
  };

  reading(eraseAtStop);
  await expect(startServer({ dataDir: folder, port: Number(new URL(other.url).port) })).rejects.toThrow(
    /already in use/,
  );
  const isDue = () => reading((store) => store.setting(EVERYBODY, "erasure-due", false));
  // Still due: the start failed at the port before the erasure could clear the setting. The next
  // ordinary start and stop clears it.
  expect(isDue()).toBe(true);
  await (await startTestServer({ dataDir: folder })).stop();
  expect(isDue()).toBe(false);
  await other.dispose();
});

// No file of this process may grow, as on a full disk.
it.runIf(process.platform !== "win32")(
  "leaves nothing behind when the very first start finds no room",
  async () => {
    // Prints the refusal instead of failing, as the pipe is no file and is not held by the limit
    // below.
    const program = `import { startServer } from ${JSON.stringify(new URL("../server.ts", import.meta.url).href)}; await startServer({ dataDir: ${JSON.stringify(folder)}, port: 0, demo: "quick" }).catch((error) => console.log(error.message)); process.exit();`;
    const first = spawn(
      "sh",
      [
        "-c",
        'ulimit -f 0; exec "$@"',
        "sh",
        process.execPath,
        "--import",
        "tsx",
        "--input-type=module",
        "--eval",
        program,
      ],
      { env: { ...process.env, TSX_DISABLE_CACHE: "1" }, stdio: ["ignore", "pipe", "inherit"] },
    );
    // Both events are awaited from the start, or the exit could pass unheard while the output is
    // read.
    const [[said]] = (await Promise.all([once(first.stdout, "data"), once(first, "exit")])) as [[Buffer], unknown];
    expect([String(said), readdirSync(folder)]).toEqual([expect.stringContaining("cannot be written to"), []]);
    const next = await startTestServer({ dataDir: folder });
    await sell(next);
    await next.stop();
  },
  120_000,
);

it("refuses a data file that was cut", async () => {
  await (await startTestServer({ dataDir: folder })).stop();
  const file = join(folder, "varno.db");
  // Keeps about half, rounded down to a multiple of 4096 bytes: of 45056 bytes, 5 times 4096
  // remain, which is 20480. The beginning stays whole, so the file still looks like a database.
  truncateSync(file, Math.floor(readFileSync(file).length / 8192) * 4096);
  await expect(startServer({ dataDir: folder, port: 0 })).rejects.toThrow(/is damaged/);
});
