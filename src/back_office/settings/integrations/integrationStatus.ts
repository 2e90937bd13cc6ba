import type { IntegrationStatus } from "@/back_office/shared/tpeStatus";
import { tr } from "@/i18n";
import { type DeliveryConfig, deliveryPlatformLabel } from "../delivery/deliveryConfig";
import type { ReportEmailSettings } from "../reports/reportEmails";

const unavailable = (): IntegrationStatus => ({ state: "unknown", text: tr("Indisponible") });
export const LOADING_INTEGRATION_STATUS = (): IntegrationStatus => ({ state: "unknown", text: tr("Chargement…") });

/** Without an answer nobody knows; an answer without a configuration is "not connected". */
export function deliveryIntegrationStatus(answer: { config: DeliveryConfig | null } | undefined): IntegrationStatus {
  if (!answer) return unavailable();

  const { config } = answer;
  if (!config) return { state: "off", text: tr("Non connecté") };

  const label = deliveryPlatformLabel(config.source);
  if (!config.active) return { state: "off", text: `${label} · ${tr("en pause")}` };

  return config.isReachable === false
    ? { state: "off", text: `${label} · ${tr("non configuré")}` }
    : { state: "on", text: label };
}

export function accountingIntegrationStatus(settings: ReportEmailSettings | undefined): IntegrationStatus {
  if (!settings) return unavailable();
  if (!settings.reportsEnabled) return { state: "off", text: tr("Exports manuels") };
  if (!settings.isEmailConfigured) return { state: "off", text: tr("E-mail non configuré") };

  const texts = {
    DAILY: tr("Rapport quotidien envoyé"),
    WEEKLY: tr("Rapport hebdomadaire envoyé"),
    MONTHLY: tr("Rapport mensuel envoyé"),
  };

  return { state: "on", text: texts[settings.reportFrequency] };
}

export const countActiveIntegrations = (statuses: readonly IntegrationStatus[]): number =>
  statuses.filter(({ state }) => state === "on").length;
