import { createContext, use } from "react";
import type { KitchenMode } from "@/settings/printers/kitchenZones";
import type { PrintingTab } from "./model/printingTabs";
import type { PrinterMenu } from "./usePrinterMenu";
import type { PrinterTests } from "./usePrinterTests";

/** What all screens of the printing settings share while they are open. */
export interface Printing {
  menu: PrinterMenu;
  /** How the kitchen is organised on the screen; stored zones print whatever it says. */
  mode: KitchenMode;
  setMode: (mode: KitchenMode) => void;
  tests: PrinterTests;
  canPrint: boolean;
  /** Of the receipt, as it is being edited: printers on narrow paper carry it in their address. */
  paperWidth: "58" | "80";
  setPaperWidth: (width: "58" | "80") => void;
  openTab: (tab: PrintingTab) => void;
  openZone: (zoneId: string | null) => void;
}

export const PrintingContext = createContext<Printing | null>(null);

export function usePrinting(): Printing {
  const printing = use(PrintingContext);
  if (!printing) throw new Error("No printing settings around this screen");
  return printing;
}
