import { parentPort, workerData } from "node:worker_threads";
import { Api, type Context } from "./kernel/api";
import { openForReading } from "./kernel/database";
import { ApiError } from "./kernel/errors";
import { type Asked, Download, type FromThread, type ThreadData, type ToThread } from "./kernel/reader";
import { Realtime } from "./kernel/realtime";
import { Sessions } from "./kernel/sessions";
import { Store } from "./kernel/store";
import { ROUTES } from "./routes";

/* The thread that answers what only reads and may take long: the same families of endpoints, on a connection of its own. */

type Parts = Iterator<string | Uint8Array> | AsyncIterator<string | Uint8Array>;

const { dataDir, isEnding } = workerData as ThreadData;
const db = openForReading(dataDir);
const prepare = db.prepare.bind(db);
db.prepare = ((sql: string) => {
  // Whoever stops the server does not wait for the rest of a long question.
  if (Atomics.load(isEnding, 0) === 1) throw new Error("The reading thread ended");
  return prepare(sql);
}) as typeof db.prepare;
const store = new Store(db, true);
let moment = new Date();
const now = () => moment;
const context: Context = { store, sessions: new Sessions(store, now), realtime: new Realtime(), dataDir, messengers: {}, now };
const api = new Api(context);
for (const family of ROUTES) family(api, context);

const files = new Map<number, Parts>();
const tell = (answer: FromThread) => parentPort?.postMessage(answer);

function tellFailure(id: number, error: unknown): void {
  files.delete(id);
  if (error instanceof ApiError) tell({ id, refusal: { status: error.status, code: error.code, message: error.message, details: error.details } });
  else tell({ id, failure: error instanceof Error ? (error.stack ?? error.message) : String(error) });
}

function answer(id: number, { name, question, now: asked }: Asked): void {
  moment = asked;
  // All figures of one answer are of one moment, whatever is sold meanwhile.
  const found = store.reading(() => api.read(name, question));
  if (!(found instanceof Download)) return tell({ id, json: JSON.stringify(found ?? null) });
  const { parts } = found;
  files.set(id, Symbol.asyncIterator in parts ? parts[Symbol.asyncIterator]() : parts[Symbol.iterator]());
  tell({ id, file: { name: found.name, type: found.type } });
}

async function sendNext(id: number): Promise<void> {
  const next = await files.get(id)?.next();
  // Somebody left meanwhile.
  if (!next || !files.has(id)) return;
  if (next.done) files.delete(id);
  tell({ id, part: next.done ? null : typeof next.value === "string" ? Buffer.from(next.value) : next.value });
}

parentPort?.on("message", (told: ToThread) => {
  const { id } = told;
  try {
    if ("asked" in told) answer(id, told.asked);
    else if ("next" in told) sendNext(id).catch((error: unknown) => tellFailure(id, error));
    else if (id === 0) {
      db.close();
      process.exit();
    } else {
      const parts = files.get(id);
      files.delete(id);
      void parts?.return?.();
    }
  } catch (error) {
    tellFailure(id, error);
  }
});
