import type { Edit } from "@/core/lib/edits";
import { isOtherService } from "@/core/lib/serviceAddress";
import type { TpeConfig, TpeConfigChange, TpeProviderType } from "@/payments/terminal/tpeConfig";
import type { SumupMode } from "./terminalMethods";

/**
 * What is typed for one provider. Secrets never come back from the server: their fields are empty until somebody types.
 */
export interface TerminalConfigForm {
  merchantId: string;
  locationId: string;
  terminalId: string;
  baseUrl: string;
  sumupMode: SumupMode;
  sumupAppId: string;
  saleId: string;
  environment: "sandbox" | "production";
  apiKey: string;
  sumupAffiliateKey: string;
  gatewayApiKey: string;
  clientSecret: string;
}

type ProviderConfig = Omit<TpeConfig, "provider" | "providers">;

export const DEFAULT_SALE_ID = "POS-CAISSE";

/** What the server has for a provider, which need not be the one in use. */
export const configOfProvider = (config: TpeConfig | null, provider: TpeProviderType): ProviderConfig =>
  config?.providers?.[provider] ?? (config?.provider === provider ? config : {});

export const terminalForm = (config: ProviderConfig, appId: string): TerminalConfigForm => ({
  merchantId: config.merchantId ?? "",
  locationId: config.locationId ?? "",
  terminalId: config.terminalId ?? "",
  baseUrl: config.baseUrl ?? "",
  sumupMode: config.sumupMode === "cloud" ? "cloud" : "android_payment_switch",
  sumupAppId: config.sumupAppId || appId,
  saleId: config.saleId || DEFAULT_SALE_ID,
  environment: config.environment ?? "production",
  apiKey: "",
  sumupAffiliateKey: "",
  gatewayApiKey: "",
  clientSecret: "",
});

const filled = <Field extends string>(fields: Record<Field, string | undefined>) =>
  Object.fromEntries(Object.entries<string | undefined>(fields).filter(([, text]) => text?.trim())) as Partial<
    Record<Field, string>
  >;

/** The fields that only this provider has. */
export function buildTpeConfigPayload(provider: TpeProviderType, form: TerminalConfigForm): TpeConfigChange["extra"] {
  const { sumupMode, sumupAffiliateKey, sumupAppId, baseUrl, gatewayApiKey, clientSecret, saleId } = form;
  if (provider === "sumup") return { sumupMode, ...filled({ sumupAffiliateKey, sumupAppId }) };
  if (provider === "generic" || provider === "worldline") return filled({ baseUrl, apiKey: gatewayApiKey });
  if (provider === "zettle") return filled({ clientSecret });
  if (provider === "adyen") return filled({ saleId });
  return undefined;
}

/** A field left empty keeps what the server has. The mode of operation goes only where somebody chose one. */
export function terminalChange(
  provider: TpeProviderType,
  form: TerminalConfigForm,
  edits: Partial<TerminalConfigForm>,
  saved: ProviderConfig,
): Edit<TpeConfigChange> {
  const ids = ({ merchantId, locationId, terminalId }: ProviderConfig) =>
    filled({ merchantId, locationId, terminalId });
  const { baseUrl, sumupAppId, saleId } = saved;
  const { environment } = edits;
  const extra = buildTpeConfigPayload(provider, form);

  return {
    provider,
    ...filled({ apiKey: form.apiKey }),
    ...ids(form),
    ...(environment ? { environment } : {}),
    ...(extra ? { extra } : {}),
    ours: { startedFrom: { ...ids(saved), extra: filled({ baseUrl, sumupAppId, saleId }) } },
  };
}

/** A key is kept for the address that it was given for, and is asked for again at another one. */
export const isGatewayMoved = (saved: string | undefined, typed: string): boolean =>
  typed.trim() !== "" && isOtherService(saved, typed);
