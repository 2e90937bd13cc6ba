import { randomBytes } from "node:crypto";
import { z } from "zod";
import { isOtherService, isWebAddress } from "@/core/lib/serviceAddress";
import type { Store } from "../kernel/store";

const text = z.string().trim().max(500);
const address = text.refine(isWebAddress, "une adresse http(s) est attendue").nullable();
const source = z.enum(["UBER_EATS", "DELIVEROO", "JUST_EAT", "DELIVERECT", "OTTER", "CUSTOM"]);

/** What the platform is sent. The webhook's secret only checks what comes from there. */
const SENT_SECRETS = ["clientSecret", "accessToken", "refreshToken"] as const;
type Secret = (typeof SENT_SECRETS)[number] | "webhookSecret";
const secret = text.min(1).optional();

/** What is left out keeps its value. */
export const deliveryChange = z.object({
  active: z.boolean().optional(),
  source,
  externalStoreId: text.nullable().optional(),
  callbackUrl: address.optional(),
  apiBaseUrl: address.optional(),
  clientId: text.nullable().optional(),
  clientSecret: secret,
  accessToken: secret,
  refreshToken: secret,
  webhookSecret: secret,
});

type Source = z.infer<typeof source>;
type Connection = Partial<
  Record<"externalStoreId" | "callbackUrl" | "apiBaseUrl" | "clientId" | Secret, string | null>
>;

interface DeliverySettings {
  active: boolean;
  source: Source;
  /** Each platform's own: a key of one must never be sent to another. */
  platforms: Partial<Record<Source, Connection>>;
}

const SETTING = "delivery-platform";
const read = (store: Store, restaurantId: string) =>
  store.setting<DeliverySettings | null>(restaurantId, SETTING, null);

/** A connection as tills may see it: of a secret only that there is one. */
const shown = (connection: Connection = {}) => ({
  externalStoreId: connection.externalStoreId ?? null,
  callbackUrl: connection.callbackUrl ?? null,
  apiBaseUrl: connection.apiBaseUrl ?? null,
  clientId: connection.clientId ?? null,
  hasClientSecret: Boolean(connection.clientSecret),
  hasAccessToken: Boolean(connection.accessToken),
  hasRefreshToken: Boolean(connection.refreshToken),
  hasWebhookSecret: Boolean(connection.webhookSecret),
});

export function deliveryAnswer(store: Store, restaurantId: string) {
  const settings = read(store, restaurantId);
  if (!settings) return null;
  const { active, source: chosen, platforms } = settings;

  return {
    active,
    source: chosen,
    ...shown(platforms[chosen]),
    platforms: Object.fromEntries(Object.entries(platforms).map(([name, connection]) => [name, shown(connection)])),
    // No platform can reach this back end, which has no address on the internet.
    isReachable: false,
    webhookUrl: null,
    uberEatsWebhookUrl: null,
    deliverooWebhookUrl: null,
  };
}

export function saveDelivery(
  store: Store,
  restaurantId: string,
  { active, source: chosen, ...changes }: z.infer<typeof deliveryChange>,
) {
  const known = read(store, restaurantId);
  const before = known?.platforms[chosen] ?? {};
  const isElsewhere = (["apiBaseUrl", "callbackUrl"] as const).some(
    (field) => changes[field] !== undefined && isOtherService(before[field], changes[field]),
  );
  const kept = isElsewhere
    ? Object.fromEntries(Object.entries(before).filter(([field]) => !SENT_SECRETS.some((name) => name === field)))
    : before;

  store.saveSetting<DeliverySettings>(restaurantId, SETTING, {
    active: active ?? known?.active ?? true,
    source: chosen,
    platforms: { ...known?.platforms, [chosen]: { ...kept, ...changes } },
  });
  return deliveryAnswer(store, restaurantId);
}

/** A new secret, shown this once. */
export function regenerateWebhookSecret(store: Store, restaurantId: string): string | undefined {
  const known = read(store, restaurantId);
  if (!known) return undefined;

  const webhookSecret = randomBytes(32).toString("base64url");
  store.saveSetting<DeliverySettings>(restaurantId, SETTING, {
    ...known,
    platforms: { ...known.platforms, [known.source]: { ...known.platforms[known.source], webhookSecret } },
  });
  return webhookSecret;
}
