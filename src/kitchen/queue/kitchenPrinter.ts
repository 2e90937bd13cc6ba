import type { KitchenOrder, KitchenZones } from "@/printing/model/kitchenOrder";
import { supportsDirectPrinting } from "@/printing/service/devicePrinters";
import { retryPrint } from "@/printing/service/printResult";
import { hasKitchenPrinter } from "@/settings/printers/printerRoles";
import type { KitchenTicketJob } from "@/kitchen/tickets/kitchenPlanner";
import type { HandedCopy } from "./kitchenRetryQueue";
import type { TicketToCheck } from "./ticketsToCheck";

/** A copy that was handed to a printer by a page that has not seen the end of it. */
export interface LeftCopy extends HandedCopy {
  copy: string;
}

/** What kitchen tickets need of the print service. */
export interface KitchenPrinter {
  /** False in a plain browser, which cannot reach a printer by itself. */
  supportsDirectPrinting: () => boolean;
  /** False where no printer is chosen for the kitchen. */
  isChosen?: () => boolean;
  /** One job for each printer or zone that takes some of the order's lines. */
  planKitchenTickets: (order: KitchenOrder) => readonly unknown[];
  /** What a copy's key stands for. */
  paperOf?: (order: KitchenOrder, copy: string, zones?: KitchenZones) => KitchenTicketJob | undefined;
  zonesOfToday?: () => KitchenZones;
  /** Prints what may not have come out once more, as it was. */
  reprintKitchenPapers?: (ticket: TicketToCheck) => Promise<void>;
  createPrintedCopySet: () => Set<string>;
  /**
   * Prints what the set does not hold yet, and adds each printed copy to it. Says which copy it hands to a printer
   * next. `left` is one that an earlier page has handed over, `zones` those by which the set was filled.
   */
  printKitchenTickets: (
    order: KitchenOrder,
    printerPath: string | undefined,
    printed: Set<string>,
    onSend?: (copy: string, paper?: HandedCopy) => void,
    left?: LeftCopy,
    zones?: KitchenZones,
  ) => Promise<unknown>;
  retryPrint: <T>(action: () => Promise<T>, retries?: number) => Promise<T>;
}

let replacement: KitchenPrinter | undefined;

/** Puts another printer in the place of the till's own: only tests do. */
export const connectKitchenPrinter = (next: KitchenPrinter | undefined): void => {
  replacement = next;
};

/** The printer, when this device can reach one by itself. Every other till never loads the code that prints. */
export async function getKitchenPrinter(): Promise<KitchenPrinter | undefined> {
  if (replacement) return replacement.supportsDirectPrinting() ? replacement : undefined;
  if (!supportsDirectPrinting()) return undefined;
  const [jobs, planner] = await Promise.all([
    import("@/kitchen/tickets/kitchenJobs"),
    import("@/kitchen/tickets/kitchenPlanner"),
  ]);

  return {
    supportsDirectPrinting,
    isChosen: hasKitchenPrinter,
    planKitchenTickets: planner.planKitchenTickets,
    paperOf: planner.paperOf,
    zonesOfToday: planner.zonesOfToday,
    reprintKitchenPapers: jobs.reprintKitchenPapers,
    createPrintedCopySet: planner.createPrintedCopySet,
    printKitchenTickets: jobs.printKitchenTickets,
    retryPrint,
  };
}
