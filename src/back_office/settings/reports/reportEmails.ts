/*
 * Defines the settings for e-mailed reports and AI alerts, and moves them between the page and the
 * server. Whatever the server answers, on loading as on saving, passes through a normalize
 * function, so the rest of the code gets complete objects with known values. On the way out,
 * addresses are trimmed. The check of an address is a separate function, which the save functions
 * here do not call.
 */
import { getClient } from "@/core/http/client";
import { withStart } from "@/core/lib/edits";
import { asRecord, asText } from "@/core/lib/json";
import { tr } from "@/i18n";

export type ReportFrequency = "DAILY" | "WEEKLY" | "MONTHLY";
export type ReportFormat = "PDF" | "EXCEL" | "CSV";

export interface ReportEmailSettings {
  reportsEnabled: boolean;
  reportEmail: string;
  reportFrequency: ReportFrequency;
  ownerReportsEnabled: boolean;
  ownerReportEmail: string;
  ownerReportFrequency: ReportFrequency;
  reportAttachments: ReportFormat[];
  ownerReportAttachments: ReportFormat[];
  /** False: the server has no e-mail service, and nothing of this is ever sent. */
  isEmailConfigured: boolean;
}

export interface AiAlertSettings {
  aiAlertsEnabled: boolean;
  aiAlertsEmail: string;
}

/**
 * A function rather than a constant, so that tr runs when the list is shown and not when the
 * module loads. The formats need no translation and can be a constant.
 */
export const REPORT_FREQUENCIES = (): ReadonlyArray<{ value: ReportFrequency; label: string }> => [
  { value: "DAILY", label: tr("Chaque jour") },
  { value: "WEEKLY", label: tr("Chaque semaine") },
  { value: "MONTHLY", label: tr("Chaque mois") },
];

export const REPORT_FORMATS: ReadonlyArray<{ value: ReportFormat; label: string }> = [
  { value: "PDF", label: "PDF" },
  { value: "EXCEL", label: "Excel" },
  { value: "CSV", label: "CSV" },
];

const FREQUENCIES: readonly unknown[] = ["DAILY", "WEEKLY", "MONTHLY"];
/**
 * An unknown frequency becomes the fallback, which differs by recipient: weekly for
 * reportFrequency, daily for ownerReportFrequency.
 */
const normalizeReportFrequency = (value: unknown, fallback: ReportFrequency): ReportFrequency =>
  FREQUENCIES.includes(value) ? (value as ReportFrequency) : fallback;

/**
 * Keeps the order of REPORT_FORMATS and drops unknown or repeated entries: ["CSV", "PDF", "CSV"]
 * gives ["PDF", "CSV"]. An empty list stays empty, as no attachment is a valid choice; only
 * something that is no list becomes PDF.
 */
const normalizeReportFormats = (value: unknown): ReportFormat[] =>
  Array.isArray(value)
    ? REPORT_FORMATS.map((format) => format.value).filter((format) => value.includes(format))
    : ["PDF"];

/**
 * The toggles are on only for a real true, so a missing field sends nothing. isEmailConfigured
 * goes the other way: only an explicit false raises the warning.
 */
export function normalizeReportEmailSettings(raw: unknown): ReportEmailSettings {
  const given = asRecord(raw);

  return {
    reportsEnabled: given.reportsEnabled === true,
    reportEmail: asText(given.reportEmail) ?? "",
    reportFrequency: normalizeReportFrequency(given.reportFrequency, "WEEKLY"),
    ownerReportsEnabled: given.ownerReportsEnabled === true,
    ownerReportEmail: asText(given.ownerReportEmail) ?? "",
    ownerReportFrequency: normalizeReportFrequency(given.ownerReportFrequency, "DAILY"),
    reportAttachments: normalizeReportFormats(given.reportAttachments),
    ownerReportAttachments: normalizeReportFormats(given.ownerReportAttachments),
    isEmailConfigured: given.isEmailConfigured !== false,
  };
}

export function normalizeAiAlertSettings(raw: unknown): AiAlertSettings {
  const given = asRecord(raw);
  return { aiAlertsEnabled: given.aiAlertsEnabled === true, aiAlertsEmail: asText(given.aiAlertsEmail) ?? "" };
}

const REPORTS = "/api/admin/settings/reports";
const ALERTS = "/api/admin/settings/ai-alerts";

/**
 * isEmailConfigured is what the server says about itself, not a setting, so it is taken out before
 * sending.
 */
const reportsBody = ({ isEmailConfigured: _isConfigured, ...settings }: ReportEmailSettings) => ({
  ...settings,
  reportEmail: settings.reportEmail.trim(),
  ownerReportEmail: settings.ownerReportEmail.trim(),
});

export const fetchReportSettings = async (): Promise<ReportEmailSettings> =>
  normalizeReportEmailSettings((await getClient().get<unknown>(REPORTS)).data);
/**
 * Returns the settings as the server answers them, not as they were sent, so the caller should go
 * on with the result.
 */
export const saveReportSettings = async (
  settings: ReportEmailSettings,
  before: ReportEmailSettings,
): Promise<ReportEmailSettings> =>
  normalizeReportEmailSettings(
    (await getClient().put<unknown>(REPORTS, withStart(reportsBody(settings), before))).data,
  );
export const fetchAiAlertSettings = async (): Promise<AiAlertSettings> =>
  normalizeAiAlertSettings((await getClient().get<unknown>(ALERTS)).data);
export const saveAiAlertSettings = async (
  settings: AiAlertSettings,
  before: AiAlertSettings,
): Promise<AiAlertSettings> =>
  normalizeAiAlertSettings(
    (
      await getClient().put<unknown>(
        ALERTS,
        withStart({ ...settings, aiAlertsEmail: settings.aiAlertsEmail.trim() }, before),
      )
    ).data,
  );

const isValidEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text.trim());

/** What keeps an address from being saved, or nothing. */
export function emailSettingError(isEnabled: boolean, address: string, label: string): string | undefined {
  // An empty address is an error only when the sending is on. A malformed one is an error even
  // when it is off.
  const trimmed = address.trim();
  if (isEnabled && !trimmed) return tr("{{p0}} : indique une adresse e-mail pour l'activer.", { p0: label });
  return trimmed && !isValidEmail(trimmed) ? tr("{{p0}} : adresse e-mail invalide.", { p0: label }) : undefined;
}
