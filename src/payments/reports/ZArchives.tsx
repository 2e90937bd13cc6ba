import { Printer, RefreshCw } from "lucide-react";
import { useState } from "react";
import { listCashClosures } from "@/core/cash/cashService";
import type { PeriodReport, ZLevel } from "@/core/cash/reports";
import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { notifStore } from "@/core/notify/notifStore";
import { dateLocale, formatMoney, tr } from "@/i18n";
import { printZReport } from "@/printing/service/reportPrints";
import { ds, Panel, SegmentButton } from "@/ui/kit";
import { useLoaded } from "@/ui/page/useLoaded";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { reprintCashClosure } from "../session/cashClosures";

const levels = (): Array<[ZLevel, string]> => [
  ["SESSION", tr("Sessions")],
  ["DAILY", tr("Jours")],
  ["MONTHLY", tr("Mois")],
];

const timeText = (moment: string | null | undefined): string =>
  moment
    ? new Date(moment).toLocaleString(dateLocale(), {
        day: "2-digit",
        month: "2-digit",
        year: "numeric",
        hour: "2-digit",
        minute: "2-digit",
      })
    : "";

function Archive({
  report,
  isReprinting,
  onReprint,
}: {
  report: PeriodReport;
  isReprinting: boolean;
  onReprint: () => void;
}) {
  return (
    <li className="flex items-center gap-2 py-2">
      <div className="min-w-0 flex-1">
        <p className="font-semibold tabular-nums text-main">
          Z #{report.zNumber} · {formatMoney(report.totalRevenue, { compact: true })}
        </p>
        <p className="text-xs tabular-nums text-muted">
          {[timeText(report.openedAt), timeText(report.closedAt)].join(" → ")}
        </p>
      </div>
      <button
        type="button"
        disabled={isReprinting || !report.closureId}
        onClick={onReprint}
        className={`${ds.button.base} ${ds.button.secondary} ${ds.focusRing} h-11 min-w-28 shrink-0 px-3 text-sm`}
      >
        <Printer aria-hidden size={16} />
        {isReprinting ? "..." : tr("Reimprimer")}
      </button>
    </li>
  );
}

/** The closings that were made, to print them again. */
export function ZArchives() {
  const [level, setLevel] = useState<ZLevel>("SESSION");
  const [reprinted, setReprinted] = useState<string>();
  const { value, isLoading, reload } = useLoaded(level, async () => {
    try {
      return await listCashClosures(level);
    } catch (error) {
      notifStore.getState().addNotif(apiErrorMessage(error, tr("Impossible de charger les Z archives")), "error");
      return [];
    }
  });
  const list = isLoading ? undefined : value;

  const reprint = async (closureId: string) => {
    const { addNotif } = notifStore.getState();
    setReprinted(closureId);

    try {
      await printZReport(await reprintCashClosure(closureId), undefined, { isDuplicate: true });
      addNotif(tr("Duplicata du Z imprime"), "success");
    } catch (error) {
      reportError("CashReportsPage:reprintClosure", error);
      addNotif(apiErrorMessage(error, tr("Reimpression impossible")), "error");
    } finally {
      setReprinted(undefined);
    }
  };

  return (
    <Panel as="section">
      <header className="flex items-center justify-between">
        <h2 className={ds.text.sectionTitle}>{tr("Z archives")}</h2>
        <button
          type="button"
          aria-label={tr("Actualiser")}
          title={tr("Actualiser")}
          onClick={reload}
          className={`${ds.iconButton} -my-2 -me-2`}
        >
          <RefreshCw aria-hidden size={18} />
        </button>
      </header>
      <div role="group" aria-label={tr("Niveau du Z")} className="mt-2 flex gap-1 rounded-md border border-border p-1">
        {levels().map(([each, label]) => (
          <SegmentButton
            key={each}
            active={each === level}
            onClick={() => setLevel(each)}
            className="h-11 flex-1 px-2 text-sm"
          >
            {label}
          </SegmentButton>
        ))}
      </div>
      {!list && (
        <div className="mt-2">
          <PlaceholderRows count={3} />
        </div>
      )}
      {list?.length === 0 && <p className="py-6 text-center text-sm text-muted">{tr("Aucun Z enregistre.")}</p>}
      {list && list.length > 0 && (
        <ul className="mt-2 max-h-96 divide-y divide-border overflow-y-auto overscroll-contain">
          {list.map((report, index) => (
            <Archive
              key={report.closureId ?? index}
              report={report}
              isReprinting={report.closureId !== undefined && report.closureId === reprinted}
              onReprint={() => report.closureId && void reprint(report.closureId)}
            />
          ))}
        </ul>
      )}
    </Panel>
  );
}
