import { readPrinterAddress, withLabelMark, withoutLabelMark, withPaperWidth } from "@/core/platform/printerAddress";
import { tr } from "@/i18n";
import { addKnownPrinter, type KnownPrinter } from "./knownPrinters";

export interface PrinterPreset {
  brand: string;
  model: string;
  port: number;
}

export const PRINTER_PRESETS: readonly PrinterPreset[] = [
  { brand: "Epson", model: "TM-T20 / TM-T88", port: 9100 },
  { brand: "Star", model: "TSP100 / TSP143", port: 9100 },
  { brand: "Bixolon", model: "SRP-350", port: 9100 },
  { brand: "Citizen", model: "CT-S", port: 9100 },
  { brand: "Generic ESC/POS", model: "80mm compatible", port: 9100 },
];

export const findPrinterPreset = (
  brand: string,
  presets: readonly PrinterPreset[] = PRINTER_PRESETS,
): PrinterPreset | undefined => presets.find((preset) => preset.brand === brand) ?? presets[0];

/** An address typed by hand; a bare IP address is a network printer on the usual port. */
export function normalizeManualPrinterPath(text: string): string {
  const typed = text.trim();
  const ip = /^\d{1,3}(?:\.\d{1,3}){3}(:\d+)?$/.exec(typed);
  if (!ip) return typed;

  const hasPort = ip[1] !== undefined;
  return hasPort ? `tcp://${typed}` : `tcp://${typed}:9100`;
}

export function addManualPrinter({ printers, path, name }: { printers: KnownPrinter[]; path: string; name?: string }): {
  printers: KnownPrinter[];
  normalizedPath: string;
} {
  const normalizedPath = normalizeManualPrinterPath(path);
  return { printers: normalizedPath ? addKnownPrinter(printers, normalizedPath, name) : printers, normalizedPath };
}

export type PrinterConnection = "network" | "bluetooth" | "usb";

export interface PrinterAssistant {
  assistantConnection: PrinterConnection;
  assistantEndpoint: string;
  selectedPreset: PrinterPreset | undefined;
  isAndroidHardware: boolean;
  paperWidth: "58" | "80";
}

function assistantAddress({
  assistantConnection,
  assistantEndpoint,
  selectedPreset,
  isAndroidHardware,
}: PrinterAssistant): string {
  const endpoint = assistantEndpoint.trim();
  if (!endpoint) return "";

  if (assistantConnection === "network") {
    const host = endpoint.replace(/^tcp:\/\//, "");
    return `tcp://${host}${host.includes(":") ? "" : `:${selectedPreset?.port ?? 9100}`}`;
  }

  if (assistantConnection === "bluetooth")
    return /^(bluetooth|bt):\/\//.test(endpoint) ? endpoint : `bluetooth://${endpoint}`;
  if (/^(\/dev\/|usb:\/\/)/.test(endpoint)) return endpoint;
  return `${isAndroidHardware ? "usb://" : "/dev/usb/"}${endpoint.replace(/^\/+/, "")}`;
}

function endpointPlaceholder({ assistantConnection, isAndroidHardware }: PrinterAssistant): string {
  if (assistantConnection === "network") return "192.168.1.50, 10.0.0.50 ou 172.16.10.1:9100";
  if (assistantConnection === "bluetooth") return "AA:BB:CC:DD:EE:FF";
  return isAndroidHardware ? "0x04b8/0x0202" : tr("lp0 ou /dev/usb/lp0");
}

/** The address that the assistant's answers make. */
export function buildManualPrinterPath(assistant: PrinterAssistant): {
  assistantPath: string;
  assistantEndpointPlaceholder: string;
  canAddAssistantPath: boolean;
} {
  const address = assistantAddress(assistant);
  const assistantPath = withPaperWidth(address, assistant.paperWidth);

  return {
    assistantPath,
    assistantEndpointPlaceholder: endpointPlaceholder(assistant),
    canAddAssistantPath: assistantPath !== "",
  };
}

export const LABEL_PRINTER_BRANDS: readonly string[] = ["tsc", "zebra", "dymo", "godex"];

export const isLabelPrinterPath = (path: string | null | undefined): boolean =>
  readPrinterAddress(path ?? "").isLabelPrinter;

/** Takes the place of a printer on a till that has none yet: nobody reads what it gets. */
export const isFolder = (path: string | null | undefined): boolean =>
  readPrinterAddress(path ?? "").address.startsWith("virtual://");

export const toggleLabelPrinterPath = (path: string): string =>
  isLabelPrinterPath(path) ? withoutLabelMark(path) : withLabelMark(path);

export const looksLikeLabelPrinter = (name: string | null | undefined): boolean =>
  LABEL_PRINTER_BRANDS.some((brand) => name?.toLowerCase().includes(brand));
