import type { KitchenTicketJob } from "@/kitchen/tickets/kitchenPlanner";
import type { AutoPrintConfigDiagnostic, AutoPrintPlan, PrintAction } from "./autoPrintPlan";
import { classifyPrintError } from "./printErrors";

/** One entry of the developers' log. */
export interface DiagnosticRecord {
  message: string;
  details: Record<string, unknown>;
}

/** A log for developers: nothing of it is kept. */
export const logDiagnostic = ({ message, details }: DiagnosticRecord, level: "info" | "warn" = "info"): void =>
  console[level](message, details);

export interface PrintTraceIds {
  orderPrintTraceId: string;
  actionPrintTraceIds: Array<{ action: PrintAction; actionIndex: number; actionPrintTraceId: string }>;
}

export function traceSlug(text: string | null | undefined, fallback: string): string {
  const slug = (text ?? "")
    .normalize("NFD")
    .replace(/\p{M}/gu, "")
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9._-]+/g, "-")
    .replace(/-+/g, "-")
    .replace(/^[-_.]+|[-_.]+$/g, "");

  return slug || fallback;
}

export function buildPrintTraceIds({
  orderId,
  visibleOrderNumber,
  printingPlan,
}: {
  orderId?: string;
  visibleOrderNumber?: string;
  printingPlan: AutoPrintPlan;
}): PrintTraceIds {
  const orderPrintTraceId = `manual-order-print:${traceSlug(visibleOrderNumber, "no-visible-number")}:${traceSlug(orderId, "missing-order-id")}`;

  return {
    orderPrintTraceId,
    actionPrintTraceIds: printingPlan.map((action, actionIndex) => ({
      action,
      actionIndex,
      actionPrintTraceId: `${orderPrintTraceId}:action-${actionIndex + 1}:${action}`,
    })),
  };
}

export function kitchenRuntimeDiagnostic(jobs: readonly KitchenTicketJob[]) {
  const totalKitchenReceipts = jobs.reduce((sum, { copies }) => sum + copies, 0);

  return {
    jobCount: jobs.length,
    jobs: jobs.map(({ routeName, printerPath, copies, order }) => ({
      routeName,
      ...(printerPath ? { printerPath } : {}),
      copies,
      itemCount: order.items.length,
    })),
    totalKitchenReceipts,
    hasMultipleKitchenReceipts: totalKitchenReceipts > 1,
  };
}

interface AutoPrintRun {
  printingPlan: AutoPrintPlan;
  traceCorrelation?: PrintTraceIds;
  configDiagnostic: AutoPrintConfigDiagnostic;
  kitchenRuntimeDiagnostic?: ReturnType<typeof kitchenRuntimeDiagnostic>;
}

export function autoPrintDiagnostic({
  printingPlan,
  traceCorrelation,
  configDiagnostic,
  kitchenRuntimeDiagnostic: runtime,
}: AutoPrintRun): DiagnosticRecord {
  return {
    message: "[ManualOrderPage] auto-print diagnostic",
    details: {
      printingPlan,
      ...(traceCorrelation ? { traceCorrelation } : {}),
      configDiagnostic,
      ...(runtime ? { kitchenRuntimeDiagnostic: runtime } : {}),
      possibleTotalTicketsFromSettings: configDiagnostic.possibleTotalTicketsFromSettings,
      ...(runtime ? { exactKitchenReceiptsFromJobs: runtime.totalKitchenReceipts } : {}),
      possibleMultiTicketReasons: configDiagnostic.possibleMultiTicketReasons,
      scope: runtime ? "settings-and-kitchen-jobs" : "settings-only",
    },
  };
}

export interface PrintAttemptTrace {
  orderId: string;
  visibleOrderNumber: string | null;
  action: PrintAction;
  orderPrintTraceId?: string;
  actionPrintTraceId?: string;
  /** 1 for the first attempt of the action. */
  attempt: number;
  status: "started" | "succeeded" | "failed";
  error?: unknown;
}

export const autoPrintAttemptTrace = ({
  visibleOrderNumber,
  status,
  error,
  ...trace
}: Omit<PrintAttemptTrace, "visibleOrderNumber"> & { visibleOrderNumber?: string | null }): DiagnosticRecord => ({
  message: "[ManualOrderPage] auto-print attempt trace",
  details: {
    ...trace,
    visibleOrderNumber: visibleOrderNumber ?? null,
    status,
    ...(status === "failed" ? { error } : {}),
  },
});

interface TracedPrint {
  orderId: string;
  visibleOrderNumber?: string | null;
  action: PrintAction;
  orderPrintTraceId?: string;
  actionPrintTraceId?: string;
  onTrace: (record: DiagnosticRecord) => void;
  print: () => Promise<unknown>;
}

/** The print as an operation whose every run is traced. */
export function tracedPrintAction({ onTrace, print, ...fields }: TracedPrint): () => Promise<void> {
  let attempt = 0;

  return async () => {
    attempt += 1;
    const run = attempt;

    const trace = (status: PrintAttemptTrace["status"], error?: unknown) => {
      try {
        onTrace(autoPrintAttemptTrace({ ...fields, attempt: run, status, error }));
      } catch {
        // A log that fails must not keep a receipt from its customer.
      }
    };

    trace("started");

    try {
      await print();
    } catch (error) {
      trace("failed", error);
      throw error;
    }

    trace("succeeded");
  };
}

export function autoPrintErrorDiagnostic({
  action,
  error,
  ...ids
}: {
  action: PrintAction;
  error: unknown;
  orderPrintTraceId?: string;
  actionPrintTraceId?: string;
}): DiagnosticRecord {
  const diagnostic = classifyPrintError(error);

  return {
    message: "[ManualOrderPage] auto-print error diagnostic",
    details: {
      action,
      ...ids,
      error,
      diagnostic,
      retryMayDuplicatePhysicalTicket: diagnostic.retryMayDuplicatePhysicalTicket,
    },
  };
}
