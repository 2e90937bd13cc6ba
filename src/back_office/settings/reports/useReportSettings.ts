import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { refusal, RefusedEntry, useSettingsDraft } from "@/ui/settings";
import {
  type AiAlertSettings,
  emailSettingError,
  fetchAiAlertSettings,
  fetchReportSettings,
  type ReportEmailSettings,
  saveAiAlertSettings,
  saveReportSettings,
} from "./reportEmails";

const told = async <T>(answer: Promise<T>): Promise<T> => {
  try {
    return await answer;
  } catch (error) {
    reportError("ReportSettings:load", error);
    throw error;
  }
};

const requireAddresses = (...problems: ReadonlyArray<string | undefined>) => {
  const problem = problems.find(Boolean);
  if (problem) throw new RefusedEntry(problem);
};

/**
 * What is sent by itself: each of the two is saved for itself, so that one refused address does not hold up the other.
 */
export function useReportSettings() {
  const reports = useSettingsDraft<ReportEmailSettings>("report-emails", {
    load: () => told(fetchReportSettings()),
    save: async (wanted, before) => {
      requireAddresses(
        emailSettingError(wanted.reportsEnabled, wanted.reportEmail, tr("Comptable")),
        emailSettingError(wanted.ownerReportsEnabled, wanted.ownerReportEmail, tr("Patron")),
      );
      return saveReportSettings(wanted, before);
    },
    onRefused: refusal("ReportSettings:saveReports", tr("Impossible d'enregistrer les rapports")),
  });
  const alerts = useSettingsDraft<AiAlertSettings>("ai-alerts", {
    load: () => told(fetchAiAlertSettings()),
    save: async (wanted, before) => {
      requireAddresses(emailSettingError(wanted.aiAlertsEnabled, wanted.aiAlertsEmail, tr("Alertes")));
      return saveAiAlertSettings(wanted, before);
    },
    onRefused: refusal("ReportSettings:saveAlerts", tr("Impossible d'enregistrer les alertes")),
  });

  const save = async (): Promise<boolean> => {
    const isAllSaved = (await Promise.all([reports.save(), alerts.save()])).every(Boolean);
    if (isAllSaved) toast(tr("Réglages enregistrés"), "success");
    return isAllSaved;
  };

  return {
    reports,
    alerts,
    /** Both as one, for the save bar. */
    both: {
      isDirty: reports.isDirty || alerts.isDirty,
      isSaving: reports.isSaving || alerts.isSaving,
      save,
      discard: () => {
        reports.discard();
        alerts.discard();
      },
    },
  };
}
