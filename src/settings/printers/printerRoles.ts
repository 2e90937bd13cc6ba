import { supportsDirectPrinting } from "@/core/platform/platform";
import { tr } from "@/i18n";
import type { PrintSettings } from "../device/deviceSettings";
import { deviceSettingsStore, type DeviceSettingsState } from "../device/deviceSettingsStore";
import type { KitchenPrinterRoute } from "./kitchenRoutes";
import { addKnownPrinter, type KnownPrinter, loadKnownPrinters } from "./knownPrinters";
import { isFolder, isLabelPrinterPath } from "./printerPaths";

/**
 * Chosen as the main kitchen printer: what no zone takes gets no paper. Without a choice (`null`), as after that
 * printer was removed, the first zone prints it.
 */
export const NO_PRINTER = "";

/** Where comes out what no zone takes. */
export const restPrinterPath = (main: string | null, zones: readonly KitchenPrinterRoute[]): string =>
  main ?? zones.find(({ enabled, printerPath }) => enabled && printerPath)?.printerPath ?? NO_PRINTER;

/** The two roles outside the preparation zones. */
export interface PrinterAssignments {
  caisse: string | null;
  kitchen: string | null;
}

export interface PrinterTarget {
  path: string;
  name: string;
}

/** Every printer that has something to print, by what it prints. */
export const assignedPrinterTargets = (
  caisse: string | null,
  kitchen: string | null,
  routes: readonly KitchenPrinterRoute[],
): PrinterTarget[] => [
  ...(caisse ? [{ path: caisse, name: tr("Ticket client ({{p0}})", { p0: caisse }) }] : []),
  ...(kitchen ? [{ path: kitchen, name: `Cuisine (${kitchen})` }] : []),
  ...routes
    .filter(({ printerPath }) => printerPath)
    .map(({ name, printerPath }) => ({ path: printerPath, name: `${name || "Poste"} (${printerPath})` })),
];

const networkHost = (path: string) => /^tcp:\/\/([^:]+):\d+$/.exec(path)?.[1];

/** The list with every printer in use; one that is known on another port is not doubled. */
export function mergeAssignedPrinters(
  printers: readonly KnownPrinter[],
  targets: readonly PrinterTarget[],
): KnownPrinter[] {
  return targets.reduce<KnownPrinter[]>(
    (list, { path, name }) => {
      const known = list.find((printer) => printer.path === path);
      if (known) return addKnownPrinter(list, path, known.name);
      const host = networkHost(path);

      return host !== undefined && list.some((printer) => networkHost(printer.path) === host)
        ? list
        : addKnownPrinter(list, path, name);
    },
    [...printers],
  );
}

/** Choosing the printer that has the role already takes it away. Only tests call it: the settings name one, or none. */
export function assignPrinterRole(
  role: keyof PrinterAssignments,
  path: string,
  caisse: string | null,
  kitchen: string | null,
): PrinterAssignments {
  const current = { caisse, kitchen };
  return { ...current, [role]: current[role] === path ? null : path };
}

export const clearPrinterAssignments = (
  path: string,
  caisse: string | null,
  kitchen: string | null,
): PrinterAssignments => ({
  caisse: caisse === path ? null : caisse,
  kitchen: kitchen === path ? null : kitchen,
});

export const clearRoutePrinter = (routes: readonly KitchenPrinterRoute[], path: string): KitchenPrinterRoute[] =>
  routes.map((route) => (route.printerPath === path ? { ...route, printerPath: "" } : route));

export interface PrinterRemoval {
  printers: readonly KnownPrinter[];
  path: string;
  selectedCaisse: string | null;
  selectedKitchen: string | null;
  kitchenPrinterRoutes: readonly KitchenPrinterRoute[];
}

/** Forgets a printer and takes it out of every role. */
export const removeKnownPrinter = ({
  printers,
  path,
  selectedCaisse,
  selectedKitchen,
  kitchenPrinterRoutes,
}: PrinterRemoval) => ({
  printers: printers.filter((printer) => printer.path !== path),
  assignments: clearPrinterAssignments(path, selectedCaisse, selectedKitchen),
  kitchenPrinterRoutes: clearRoutePrinter(kitchenPrinterRoutes, path),
});

export const printerNameForPath = (printers: readonly KnownPrinter[], path: string | null): string =>
  path ? (printers.find((printer) => printer.path === path)?.name ?? path) : tr("Non configuree");

export type PrinterChoice = Pick<PrintSettings, "printerCaisse" | "printerKitchen" | "kitchenPrinterRoutes">;

/** A till with one printer prints everything on it, even when only one role names it. */
export function applySinglePrinterFallback(
  { printerCaisse, printerKitchen, kitchenPrinterRoutes }: PrinterChoice,
  knownCount?: number,
): Pick<PrinterChoice, "printerCaisse" | "printerKitchen"> {
  const chosen = { printerCaisse, printerKitchen };
  if (knownCount !== undefined && knownCount > 1) return chosen;

  const zones = kitchenPrinterRoutes.filter(({ enabled }) => enabled).map(({ printerPath }) => printerPath);
  const paths = new Set([printerCaisse, printerKitchen, ...zones].map((path) => path?.trim()).filter(Boolean));
  const [only] = paths;
  // Receipts would come out as labels, and no drawer hangs on it.
  if (!only || paths.size > 1 || isLabelPrinterPath(only)) return chosen;

  // A bar wants its drinks on paper, and nothing else.
  const isRestUnwanted = printerKitchen === NO_PRINTER && zones.some(Boolean);
  return { printerCaisse: only, printerKitchen: isRestUnwanted ? NO_PRINTER : only };
}

interface TillPrinters extends PrinterChoice {
  known: readonly KnownPrinter[];
}

/**
 * Beside a real printer, the folders of a till's first start are neither chosen nor known: a cook would wait for what
 * they get.
 */
export function withoutFolders({
  printerCaisse,
  printerKitchen,
  kitchenPrinterRoutes,
  known,
}: TillPrinters): TillPrinters {
  const zonePaths = kitchenPrinterRoutes.map(({ printerPath }) => printerPath);
  const hasReal = [printerCaisse, printerKitchen, ...zonePaths].some((path) => path && !isFolder(path));
  const isGone = (path: string | null) => hasReal && isFolder(path);

  return {
    printerCaisse: isGone(printerCaisse) ? null : printerCaisse,
    printerKitchen: isGone(printerKitchen) ? null : printerKitchen,
    kitchenPrinterRoutes: kitchenPrinterRoutes.map((zone) =>
      isGone(zone.printerPath) ? { ...zone, printerPath: "" } : zone,
    ),
    known: known.filter(({ path }) => !isGone(path)),
  };
}

/** Where everything comes out, whatever was chosen. */
export function printersInUse(choice: PrinterChoice, printers: readonly KnownPrinter[]): PrinterChoice {
  const { known, ...chosen } = withoutFolders({ ...choice, known: printers });
  return { ...chosen, ...applySinglePrinterFallback(chosen, known.length) };
}

/** The till's settings as every print reads them. */
export function getPrinterSettings(): DeviceSettingsState {
  const settings = deviceSettingsStore.getState();
  const printers = printersInUse(settings, loadKnownPrinters());
  // "Aucune (pas de ticket imprimé)" is a choice: no sale has anything to report of it.
  const printsReceipts = Boolean(printers.printerCaisse) || !supportsDirectPrinting();
  return { ...settings, ...printers, ...(printsReceipts ? {} : { autoPrintMode: "none" }) };
}

/**
 * Whether the zone on this printer wants one label per item. A paused zone counts only when no other has the printer.
 */
export function labelPerItemForPrinter(
  routes: readonly KitchenPrinterRoute[],
  path: string | null | undefined,
): boolean {
  const zones = path ? routes.filter(({ printerPath }) => printerPath === path) : [];
  return (zones.find(({ enabled }) => enabled) ?? zones[0])?.labelPerItem === true;
}

/** Whether some printer of this till gets the kitchen's tickets. */
export function hasKitchenPrinter(): boolean {
  const { printerKitchen, kitchenPrinterRoutes } = getPrinterSettings();

  return (
    Boolean(printerKitchen) || kitchenPrinterRoutes.some(({ enabled, printerPath }) => enabled && Boolean(printerPath))
  );
}
