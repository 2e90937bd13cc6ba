import { parentPort, workerData } from "node:worker_threads";
import { Api, type Context } from "./kernel/api";
import { openForReading } from "./kernel/database";
import { ApiError } from "./kernel/errors";
import { type Asked, Download, type FromThread, type ThreadData, type ToThread } from "./kernel/reader";
import { Realtime } from "./kernel/realtime";
import { Sessions } from "./kernel/sessions";
import { Store } from "./kernel/store";
import { readTextsAhead } from "./orders/search";
import { ROUTES } from "./routes";

/*
 * The thread that answers what only reads and may take long: the same families of endpoints, on a connection of its
 * own.
 */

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
const context: Context = {
  store,
  sessions: new Sessions(store, now),
  realtime: new Realtime(),
  dataDir,
  messengers: {},
  now,
};
const api = new Api(context);
for (const family of ROUTES) family(api, context);

try {
  readTextsAhead(store);
} catch {
  // The server stops already, or the file is damaged there: whoever searches is told, and other questions are still
  // answered.
}

interface SentParts {
  parts: Parts;
  /** So many more are asked for. */
  wanted: number;
  isSending: boolean;
}

const files = new Map<number, SentParts>();
const tell = (answer: FromThread) => parentPort?.postMessage(answer);

function tellFailure(id: number, error: unknown): void {
  files.delete(id);
  if (error instanceof ApiError)
    tell({ id, refusal: { status: error.status, code: error.code, message: error.message, details: error.details } });
  else tell({ id, failure: error instanceof Error ? (error.stack ?? error.message) : String(error) });
}

function answer(id: number, { name, question, now: asked }: Asked): void {
  moment = asked;
  // All figures of one answer are of one moment, whatever is sold meanwhile.
  const found = store.reading(() => api.read(name, question));
  if (!(found instanceof Download)) return tell({ id, json: JSON.stringify(found ?? null) });

  const { parts } = found;
  files.set(id, {
    parts: Symbol.asyncIterator in parts ? parts[Symbol.asyncIterator]() : parts[Symbol.iterator](),
    wanted: 0,
    isSending: false,
  });
  tell({ id, file: { name: found.name, type: found.type } });
}

/** Each part waits for a busy till to pass it on: small ones are sent together. */
const FULL_BYTES = 64 * 1024;
/** After so long, others are answered. */
const LONGEST_MS = 30;

async function nextOf(parts: Parts): Promise<{ part: Uint8Array; isLast: boolean }> {
  const pieces: Uint8Array[] = [];
  const until = performance.now() + LONGEST_MS;

  for (let bytes = 0; bytes === 0 || (bytes < FULL_BYTES && performance.now() < until);) {
    const { done, value } = await parts.next();
    if (done) return { part: Buffer.concat(pieces), isLast: true };

    const piece = typeof value === "string" ? Buffer.from(value) : value;
    pieces.push(piece);
    bytes += piece.length;
  }

  return { part: Buffer.concat(pieces), isLast: false };
}

async function send(id: number, file: SentParts): Promise<void> {
  if (file.isSending) return;
  file.isSending = true;

  while (file.wanted > 0) {
    file.wanted -= 1;
    const { part, isLast } = await nextOf(file.parts);
    // Somebody left meanwhile.
    if (!files.has(id)) return;

    if (part.length > 0) tell({ id, part });

    if (isLast) {
      files.delete(id);
      return tell({ id, part: null });
    }

    await new Promise((resolve) => setImmediate(resolve));
  }

  file.isSending = false;
}

parentPort?.on("message", (told: ToThread) => {
  const { id } = told;

  try {
    if ("asked" in told) answer(id, told.asked);
    else if ("next" in told) {
      const file = files.get(id);
      if (!file) return;
      file.wanted += 1;
      send(id, file).catch((error: unknown) => tellFailure(id, error));
    } else if (id === 0) {
      db.close();
      process.exit();
    } else {
      const file = files.get(id);
      files.delete(id);
      void file?.parts.return?.();
    }
  } catch (error) {
    tellFailure(id, error);
  }
});
