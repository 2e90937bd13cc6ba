import { withoutLabelMark } from "@/core/platform/printerAddress";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { addKnownPrinter, type KnownPrinter } from "@/settings/printers/knownPrinters";
import { changeKnownPrinters } from "@/settings/printers/knownPrintersStore";
import { addManualPrinter as addManual } from "@/settings/printers/printerPaths";
import { assignedPrinterTargets, mergeAssignedPrinters, removeKnownPrinter } from "@/settings/printers/printerRoles";
import { isFolder } from "./zoneWizard";

/*
 * What the printing screens do to this till's printers and zones. Each starts from what is stored at that moment, not
 * from what a screen drew: two quick taps both count.
 */

const settings = () => deviceSettingsStore.getState();

/** Beside a real printer, the kitchen's folder would take its tickets in as if a cook could read them. */
export function setTicketPrinter(path: string | null): void {
  const { printerKitchen, setPrinters } = settings();
  const isLeftBehind = Boolean(path && !isFolder(path) && printerKitchen && isFolder(printerKitchen));
  setPrinters(path || null, isLeftBehind ? null : printerKitchen);
}

export const setKitchenPrinter = (path: string | null): void => settings().setPrinters(settings().printerCaisse, path);

export const changeZones = (change: (zones: readonly KitchenPrinterRoute[]) => readonly KitchenPrinterRoute[]): void =>
  settings().setKitchenPrinterRoutes(change(settings().kitchenPrinterRoutes));

export const renamePrinter = (path: string, name: string): void =>
  changeKnownPrinters((printers) => addKnownPrinter(printers, path, name));

/** Forgets a printer, and takes it out of every role. */
export function removePrinter(path: string): void {
  const { printerCaisse, printerKitchen, kitchenPrinterRoutes, setPrinters, setKitchenPrinterRoutes } = settings();
  changeKnownPrinters((printers) => {
    const {
      assignments,
      kitchenPrinterRoutes: zones,
      printers: left,
    } = removeKnownPrinter({
      printers,
      path,
      selectedCaisse: printerCaisse,
      selectedKitchen: printerKitchen,
      kitchenPrinterRoutes,
    });

    if (assignments.caisse !== printerCaisse || assignments.kitchen !== printerKitchen)
      setPrinters(assignments.caisse, assignments.kitchen);
    if (kitchenPrinterRoutes.some(({ printerPath }) => printerPath === path)) setKitchenPrinterRoutes(zones);
    return left;
  });
}

/** Puts the printers in use on the list, where a till was set up elsewhere. Those that are there keep their place. */
export function keepPrintersInUse(): void {
  const { printerCaisse, printerKitchen, kitchenPrinterRoutes } = settings();
  changeKnownPrinters((printers) => {
    const used = assignedPrinterTargets(printerCaisse, printerKitchen, kitchenPrinterRoutes).map(({ path, name }) => ({
      path: withoutLabelMark(path),
      name,
    }));

    return mergeAssignedPrinters(
      printers,
      used.filter(
        ({ path }, index) =>
          !printers.some((printer) => printer.path === path) &&
          used.findIndex((other) => other.path === path) === index,
      ),
    );
  });
}

/** What a search found, beside what was there: a printer that was typed in, or is switched off now, stays known. */
export function addFoundPrinters(found: readonly KnownPrinter[]): void {
  const isNamedAfterAddress = ({ name, path }: KnownPrinter) => name.endsWith(`(${path})`);
  changeKnownPrinters((printers) => [
    ...printers.map((printer) =>
      isNamedAfterAddress(printer) ? (found.find(({ path }) => path === printer.path) ?? printer) : printer,
    ),
    ...found.filter(({ path }) => !printers.some((printer) => printer.path === path)),
  ]);
}

/** A printer that somebody typed in. It gets nothing to print yet. */
export const addManualPrinter = (path: string, name?: string): void =>
  changeKnownPrinters((printers) => addManual({ printers, path, ...(name ? { name } : {}) }).printers);
