import { createStore } from "zustand/vanilla";
import { KNOWN_PRINTERS_KEY, type KnownPrinter, loadKnownPrinters, saveKnownPrinters } from "./knownPrinters";

/** The printers that this device has met, for the screens that choose among them. */
export const knownPrintersStore = createStore<{ printers: readonly KnownPrinter[] }>()(() => ({
  printers: loadKnownPrinters(),
}));

/** Changes the list as it is stored now: another window may have found a printer meanwhile. */
export function changeKnownPrinters(change: (printers: KnownPrinter[]) => readonly KnownPrinter[]): void {
  saveKnownPrinters(change(loadKnownPrinters()));
  knownPrintersStore.setState({ printers: loadKnownPrinters() });
}

globalThis.addEventListener?.("storage", ({ key }) => {
  if (key === KNOWN_PRINTERS_KEY) knownPrintersStore.setState({ printers: loadKnownPrinters() });
});
