import { orderNumberText } from "@/core/business/displayOrderNumber";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { printerErrorMessage } from "@/core/payments/paymentRules";
import { tr } from "@/i18n";
import { printExternalOrderKitchenTicket } from "@/kitchen/outside/externalOrderPrinting";
import { isOutsideOrder } from "@/kitchen/outside/outsideOrders";
import { asPaidTicket, printOwnTicket } from "@/kitchen/queue/printTicket";
import { tellKitchenIsUnaware } from "@/kitchen/spoken/kitchenReach";
import { planKitchenTickets } from "@/kitchen/tickets/kitchenPlanner";
import type { CheckoutPayment } from "@/payments/collect/paymentDetails";
import type { CartLine } from "@/pricing/cartLine";
import type { LoyaltyRedemption } from "@/pricing/loyalty";
import type { ReceiptOrder } from "@/printing/model/orderAmounts";
import { retryPrint } from "@/printing/service/printResult";
import { withLoyaltyRewardName } from "@/printing/service/receiptPayload";
import { printReceipt, printSimplifiedReceipt } from "@/printing/service/receipts";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { autoPrintConfigDiagnostic, type AutoPrintPlan, buildAutoPrintPlan, type PrintAction } from "./autoPrintPlan";
import {
  autoPrintDiagnostic,
  autoPrintErrorDiagnostic,
  buildPrintTraceIds,
  kitchenRuntimeDiagnostic,
  logDiagnostic,
  tracedPrintAction,
} from "./printDiagnostics";
import { buildKitchenOrder, withPaymentLines } from "./saleOrders";

interface PrintPlanRun {
  printingPlan: AutoPrintPlan;
  printDetailedReceipt: () => Promise<unknown>;
  printSimplifiedReceipt: () => Promise<unknown>;
  printKitchenReceipt: () => Promise<unknown>;
  onPrintError: (action: PrintAction, error: unknown) => void;
}

/** Starts every print of the plan; each retries on its own, and none waits for another. */
export async function runPrintPlan({ printingPlan, onPrintError, ...prints }: PrintPlanRun): Promise<void> {
  const printOf: Record<PrintAction, () => Promise<unknown>> = {
    "client-detailed": () => retryPrint(prints.printDetailedReceipt),
    "client-simplified": () => retryPrint(prints.printSimplifiedReceipt),
    // Comes with tries of its own, and goes on being tried after them.
    kitchen: prints.printKitchenReceipt,
  };

  await Promise.all(
    printingPlan.map((action) => printOf[action]().catch((error: unknown) => onPrintError(action, error))),
  );
}

/** What was sold, as its prints need it. */
export interface PrintedSale {
  order: ReceiptOrder;
  payment: CheckoutPayment;
  cartLines: readonly CartLine[];
  kitchenNote: string;
  /** What the customer's points or stamps paid. */
  loyalty?: LoyaltyRedemption | null;
  /** The kitchen had the order before it was paid. */
  isInKitchen?: boolean;
  /** The server has not shown it as it was paid: a receipt could be wrong. The cooks need what was ordered. */
  isUnread?: boolean;
}

/** The next orders are sold by the time that a print is given up: without its number nobody knows which one it was. */
const failureOf = (order: ReceiptOrder, error: unknown): string =>
  `#${orderNumberText(order)} : ${printerErrorMessage(error)}`;

const FAILURES: Record<PrintAction, { context: string; text: (p0: string) => string }> = {
  "client-detailed": {
    context: "ManualOrderPage:autoPrintReceipt",
    text: (p0) => tr("Ticket non imprime — {{p0}}", { p0 }),
  },
  "client-simplified": {
    context: "ManualOrderPage:autoPrintSimplifiedReceipt",
    text: (p0) => tr("Ticket simplifie non imprime — {{p0}}", { p0 }),
  },
  kitchen: {
    context: "ManualOrderPage:autoPrintKitchenReceipt",
    text: (p0) => tr("Bon cuisine non imprime — {{p0}}", { p0 }),
  },
};

/** A till that is not meant to print for the kitchen has that switched off. */
async function sayIfKitchenGetsNothing(
  order: ReceiptOrder,
  { autoPrintKitchen }: { autoPrintKitchen: boolean },
  plan: AutoPrintPlan,
): Promise<void> {
  if (autoPrintKitchen && !plan.includes("kitchen")) await tellKitchenIsUnaware(order);
}

/** Prints what this till prints of a paid sale. Never fails: the sale is complete all the same. */
export async function printPaidSale({
  order: paidOrder,
  payment,
  cartLines,
  kitchenNote,
  loyalty,
  isInKitchen = false,
  isUnread = false,
}: PrintedSale): Promise<void> {
  try {
    const order = withLoyaltyRewardName(paidOrder, loyalty);
    // Every till hears of such an order, and one of them prints it.
    if (isOutsideOrder(order)) void printExternalOrderKitchenTicket(order);
    const printers = getPrinterSettings();
    const settings = {
      ...printers,
      autoPrintMode: isUnread ? "none" : printers.autoPrintMode,
      autoPrintKitchen: printers.autoPrintKitchen && !isInKitchen,
    };
    const printingPlan = buildAutoPrintPlan({ ...settings, shouldAutoPrint: true });
    const told = sayIfKitchenGetsNothing(order, settings, printingPlan);
    const visibleOrderNumber = orderNumberText(order);
    const kitchenOrder = asPaidTicket(buildKitchenOrder(order, cartLines, kitchenNote));
    const ids = buildPrintTraceIds({ orderId: order.id, visibleOrderNumber, printingPlan });

    const idsOf = (action: PrintAction) => {
      const actionPrintTraceId = ids.actionPrintTraceIds.find((entry) => entry.action === action)?.actionPrintTraceId;
      return { orderPrintTraceId: ids.orderPrintTraceId, ...(actionPrintTraceId ? { actionPrintTraceId } : {}) };
    };

    logDiagnostic(
      autoPrintDiagnostic({
        printingPlan,
        traceCorrelation: ids,
        configDiagnostic: autoPrintConfigDiagnostic(settings),
        ...(printingPlan.includes("kitchen")
          ? { kitchenRuntimeDiagnostic: kitchenRuntimeDiagnostic(planKitchenTickets(kitchenOrder)) }
          : {}),
      }),
    );
    const traced = (action: PrintAction, print: () => Promise<unknown>) =>
      tracedPrintAction({
        orderId: order.id,
        visibleOrderNumber,
        action,
        ...idsOf(action),
        onTrace: logDiagnostic,
        print,
      });
    const receipt = withPaymentLines(order, payment.method, payment.details);
    await runPrintPlan({
      printingPlan,
      printDetailedReceipt: traced("client-detailed", () => printReceipt(receipt)),
      printSimplifiedReceipt: traced("client-simplified", () => printSimplifiedReceipt(receipt)),
      printKitchenReceipt: () =>
        printOwnTicket(kitchenOrder, undefined, (print) => retryPrint(traced("kitchen", print))),
      onPrintError: (action, error) => {
        logDiagnostic(autoPrintErrorDiagnostic({ action, error, ...idsOf(action) }), "warn");
        reportError(FAILURES[action].context, error);
        toast(FAILURES[action].text(failureOf(order, error)), "error");
      },
    });
    await told;
  } catch (error) {
    reportError("ManualOrderPage:printSetup", error);
    toast(
      tr("Paiement encaisse, mais impression non declenchee — {{p0}}. Reimprimez depuis l'historique.", {
        p0: printerErrorMessage(error),
      }),
      "error",
    );
  }
}

/** The provisional receipt and the kitchen's tickets of a sale that the server has not seen yet. */
export async function printOfflineSale({ order, payment, cartLines, kitchenNote }: PrintedSale): Promise<void> {
  try {
    const receipt = withPaymentLines(order, payment.method, payment.details);
    const settings = getPrinterSettings();
    const printingPlan = buildAutoPrintPlan({ ...settings, shouldAutoPrint: true });
    const told = sayIfKitchenGetsNothing(order, settings, printingPlan);
    await runPrintPlan({
      printingPlan,
      // The server cannot note a print of an order that it does not have yet.
      printDetailedReceipt: () => printReceipt(receipt, undefined, false, { recordPrint: false }),
      printSimplifiedReceipt: () => printSimplifiedReceipt(receipt),
      printKitchenReceipt: () => printOwnTicket(buildKitchenOrder(order, cartLines, kitchenNote)),
      onPrintError: (_action, error) => {
        reportError("ManualOrderPage:offlinePrint", error);
        toast(tr("Impression hors-ligne echouee — {{p0}}", { p0: failureOf(order, error) }), "error");
      },
    });
    await told;
  } catch (error) {
    reportError("ManualOrderPage:offlinePrintSetup", error);
  }
}

/** The kitchen's tickets of an order that is paid later, or whose payment is booked later. */
export async function printDeferredOrder({
  order,
  cartLines,
  kitchenNote,
}: Omit<PrintedSale, "payment">): Promise<void> {
  const nothing = () => Promise.resolve();
  const settings = getPrinterSettings();
  const printingPlan = buildAutoPrintPlan({ ...settings, autoPrintMode: "none", shouldAutoPrint: true });
  const told = sayIfKitchenGetsNothing(order, settings, printingPlan);
  await runPrintPlan({
    printingPlan,
    printDetailedReceipt: nothing,
    printSimplifiedReceipt: nothing,
    printKitchenReceipt: () => printOwnTicket(buildKitchenOrder(order, cartLines, kitchenNote)),
    onPrintError: (_action, error) =>
      toast(tr("Bon cuisine non imprime — {{p0}}", { p0: failureOf(order, error) }), "error"),
  });
  await told;
}
