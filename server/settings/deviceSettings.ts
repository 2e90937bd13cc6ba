import { asRecord, isRecord } from "@/core/lib/json";
import type { Store } from "../kernel/store";

/** How a till is set up for printing and numbering. A till that goes by several names has a set-up under each. */
type Settings = Record<string, unknown>;

const records = (store: Store) => store.kind<{ id: string; settings: Settings }>("device-settings");
const idOf = (deviceId: string, posId: string | undefined) => JSON.stringify([deviceId, posId ?? ""]);

export const deviceSettings = (store: Store, restaurantId: string, deviceId: string, posId?: string): Settings =>
  records(store).find(restaurantId, idOf(deviceId, posId))?.settings ?? {};

/**
 * Changes the given settings and keeps the others, the next order number among them: it changes only where somebody
 * chose one.
 */
export function saveDeviceSettings(
  store: Store,
  restaurantId: string,
  deviceId: string,
  posId: string | undefined,
  changes: Settings,
): Settings {
  const known = deviceSettings(store, restaurantId, deviceId, posId);
  const { orderNumberSettings } = changes;
  const numbering = isRecord(orderNumberSettings)
    ? { orderNumberSettings: { ...asRecord(known.orderNumberSettings), ...orderNumberSettings } }
    : {};
  const settings = { ...known, ...changes, ...numbering };
  return records(store).put(restaurantId, { id: idOf(deviceId, posId), settings }).settings;
}
