import { withoutLabelMark } from "@/core/platform/printerAddress";
import { tr } from "@/i18n";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { isFolder } from "@/settings/printers/printerPaths";

const withoutScheme = (path: string) => path.replace(/^[a-z]+:\/\//i, "");

/** How the printer is connected, in words. */
export function printerPathKindLabel(path: string): string {
  if (isFolder(path)) return tr("Dossier : rien ne sort sur papier");

  const plain = withoutLabelMark(path);
  const host = /^tcp:\/\/([^:/]+)/.exec(plain)?.[1];
  if (host) return tr("Réseau · {{p0}}", { p0: host });
  if (/^(bluetooth|bt):\/\//.test(plain)) return tr("Bluetooth");
  if (plain.startsWith("usb://")) return tr("USB");
  if (plain.startsWith("serial://")) return tr("Port série");
  return plain.startsWith("printer:") ? tr("Imprimante de l’ordinateur") : tr("Adresse saisie à la main");
}

/** The name on a printer's card: without the address that a search puts after it. */
export function printerDisplayName(name: string, path: string): string {
  const plain = withoutLabelMark(path);
  const address = withoutScheme(plain);
  const [, before = "", inBrackets = ""] = /^(.*?)\s*\(([^()]*)\)$/.exec(name) ?? [];
  const shown = (inBrackets.includes(address) ? before : name).trim();
  return shown && shown !== plain && shown !== address ? shown : printerPathKindLabel(path);
}

export function shortPrinterPath(path: string | null | undefined): string | null {
  if (!path) return null;

  const plain = withoutLabelMark(path);
  if (plain.startsWith("printer:")) return plain.slice("printer:".length);
  if (plain.startsWith("usb://")) return "USB";
  return plain.startsWith("serial://") ? withoutScheme(plain).replace(/\?.*$/, "") : withoutScheme(plain);
}

/** A printer in a summary: its name and its address, unless the name says both. */
export function printerLabel(path: string | null | undefined, name: string | null | undefined): string | null {
  const short = shortPrinterPath(path);
  if (!path || !short) return null;
  const known = name?.trim() ?? "";
  return !known || known.includes(short) || known.includes(withoutLabelMark(path)) ? short : `${known} · ${short}`;
}

export const zoneLabel = ({ name }: Pick<KitchenPrinterRoute, "name">): string => name || tr("Zone sans nom");

/** Which zones print where; `edited` (a zone's id, "main" or "ticket") is left out of its own page. */
export function printerUsageMap(
  zones: readonly KitchenPrinterRoute[],
  edited: string,
  mainPath: string | null,
): ReadonlyMap<string, readonly string[]> {
  const usage = new Map<string, string[]>();
  const add = (path: string, name: string) => usage.set(path, [...(usage.get(path) ?? []), name]);
  if (mainPath && edited !== "main") add(mainPath, tr("Zone principale"));
  for (const zone of zones)
    if (zone.id !== edited && zone.printerPath) add(withoutLabelMark(zone.printerPath), zoneLabel(zone));
  return usage;
}

export const otherZoneNameMatching = (
  zones: readonly KitchenPrinterRoute[],
  edited: string,
  test: (zone: KitchenPrinterRoute) => boolean,
): string | null => zones.find((zone) => zone.id !== edited && test(zone))?.name || null;
