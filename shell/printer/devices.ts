import { execFile, spawn } from "node:child_process";
import { constants, readdirSync } from "node:fs";
import { type FileHandle, open } from "node:fs/promises";
import { promisify } from "node:util";
import { causeOf, MaybeSentError, PrinterError } from "./printerError";

const run = promisify(execFile);

const PAUSE_MS = 50;
/** Out of paper, a printer takes nothing more and says nothing either. */
const SILENCE_MS = 20_000;

/** Writes all bytes. A device that is busy is asked again: waiting inside the system would block the whole program. */
async function writeAll(file: FileHandle, bytes: Uint8Array, silenceMs: number): Promise<void> {
  let at = 0;
  let since = Date.now();
  while (at < bytes.length) {
    const written = await file.write(bytes, at, Math.min(4096, bytes.length - at)).then(
      ({ bytesWritten }) => bytesWritten,
      (error: unknown) => {
        if (causeOf(error) !== "EAGAIN") throw error;
        return 0;
      },
    );
    at += written;
    if (written > 0) since = Date.now();
    else if (Date.now() - since > silenceMs) throw new Error("Silence");
    else await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
  }
}

/** Hands the bytes to a printer on a cable. */
export async function sendToDevice(device: string, bytes: Uint8Array, silenceMs = SILENCE_MS): Promise<void> {
  const file = await open(device, constants.O_WRONLY | constants.O_NONBLOCK | constants.O_NOCTTY).catch((error: unknown) => {
    const cause = causeOf(error);
    throw new PrinterError(cause === "EACCES" ? `Imprimante non connectee (${device} - ${cause})` : `Imprimante USB debranchee ou eteinte (${device})`);
  });
  try {
    await writeAll(file, bytes, silenceMs);
    await file.close();
  } catch {
    await file.close().catch(() => undefined);
    throw new MaybeSentError();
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
    return readdirSync("/dev/usb").filter((name) => /^lp\d+$/.test(name)).map((name) => `/dev/usb/${name}`);
  } catch {
    return [];
  }
};

/** The printers that this computer's own print system knows. */
export async function systemQueues(): Promise<string[]> {
  try {
    return (await run("lpstat", ["-e"], { timeout: 3000 })).stdout.split("\n").map((name) => name.trim()).filter(Boolean);
  } catch {
    return [];
  }
}

const QUEUE_MS = 15_000;

/** Hands the bytes to a queue, which takes a job whole or refuses it whole. */
export async function sendToQueue(queue: string, bytes: Uint8Array): Promise<void> {
  if (!(await systemQueues()).includes(queue)) throw new PrinterError(`Imprimante systeme introuvable : ${queue}`);
  await new Promise<void>((resolve, reject) => {
    const command = spawn("lp", ["-d", queue, "-o", "raw", "-s"], { stdio: ["pipe", "ignore", "ignore"], timeout: QUEUE_MS });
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
