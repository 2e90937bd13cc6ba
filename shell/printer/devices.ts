import { execFile, spawn } from "node:child_process";
import { constants, readdirSync } from "node:fs";
import { type FileHandle, open } from "node:fs/promises";
import { promisify } from "node:util";
import { causeOf, MaybeSentError, PrinterError } from "./printerError";

const run = promisify(execFile);

const PAUSE_MS = 50;
/** Out of paper, a printer takes nothing more and says nothing either. */
const SILENCE_MS = 20_000;

/** How many of the bytes the device takes now; nothing while it is busy. */
const offer = (file: FileHandle, bytes: Uint8Array, at: number, length: number): Promise<number | undefined> =>
  file.write(bytes, at, length).then(
    ({ bytesWritten }) => bytesWritten,
    (error: unknown) => {
      if (causeOf(error) !== "EAGAIN") throw error;
      return undefined;
    },
  );

/**
 * Writes all bytes. A device that is busy is asked again: waiting inside the system would block the whole program.
 * A cable's driver drops what is still on its way when the file is closed, and a printer without paper takes the first
 * bytes too. Only a last write, of nothing, says that everything has arrived.
 */
async function writeAll(file: FileHandle, device: string, bytes: Uint8Array, silenceMs: number): Promise<void> {
  let at = 0;
  let since = Date.now();

  for (;;) {
    const length = Math.min(4096, bytes.length - at);
    const taken = await offer(file, bytes, at, length);
    if (taken !== undefined && length === 0) return;

    if (taken) {
      at += taken;
      since = Date.now();
    } else if (Date.now() - since > silenceMs) {
      throw at === 0 ? new PrinterError(`Imprimante non connectee (${device})`) : new MaybeSentError();
    } else {
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    }
  }
}

/** Hands the bytes to a printer on a cable. */
export async function sendToDevice(device: string, bytes: Uint8Array, silenceMs = SILENCE_MS): Promise<void> {
  const file = await open(device, constants.O_WRONLY | constants.O_NONBLOCK | constants.O_NOCTTY).catch(
    (error: unknown) => {
      const cause = causeOf(error);
      throw new PrinterError(
        cause === "EACCES"
          ? `Imprimante non connectee (${device} - ${cause})`
          : `Imprimante USB debranchee ou eteinte (${device})`,
      );
    },
  );

  try {
    await writeAll(file, device, bytes, silenceMs);
    await file.close();
  } catch (error) {
    await file.close().catch(() => undefined);
    throw error instanceof PrinterError ? error : new MaybeSentError();
  }
}

export async function sendSerial(device: string, baud: number, bytes: Uint8Array): Promise<void> {
  try {
    await run("stty", ["-F", device, String(baud), "raw", "-echo", "-crtscts"]);
  } catch {
    throw new PrinterError(`Imprimante non connectee (${device})`);
  }

  await sendToDevice(device, bytes);
}

export const usbPrinters = (): string[] => {
  try {
    return readdirSync("/dev/usb")
      .filter((name) => /^lp\d+$/.test(name))
      .map((name) => `/dev/usb/${name}`);
  } catch {
    return [];
  }
};

/** The printers that this computer's own print system knows. */
export async function systemQueues(): Promise<string[]> {
  try {
    return (await run("lpstat", ["-e"], { timeout: 3000 })).stdout
      .split("\n")
      .map((name) => name.trim())
      .filter(Boolean);
  } catch {
    return [];
  }
}

const QUEUE_MS = 15_000;

/** Hands the bytes to a queue, which takes a job whole or refuses it whole. */
export async function sendToQueue(queue: string, bytes: Uint8Array): Promise<void> {
  if (!(await systemQueues()).includes(queue)) throw new PrinterError(`Imprimante systeme introuvable : ${queue}`);
  await new Promise<void>((resolve, reject) => {
    const command = spawn("lp", ["-d", queue, "-o", "raw", "-s"], {
      stdio: ["pipe", "ignore", "ignore"],
      timeout: QUEUE_MS,
    });

    command.on("error", () => reject(new PrinterError(`Imprimante systeme introuvable : ${queue}`)));
    command.on("close", (code) => {
      if (code === 0) resolve();
      // Ended by force, it may have handed the job over already.
      else reject(code === null ? new MaybeSentError() : new PrinterError(`Imprimante non connectee (${queue})`));
    });
    // A command that ends early leaves its reader closed; its end says the rest.
    command.stdin.on("error", () => undefined);
    command.stdin.end(bytes);
  });
}
