import { useRef, useState } from "react";
import { businessStore } from "@/core/business/businessStore";
import { createPeriodClosure, fetchPeriodReport } from "@/core/cash/cashService";
import type { PeriodReport } from "@/core/cash/reports";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { currentTime } from "@/core/time/clock";
import { tr } from "@/i18n";
import {
  isSameInstant,
  type LocalRange,
  periodEndIso,
  type PeriodLevel,
  periodStartIso,
  type QuickPeriod,
  quickPeriodRange,
  zLevelPeriodRange,
} from "../session/reportPeriods";
import type { ReportFormat } from "./reportExport";
import { saveReport } from "./saveReport";

const rangeOf = (preset: QuickPeriod): LocalRange => quickPeriodRange(preset, currentTime(), businessStore.getState());

function boundsOf([start, end]: LocalRange): { from: string; to: string } {
  const { timeZone } = businessStore.getState();
  return { from: periodStartIso(start, timeZone), to: periodEndIso(end, timeZone) };
}

/** The last minute of the day, month, quarter or year in which a moment lies. */
function periodEnd(level: PeriodLevel, moment: string): string {
  const { timeZone } = businessStore.getState();
  return zLevelPeriodRange(level, new Date(periodStartIso(moment, timeZone)), { timeZone })[1];
}

interface Selection {
  level: PeriodLevel;
  preset: QuickPeriod | "custom";
  range: LocalRange;
}

function isSelected(report: PeriodReport | undefined, { level, range }: Selection): report is PeriodReport {
  if (report?.zLevel !== level || range.includes("")) return false;
  const { from, to } = boundsOf(range);
  return isSameInstant(report.from, from) && isSameInstant(report.to, to);
}

const canBeFrozen = ({ closureId, sourceClosureIds }: PeriodReport): boolean =>
  Boolean(closureId) || (sourceClosureIds?.length ?? 0) > 0;

/** The period that is asked for, its Z report, and what can be done with it. */
export function useCashReports() {
  const [selection, setSelection] = useState<Selection>(() => ({
    level: "DAILY",
    preset: "today",
    range: rangeOf("today"),
  }));
  const [report, setReport] = useState<PeriodReport>();
  const [isLoading, setLoading] = useState(false);
  const [isFreezing, setFreezing] = useState(false);
  const latest = useRef(selection);
  const { level, preset, range } = selection;
  const [start, end] = range;

  const select = (changes: Partial<Selection>) => {
    latest.current = { ...latest.current, ...changes };
    setSelection(latest.current);
    setReport(undefined);
  };

  /** The answer for a period that is no longer chosen would stand under the wrong dates. */
  const show = (asked: Selection, answer: PeriodReport) => {
    if (latest.current === asked) setReport(answer);
  };

  const isPeriodValid = (): boolean => {
    if (!start || !end) return false;
    if (Date.parse(end) >= Date.parse(start)) return true;
    toast(tr("La date de fin doit etre apres la date de debut"), "error");
    return false;
  };

  const load = async (): Promise<PeriodReport | undefined> => {
    if (!isPeriodValid()) return undefined;
    setLoading(true);

    try {
      const { report: loaded } = await fetchPeriodReport({ type: "Z", zLevel: level, ...boundsOf(range) });
      show(selection, loaded);
      return loaded;
    } catch (error) {
      toast(apiErrorMessage(error, tr("Impossible de charger le rapport caisse")), "error");
      return undefined;
    } finally {
      setLoading(false);
    }
  };

  const freeze = async () => {
    if (!isPeriodValid()) return;
    if (level === "DAILY" && (preset === "week" || preset === "month"))
      return toast(tr("Un Z journalier se fige jour par jour : choisis Aujourd hui, Hier ou une date"), "info");
    setFreezing(true);

    try {
      const current = isSelected(report, selection) ? report : await load();
      if (!current) return;
      if (!canBeFrozen(current)) return toast(tr("Aucun Z de session valide sur cette periode"), "info");

      const { report: frozen, existing } = await createPeriodClosure({ level, ...boundsOf(range) });
      show(selection, frozen);
      toast(existing ? tr("Z deja fige pour cette periode") : tr("Z periode fige et archive"), "success");
    } catch (error) {
      toast(apiErrorMessage(error, tr("Impossible de figer ce Z: verifie que les Z inferieurs existent")), "error");
    } finally {
      setFreezing(false);
    }
  };

  const save = async (wanted: PeriodReport, format: ReportFormat, done: string) => {
    try {
      await saveReport(wanted, start, end, format);
      toast(done, "success");
    } catch (error) {
      toast(
        format === "xlsx"
          ? apiErrorMessage(error, tr("Export Excel impossible (connexion au serveur requise)"))
          : tr("Erreur lors de l'export"),
        "error",
      );
    }
  };

  return {
    level,
    preset,
    start,
    end,
    report,
    isLoading,
    isFreezing,
    hasNothingToFreeze: isSelected(report, selection) && !canBeFrozen(report),
    chooseLevel: (next: PeriodLevel) =>
      select({
        level: next,
        preset: "custom",
        range: zLevelPeriodRange(next, currentTime(), businessStore.getState()),
      }),
    choosePreset: (next: QuickPeriod) => select({ preset: next, range: rangeOf(next) }),
    /** Whoever goes to the first day of another month means all of that: the end goes along, unless they chose it. */
    setStart: (next: string) => {
      const goesAlong = next && end && periodEnd(level, start || end) === end;
      select({ preset: "custom", range: [next, goesAlong ? periodEnd(level, next) : end] });
    },
    setEnd: (next: string) => select({ preset: "custom", range: [start, next] }),
    load,
    freeze,
    downloadPeriod: async (format: ReportFormat) => {
      const loaded = await load();
      if (loaded) await save(loaded, format, tr("Rapport {{p0}} telecharge", { p0: loaded.type }));
    },
    downloadShown: async (format: ReportFormat) => {
      if (report) await save(report, format, tr("Rapport Z telecharge"));
    },
  };
}

export type CashReports = ReturnType<typeof useCashReports>;
