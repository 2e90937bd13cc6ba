import { supportsDirectPrinting } from "@/core/platform/platform";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { uuid } from "@/core/lib/ids";
import { notifStore } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { getDesktopShell } from "@/core/platform/desktopShell";
import type { KitchenOrder, KitchenZones } from "@/printing/model/kitchenOrder";
import { getPrinterSettings, labelPerItemForPrinter } from "@/settings/printers/printerRoles";
import { type KitchenPaper, notePapers } from "./cooksOfOrder";
import { buildKitchenPayload } from "./kitchenPayload";
import {
  createPrintedCopySet,
  type KitchenTicketJob,
  planKitchenTickets,
  printedCopyKeys,
  withPrinterOfToday,
} from "./kitchenPlanner";
import { sendPrintPayload } from "@/printing/service/printBridge";

import type { HandedCopy } from "@/kitchen/queue/kitchenRetryQueue";
import { askToCheckTicket, keepMissingPapers, type PapersToCheck, sayToCheck } from "@/kitchen/queue/ticketsToCheck";
import { tableLabel } from "@/tables/tableName";
import { requirePrinterPath } from "@/printing/service/printerPath";
import { isPrintMaybeSent, printErrorText, requireSuccess } from "@/printing/service/printResult";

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

const toast = (message: string, type: "info" | "error") => notifStore.getState().addNotif(message, type);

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

/** "printed" on its own printer or on the fallback; "unconfirmed" when it may have come out. */
type CopyOutcome = "printed" | "fallback" | "unconfirmed";

type Note = (paper: Omit<HandedCopy, "copy">) => void;

/** The printers that have not said yet what became of the last ticket. */
const silentPrinters = new Set<string>();

async function printCopyOn(
  order: KitchenOrder,
  printerPath: string,
  note: Note,
  known?: HandedCopy,
): Promise<"printed" | "unconfirmed"> {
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
    return (await printCopyOn(orderAt(job, other), other, note)) === "printed" ? "fallback" : "unconfirmed";
  }
}

/**
 * Asks what became of a copy that an earlier page handed over. One that its printer refused is printed anew. Not every
 * printer's program knows its tickets again.
 */
async function endCopy(job: KitchenTicketJob, handed: HandedCopy, note: Note): Promise<CopyOutcome> {
  if (!getDesktopShell()?.printer?.remembersPrints) return "unconfirmed";

  try {
    const outcome = await printCopyOn(orderAt(job, handed.printerPath), handed.printerPath, note, handed);
    return outcome === "printed" && handed.printerPath !== job.printerPath ? "fallback" : outcome;
  } catch {
    return printCopy(job, note);
  }
}

/** Each ticket once, with as many copies as it stands there. */
const withCopies = (copies: readonly KitchenTicketJob[]): KitchenTicketJob[] =>
  [...new Set(copies)].map((job) => ({ ...job, copies: copies.filter((copy) => copy === job).length }));

/** What became of the copies that were tried. */
interface Tried {
  out: KitchenPaper[];
  /** Each with the copies that may be out. */
  unconfirmed: KitchenTicketJob[];
  failed: KitchenTicketJob[];
  problem?: Error;
}

/**
 * Behind a bar printer that hangs, the steaks of every order would wait for its drinks: what is for a silent printer
 * comes last.
 */
const silentLast = (jobs: readonly KitchenTicketJob[]): Array<[index: number, job: KitchenTicketJob]> =>
  [...jobs.entries()].sort(
    ([, one], [, other]) => Number(silentPrinters.has(one.printerPath)) - Number(silentPrinters.has(other.printerPath)),
  );

/** A printer that stands in is not the zone's. */
const paperAt = ({ zoneId, routeName, printerPath, dishes }: KitchenTicketJob, at: string): KitchenPaper => ({
  dishes,
  place: { ...(at !== printerPath ? { standsInFor: routeName } : zoneId ? { zoneId } : {}), printerPath: at },
});

/** Prints every copy that the set does not hold yet, and adds to it what is out, or may be. */
async function printJobs(
  jobs: readonly KitchenTicketJob[],
  printed: Set<string>,
  { onSend, handed, busy = [] }: PrintRun = {},
  keys = printedCopyKeys(jobs),
): Promise<Tried> {
  const out: KitchenPaper[] = [];
  const unconfirmed: KitchenTicketJob[] = [];
  const failed: KitchenTicketJob[] = [];
  const onFallback = new Set<string>();
  // Several copies of a ticket mostly fail for one reason.
  const reasons = new Set<string>();

  for (const [index, job] of silentLast(jobs)) {
    for (const key of keys[index] ?? []) {
      if (printed.has(key)) continue;
      let at = job.printerPath;

      const note: Note = (paper) => {
        at = paper.printerPath;
        onSend?.({ copy: key, ...paper });
      };

      try {
        if (busy.includes(at)) throw new Error(tr("un bon plus ancien attend cette imprimante"));
        const outcome = await (handed?.copy === key ? endCopy(job, handed, note) : printCopy(job, note));
        printed.add(key);
        out.push(paperAt(job, at));
        if (outcome === "unconfirmed") unconfirmed.push(job);
        if (outcome === "fallback") onFallback.add(job.routeName);
      } catch (error) {
        failed.push(job);
        reasons.add(`${job.routeName}: ${printErrorText(error)}`);
      }
    }
  }

  const tried = { out, unconfirmed: withCopies(unconfirmed), failed: withCopies(failed) };

  if (tried.failed.length > 0) {
    const details = [...reasons].join(" | ");
    const isAnyOut = keys.flat().some((key) => printed.has(key));

    return {
      ...tried,
      problem: new Error(
        isAnyOut
          ? `${tried.failed.length}/${jobs.length} impression(s) cuisine en echec — ${details}`
          : tr("Aucune impression cuisine n'a abouti — {{p0}}", { p0: details }),
      ),
    };
  }

  if (onFallback.size > 0)
    toast(
      tr("Imprimante injoignable pour : {{p0}}. Bon(s) imprime(s) sur l'imprimante cuisine generale.", {
        p0: [...onFallback].join(", "),
      }),
      "info",
    );

  return tried;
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
  const { out, unconfirmed, problem } = await printJobs(papers, printed, run, keys);
  const waiting = papers.filter((_, index) => keys[index]?.some((key) => !printed.has(key)));
  notePapers(order, [...out, ...waiting.map(({ dishes }) => ({ dishes, place: null }))]);
  if (unconfirmed.length > 0) askToCheckTicket(labelOf(order), order.id, unconfirmed);
  if (problem) throw problem;
}

/** Prints the papers that may not have come out once more, as they were. Those that still may not are asked about. */
export async function reprintKitchenPapers(ticket: PapersToCheck): Promise<void> {
  const jobs = ticket.papers
    .map(withPrinterOfToday)
    .map((paper) => ({ ...paper, order: { ...paper.order, isReprint: true } }));
  const { out, unconfirmed, failed, problem } = await printJobs(jobs, createPrintedCopySet());
  if (jobs[0]) notePapers(jobs[0].order, out);
  keepMissingPapers(ticket, [...unconfirmed, ...failed]);
  if (unconfirmed.length > 0) sayToCheck(ticket.label, unconfirmed);
  if (problem) throw problem;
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
