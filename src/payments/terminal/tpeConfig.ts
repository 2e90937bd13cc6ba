import { getClient } from "@/core/http/client";
import type { Edit } from "@/core/lib/edits";
import { asRecord } from "@/core/lib/json";

export type TpeProviderType =
  | "manual"
  | "sumup"
  | "generic"
  | "worldline"
  | "zettle"
  | "adyen"
  | "stripe"
  | "simulator";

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
  /** What is set up for each provider that was ever saved. */
  providers?: Partial<Record<TpeProviderType, Omit<TpeConfig, "provider" | "providers">>>;
}

export interface OfferedTpeProvider {
  type: string;
  displayName?: string;
  /** The ways to reach it that the server knows; all when left out. */
  modes?: string[];
}

/** What a change sends: what is left out keeps the value that the server holds. */
export interface TpeConfigChange {
  provider: TpeProviderType;
  apiKey?: string;
  merchantId?: string;
  locationId?: string;
  terminalId?: string;
  environment?: "sandbox" | "production";
  extra?: Partial<
    Record<"sumupMode" | "sumupAffiliateKey" | "sumupAppId" | "baseUrl" | "apiKey" | "clientSecret" | "saleId", string>
  >;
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

export const getTpeProviders = () => read<OfferedTpeProvider[]>("providers");
export const getTpeReaders = () => read<TpeReader[]>("readers");
/** Null when no terminal is configured. */
export const getTpeConfig = () => read<TpeConfig | null>("config");

/** Gives back what the server has now. A plain server does not answer with it. */
export async function saveTpeConfig(config: Edit<TpeConfigChange>): Promise<TpeConfig | null> {
  const { data } = await getClient().put<unknown>("/api/admin/tpe/config", config);
  const saved = asRecord(asRecord(data).data);
  return saved.providers ? (saved as unknown as TpeConfig) : getTpeConfig();
}

/** Fetched for each payment: the affiliate key is never kept on the device. */
export const fetchSumupSwitchConfig = () =>
  read<{ affiliateKey: string; appId: string }>("sumup-payment-switch-config");
