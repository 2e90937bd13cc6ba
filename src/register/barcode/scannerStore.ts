import { createStore } from "zustand/vanilla";
import { dateLocale, tr } from "@/i18n";

interface ScannerState {
  /** Time of the last scan of this run, in milliseconds. */
  lastScanAt: number | null;
  recordScan: () => void;
}

export const scannerStore = createStore<ScannerState>()((set) => ({
  lastScanAt: null,
  recordScan: () => set({ lastScanAt: Date.now() }),
}));

export const lastScanLabel = (lastScanAt: number | null): string =>
  lastScanAt === null
    ? tr("Aucun scan détecté")
    : tr("Dernier scan {{p0}}", {
        p0: new Date(lastScanAt).toLocaleTimeString(dateLocale(), { hour: "2-digit", minute: "2-digit" }),
      });
