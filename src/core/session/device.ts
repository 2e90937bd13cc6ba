import { uuid } from "@/core/lib/ids";
import { keptKey, storage } from "@/core/lib/storage";

/** The server knows the open drawer by it. */
const DEVICE_ID_KEY = keptKey("brivon_device_id");
const DEVICE_NAME_KEY = keptKey("brivon_device_name");

/** Only for a device whose storage refuses writes: one identifier a call would look like a new till each time. */
let unstoredId: string | undefined;

/** A new identifier for this device, for when the server says that another till already has the present one. */
export function regenerateDeviceId(): string {
  const id = `caisse-${uuid()}`;
  unstoredId = storage.set(DEVICE_ID_KEY, id) ? undefined : id;
  return id;
}

/** This device's stable identifier, made at its first use. */
export const getDeviceId = (): string => unstoredId ?? storage.get(DEVICE_ID_KEY) ?? regenerateDeviceId();

export const setDeviceName = (name: string): void => void storage.set(DEVICE_NAME_KEY, name);

export function getDeviceName(): string {
  const stored = storage.get(DEVICE_NAME_KEY);
  if (stored !== null) return stored;

  const name = `Caisse ${globalThis.navigator?.platform || "unknown"}`;
  setDeviceName(name);
  return name;
}
