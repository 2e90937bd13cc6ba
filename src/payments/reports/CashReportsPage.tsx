import { ArrowLeft, FileText, RefreshCw } from "lucide-react";
import { useEffect, useRef } from "react";
import { useNavigate } from "react-router";
import { tr } from "@/i18n";
import { cn, ds, EmptyState, PageHeader, Panel, POSButton } from "@/ui/kit";
import { guardedNavigate } from "@/ui/unsaved";
import { OpenSessionPanel } from "./OpenSessionPanel";
import { OpenTillsPanel } from "./OpenTillsPanel";
import { PeriodPanel } from "./PeriodPanel";
import { ReportView } from "./ReportView";
import { type CashReports, useCashReports } from "./useCashReports";
import { ZArchives } from "./ZArchives";

function Heading({ reports, embedded }: { reports: CashReports; embedded: boolean }) {
  const navigate = useNavigate();
  const subtitle = tr("Consolidation fiscale des ventes et clotures Z");
  const refresh = (
    <POSButton
      variant="secondary"
      size="sm"
      disabled={reports.isLoading}
      onClick={() => void reports.load()}
      className="gap-2.5 px-4"
    >
      <RefreshCw aria-hidden size={18} className={cn(reports.isLoading && "animate-spin")} />
      {tr("Actualiser")}
    </POSButton>
  );

  if (embedded) {
    return (
      <div className="flex flex-wrap items-center justify-between gap-3">
        <p className={ds.text.pageSubtitle}>{subtitle}</p>
        {refresh}
      </div>
    );
  }

  const back = (
    <button
      type="button"
      aria-label={tr("Retour")}
      title={tr("Retour")}
      onClick={() => guardedNavigate(() => void navigate("/more"))}
      className={ds.iconButton}
    >
      <ArrowLeft aria-hidden size={20} className="rtl:-scale-x-100" />
    </button>
  );

  return <PageHeader title={tr("Rapports Z officiels")} subtitle={subtitle} leading={back} actions={refresh} />;
}

const downloadLabels = () => ({ xlsx: tr("Z Excel"), html: tr("Z HTML"), csv: tr("Z CSV") });

const QuickDownloads = ({ reports }: { reports: CashReports }) => (
  <Panel as="section">
    <h2 className={ds.text.sectionTitle}>{tr("Telechargement rapide")}</h2>
    <div className="mt-3 flex gap-2">
      {(["xlsx", "html", "csv"] as const).map((format) => (
        <POSButton
          key={format}
          variant="secondary"
          size="sm"
          disabled={reports.isLoading}
          onClick={() => void reports.downloadPeriod(format)}
          className="flex-1 px-2"
        >
          {downloadLabels()[format]}
        </POSButton>
      ))}
    </div>
  </Panel>
);

/** The Z reports of days, months, quarters and years: read, frozen, printed and taken along. */
export function CashReportsPage({ embedded = false }: { embedded?: boolean }) {
  const reports = useCashReports();
  // Marks the top of the report. To scroll to the report itself would show the end of a long one.
  const start = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    if (reports.report) void start.current?.scrollIntoView({ block: "nearest", behavior: "smooth" });
  }, [reports.report]);

  return (
    <div className={cn("text-main", !embedded && "h-full overflow-y-auto bg-background")}>
      <div className={cn("flex flex-col gap-4", !embedded && "mx-auto max-w-7xl p-4 md:p-6")}>
        <Heading reports={reports} embedded={embedded} />
        <div className="grid items-start gap-4 lg:grid-cols-[24rem_1fr]">
          <div className="flex min-w-0 flex-col gap-4">
            <OpenTillsPanel isReporting={reports.isLoading || reports.isFreezing} />
            <PeriodPanel reports={reports} />
            <OpenSessionPanel />
            <QuickDownloads reports={reports} />
            <ZArchives />
          </div>
          <div className="relative min-w-0 max-lg:order-first">
            <span ref={start} className="absolute top-0 h-40 w-px scroll-my-4" />
            {reports.report ? (
              <ReportView report={reports.report} onDownload={reports.downloadShown} />
            ) : (
              <Panel className="grid min-h-80 place-items-center max-lg:hidden">
                <EmptyState
                  icon={<FileText size={40} />}
                  title={tr("Aucun rapport charge")}
                  description={tr("Selectionne une periode puis consulte ou fige un Z.")}
                />
              </Panel>
            )}
          </div>
        </div>
      </div>
    </div>
  );
}
