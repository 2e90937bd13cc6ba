import { once } from "node:events";
import { dirname, join } from "node:path";
import { Readable } from "node:stream";
import { fileURLToPath } from "node:url";
import { Worker } from "node:worker_threads";
import { ApiError } from "./errors";

/** A file that is written while it is sent: the whole of it never stands in memory. */
export class Download {
  constructor(
    readonly name: string,
    readonly type: string,
    /** Some ten thousand characters each: the thread answers other questions between two parts. */
    readonly parts: Iterable<string | Uint8Array> | AsyncIterable<string | Uint8Array>,
  ) {}
}

export interface Asked {
  /** The name under which a family of endpoints has registered the question. */
  name: string;
  question: unknown;
  now: Date;
}

/** A path, as the tests of the till have another `URL` than Node.js. */
const THREAD = join(dirname(fileURLToPath(import.meta.url)), "../thread.js");

export interface ThreadData {
  dataDir: string;
  isEnding: Int32Array<SharedArrayBuffer>;
}

/** What the reading thread is told. `stop` ends the file with this id; with the id 0 it ends the thread. */
export type ToThread = { id: number; asked: Asked } | { id: number; next: true } | { id: number; stop: true };

/** What it answers: a text of JSON, or a file part by part. */
export type FromThread = { id: number } & (
  | { json: string }
  | { file: { name: string; type: string } }
  | { part: Uint8Array | null }
  | { refusal: Pick<ApiError, "status" | "code" | "message" | "details"> }
  | { failure: string }
);

/** A file as the answer to a request carries it. */
export interface SentFile {
  name: string;
  type: string;
  content: Readable;
}

const errorOf = (answer: FromThread): Error | undefined => {
  if ("refusal" in answer)
    return new ApiError(answer.refusal.status, answer.refusal.code, answer.refusal.message, answer.refusal.details);
  return "failure" in answer ? new Error(answer.failure) : undefined;
};

/**
 * So many parts of a file are asked for ahead. With one alone, the reading thread would stand still after each of a
 * thousand parts until the busy main thread asks for the next.
 */
const AHEAD = 2;

/**
 * The thread that reads while the others sell. It starts with the first question and has its own connection to the same
 * data; several questions share it, and a file gives way to them after each part.
 */
export class Reader {
  private thread: Worker | undefined;
  private last = 0;
  /** Seen by the thread in the middle of a long question too. */
  private readonly isEnding = new Int32Array(new SharedArrayBuffer(4));
  private readonly waiting = new Map<number, (answer: FromThread) => void>();

  constructor(private readonly dataDir: string) {}

  /**
   * Called soon after the start, so that the first question of the day does not wait for the thread to load its code.
   */
  start(): Worker {
    if (this.thread) return this.thread;

    const thread = new Worker(THREAD, {
      workerData: { dataDir: this.dataDir, isEnding: this.isEnding } satisfies ThreadData,
      execArgv: [],
    });

    this.thread = thread;
    thread.unref();
    thread.on("message", (answer: FromThread) => this.waiting.get(answer.id)?.(answer));

    const end = (reason: string) => {
      if (this.thread !== thread) return;
      // The next question starts another one.
      this.thread = undefined;
      for (const [id, tell] of this.waiting) tell({ id, failure: reason });
    };

    thread.on("error", (error) => end(`The reading thread failed: ${String(error)}`));
    thread.on("exit", () => end("The reading thread ended"));
    return thread;
  }

  /** The answer as a text of JSON, or as a file that is still being written. */
  ask(asked: Asked): Promise<string | SentFile> {
    const thread = this.start();
    const id = ++this.last;

    return new Promise((resolve, reject) => {
      this.waiting.set(id, (answer) => {
        if ("file" in answer) return resolve({ ...answer.file, content: this.contentOf(thread, id) });
        this.waiting.delete(id);
        if ("json" in answer) resolve(answer.json);
        else reject(errorOf(answer) ?? new Error("The reading thread answered out of turn"));
      });
      thread.postMessage({ id, asked } satisfies ToThread);
    });
  }

  private contentOf(thread: Worker, id: number): Readable {
    let expected = 0;
    const content = new Readable({
      highWaterMark: 256 * 1024,
      read: () => {
        for (; expected < AHEAD; expected++) thread.postMessage({ id, next: true } satisfies ToThread);
      },
      destroy: (error, done) => {
        // The person left, or it is over.
        if (this.waiting.delete(id)) thread.postMessage({ id, stop: true } satisfies ToThread);
        done(error);
      },
    });

    this.waiting.set(id, (answer) => {
      expected -= 1;
      // Break the connection: otherwise the browser would save half a file as a complete one.
      if ("part" in answer) content.push(answer.part);
      else content.destroy(errorOf(answer));
    });
    return content;
  }

  /**
   * The thread ends by itself, between two readings: to end it from here in the middle of one takes the whole process
   * down with it, and the last sales would not get into the data file.
   */
  async close(): Promise<void> {
    const { thread } = this;
    if (!thread) return;

    // Nothing else may keep this process alive by now.
    thread.ref();
    const ended = once(thread, "exit");
    Atomics.store(this.isEnding, 0, 1);
    thread.postMessage({ id: 0, stop: true } satisfies ToThread);
    await ended;
    Atomics.store(this.isEnding, 0, 0);
  }
}
