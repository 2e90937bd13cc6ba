import { asList, isRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";

/** A printer that this device has met. */
export interface KnownPrinter {
  /** Its address, as the print bridge takes it. */
  path: string;
  name: string;
  /** "network", "bluetooth", "usb", or what the search called it. */
  type: string;
}

/** The list belongs to the device: it stays when another restaurant signs in. */
export const KNOWN_PRINTERS_KEY = "caisse-known-printers";
export const MAX_KNOWN_PRINTERS = 24;

/** The printers in whatever was stored, each address once. */
export function sanitizeKnownPrinters(value: unknown): KnownPrinter[] {
  const known = new Map<string, KnownPrinter>();

  for (const entry of asList(value)) {
    if (known.size === MAX_KNOWN_PRINTERS) break;
    if (!isRecord(entry)) continue;

    const { path, name, type } = entry;
    if (typeof path !== "string" || path === "" || typeof name !== "string" || known.has(path)) continue;

    known.set(path, { path, name, type: typeof type === "string" ? type : "network" });
  }

  return [...known.values()];
}

export const loadKnownPrinters = (): KnownPrinter[] => sanitizeKnownPrinters(storage.getJson(KNOWN_PRINTERS_KEY));

export const saveKnownPrinters = (printers: readonly KnownPrinter[]): void =>
  void storage.setJson(KNOWN_PRINTERS_KEY, printers.slice(0, MAX_KNOWN_PRINTERS));

const DEFAULT_NAMES: Readonly<Record<string, string>> = { network: "Reseau", bluetooth: "Bluetooth", usb: "Manuel" };

function typeOfPath(path: string) {
  if (path.startsWith("tcp://")) return "network";
  return /^(bluetooth|bt):\/\//.test(path) ? "bluetooth" : "usb";
}

/** The list with the printer at its end, in place of what it was called before. */
export function addKnownPrinter(printers: readonly KnownPrinter[], path: string, name?: string): KnownPrinter[] {
  const type = typeOfPath(path);

  return [
    ...printers.filter((printer) => printer.path !== path),
    { path, name: name ?? `${DEFAULT_NAMES[type]} (${path})`, type },
  ];
}
