import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { wait } from "@/core/lib/wait";
import { BROWSER, DEVICE } from "../e2e/harness";

type Send = (method: string, params?: object, sessionId?: string) => Promise<unknown>;

/** The compiler wraps named functions in a helper that the page does not have. */
export const COMPILER_HELPER = "globalThis.__name = (named) => named";

/** What a measurement does with a page. Functions run in the page: they see their argument and nothing else. */
export interface QuietPage {
  run: <Result, Argument>(work: (argument: Argument) => Result, argument: Argument) => Promise<Awaited<Result>>;
  /** Waits for a function of the page to answer true. */
  until: <Argument>(condition: (argument: Argument) => unknown, argument: Argument) => Promise<void>;
  press: (place: { x: number; y: number }, lastingMs: number) => Promise<void>;
  /** A finger that pushes what lies under it up by so many pixels. */
  swipe: (place: { x: number; y: number }, distance: number, pixelsPerSecond: number) => Promise<void>;
  type: (key: string) => Promise<void>;
  slowDown: (rate: number) => Promise<void>;
  close: () => Promise<void>;
}

export interface QuietBrowser {
  open: (address: string, slowdown: number) => Promise<QuietPage>;
  close: () => Promise<void>;
}

/** The messages of the browser's own remote control, each ended by a zero byte. */
function connect(input: Writable, output: Readable): Send {
  let count = 0;
  let rest = "";
  const waiting = new Map<number, (message: { result?: unknown; error?: { message: string } }) => void>();
  output.setEncoding("utf8").on("data", (text: string) => {
    const messages = (rest + text).split("\0");
    rest = messages.pop() ?? "";
    for (const message of messages.map((written) => JSON.parse(written))) waiting.get(message.id)?.(message);
  });

  return (method, params = {}, sessionId) =>
    new Promise((resolve, reject) => {
      const id = (count += 1);
      waiting.set(id, ({ result, error }) => {
        waiting.delete(id);
        if (error) reject(new Error(`${method}: ${error.message}`));
        else resolve(result);
      });
      input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
}

function controlPage(send: Send, targetId: string, sessionId: string): QuietPage {
  const run: QuietPage["run"] = async (work, argument) => {
    const expression = `${COMPILER_HELPER}; (${work.toString()})(${JSON.stringify(argument)})`;
    const { result, exceptionDetails } = (await send(
      "Runtime.evaluate",
      { expression, awaitPromise: true, returnByValue: true },
      sessionId,
    )) as {
      result: { value: never };
      exceptionDetails?: { exception?: { description?: string } };
    };

    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? "The page failed");
    return result.value;
  };

  return {
    run,
    until: async (condition, argument) => {
      const end = Date.now() + 30_000;

      while (!(await run(condition, argument))) {
        if (Date.now() > end) throw new Error(`The page never came to: ${condition.toString()}`);
        await wait(50);
      }
    },
    press: async (place, lastingMs) => {
      await send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [place] }, sessionId);
      await wait(lastingMs);
      await send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] }, sessionId);
    },
    swipe: async (place, distance, pixelsPerSecond) => {
      await send(
        "Input.synthesizeScrollGesture",
        { ...place, yDistance: -distance, speed: pixelsPerSecond, gestureSourceType: "touch" },
        sessionId,
      );
    },
    type: async (key) => {
      await send("Input.dispatchKeyEvent", { type: "keyDown", key, text: key }, sessionId);
      await send("Input.dispatchKeyEvent", { type: "keyUp", key }, sessionId);
    },
    slowDown: async (rate) => {
      await send("Emulation.setCPUThrottlingRate", { rate }, sessionId);
    },
    close: async () => {
      await send("Target.closeTarget", { targetId });
    },
  };
}

const folders: string[] = [];
// A browser goes on writing there for a moment after it was closed.
process.once("exit", () => {
  for (const folder of folders) rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

/** A place for all that one browser keeps, until the bench ends. */
export function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "varno-bench-"));
  folders.push(folder);
  return folder;
}

/**
 * A browser on the files of a used device that nothing listens to. What automates the journeys is told of every
 * request with the lines of code that made it: at a start that alone takes a slowed page a fifth of a second.
 */
export async function openQuietBrowser(folder: string): Promise<QuietBrowser> {
  const args = [
    ...BROWSER.args,
    "--headless",
    "--password-store=basic",
    "--use-mock-keychain",
    "--remote-debugging-pipe",
    // After some quiet seconds the browser clears its memory, compiled code with it, and the next taps are slow: which
    // ones would differ from run to run.
    "--js-flags=--no-memory-reducer",
    `--user-data-dir=${folder}`,
  ];

  // A browser refuses to shut the administrator of a machine into its sandbox.
  if (process.getuid?.() === 0) args.push("--no-sandbox");
  const browser = spawn(BROWSER.executablePath, [...args, "about:blank"], {
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
    env: { ...process.env, TZ: DEVICE.timezoneId },
  });
  const ended = new Promise((resolve) => browser.once("exit", resolve));
  const [, , , input, output] = browser.stdio;
  const send = connect(input as Writable, output as Readable);

  const documentOf = async (sessionId: string): Promise<string> => {
    const { frameTree } = (await send("Page.getFrameTree", {}, sessionId)) as {
      frameTree: { frame: { loaderId: string } };
    };

    return frameTree.frame.loaderId;
  };

  return {
    open: async (address, slowdown) => {
      const { targetId } = (await send("Target.createTarget", { url: "about:blank" })) as { targetId: string };
      const { sessionId } = (await send("Target.attachToTarget", { targetId, flatten: true })) as { sessionId: string };
      await send(
        "Emulation.setDeviceMetricsOverride",
        { ...DEVICE.viewport, deviceScaleFactor: 1, mobile: false },
        sessionId,
      );
      await send("Emulation.setTouchEmulationEnabled", { enabled: true }, sessionId);
      const page = controlPage(send, targetId, sessionId);
      await page.slowDown(slowdown);
      const { loaderId } = (await send("Page.navigate", { url: address }, sessionId)) as { loaderId: string };
      // The answer comes before the new document: whatever ran until then would be thrown out with the old one.
      while ((await documentOf(sessionId)) !== loaderId) await wait(10);
      return page;
    },
    close: async () => {
      // It goes before it has answered.
      void send("Browser.close").catch(() => undefined);
      await ended;
    },
  };
}
