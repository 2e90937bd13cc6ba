import { isRecord, isSameJson, type JsonRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import { authStore } from "@/core/session/authStore";
import { readLegacyDeviceSettings } from "./deviceConfig";
import { type DeviceSettingsPatch, mergeDeviceSettingsRecord, normalizeDeviceSettingsRecord } from "./deviceSettings";

/** A till has settings of its own in each restaurant, and under each name that the owner gives it. */
export interface DeviceContext {
  restaurantId: string | null | undefined;
  posId: string | null;
}

export const SCOPES_KEY = keptKey("caisse_device_settings_by_scope");
const UNSENT_KEY = keptKey("caisse_device_settings_unsent");

export const signedInContext = (): DeviceContext => {
  const { user, posId } = authStore.getState();
  return { restaurantId: user?.restaurantId, posId };
};

const defaultScope = ({ restaurantId }: DeviceContext) => `${restaurantId}:default`;

/** Nothing while no restaurant is signed in. */
export function scopeKey(context: DeviceContext): string | undefined {
  const { restaurantId, posId } = context;
  if (!restaurantId) return undefined;
  return posId ? `${restaurantId}:${posId}` : defaultScope(context);
}

function readMap(key: string): Record<string, DeviceSettingsPatch> {
  const stored = storage.getJson(key);
  if (!isRecord(stored)) return {};
  const entries = Object.entries(stored).filter((entry): entry is [string, JsonRecord] => isRecord(entry[1]));
  return Object.fromEntries(entries.map(([scope, patch]) => [scope, normalizeDeviceSettingsRecord(patch)]));
}

export const readDeviceSettingsScopes = (): Record<string, DeviceSettingsPatch> => readMap(SCOPES_KEY);

export function readScopedDeviceSettings(context: DeviceContext): DeviceSettingsPatch {
  const key = scopeKey(context);
  if (!key) return readLegacyDeviceSettings();
  const scopes = readDeviceSettingsScopes();
  return scopes[key] ?? scopes[defaultScope(context)] ?? readLegacyDeviceSettings();
}

/** A scope without an entry goes on from what it read until now: one change must not empty the rest. */
export function writeScopedDeviceSettings(context: DeviceContext, patch: DeviceSettingsPatch): void {
  const key = scopeKey(context);
  if (key)
    storage.setJson(SCOPES_KEY, {
      ...readDeviceSettingsScopes(),
      [key]: mergeDeviceSettingsRecord(readScopedDeviceSettings(context), patch),
    });
}

const isSameRange = (one: DeviceSettingsPatch, other: DeviceSettingsPatch): boolean =>
  isSameJson({ ...one.orderNumberSettings, next: 0 }, { ...other.orderNumberSettings, next: 0 });

/**
 * A till goes on under a new name as it was set up. One that it had before brings back what it was set to then, but for
 * the order numbers: begun anew or where they were, one would be given out twice in a day.
 */
export function carryDeviceSettings(from: DeviceContext, to: DeviceContext): void {
  const [formerKey, key] = [scopeKey(from), scopeKey(to)];
  if (!formerKey || !key) return;

  const scopes = readDeviceSettingsScopes();
  const settings = scopes[formerKey] ?? scopes[defaultScope(from)];
  const known = scopes[key];
  const orderNumberSettings = settings?.orderNumberSettings;
  if (!settings || (known && !(orderNumberSettings && isSameRange(known, settings)))) return;

  const carried = known ? { orderNumberSettings } : settings;
  storage.setJson(SCOPES_KEY, { ...scopes, [key]: { ...known, ...carried } });
  addUnsentSettings(to, { ...carried, ...(orderNumberSettings ? { isNextOrderNumberChosen: true } : {}) });
}

const hasPrinter = ({ printerCaisse, printerKitchen, kitchenPrinterRoutes }: DeviceSettingsPatch) =>
  Boolean(printerCaisse || printerKitchen || kitchenPrinterRoutes?.some(({ printerPath }) => printerPath));

/**
 * The plain keys serve every restaurant and every till that has no entry yet. Before they change hands, the restaurant
 * keeps what it had in them: else it would come back to the printers of another one.
 */
export function keepPlainSettings(context: DeviceContext): void {
  if (!context.restaurantId) return;
  const scopes = readDeviceSettingsScopes();
  const plain = readLegacyDeviceSettings();
  if (!scopes[defaultScope(context)] && hasPrinter(plain))
    storage.setJson(SCOPES_KEY, { ...scopes, [defaultScope(context)]: plain });
}

/** What the server has not confirmed yet. It survives a restart, and the server's older values. */
export const readUnsentSettings = (context: DeviceContext): DeviceSettingsPatch | undefined => {
  const key = scopeKey(context);
  return key ? readMap(UNSENT_KEY)[key] : undefined;
};

function writeUnsent(key: string, patch: DeviceSettingsPatch) {
  const { [key]: _replaced, ...others } = readMap(UNSENT_KEY);
  const left = Object.keys(patch).length > 0 ? { ...others, [key]: patch } : others;
  if (Object.keys(left).length > 0) storage.setJson(UNSENT_KEY, left);
  else storage.remove(UNSENT_KEY);
}

export function addUnsentSettings(context: DeviceContext, patch: DeviceSettingsPatch): void {
  const key = scopeKey(context);
  if (key) writeUnsent(key, { ...readUnsentSettings(context), ...patch });
}

/** Forgets what has arrived. A setting that was changed again meanwhile stays. */
export function settleSentSettings(context: DeviceContext, sent: DeviceSettingsPatch): void {
  const key = scopeKey(context);
  if (!key) return;

  const unsent = readUnsentSettings(context) ?? {};
  const isNextChosenAgain = unsent.orderNumberSettings?.next !== sent.orderNumberSettings?.next;
  const isSent = (field: string, value: unknown) =>
    field in sent &&
    isSameJson(value, sent[field as keyof DeviceSettingsPatch]) &&
    !(field === "isNextOrderNumberChosen" && isNextChosenAgain);

  writeUnsent(key, Object.fromEntries(Object.entries(unsent).filter(([field, value]) => !isSent(field, value))));
}
