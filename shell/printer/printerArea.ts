import type { PrinterSearch, ShellPrinter, ShellResult } from "@/core/platform/desktopShell";
import { readPrinterAddress } from "@/core/platform/printerAddress";
import type { PrintPayload } from "@/printing/model/printPayload";
import { orderLabels, testLabel } from "@/printing/render/labels/labelBytes";
import { receiptBytes, testPageBytes } from "@/printing/render/receiptBytes";
import { effectiveReceiptCustomization, paperColumns } from "@/printing/render/receiptFormat";
import { withRestaurantClock } from "@/printing/render/receiptTimes";
import { sendSerial, sendToDevice, sendToQueue, systemQueues, usbPrinters } from "./devices";
import { findNetworkPrinters, networkInfo, sendTcp } from "./network";
import { PrinterError } from "./printerError";
import { parseTarget, type PrinterTarget } from "./target";
import type { VirtualPrinters } from "./virtualPrinters";

/** The pulse that opens a drawer wired to the printer. */
const DRAWER_PULSE = Uint8Array.of(0x1b, 0x70, 0, 25, 250);

/**
 * After this time a drawer is not opened any more. Whoever has to give change has used the key, and once the jammed
 * ticket is out the drawer would open with nobody there.
 */
const DRAWER_PATIENCE_MS = 5000;

interface Job {
  bytes: Uint8Array;
  /** What the bytes do, when they print nothing. */
  text?: string;
}

const DEFAULT_PORTS: readonly number[] = [9100];
const DEFAULT_TIMEOUT_MS = 350;
const MAX_TIMEOUT_MS = 2000;

const textOf = (value: unknown): string => (typeof value === "string" ? value.trim() : "");

/** "192.168.1.0/24" stands for every address of that network. */
function eachAddress(target: unknown): string[] {
  const prefix = /^(\d{1,3}\.\d{1,3}\.\d{1,3})\.\d{1,3}\/24$/.exec(textOf(target))?.[1];
  return prefix === undefined ? [textOf(target)] : Array.from({ length: 254 }, (_, index) => `${prefix}.${index + 1}`);
}

/** What the till asks of printers. No call fails: what went wrong stands in the answer. */
export class PrinterArea {
  /** The end of each printer's last job: two tickets sent at once would come out in one another. */
  private readonly queues = new Map<string, Promise<unknown>>();

  constructor(
    private readonly virtual: VirtualPrinters,
    private readonly drawerPatienceMs = DRAWER_PATIENCE_MS,
  ) {}

  print(payload: unknown): Promise<ShellResult> {
    const ticket = withRestaurantClock((payload ?? {}) as PrintPayload);

    return this.send(
      ticket.printerPath,
      effectiveReceiptCustomization(ticket).paperWidth,
      async (paperWidth) => ({ bytes: await receiptBytes(ticket, paperWidth) }),
      () => orderLabels(ticket),
    );
  }

  test(printerPath: unknown, message: unknown, feedLines: unknown): Promise<ShellResult> {
    const lines = typeof feedLines === "number" ? feedLines : undefined;

    return this.send(
      printerPath,
      "80",
      (paperWidth) => ({ bytes: testPageBytes(paperWidth, textOf(message) || undefined, lines) }),
      () => testLabel(textOf(message)),
    );
  }

  openDrawer(printerPath: unknown): Promise<ShellResult> {
    return this.send(
      printerPath,
      "80",
      () => ({ bytes: DRAWER_PULSE, text: "[tiroir-caisse ouvert]" }),
      undefined,
      this.drawerPatienceMs,
    );
  }

  async detect(search: PrinterSearch = {}): Promise<ShellPrinter[]> {
    const { networkScan, ports = DEFAULT_PORTS, timeoutMs = DEFAULT_TIMEOUT_MS, extraTargets = [] } = search;
    const typed = extraTargets.flatMap(eachAddress).flatMap((target) => {
      try {
        const found = parseTarget(`tcp://${target.replace(/^tcp:\/\//, "")}`);
        if (found.kind !== "tcp") return [];
        const hasPort = /:\d+$/.test(target);
        return [{ host: found.host, ...(hasPort ? { port: found.port } : {}) }];
      } catch {
        return [];
      }
    });
    const [queues, network] = await Promise.all([
      systemQueues(),
      findNetworkPrinters({
        ...(networkScan ? { scan: networkScan } : {}),
        ports: ports.filter((port) => Number.isInteger(port) && port > 0 && port < 65_536),
        timeoutMs: Math.min(MAX_TIMEOUT_MS, Math.max(50, Number(timeoutMs) || DEFAULT_TIMEOUT_MS)),
        extra: typed,
      }),
    ]);

    return [
      ...network.map(({ host, port }) => ({
        path: `tcp://${host}:${port}`,
        name: `Reseau (${host}:${port})`,
        type: "network",
      })),
      ...usbPrinters().map((path) => ({ path, name: `USB (${path})`, type: "usb" })),
      ...queues.map((queue) => ({ path: `printer:${queue}`, name: queue, type: "system" })),
      ...this.virtual.list(),
    ];
  }

  scanInfo() {
    return networkInfo();
  }

  /** The address is checked before anything is laid out, and the job waits for those before it on the same printer. */
  private async send(
    path: unknown,
    layoutWidth: string,
    render: (paperWidth: string) => Job | Promise<Job>,
    renderLabels?: () => Job,
    patienceMs?: number,
  ): Promise<ShellResult> {
    try {
      const { address, isLabelPrinter, paperWidth = layoutWidth } = readPrinterAddress(textOf(path));
      if (isLabelPrinter && !renderLabels)
        throw new PrinterError(`Chemin imprimante etiquette non autorise: tspl:${address}`);

      const target = parseTarget(address);
      const job = await (isLabelPrinter && renderLabels ? renderLabels() : render(paperWidth));
      const printer = target.kind === "serial" ? target.device : JSON.stringify(target);
      const deliver = () => this.deliver(target, job, paperColumns(paperWidth));
      await (patienceMs === undefined
        ? this.inTurn(printer, deliver)
        : this.soon(printer, address, deliver, patienceMs));
      return { success: true };
    } catch (error) {
      if (!(error instanceof PrinterError)) console.error("Printing failed", error);
      return { success: false, error: error instanceof Error ? error.message : String(error) };
    }
  }

  /** Does the work when its turn comes soon enough, or never. */
  private async soon(printer: string, address: string, work: () => Promise<void>, patienceMs: number): Promise<void> {
    let state: "waiting" | "begun" | "given up" = "waiting";
    const done = this.inTurn(printer, async () => {
      if (state === "given up") return;
      state = "begun";
      await work();
    });

    let timer: NodeJS.Timeout | undefined;
    const patience = new Promise<void>((resolve, reject) => {
      timer = setTimeout(() => {
        if (state === "begun") return resolve(done);
        state = "given up";
        reject(new PrinterError(`Imprimante non connectee (${address})`));
      }, patienceMs);
    });

    await Promise.race([done, patience]).finally(() => clearTimeout(timer));
  }

  private async inTurn(printer: string, work: () => Promise<void>): Promise<void> {
    const before = this.queues.get(printer) ?? Promise.resolve();
    const own = before.then(work, work);
    const end = own
      .catch(() => undefined)
      .then(() => {
        if (this.queues.get(printer) === end) this.queues.delete(printer);
      });

    this.queues.set(printer, end);
    return own;
  }

  private async deliver(target: PrinterTarget, { bytes, text }: Job, columns: number): Promise<void> {
    if (target.kind === "tcp") return sendTcp(target.host, target.port, bytes);
    if (target.kind === "usb") return sendToDevice(target.device, bytes);
    if (target.kind === "serial") return sendSerial(target.device, target.baud, bytes);
    if (target.kind === "system") return sendToQueue(target.queue, bytes);
    return this.virtual.print(target.name, bytes, columns, text);
  }
}
