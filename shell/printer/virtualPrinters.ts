import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:net";
import { join } from "node:path";
import { readableReceipt } from "@/printing/render/readable";
import { printerPortsOfThisMachine } from "./network";
import { MaybeSentError, PrinterError } from "./printerError";
import { VIRTUAL_SCHEME } from "./target";

/** How a virtual printer behaves: it works, it is switched off, or it fails in the middle of a ticket. */
type Condition = "ok" | "off" | "maybe-sent";

const MAX_JOBS = 200;

/** A folder that takes the place of a printer: each ticket as its bytes, and as a text that people can read. */
class Spool {
  private count = 0;

  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true });
    if (!existsSync(this.stateFile)) writeFileSync(this.stateFile, "ok\n");
  }

  private get stateFile() {
    return join(this.folder, "state");
  }

  get condition(): Condition {
    try {
      const text = readFileSync(this.stateFile, "utf8").trim();
      return text === "off" || text === "maybe-sent" ? text : "ok";
    } catch {
      return "ok";
    }
  }

  keep(bytes: Uint8Array, columns: number, text = readableReceipt(bytes, columns)): void {
    this.count += 1;
    const name = `${new Date().toISOString().replace(/\D/g, "").slice(0, 17)}-${String(this.count).padStart(4, "0")}`;
    writeFileSync(join(this.folder, `${name}.bin`), bytes);
    writeFileSync(join(this.folder, `${name}.txt`), `${text}\n`);
    const jobs = readdirSync(this.folder)
      .filter((file) => /\.(bin|txt)$/.test(file))
      .sort();

    for (const file of jobs.slice(0, -2 * MAX_JOBS)) rmSync(join(this.folder, file), { force: true });
  }
}

const PRINTERS = [
  { name: "comptoir", label: "Imprimante virtuelle - comptoir" },
  { name: "cuisine", label: "Imprimante virtuelle - cuisine" },
  { name: "bar", label: "Imprimante virtuelle - bar" },
  { name: "desserts", label: "Imprimante virtuelle - desserts" },
] as const;

export const COUNTER_PRINTER = `${VIRTUAL_SCHEME}comptoir`;
export const KITCHEN_PRINTER = `${VIRTUAL_SCHEME}cuisine`;

/**
 * The printers of a restaurant that has none at hand: at the counter, in the kitchen, at the bar, for the desserts, and
 * one on the network.
 */
export class VirtualPrinters {
  private readonly spools: ReadonlyMap<string, Spool>;
  private readonly network: Spool;
  private listener: Server | undefined;
  private port: number | undefined;

  constructor(readonly folder: string) {
    this.spools = new Map(PRINTERS.map(({ name }) => [name, new Spool(join(folder, name))]));
    this.network = new Spool(join(folder, "reseau"));
  }

  list() {
    return PRINTERS.map(({ name, label }) => ({ path: VIRTUAL_SCHEME + name, name: label, type: "virtual" }));
  }

  print(name: string, bytes: Uint8Array, columns: number, text?: string): void {
    const spool = this.spools.get(name);
    if (!spool) throw new PrinterError(`Chemin imprimante non reconnu: ${VIRTUAL_SCHEME}${name}`);

    const { condition } = spool;
    if (condition === "off") throw new PrinterError(`Imprimante non connectee (${name})`);
    if (condition === "ok") return spool.keep(bytes, columns, text);

    spool.keep(bytes.subarray(0, Math.ceil(bytes.length / 2)), columns);
    throw new MaybeSentError();
  }

  /**
   * Takes print jobs on a port of this machine, as a network printer does. Gives the port, or nothing when it is taken.
   */
  listen(port: number): Promise<number | undefined> {
    const listener = createServer((socket) => {
      const parts: Uint8Array[] = [];
      const { condition } = this.network;
      socket.on("data", (part) => {
        parts.push(part);
        if (condition !== "ok") socket.resetAndDestroy();
      });
      socket.on("error", () => undefined);
      socket.on("close", () => {
        if (parts.length > 0) this.network.keep(Buffer.concat(parts), 48);
      });
    });

    this.listener = listener;

    return new Promise((resolve) => {
      listener.on("error", () => resolve(undefined));
      listener.listen(port, "127.0.0.1", () => {
        this.port = (listener.address() as { port: number }).port;
        printerPortsOfThisMachine.add(this.port);
        resolve(this.port);
      });
    });
  }

  close(): void {
    this.listener?.close();
    if (this.port !== undefined) printerPortsOfThisMachine.delete(this.port);
  }
}
