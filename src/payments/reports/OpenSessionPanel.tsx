import { Printer } from "lucide-react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { fetchXReport } from "@/core/cash/cashService";
import { reportError } from "@/core/errors/reportError";
import { notifStore } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { printXReport } from "@/printing/service/reportPrints";
import { ds, Panel, POSButton } from "@/ui/kit";
import { cashSessionStore } from "../session/cashSessionStore";
import { ticketPrintFailureText } from "../session/cashTexts";
import { reportDateText } from "./reportExport";

/** The interim ticket of this till's open session. */
export function OpenSessionPanel() {
  const session = useStore(cashSessionStore, (state) => state.session);
  const [isChecking, setChecking] = useState(true);
  const [isPrinting, setPrinting] = useState(false);
  const { addNotif } = notifStore.getState();

  useEffect(() => {
    cashSessionStore
      .getState()
      .syncCurrentSession()
      .catch(() => undefined)
      .finally(() => setChecking(false));
  }, []);

  const print = async () => {
    setPrinting(true);

    try {
      const current = await cashSessionStore.getState().syncCurrentSession();
      if (!current) return addNotif(tr("Aucune session de caisse ouverte pour le ticket X"), "error");
      await printXReport((await fetchXReport(current.openedAt, current.serverSessionId)).xReport);
      addNotif(tr("Ticket X imprime"), "success");
    } catch (error) {
      reportError("CashReportsPage:printOpenXReport", error);
      addNotif(ticketPrintFailureText("X", error), "error");
    } finally {
      setPrinting(false);
    }
  };

  const state = session
    ? tr("Session ouverte depuis {{p0}}", { p0: reportDateText(session.openedAt) })
    : tr("Aucune session ouverte.");

  return (
    <Panel as="section">
      <h2 className={ds.text.sectionTitle}>{tr("Ticket X session ouverte")}</h2>
      <p className="mt-1 text-sm text-muted">{isChecking ? tr("Verification de la session...") : state}</p>
      <POSButton
        variant="secondary"
        disabled={isChecking || isPrinting || !session}
        onClick={() => void print()}
        className="mt-3 w-full"
      >
        <Printer aria-hidden size={18} />
        {tr("Imprimer ticket X")}
      </POSButton>
    </Panel>
  );
}
