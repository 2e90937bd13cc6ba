import { isSameJson } from "@/core/lib/json";
import { withoutLabelMark } from "@/core/platform/printerAddress";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { addKnownPrinter, type KnownPrinter, loadKnownPrinters } from "@/settings/printers/knownPrinters";
import { changeKnownPrinters } from "@/settings/printers/knownPrintersStore";
import { addManualPrinter as addManual } from "@/settings/printers/printerPaths";
import {
  assignedPrinterTargets,
  mergeAssignedPrinters,
  type PrinterChoice,
  printersInUse,
  removeKnownPrinter,
  withoutFolders,
} from "@/settings/printers/printerRoles";

/*
 * What the printing screens do to this till's printers and zones. Each starts from what is stored at that moment, not
 * from what a screen drew: two quick taps both count.
 */

const settings = () => deviceSettingsStore.getState();

/** Every choice of a printer comes through here. */
export function choosePrinters(
  choice: Partial<PrinterChoice>,
  printers: readonly KnownPrinter[] = loadKnownPrinters(),
): void {
  const { setPrinters, setKitchenPrinterRoutes, ...former } = settings();
  const { printerCaisse, printerKitchen, kitchenPrinterRoutes, known } = withoutFolders({
    ...former,
    ...choice,
    known: printers,
  });

  if (printerCaisse !== former.printerCaisse || printerKitchen !== former.printerKitchen)
    setPrinters(printerCaisse, printerKitchen);
  if (!isSameJson(kitchenPrinterRoutes, former.kitchenPrinterRoutes)) setKitchenPrinterRoutes(kitchenPrinterRoutes);
  changeKnownPrinters(() => known);
}

export const setTicketPrinter = (path: string | null): void => choosePrinters({ printerCaisse: path || null });
export const setKitchenPrinter = (path: string | null): void => choosePrinters({ printerKitchen: path });

export const changeZones = (change: (zones: readonly KitchenPrinterRoute[]) => KitchenPrinterRoute[]): void =>
  choosePrinters({ kitchenPrinterRoutes: change(settings().kitchenPrinterRoutes) });

export const renamePrinter = (path: string, name: string): void =>
  changeKnownPrinters((printers) => addKnownPrinter(printers, path, name));

/** Forgets a printer, and takes it out of every role. */
export function removePrinter(path: string): void {
  const { printerCaisse, printerKitchen, kitchenPrinterRoutes } = settings();
  const { assignments, ...left } = removeKnownPrinter({
    printers: loadKnownPrinters(),
    path,
    selectedCaisse: printerCaisse,
    selectedKitchen: printerKitchen,
    kitchenPrinterRoutes,
  });

  choosePrinters(
    {
      printerCaisse: assignments.caisse,
      printerKitchen: assignments.kitchen,
      kitchenPrinterRoutes: left.kitchenPrinterRoutes,
    },
    left.printers,
  );
}

/** Puts the printers in use on the list, where a till was set up elsewhere. Those that are there keep their place. */
export function keepPrintersInUse(): void {
  const { printerCaisse, printerKitchen, kitchenPrinterRoutes } = settings();
  const printers = loadKnownPrinters();
  const used = assignedPrinterTargets(printerCaisse, printerKitchen, kitchenPrinterRoutes).map(({ path, name }) => ({
    path: withoutLabelMark(path),
    name,
  }));
  const news = used.filter(
    ({ path }, index) =>
      !printers.some((printer) => printer.path === path) && used.findIndex((other) => other.path === path) === index,
  );

  choosePrinters({}, mergeAssignedPrinters(printers, news));
}

/** Until now the only printer may have printed what was chosen for none: it does so beside others too. */
const addPrinters = (add: (printers: KnownPrinter[]) => readonly KnownPrinter[]): void =>
  choosePrinters(printersInUse(settings(), loadKnownPrinters()), add(loadKnownPrinters()));

/** What a search found, beside what was there: a printer that was typed in, or is switched off now, stays known. */
export function addFoundPrinters(found: readonly KnownPrinter[]): void {
  const isNamedAfterAddress = ({ name, path }: KnownPrinter) => name.endsWith(`(${path})`);
  addPrinters((printers) => [
    ...printers.map((printer) =>
      isNamedAfterAddress(printer) ? (found.find(({ path }) => path === printer.path) ?? printer) : printer,
    ),
    ...found.filter(({ path }) => !printers.some((printer) => printer.path === path)),
  ]);
}

/** A printer that somebody typed in. It gets nothing to print yet. */
export const addManualPrinter = (path: string, name?: string): void =>
  addPrinters((printers) => addManual({ printers, path, ...(name ? { name } : {}) }).printers);
