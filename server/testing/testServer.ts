import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type RunningServer, type ServerOptions, startServer } from "../server";
import { playPlain } from "./plain/plainServer";

/** What happens to the answers of a test's back end. The write itself is done: only the answer is lost. */
export interface Faults {
  /** Return true to cut the connection instead of answering. */
  dropAnswer: (request: { method: string; url: string }) => boolean;
}

export interface TestServerOptions extends Partial<ServerOptions> {
  /** It plays a restaurant's own server, which knows none of our additions. */
  plain?: boolean;
}

export interface TestServer {
  readonly url: string;
  readonly context: RunningServer["context"];
  readonly dataDir: string;
  faults: Faults;
  /** Of a plain server: the headers and endpoints that it was asked for and does not have. */
  readonly missed: string[];
  /** A server that was started plain can become our own back end, and plain again. */
  isPlain: boolean;
  stop: () => Promise<void>;
  /** The same data on the same port, as after a power cut. */
  restart: () => Promise<void>;
  /** Stops it for good and removes its data. */
  dispose: () => Promise<void>;
}

/**
 * A real back end on a free port with the demo restaurants, and data of its own. Past sales take a moment to make:
 * a test that needs them asks for `demo: "full"`, one that wants no restaurant at all for `demo: "none"`.
 */
export async function startTestServer({ plain, ...options }: TestServerOptions = {}): Promise<TestServer> {
  const dataDir = options.dataDir ?? mkdtempSync(join(tmpdir(), "varno-test-"));
  const faults: Faults = { dropAnswer: () => false };
  const missed: string[] = [];
  const start = (port: number) =>
    startServer({
      demo: "quick",
      ...options,
      dataDir,
      port,
      extend: async (app, context) => {
        app.addHook("onSend", async (request) => {
          if (test.faults.dropAnswer({ method: request.method, url: request.url })) request.raw.socket.destroy();
        });
        if (plain) playPlain(app, context, { missed, isPlain: () => test.isPlain });
        await options.extend?.(app, context);
      },
    });

  let running: RunningServer | undefined;
  const test = {
    faults,
    missed,
    isPlain: plain === true,
    dataDir,
    get url() {
      return url;
    },
    get context() {
      if (!running) throw new Error("The test server is stopped");
      return running.context;
    },
    stop: async () => {
      await running?.close();
      running = undefined;
    },
    restart: async () => {
      await test.stop();
      running = await start(Number(new URL(url).port));
    },
    dispose: async () => {
      await test.stop();
      rmSync(dataDir, { recursive: true, force: true });
    },
  };

  running = await start(0);
  const url = running.url;
  return test;
}
