import { FileDown, Printer } from "lucide-react";
import type { OpenTill } from "@/core/cash/openTills";
import type { XReport, ZReport } from "@/core/cash/reports";
import { usePermissions } from "@/core/permissions/usePermissions";
import { formatTime, tr } from "@/i18n";
import { resolveZGrandTotal } from "@/printing/service/receiptPayload";
import { ds, POSButton } from "@/ui/kit";
import { DownloadStatus } from "@/ui/page/DownloadStatus";
import { SalesSummaryBlock } from "../session/SalesSummaryBlock";
import { ClosingMessage } from "./ClosingMessage";
import { OpenTills, useOtherOpenTills } from "./OpenTills";
import { CashDifferenceRow, type ReportRow, ReportRows } from "./ReportRows";
import type { CashClosing } from "./useCashClosing";

const body = "min-h-0 flex-1 space-y-4 overflow-y-auto overscroll-contain px-5 py-4";
const footer = "flex shrink-0 flex-wrap gap-2 border-t border-border px-5 py-3";

/** What both reports of a session say. */
const figuresOf = (report: XReport | ZReport, revenueLabel: string): ReportRow[] => [
  [revenueLabel, report.totalRevenue, "bold"],
  [tr("Espèces"), report.totalCash],
  [tr("Carte"), report.totalCard],
  [tr("Commandes"), report.totalOrders, "count"],
  [tr("Pourboires"), report.totalTips],
  [tr("Entrees caisse"), report.totalMovementsIn],
  [tr("Sorties caisse"), report.totalMovementsOut],
  [tr("Especes attendues"), report.expectedCash],
];

/** The figures of the session so far; it stays open. */
export function XReportView({ closing }: { closing: CashClosing }) {
  const { xReport: report } = closing;
  if (!report) return null;
  const isPrinting = closing.isRunning("printX");

  return (
    <>
      <div className={body}>
        <p className="rounded-md bg-info-solid/10 p-3 text-center text-sm text-info">
          {tr("Rapport provisoire — la caisse reste ouverte")}
        </p>
        <ReportRows rows={figuresOf(report, tr("CA en cours"))} />
        <SalesSummaryBlock sales={report.sales} />
        <p className="text-sm text-muted">
          {tr("Depuis")} {formatTime(report.openedAt)}
        </p>
        <ClosingMessage text={closing.message} />
      </div>
      <footer className={footer}>
        <POSButton
          variant="action"
          disabled={isPrinting}
          onClick={() => void closing.printShownXReport()}
          className="flex-1"
        >
          <Printer aria-hidden size={18} className="shrink-0" />
          {isPrinting ? tr("Impression...") : tr("Imprimer ticket X")}
        </POSButton>
      </footer>
    </>
  );
}

/** The frozen report of the session that was just closed. */
export function ZReportView({
  closing,
  onClose,
  onCountOther,
}: {
  closing: CashClosing;
  onClose: () => void;
  onCountOther: (till: OpenTill) => void;
}) {
  const { zReport: report } = closing;
  const { can } = usePermissions();
  const openTills = useOtherOpenTills();
  if (!report) return null;

  // On paper only French fiscal law asks for it; whoever closes wants to see it everywhere.
  const total = resolveZGrandTotal(report, closing.grandTotal, true);
  const [isExporting, isPrinting] = [closing.isRunning("export"), closing.isRunning("printZ")];

  return (
    <>
      <div className={body}>
        <ReportRows
          rows={[
            ...figuresOf(report, tr("CA session")),
            [tr("Fond ouverture"), report.openingFloat],
            [tr("Fond fermeture"), report.closingFloat],
          ]}
        >
          <CashDifferenceRow value={report.cashDifference} />
        </ReportRows>
        <SalesSummaryBlock sales={report.sales} />
        {total && (
          <section className="rounded-lg bg-surface-2 p-3">
            <h3 className={ds.text.sectionTitle}>{tr("Grand total cumulatif (toutes sessions)")}</h3>
            <ReportRows
              rows={[
                [tr("CA total"), total.totalRevenue, "bold"],
                [tr("Especes total"), total.totalCash],
                [tr("Carte total"), total.totalCard],
                [tr("Commandes total"), total.totalOrders, "count"],
                [tr("Remboursements"), total.totalRefunds > 0 ? total.totalRefunds : undefined, "error"],
              ]}
            />
          </section>
        )}
        <OpenTills of={openTills} onCount={onCountOther} />
        <DownloadStatus download={closing.exportFile} />
        <ClosingMessage text={closing.message} />
      </div>
      <footer className={footer}>
        {can("fiscal_exports") && (
          <POSButton variant="secondary" disabled={isExporting} onClick={() => void closing.exportSales()}>
            <FileDown aria-hidden size={18} />
            {isExporting ? tr("Export...") : tr("CSV")}
          </POSButton>
        )}
        <POSButton
          variant="secondary"
          disabled={isPrinting}
          onClick={() => void closing.printClosing()}
          className="min-w-0 flex-1 px-3"
        >
          <Printer aria-hidden size={18} className="shrink-0" />
          {isPrinting ? tr("Impression...") : tr("Imprimer ticket Z")}
        </POSButton>
        <POSButton variant="action" onClick={onClose}>
          {tr("Fermer")}
        </POSButton>
      </footer>
    </>
  );
}
