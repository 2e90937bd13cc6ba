import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { closeCashSession, fetchFiscalGrandTotal, fetchXReport } from "@/core/cash/cashService";
import type { OpenTill } from "@/core/cash/openTills";
import type { GrandTotal, XReport, ZReport } from "@/core/cash/reports";
import { isServerSilent, probeServerReachable } from "@/core/connection/connectionStore";
import { reportError } from "@/core/errors/reportError";
import { mayHaveBeenDone } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toNumber } from "@/core/lib/json";
import { trainingGuard } from "@/core/training/trainingMode";
import { formatDayAndTime, formatMoney, tr } from "@/i18n";
import { downloadFiscalExport } from "@/payments/fiscal/fiscalDownloads";
import { printXReport, printZReport } from "@/printing/service/reportPrints";
import { useDownload } from "@/ui/page/useDownload";
import { type CashSession, cashSessionStore } from "../session/cashSessionStore";
import { ticketPrintFailureText } from "../session/cashTexts";
import { sendUnsentMoney, unfinishedPayments } from "./unsentMoney";

export type ClosingStep = "input" | "x-report" | "report";
export type ClosingTask = "loadX" | "printX" | "printZ" | "export";

const failed = (action: string, error: unknown, message: string): string => {
  reportError(`ZReportModal:${action}`, error);
  return message;
};

const awayText = () =>
  tr("Erreur lors de la cloture : le serveur ne répond pas. La caisse reste ouverte, réessayez quand il est revenu.");

/** What a Z would lack, and what can be done about it. */
function missingText(count: number): string {
  const unfinished = unfinishedPayments();
  const p0 = count - unfinished.length;
  const onTheirWay =
    p0 > 0 &&
    tr(
      "{{p0}} opération(s) de cette caisse ne sont pas encore au serveur : elles manqueraient dans ce Z, et leur argent serait dans l'écart. Attendez un instant, ou touchez à nouveau pour clôturer sans elles.",
      { p0 },
    );
  const inHand =
    unfinished.length > 0 &&
    tr(
      "Reçu sans être encaissé : {{p0}}. Cet argent serait dans l'écart : terminez ces paiements ou rendez-le, ou touchez à nouveau pour clôturer ainsi.",
      { p0: unfinished.join(", ") },
    );

  return [onTheirWay, inHand].filter(Boolean).join(" ");
}

type CountedSession = Pick<CashSession, "openingFloat" | "openedAt" | "serverSessionId">;

/** The closing of this till's cash session, or of another till's: counted, read in advance, closed, and its report. */
export function useCashClosing(otherTill?: OpenTill) {
  const ownSession = useStore(cashSessionStore, (state) => state.session);
  const isClosingOwn = useStore(cashSessionStore, (state) => state.isClosing);
  const [isBusy, setBusy] = useState(false);
  const isClosing = isClosingOwn || isBusy;
  /** How much money of this drawer the person knows to be missing at the server. */
  const [knownUnsent, setKnownUnsent] = useState(0);
  const openSession: CountedSession | null = otherTill
    ? { openingFloat: otherTill.openingFloat, openedAt: otherTill.openedAt, serverSessionId: otherTill.sessionId }
    : ownSession;
  // The store forgets the session a moment before its report is here, and as soon as it hears of a closing whose answer
  // was lost: whoever presses again gets that one's report.
  const [closedSession, setClosedSession] = useState<CountedSession | null>(null);
  const session = openSession ?? closedSession;
  const [isSynced, setSynced] = useState(false);
  const [step, setStep] = useState<ClosingStep>("input");
  const [floatText, setFloatText] = useState("0");
  const [xReport, setXReport] = useState<XReport>();
  const [zReport, setZReport] = useState<ZReport>();
  const [grandTotal, setGrandTotal] = useState<GrandTotal>();
  const exportFile = useDownload();
  const [message, setMessage] = useState("");
  const [tasks, setTasks] = useState<readonly ClosingTask[]>([]);

  useEffect(() => {
    cashSessionStore
      .getState()
      .syncCurrentSession()
      .catch(() => undefined)
      .finally(() => setSynced(true));
  }, []);

  /** Runs one thing at a time of each kind, and says what went wrong. */
  const run = async (task: ClosingTask, work: () => Promise<string | undefined>) => {
    setTasks((current) => [...current, task]);
    setMessage("");
    setMessage((await work()) ?? "");
    setTasks((current) => current.filter((other) => other !== task));
  };

  /** The figures of the session as the server has it now; undefined without one. */
  const readXReport = async (): Promise<XReport | undefined> => {
    const current = otherTill ? openSession : await cashSessionStore.getState().syncCurrentSession();
    if (!current) return undefined;

    const report = (await fetchXReport(current.openedAt, current.serverSessionId)).xReport;
    setXReport(report);
    return report;
  };

  const noSession = () => tr("Aucune session de caisse ouverte pour le ticket X");

  const showXReport = () =>
    run("loadX", async () => {
      try {
        if (!(await readXReport())) return noSession();
        setStep("x-report");
      } catch (error) {
        return failed("xReport", error, apiErrorMessage(error, tr("Erreur lors du rapport X")));
      }
    });

  const printCurrentXReport = () =>
    run("printX", async () => {
      try {
        const report = await readXReport();
        if (!report) return noSession();
        await printXReport(report);
      } catch (error) {
        return failed("printCurrentXReport", error, ticketPrintFailureText("X", error));
      }
    });

  const printShownXReport = () =>
    run("printX", async () => {
      try {
        if (xReport) await printXReport(xReport);
      } catch (error) {
        return failed("printXReport", error, ticketPrintFailureText("X", error));
      }
    });

  /** A session that this till's store does not have, or no longer. */
  const closeCounted = async (
    { serverSessionId, openingFloat, openedAt }: CountedSession,
    closingFloat: number,
  ): Promise<ZReport> => {
    setBusy(true);

    try {
      const count = { closingFloat, openingFloat, openedAt, sessionId: serverSessionId };
      return (await closeCashSession(count, otherTill?.deviceId)).zReport;
    } finally {
      setBusy(false);
    }
  };

  /** Why this drawer is not closed yet. With money missing it is, once the person was told and presses again. */
  const findProblem = async (): Promise<string | undefined> => {
    if (isServerSilent() || !(await probeServerReachable())) return awayText();
    if (otherTill) return undefined;

    const unsent = await sendUnsentMoney();
    if (!(await probeServerReachable())) return awayText();
    if (unsent <= knownUnsent) return undefined;

    setKnownUnsent(unsent);
    return missingText(unsent);
  };

  const close = async () => {
    if (!session || trainingGuard()) return;

    setMessage("");
    setBusy(true);
    const problem = await findProblem().finally(() => setBusy(false));
    if (problem) return setMessage(problem);

    setClosedSession(session);
    const counted = Number(floatText) || 0;

    try {
      const report = await (otherTill || !cashSessionStore.getState().session
        ? closeCounted(session, counted)
        : cashSessionStore.getState().closeSession(counted));

      setZReport(report);

      // Closed a moment ago by somebody else, or by an attempt whose answer was lost: what was counted now stands
      // nowhere.
      if (toNumber(report.closingFloat) !== counted) {
        setMessage(
          tr("Cette caisse était déjà clôturée le {{p0}}, avec {{p1}} comptés : ce Z-là compte.", {
            p0: formatDayAndTime(report.closedAt),
            p1: formatMoney(report.closingFloat),
          }),
        );
      }
    } catch (error) {
      setMessage(failed("closeSession", error, apiErrorMessage(error, tr("Erreur lors de la cloture"))));
      if (!mayHaveBeenDone(error)) setClosedSession(null);
      return;
    }

    setStep("report");

    try {
      setGrandTotal((await fetchFiscalGrandTotal()).grandTotal);
    } catch (error) {
      const text = failed(
        "grandTotal",
        error,
        tr("Cloture effectuee. Le grand total cumulatif n'a pas pu etre charge."),
      );

      setMessage((current) => current || text);
    }
  };

  const printClosing = () =>
    run("printZ", async () => {
      try {
        if (zReport) await printZReport(zReport, undefined, { grandTotal });
      } catch (error) {
        return failed("printZReport", error, ticketPrintFailureText("Z", error));
      }
    });

  const exportSales = () =>
    run("export", async () => {
      try {
        await exportFile.run((signal) => downloadFiscalExport({ format: "csv" }, signal));
      } catch (error) {
        return failed("exportFiscalData", error, tr("Erreur lors de l'export"));
      }
    });

  return {
    otherTill,
    session,
    isSynced,
    isClosing,
    step,
    floatText,
    setFloatText,
    xReport,
    zReport,
    grandTotal,
    message,
    isRunning: (task: ClosingTask) => tasks.includes(task),
    showXReport,
    printCurrentXReport,
    printShownXReport,
    backToInput: () => setStep("input"),
    close,
    printClosing,
    exportSales,
    exportFile,
  };
}

export type CashClosing = ReturnType<typeof useCashClosing>;
