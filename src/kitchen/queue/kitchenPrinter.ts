import type { KitchenOrder, KitchenZones } from "@/printing/model/kitchenOrder";
import { supportsDirectPrinting } from "@/printing/service/devicePrinters";
import { retryPrint } from "@/printing/service/printResult";
import { hasKitchenPrinter } from "@/settings/printers/printerRoles";
import type { HandedCopy } from "./kitchenRetryQueue";
import type { PapersToCheck } from "./ticketsToCheck";

/** What the queue knows of a ticket that is not printed for the first time, and what it hears of this try. */
export interface PrintRun {
  /** Called with each copy before its printer gets it. */
  onSend?: (copy: HandedCopy) => void;
  /** The copy that an earlier page has handed to a printer. */
  handed?: HandedCopy | undefined;
  /**
   * As they were when the copies of the set came out. By those of today a dish would count as printed with the ticket
   * of the zone that has it now, or would be made twice.
   */
  zones?: KitchenZones | undefined;
  /** Printers that still have to print an earlier ticket of the order: nothing overtakes that one. */
  busy?: readonly string[];
}

/** What kitchen tickets need of the print service. */
export interface KitchenPrinter {
  /** False in a plain browser, which cannot reach a printer by itself. */
  supportsDirectPrinting: () => boolean;
  /** False where no printer is chosen for the kitchen. */
  isChosen?: () => boolean;
  /** One job for each printer or zone that takes some of the order's lines. */
  planKitchenTickets: (order: KitchenOrder) => readonly unknown[];
  /** The printers that an order's missing copies are for. */
  printersMissing?: (order: KitchenOrder, printed: readonly string[], zones?: KitchenZones) => string[];
  zonesOfToday?: () => KitchenZones;
  /** Prints what may not have come out once more, as it was. */
  reprintKitchenPapers?: (ticket: PapersToCheck) => Promise<void>;
  createPrintedCopySet: () => Set<string>;
  /** Prints what the set does not hold yet, and adds each printed copy to it. */
  printKitchenTickets: (
    order: KitchenOrder,
    printerPath: string | undefined,
    printed: Set<string>,
    run?: PrintRun,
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

  return { supportsDirectPrinting, isChosen: hasKitchenPrinter, retryPrint, ...planner, ...jobs };
}
