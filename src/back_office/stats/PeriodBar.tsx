import { Printer, RefreshCw } from "lucide-react";
import { toast } from "@/core/notify/notifStore";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { downloadFecExport, downloadFiscalExport } from "@/payments/fiscal/fiscalDownloads";
import { PeriodPicker, type Period } from "@/ui/date";
import { cn, POSButton } from "@/ui/kit";
import { DownloadStatus } from "@/ui/page/DownloadStatus";
import { useDownload } from "@/ui/page/useDownload";

/** The period that the figures are of, and the files for the accountant. */
export function PeriodBar({
  period,
  isLoading,
  onRefresh,
}: {
  period: Period;
  isLoading: boolean;
  onRefresh: () => void;
}) {
  const file = useDownload();
  const { from, to, fromTime, toTime } = period;
  const { can } = usePermissions();

  const run = async (download: (signal: AbortSignal) => Promise<void>, done: string, failed: string) => {
    try {
      if (await file.run(download)) toast(done, "success");
    } catch {
      toast(failed, "error");
    }
  };

  const exports: ReadonlyArray<readonly [string, () => void]> = [
    [
      "Excel",
      () =>
        void run(
          (signal) => downloadFiscalExport({ from, to, format: "xlsx" }, signal),
          tr("Export Excel telecharge"),
          tr("Erreur export"),
        ),
    ],
    [
      "CSV",
      () =>
        void run(
          (signal) => downloadFiscalExport({ from, to, format: "csv" }, signal),
          tr("Export periode telecharge"),
          tr("Erreur export"),
        ),
    ],
    [
      "FEC",
      () =>
        void run((signal) => downloadFecExport({ from, to }, signal), tr("FEC telecharge"), tr("Erreur export FEC")),
    ],
  ];

  return (
    // It would take half of a phone's screen if it stayed there, and all of it on one that is held sideways.
    <div className="z-10 flex flex-wrap items-center gap-2 border-b border-border bg-surface px-4 py-2 sm:sticky sideways:static sm:top-0 md:px-6 print:hidden">
      {/* Its fields and the buttons share the lines. */}
      <PeriodPicker period={period} withTimes className="contents" />
      <div className="ms-auto flex gap-2 max-sm:ms-0">
        <DownloadStatus download={file} />
        {can("fiscal_exports") &&
          exports.map(([label, start]) => (
            <POSButton key={label} variant="secondary" size="sm" disabled={file.isRunning} onClick={start}>
              {label}
            </POSButton>
          ))}
        <POSButton
          variant="secondary"
          size="sm"
          title={tr("Imprimer")}
          aria-label={tr("Imprimer")}
          onClick={() => window.print()}
        >
          <Printer aria-hidden size={18} />
        </POSButton>
        <POSButton
          variant="secondary"
          size="sm"
          title={tr("Actualiser")}
          aria-label={tr("Actualiser")}
          disabled={isLoading}
          onClick={onRefresh}
        >
          <RefreshCw aria-hidden size={18} className={cn(isLoading && "animate-spin")} />
        </POSButton>
      </div>
      {/* The figures on the screen are those of the hours, and the books go by whole days. */}
      {can("fiscal_exports") && (fromTime || toTime) && (
        <p role="status" className="order-last basis-full text-sm text-muted">
          {tr("Excel, CSV et FEC contiennent les journées entières, sans tenir compte des heures choisies.")}
        </p>
      )}
    </div>
  );
}
