import { tr } from "@/i18n";
import type { TpeConfig } from "@/payments/terminal/tpeConfig";

/** How an outside service stands. */
export interface IntegrationStatus {
  state: "on" | "off" | "unknown";
  text: string;
}

const TPE_PROVIDER_LABELS = (): Readonly<Record<string, string>> => ({
  manual: tr("TPE externe / manuel"),
  stripe: tr("Stripe Terminal"),
  sumup: "SumUp",
  zettle: tr("Zettle"),
  adyen: tr("Adyen"),
  worldline: tr("Worldline"),
  generic: tr("Passerelle bancaire"),
  simulator: tr("Simulateur"),
});

export const tpeProviderLabel = (provider: string): string => TPE_PROVIDER_LABELS()[provider] ?? provider;

export function tpeIntegrationStatus(config: Pick<TpeConfig, "provider"> | null | undefined): IntegrationStatus {
  if (!config) return { state: "unknown", text: tr("Indisponible") };
  return { state: config.provider === "manual" ? "off" : "on", text: tpeProviderLabel(config.provider) };
}
