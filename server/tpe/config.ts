import { z } from "zod";
import { isOtherService, isWebAddress } from "@/core/lib/serviceAddress";
import { COMPTOIR, KIOSQUE } from "../demo/signIn";
import { editedParts } from "../kernel/edits";
import type { Store } from "../kernel/store";

const text = z.string().trim().max(500).nullish();

/** What the settings screen sends. A field left empty keeps the value that is there. */
export const tpeConfigChange = z.object({
  provider: z.enum(["manual", "simulator", "stripe", "sumup", "adyen", "zettle", "worldline", "generic"]),
  apiKey: text,
  merchantId: text,
  locationId: text,
  terminalId: text,
  environment: z.enum(["sandbox", "production"]).nullish(),
  extra: z
    .object({
      sumupMode: z.enum(["android_payment_switch", "cloud"]).nullish(),
      sumupAffiliateKey: text,
      sumupAppId: text,
      baseUrl: text.refine((address) => !address || isWebAddress(address), "une adresse http(s) est attendue"),
      apiKey: text,
      clientSecret: text,
      saleId: text,
    })
    .nullish(),
  startedFrom: z.object({ extra: z.record(z.string(), z.unknown()).optional() }).optional(),
});

export type TpeProvider = z.infer<typeof tpeConfigChange>["provider"];
type ProviderSettings = Partial<Record<string, string>>;

interface TpeSettings {
  provider: TpeProvider;
  /** Each provider's own: a key of one must never be sent to another. */
  providers: Partial<Record<TpeProvider, ProviderSettings>>;
}

const SETTING = "tpe";
const DEMO_RESTAURANTS: ReadonlySet<string> = new Set([COMPTOIR.id, KIOSQUE.id]);

/** A card payment that costs nobody anything must not exist in a restaurant that trades. */
export const hasSimulator = (restaurantId: string): boolean => {
  const wanted = process.env.TPE_SIMULATOR;
  return wanted ? wanted !== "false" : DEMO_RESTAURANTS.has(restaurantId);
};

const read = (store: Store, restaurantId: string): TpeSettings =>
  store.setting<TpeSettings>(restaurantId, SETTING, {
    provider: DEMO_RESTAURANTS.has(restaurantId) && hasSimulator(restaurantId) ? "simulator" : "manual",
    providers: {},
  });

export function tpeSettings(store: Store, restaurantId: string): { provider: TpeProvider; own: ProviderSettings } {
  const { provider, providers } = read(store, restaurantId);
  return { provider, own: providers[provider] ?? {} };
}

export function saveTpeSettings(
  store: Store,
  restaurantId: string,
  { provider, extra, apiKey, startedFrom, ...fields }: z.infer<typeof tpeConfigChange>,
): void {
  const { providers } = read(store, restaurantId);
  const { apiKey: gatewayKey, ...more } = editedParts(extra ?? undefined, startedFrom?.extra);
  const given = Object.entries({ ...fields, ...more, apiKey, gatewayKey }).filter((entry): entry is [string, string] =>
    Boolean(entry[1]),
  );
  const { gatewayKey: known, ...own } = providers[provider] ?? {};
  const isKept = known !== undefined && !(more.baseUrl && isOtherService(own.baseUrl, more.baseUrl));
  store.saveSetting<TpeSettings>(restaurantId, SETTING, {
    provider,
    providers: {
      ...providers,
      [provider]: { ...own, ...(isKept ? { gatewayKey: known } : {}), ...Object.fromEntries(given) },
    },
  });
}

/** What is set up for a provider, as tills may see it: of a secret only that there is one. */
function shown(provider: string, own: ProviderSettings) {
  const { apiKey, gatewayKey, clientSecret, sumupAffiliateKey, ...fields } = own;

  return {
    ...fields,
    ...(provider === "sumup" && !fields.sumupMode ? { sumupMode: "android_payment_switch" } : {}),
    hasApiKey: Boolean(apiKey),
    hasGenericApiKey: Boolean(gatewayKey),
    hasClientSecret: Boolean(clientSecret),
    hasSumupAffiliateKey: Boolean(sumupAffiliateKey),
  };
}

/** The terminal in use, and what is known of the others, for whoever changes to one of them. */
export function tpeConfigAnswer(store: Store, restaurantId: string) {
  const { provider, providers } = read(store, restaurantId);

  return {
    provider,
    ...shown(provider, providers[provider] ?? {}),
    providers: Object.fromEntries(Object.entries(providers).map(([name, own]) => [name, shown(name, own)])),
  };
}
