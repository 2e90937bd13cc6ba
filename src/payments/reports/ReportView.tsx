import { Lock, Printer, TriangleAlert } from "lucide-react";
import type { PeriodReport } from "@/core/cash/reports";
import { reportError } from "@/core/errors/reportError";
import { toNumber } from "@/core/lib/json";
import { notifStore } from "@/core/notify/notifStore";
import { formatMoney, tr } from "@/i18n";
import { printZReport } from "@/printing/service/reportPrints";
import { cn, ds, Panel, POSButton } from "@/ui/kit";
import { formatMovementReason, ticketPrintFailureText } from "../session/cashTexts";
import { Z_LEVEL_LABELS, zLevelName } from "../session/reportPeriods";
import { SalesSummaryBlock } from "../session/SalesSummaryBlock";
import { reportDateText } from "./reportExport";
import type { CashReports } from "./useCashReports";

const levelName = (level: PeriodReport["zLevel"]): string =>
  level && level in Z_LEVEL_LABELS ? zLevelName(level as keyof typeof Z_LEVEL_LABELS) : tr("periode");

async function print(report: PeriodReport) {
  const { addNotif } = notifStore.getState();

  try {
    await printZReport(report);
    addNotif(tr("Ticket Z imprime"), "success");
  } catch (error) {
    reportError("CashReportsPage:printLoadedZReport", error);
    addNotif(ticketPrintFailureText("Z", error), "error");
  }
}

function Figure({
  label,
  value,
  isLarge,
  isAlert,
}: {
  label: string;
  value: string;
  isLarge?: boolean;
  isAlert?: boolean;
}) {
  return (
    <div className={cn("rounded-md bg-surface-2 p-3", isLarge && "col-span-2", isAlert && "bg-error/10")}>
      <dt className={cn("text-xs text-muted", isAlert && "text-error")}>{label}</dt>
      <dd
        className={cn(
          "truncate font-display font-bold tabular-nums",
          isLarge ? "text-2xl" : "text-lg",
          isAlert ? "text-error" : "text-main",
        )}
      >
        {value}
      </dd>
    </div>
  );
}

function Figures({ report }: { report: PeriodReport }) {
  const money = (value: unknown): string => (value === undefined || value === null ? "-" : formatMoney(value));

  return (
    <dl className="grid grid-cols-2 gap-2 sm:grid-cols-3 xl:grid-cols-4">
      <Figure isLarge label={tr("CA total TTC")} value={money(report.totalRevenue)} />
      <Figure label={tr("Commandes")} value={String(report.totalOrders)} />
      <Figure label={tr("Espèces")} value={money(report.totalCash)} />
      <Figure label={tr("Carte/TPE")} value={money(report.totalCard)} />
      <Figure label={tr("Pourboires")} value={money(report.totalTips)} />
      <Figure label={tr("Entrees")} value={money(report.totalMovementsIn)} />
      <Figure label={tr("Sorties")} value={money(report.totalMovementsOut)} />
      <Figure label={tr("Especes attendues")} value={money(report.expectedCash)} />
      <Figure label={tr("Fond debut")} value={money(report.openingFloat)} />
      <Figure label={tr("Fond fin")} value={money(report.closingFloat)} />
      <Figure
        label={tr("Ecart")}
        value={money(report.cashDifference)}
        isAlert={Math.abs(toNumber(report.cashDifference)) >= 0.01}
      />
    </dl>
  );
}

function LiveTotals({ report }: { report: PeriodReport }) {
  const { liveTotals } = report;
  if (!liveTotals) return null;
  const text = [
    tr("Ce Z a ete fige avant la fin des ventes de sa periode : il indique"),
    formatMoney(report.totalRevenue),
    tr("pour"),
    report.totalOrders,
    tr("commande(s), alors que la periode compte"),
    formatMoney(liveTotals.totalRevenue),
    tr("pour"),
    liveTotals.totalOrders,
    tr("commande(s). Le Z journalier officiel (Comptabilite) reprend les ventes reelles."),
  ].join(" ");

  return (
    <p role="status" className="flex gap-2 rounded-md bg-warning-solid/15 p-3 text-sm text-warning">
      <TriangleAlert aria-hidden size={18} className="mt-0.5 shrink-0" />
      <span>{text}</span>
    </p>
  );
}

const Movements = ({ movements }: Pick<PeriodReport, "movements">) => (
  <section className="rounded-lg border border-border p-3">
    <h3 className={ds.text.sectionTitle}>{tr("Mouvements de caisse")}</h3>
    {movements.length === 0 && <p className="mt-2 text-sm text-muted">{tr("Aucun mouvement sur cette periode.")}</p>}
    {movements.length > 0 && (
      <ul className="mt-1 max-h-96 divide-y divide-border overflow-y-auto text-sm">
        {movements.map(({ id, createdAt, type, reason, amount }) => (
          <li key={id} className="flex flex-wrap items-baseline gap-x-3 py-2">
            <span className="tabular-nums text-muted">{reportDateText(createdAt)}</span>
            <span className={cn("font-semibold", type === "IN" ? "text-success" : "text-error")}>{type}</span>
            <span className="min-w-0 flex-1 break-words">{formatMovementReason(reason)}</span>
            <span className="font-semibold tabular-nums">{formatMoney(amount)}</span>
          </li>
        ))}
      </ul>
    )}
  </section>
);

/** A Z report on screen, with the ways to take it along. */
export function ReportView({ report, onDownload }: { report: PeriodReport; onDownload: CashReports["downloadShown"] }) {
  return (
    <Panel as="article" padding="lg" className="flex flex-col gap-4">
      <header className="flex flex-wrap items-start justify-between gap-3">
        <div>
          <h2 className="font-display text-xl font-bold text-main">
            Z {levelName(report.zLevel)}
            {report.zNumber ? ` #${report.zNumber}` : ""}
          </h2>
          <p className="text-sm tabular-nums text-muted">
            {reportDateText(report.from)} - {reportDateText(report.to)}
          </p>
          {report.closureId && (
            <p className="mt-1 flex items-center gap-1.5 text-sm text-success">
              <Lock aria-hidden size={14} className="shrink-0" />
              <span>
                {tr("Z fige le")} {reportDateText(report.generatedAt)}{" "}
                {tr("— montants enregistres, non recalcules (NF525)")}
              </span>
            </p>
          )}
        </div>
        <div className="flex flex-wrap gap-2">
          <POSButton
            variant="action"
            size="sm"
            onClick={() => void print(report)}
            className="border border-border px-4"
          >
            <Printer aria-hidden size={18} />
            {tr("Ticket Z")}
          </POSButton>
          {(["xlsx", "csv", "html"] as const).map((format) => (
            <POSButton
              key={format}
              variant="secondary"
              size="sm"
              onClick={() => void onDownload(format)}
              className="px-4"
            >
              {format === "xlsx" ? "Excel" : format.toUpperCase()}
            </POSButton>
          ))}
        </div>
      </header>
      <LiveTotals report={report} />
      <Figures report={report} />
      <SalesSummaryBlock sales={report.sales} />
      <Movements movements={report.movements} />
    </Panel>
  );
}
