import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { uuid } from "@/core/lib/ids";
import { toast } from "@/core/notify/notifStore";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { supportsDirectPrinting } from "@/core/platform/platform";
import { tr } from "@/i18n";
import type { HandedCopy } from "@/kitchen/queue/kitchenRetryQueue";
import { askToCheckTicket, keepMissingPapers, type PapersToCheck, sayToCheck } from "@/kitchen/queue/ticketsToCheck";
import type { KitchenOrder, KitchenZones } from "@/printing/model/kitchenOrder";
import { sendPrintPayload } from "@/printing/service/printBridge";
import { requirePrinterPath } from "@/printing/service/printerPath";
import { isPrintMaybeSent, printErrorText, requireSuccess } from "@/printing/service/printResult";
import { getPrinterSettings, labelPerItemForPrinter } from "@/settings/printers/printerRoles";
import { tableLabel } from "@/tables/tableName";
import { type KitchenPaper, notePapers } from "./cooksOfOrder";
import { buildKitchenPayload } from "./kitchenPayload";
import {
  createPrintedCopySet,
  type KitchenTicketJob,
  planKitchenTickets,
  printedCopyKeys,
  withPrinterOfToday,
} from "./kitchenPlanner";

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

/** Prints the whole order as one ticket on one printer. */
export async function printKitchenTicket(
  order: KitchenOrder,
  path: string | null | undefined,
  paper?: Partial<HandedCopy>,
): Promise<void> {
  if (!supportsDirectPrinting()) throw new Error(tr("Impression cuisine indisponible sur cette plateforme"));

  const printerPath = requirePrinterPath(path, "cuisine");
  const { receiptCustomization, kitchenReceiptCustomization, kitchenPrinterRoutes } = getPrinterSettings();
  const labelPerItem = labelPerItemForPrinter(kitchenPrinterRoutes, printerPath);
  requireSuccess(
    await sendPrintPayload(
      buildKitchenPayload(order, { receiptCustomization, kitchenReceiptCustomization, labelPerItem, printerPath }),
      paper,
    ),
    "Erreur impression bon cuisine",
  );
}

/** A copy of a ticket, and what has become of it. */
interface Copy {
  key: string;
  job: KitchenTicketJob;
  /** The printer that had it last: the ticket's own, or the one that stands in for it. */
  at: string;
  /** `before`: an earlier try brought it out. `unconfirmed`: it may be out. */
  state: "before" | "printed" | "unconfirmed" | "failed";
  error?: unknown;
}

type CopyOutcome = "printed" | "unconfirmed";

type Note = (paper: Omit<HandedCopy, "copy">) => void;

/** The printers that have not said yet what became of the last ticket. */
const silentPrinters = new Set<string>();

async function printCopyOn(
  order: KitchenOrder,
  printerPath: string,
  note: Note,
  known?: HandedCopy,
): Promise<CopyOutcome> {
  const { number, handedOverAt } = known ?? { number: uuid(), handedOverAt: Date.now() };
  note({ printerPath, number, handedOverAt });
  silentPrinters.add(printerPath);

  try {
    await printKitchenTicket(order, printerPath, { number, ...(known ? { handedOverAt } : {}) });
    silentPrinters.delete(printerPath);
    return "printed";
  } catch (error) {
    if (isPrintMaybeSent(error)) return "unconfirmed";
    silentPrinters.delete(printerPath);
    throw error;
  }
}

/** The ticket as it comes out there. */
const orderAt = ({ order, routeName, printerPath }: KitchenTicketJob, at: string): KitchenOrder =>
  at === printerPath ? order : { ...order, standsInFor: routeName };

async function printCopy(job: KitchenTicketJob, note: Note): Promise<CopyOutcome> {
  const { order, printerPath, fallbackPrinterPath: other } = job;

  try {
    return await printCopyOn(order, printerPath, note);
  } catch (error) {
    if (!other) throw error;
    return printCopyOn(orderAt(job, other), other, note);
  }
}

/**
 * Asks what became of a copy that an earlier page handed over. One that its printer refused is printed anew. Not every
 * printer's program knows its tickets again.
 */
async function endCopy(job: KitchenTicketJob, handed: HandedCopy, note: Note): Promise<CopyOutcome> {
  if (!getDesktopShell()?.printer?.remembersPrints) return "unconfirmed";

  try {
    return await printCopyOn(orderAt(job, handed.printerPath), handed.printerPath, note, handed);
  } catch {
    return printCopy(job, note);
  }
}

/**
 * Behind a bar printer that hangs, the steaks of every order would wait for its drinks: what is for a silent printer
 * comes last.
 */
const silentLast = (jobs: readonly KitchenTicketJob[]): Array<[index: number, job: KitchenTicketJob]> =>
  [...jobs.entries()].sort(
    ([, one], [, other]) => Number(silentPrinters.has(one.printerPath)) - Number(silentPrinters.has(other.printerPath)),
  );

/** Tries every copy that the set does not hold yet, and adds to it what is out, or may be. */
async function printCopies(
  jobs: readonly KitchenTicketJob[],
  printed: Set<string>,
  { onSend, handed, busy = [] }: PrintRun = {},
  keys = printedCopyKeys(jobs),
): Promise<Copy[]> {
  const copies = silentLast(jobs).flatMap(([index, job]) =>
    (keys[index] ?? []).map((key): Copy => ({ key, job, at: job.printerPath, state: "before" })),
  );

  for (const copy of copies) {
    const { key, job } = copy;
    if (printed.has(key)) continue;

    const note: Note = (paper) => {
      copy.at = paper.printerPath;
      onSend?.({ copy: key, ...paper });
    };

    try {
      if (busy.includes(copy.at)) throw new Error(tr("un bon plus ancien attend cette imprimante"));
      copy.state = await (handed?.copy === key ? endCopy(job, handed, note) : printCopy(job, note));
      printed.add(key);
    } catch (error) {
      Object.assign(copy, { state: "failed", error });
    }
  }

  return copies;
}

/** The tickets with copies of which this became, each with so many. */
function ticketsOf(copies: readonly Copy[], ...states: ReadonlyArray<Copy["state"]>): KitchenTicketJob[] {
  const jobs = copies.filter(({ state }) => states.includes(state)).map(({ job }) => job);
  return [...new Set(jobs)].map((job) => ({ ...job, copies: jobs.filter((each) => each === job).length }));
}

/** Where the cooks have what was tried. A printer that stands in is not the zone's. */
const papersOf = (copies: readonly Copy[]): KitchenPaper[] =>
  copies
    .filter(({ state }) => state !== "before")
    .map(({ state, at, job: { zoneId, routeName, printerPath, dishes } }) => ({
      dishes,
      place:
        state === "failed"
          ? null
          : { ...(at !== printerPath ? { standsInFor: routeName } : zoneId ? { zoneId } : {}), printerPath: at },
    }));

/** Fails when copies are missing. Else it says which printers another one stood in for. */
function requireAllOut(copies: readonly Copy[]): void {
  const failed = copies.filter(({ state }) => state === "failed");

  if (failed.length > 0) {
    // Several copies of a ticket mostly fail for one reason.
    const reasons = new Set(failed.map(({ job, error }) => `${job.routeName}: ${printErrorText(error)}`));
    const details = [...reasons].join(" | ");
    const countOf = (some: readonly Copy[]) => new Set(some.map(({ job }) => job)).size;
    throw new Error(
      failed.length < copies.length
        ? `${countOf(failed)}/${countOf(copies)} impression(s) cuisine en echec — ${details}`
        : tr("Aucune impression cuisine n'a abouti — {{p0}}", { p0: details }),
    );
  }

  const stoodInFor = copies.filter(({ state, at, job }) => state === "printed" && at !== job.printerPath);

  if (stoodInFor.length > 0)
    toast(
      tr("Imprimante injoignable pour : {{p0}}. Bon(s) imprime(s) sur l'imprimante cuisine generale.", {
        p0: [...new Set(stoodInFor.map(({ job }) => job.routeName))].join(", "),
      }),
      "info",
    );
}

const labelOf = (order: KitchenOrder) =>
  order.kitchenTableName ? tableLabel(order.kitchenTableName) : getDisplayOrderNumber(order);

/**
 * Prints every ticket of an order that the set does not hold yet, and adds each copy that is out to it. A copy that
 * may be out counts as printed, and somebody is asked to look. Fails once everything was tried, when copies are
 * missing.
 */
export async function printKitchenTickets(
  order: KitchenOrder,
  path?: string | null,
  printed: Set<string> = createPrintedCopySet(),
  run: PrintRun = {},
): Promise<void> {
  if (path) return printKitchenTicket(order, path);

  const jobs = planKitchenTickets(order, run.zones);
  if (jobs.length === 0) throw new Error(tr("Aucune imprimante cuisine configuree pour cette commande"));

  const keys = printedCopyKeys(jobs);
  const papers = run.zones ? jobs.map(withPrinterOfToday) : jobs;
  const copies = await printCopies(papers, printed, run, keys);
  const unconfirmed = ticketsOf(copies, "unconfirmed");
  notePapers(order, papersOf(copies));
  if (unconfirmed.length > 0) askToCheckTicket(labelOf(order), order.id, unconfirmed);
  requireAllOut(copies);
}

/** Prints the papers that may not have come out once more, as they were. Those that still may not are asked about. */
export async function reprintKitchenPapers(ticket: PapersToCheck): Promise<void> {
  const jobs = ticket.papers
    .map(withPrinterOfToday)
    .map((paper) => ({ ...paper, order: { ...paper.order, isReprint: true } }));
  const copies = await printCopies(jobs, createPrintedCopySet());
  const unconfirmed = ticketsOf(copies, "unconfirmed");
  const out = papersOf(copies).filter(({ place }) => place);
  if (jobs[0]) notePapers(jobs[0].order, out);
  keepMissingPapers(ticket, ticketsOf(copies, "unconfirmed", "failed"));
  if (unconfirmed.length > 0) sayToCheck(ticket.label, unconfirmed);
  requireAllOut(copies);
}

/** A ticket with something of everything that the layout can show. */
function sampleOrder(now: string): KitchenOrder {
  const { showKitchenNote, showOptions } = getPrinterSettings().kitchenReceiptCustomization;
  const line = (id: string, name: string, quantity: number, options: Array<[name: string, groupName: string]>) => ({
    id,
    menuItemId: id,
    name,
    quantity,
    unitPrice: 0,
    totalPrice: 0,
    taxRate: 10,
    options: showOptions ? options.map(([option, groupName]) => ({ name: option, groupName, price: 0 })) : [],
    isHeld: false,
    firedAt: now,
    courseNumber: null,
  });

  return {
    id: "kitchen-test",
    orderNumber: "TEST-CUISINE",
    displayOrderNumber: "TEST",
    status: "COMPLETED",
    totalAmount: 0,
    paymentMethod: null,
    paymentStatus: "SUCCEEDED",
    kioskId: null,
    kioskName: null,
    fiscalNumber: null,
    source: "POS",
    serviceMode: "DINE_IN",
    createdAt: now,
    updatedAt: now,
    kitchenNote: showKitchenNote ? tr("Cuisson separee, sauce a part.") : null,
    items: [
      line("k-test-1", "Burger Classic", 2, [
        ["Cheddar", "Fromage"],
        ["Sans oignons", "Preparation"],
      ]),
      line("k-test-2", "Frites maison", 1, [["Sauce blanche", "Sauce"]]),
    ],
  };
}

export const printKitchenTestTicket = (path?: string): Promise<void> =>
  printKitchenTicket(sampleOrder(new Date().toISOString()), path ?? getPrinterSettings().printerKitchen);
