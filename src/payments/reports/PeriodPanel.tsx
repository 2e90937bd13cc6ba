import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { DateTimeField } from "@/ui/date";
import { ds, Panel, POSButton, SegmentButton } from "@/ui/kit";
import { type PeriodLevel, type QuickPeriod, Z_LEVEL_LABELS, zLevelName, zLevelTab } from "../session/reportPeriods";
import type { CashReports } from "./useCashReports";

const LEVELS = Object.keys(Z_LEVEL_LABELS) as PeriodLevel[];

const presets = (): Array<[QuickPeriod, string]> => [
  ["today", tr("Aujourd hui")],
  ["yesterday", tr("Hier")],
  ["week", tr("7 jours")],
  ["month", tr("30 jours")],
];

const choice = "h-11 min-w-0 flex-1 px-2 text-sm";

/** Which Z report is meant: its level and its period. */
export function PeriodPanel({ reports }: { reports: CashReports }) {
  const { level, preset, isLoading, isFreezing, hasNothingToFreeze } = reports;
  const name = zLevelName(level);
  const { can } = usePermissions();
  const freeze = hasNothingToFreeze ? tr("Aucun Z a figer") : tr("Figer le Z {{p0}}", { p0: name });

  return (
    <Panel className="flex flex-col gap-3">
      <div
        role="group"
        aria-label={tr("Niveau du Z")}
        className="grid grid-cols-2 gap-1 rounded-md border border-border p-1"
      >
        {LEVELS.map((each) => (
          <SegmentButton
            key={each}
            active={each === level}
            onClick={() => reports.chooseLevel(each)}
            className={choice}
          >
            {zLevelTab(each)}
          </SegmentButton>
        ))}
      </div>
      <div
        role="group"
        aria-label={tr("Période")}
        className="grid grid-cols-2 gap-1 rounded-md border border-border p-1"
      >
        {presets().map(([each, label]) => (
          <SegmentButton
            key={each}
            active={each === preset}
            onClick={() => reports.choosePreset(each)}
            className={choice}
          >
            {label}
          </SegmentButton>
        ))}
      </div>
      <div>
        <p className={ds.text.eyebrow}>{tr("Debut")}</p>
        <DateTimeField label={tr("Début")} value={reports.start} onChange={reports.setStart} className="mt-1" />
      </div>
      <div>
        <p className={ds.text.eyebrow}>{tr("Fin")}</p>
        <DateTimeField label={tr("Fin")} value={reports.end} onChange={reports.setEnd} className="mt-1" />
      </div>
      <POSButton variant="action" disabled={isLoading} onClick={() => void reports.load()} className="px-3">
        {tr("Consulter le Z")} {name}
      </POSButton>
      {can("close_cash_session") && (
        <POSButton
          variant="secondary"
          disabled={isFreezing || isLoading || hasNothingToFreeze}
          onClick={() => void reports.freeze()}
          className="px-3"
        >
          {isFreezing ? tr("Cloture...") : freeze}
        </POSButton>
      )}
    </Panel>
  );
}
