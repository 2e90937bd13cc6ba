/*
 * Holds the delivery connection's data shapes, the rules on its credentials and the calls to the
 * server. A loaded configuration becomes a form of plain strings through `connectionOf` and
 * `toDeliveryForm`, and goes back as a payload through `toDeliveryPayload`. Secrets travel one way
 * here: the form starts them blank, and they are sent when typed.
 */
import { knowsAdditions } from "@/core/http/additions";
import { getClient } from "@/core/http/client";
import { withStart } from "@/core/lib/edits";
import { isOtherService } from "@/core/lib/serviceAddress";
import { tr } from "@/i18n";

export type DeliveryPlatform = "UBER_EATS" | "DELIVEROO" | "JUST_EAT" | "DELIVERECT" | "OTTER" | "CUSTOM";

/**
 * Gives the order in the picker and the list that `platformOf` recognises. A new platform must be
 * added here by hand: the compiler asks for its label below, but not for its entry in this list.
 */
const PLATFORMS: readonly DeliveryPlatform[] = ["UBER_EATS", "DELIVEROO", "JUST_EAT", "DELIVERECT", "OTTER", "CUSTOM"];

/**
 * A function rather than a constant, so that `tr` runs at each call and not once when the module
 * loads.
 */
export const DELIVERY_PLATFORMS = (): ReadonlyArray<{ id: DeliveryPlatform; label: string }> => {
  const labels: Record<DeliveryPlatform, string> = {
    UBER_EATS: tr("Uber Eats"),
    DELIVEROO: tr("Deliveroo"),
    JUST_EAT: tr("Just Eat"),
    DELIVERECT: tr("Deliverect"),
    OTTER: tr("Otter"),
    CUSTOM: tr("Personnalisé"),
  };

  return PLATFORMS.map((id) => ({ id, label: labels[id] }));
};

/** The platform's name; a platform that this till does not know goes by the name that the server gives it. */
export const deliveryPlatformLabel = (source: string): string =>
  DELIVERY_PLATFORMS().find(({ id }) => id === source)?.label ?? source;

/** A connection to a platform. Of a secret the server says only whether there is one. */
interface DeliveryConnection {
  externalStoreId?: string | null;
  callbackUrl?: string | null;
  apiBaseUrl?: string | null;
  clientId?: string | null;
  hasClientSecret?: boolean;
  hasAccessToken?: boolean;
  hasRefreshToken?: boolean;
  hasWebhookSecret?: boolean;
}

export interface DeliveryConfig extends DeliveryConnection {
  active: boolean;
  source: string;
  webhookUrl?: string | null;
  uberEatsWebhookUrl?: string | null;
  deliverooWebhookUrl?: string | null;
  /** False: no platform can reach this server, whatever is set up. */
  isReachable?: boolean;
  /** What is set up for each platform that was ever saved. */
  platforms?: Partial<Record<DeliveryPlatform, DeliveryConnection>>;
}

/**
 * Every text is a string, with "" for none, so that inputs stay controlled and `trim` can be
 * called without a check.
 */
export interface DeliveryConfigForm {
  active: boolean;
  externalStoreId: string;
  callbackUrl: string;
  apiBaseUrl: string;
  clientId: string;
  accessToken: string;
  refreshToken: string;
  clientSecret: string;
  webhookSecret: string;
}

/**
 * No configuration, or a source missing from the list, gives "CUSTOM".
 */
export const platformOf = (config: DeliveryConfig | null): DeliveryPlatform =>
  PLATFORMS.find((platform) => platform === config?.source) ?? "CUSTOM";

/**
 * The platform's own entry comes first. Without one, the top-level fields serve if they belong to
 * that platform. With source "DELIVEROO" and no `platforms`, Deliveroo gets the configuration
 * itself and Uber Eats gets {}, hence a blank form.
 */
export const connectionOf = (config: DeliveryConfig | null, platform: DeliveryPlatform): DeliveryConnection =>
  config?.platforms?.[platform] ?? (config && platformOf(config) === platform ? config : {});

/**
 * Builds both the first state of the form and the "before" that a save is compared with, so the
 * two must come from the same rules. With no configuration yet, `active` starts as true.
 */
export const toDeliveryForm = (config: DeliveryConfig | null, platform: DeliveryPlatform): DeliveryConfigForm => {
  const { externalStoreId, callbackUrl, apiBaseUrl, clientId } = connectionOf(config, platform);

  return {
    active: config?.active ?? true,
    externalStoreId: externalStoreId ?? "",
    callbackUrl: callbackUrl ?? "",
    apiBaseUrl: apiBaseUrl ?? "",
    clientId: clientId ?? "",
    accessToken: "",
    refreshToken: "",
    clientSecret: "",
    webhookSecret: "",
  };
};

/**
 * Trimmed and left out of the payload when empty, so a blank field can't wipe a stored key: " k1 "
 * goes as "k1", and "  " doesn't go.
 */
const SECRETS = ["accessToken", "refreshToken", "clientSecret", "webhookSecret"] as const;

/**
 * Applied to the form and to its start alike, so spaces around a text don't count as a change. "
 * " becomes null, which clears the field.
 */
const connectionFields = ({ active, externalStoreId, callbackUrl, apiBaseUrl, clientId }: DeliveryConfigForm) => ({
  active,
  externalStoreId: externalStoreId.trim() || null,
  callbackUrl: callbackUrl.trim() || null,
  apiBaseUrl: apiBaseUrl.trim() || null,
  clientId: clientId.trim() || null,
});

/**
 * An emptied text goes as none, an empty secret not at all. The platform has no start: it says whose connection the
 * rest is.
 */
export const toDeliveryPayload = (
  source: DeliveryPlatform,
  form: DeliveryConfigForm,
  before: DeliveryConfigForm,
): Record<string, unknown> => ({
  source,
  ...withStart(connectionFields(form), connectionFields(before)),
  ...Object.fromEntries(SECRETS.map((secret) => [secret, form[secret].trim()]).filter(([, typed]) => typed)),
});

export const usesWebhookSecretField = (platform: DeliveryPlatform): boolean =>
  platform === "UBER_EATS" || platform === "DELIVEROO";

/** Whether the platform has all that it asks for, typed or stored. */
export function hasDeliveryCredentials(
  platform: DeliveryPlatform,
  form: DeliveryConfigForm,
  stored: DeliveryConnection,
): boolean {
  // `clientId` has no stored flag because its saved value is already in the form: emptied, it
  // counts as missing. An undefined flag falls back to false.
  const has = (field: "clientId" | "clientSecret" | "accessToken" | "webhookSecret", isStored = false) =>
    isStored || form[field].trim() !== "";

  // The webhook secret isn't asked for here, being optional for Uber Eats.
  if (platform === "UBER_EATS") return has("clientId") && has("clientSecret", stored.hasClientSecret);
  if (platform === "DELIVEROO")
    return has("accessToken", stored.hasAccessToken) && has("webhookSecret", stored.hasWebhookSecret);
  // The other platforms have no required keys, so no warning shows for them.
  return true;
}

/**
 * Gives "" when there is no address. Uber Eats and Deliveroo don't fall back on the general
 * `webhookUrl`, which serves the rest.
 */
export function deliveryWebhookUrl(
  { uberEatsWebhookUrl, deliverooWebhookUrl, webhookUrl }: DeliveryConfig,
  platform: DeliveryPlatform,
): string {
  if (platform === "UBER_EATS") return uberEatsWebhookUrl ?? "";
  return (platform === "DELIVEROO" ? deliverooWebhookUrl : webhookUrl) ?? "";
}

/** Our back end keeps stored keys with the address that they were given for. */
export const areKeysLeftBehind = (form: DeliveryConfigForm, stored: DeliveryConnection): boolean =>
  knowsAdditions() &&
  (["apiBaseUrl", "callbackUrl"] as const).some(
    (field) => form[field].trim() !== (stored[field] ?? "") && isOtherService(stored[field], form[field]),
  );

const PATH = "/api/delivery/admin";

/**
 * A missing `config` becomes null, which stands for no platform set up yet and not for a failure.
 */
export const fetchDeliveryConfig = async (): Promise<DeliveryConfig | null> =>
  (await getClient().get<{ config?: DeliveryConfig | null }>(`${PATH}/config`)).data.config ?? null;
export const saveDeliveryConfig = async (payload: Record<string, unknown>): Promise<DeliveryConfig> =>
  (await getClient().put<{ config: DeliveryConfig }>(`${PATH}/config`, payload)).data.config;
/**
 * Sends no body, like the test order below: unsaved edits in the form play no part in either.
 */
export const regenerateDeliverySecret = async () =>
  (await getClient().post<{ config: DeliveryConfig; secret: string }>(`${PATH}/regenerate-secret`)).data;
export const sendDeliveryTestOrder = async (): Promise<void> => void (await getClient().post(`${PATH}/test`));
