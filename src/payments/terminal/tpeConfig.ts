import { getClient } from "@/core/http/client";
import { asRecord } from "@/core/lib/json";

export type TpeProviderType = "manual" | "sumup" | "generic" | "worldline" | "zettle" | "adyen" | "stripe" | "simulator";

/** The restaurant's terminal. The server keeps the secrets, and says only whether there are any. */
export interface TpeConfig {
  provider: TpeProviderType;
  sumupMode?: "android_payment_switch" | "cloud";
  hasSumupAffiliateKey?: boolean;
  sumupAppId?: string;
  merchantId?: string;
  locationId?: string;
  terminalId?: string;
  environment?: "sandbox" | "production";
  baseUrl?: string;
  saleId?: string;
  hasApiKey?: boolean;
  hasGenericApiKey?: boolean;
  hasClientSecret?: boolean;
}

/** What a change sends: what is left out keeps the value that the server holds. */
export interface TpeConfigChange {
  provider: TpeProviderType;
  apiKey?: string;
  merchantId?: string;
  locationId?: string;
  terminalId?: string;
  environment?: "sandbox" | "production";
  extra?: Partial<Record<"sumupMode" | "sumupAffiliateKey" | "sumupAppId" | "baseUrl" | "apiKey" | "clientSecret" | "saleId", string>>;
}

export interface TpeReader {
  id: string;
  label: string;
  serialNumber?: string | null;
  status: string;
}

async function read<T>(path: string): Promise<T> {
  const { data } = await getClient().get<unknown>(`/api/admin/tpe/${path}`);
  return asRecord(data).data as T;
}

export const getTpeProviders = () => read<Array<{ type: string; displayName?: string }>>("providers");
export const getTpeReaders = () => read<TpeReader[]>("readers");
/** Null when no terminal is configured. */
export const getTpeConfig = () => read<TpeConfig | null>("config");

export async function saveTpeConfig(config: TpeConfigChange): Promise<void> {
  await getClient().put("/api/admin/tpe/config", config);
}

/** Fetched for each payment: the affiliate key is never kept on the device. */
export const fetchSumupSwitchConfig = () => read<{ affiliateKey: string; appId: string }>("sumup-payment-switch-config");
