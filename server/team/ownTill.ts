import type { Context } from "../kernel/api";
import type { Session } from "../kernel/sessions";
import type { DeviceRecord } from "../model/devices";

/**
 * A member speaks for the till at which they signed in. A copied till has taken a new id since, and a session may name
 * no till at all: these speak for one at which nobody has signed in yet.
 */
export function isOwnTill(
  { store, sessions }: Pick<Context, "store" | "sessions">,
  session: Session,
  deviceId: string,
): boolean {
  if (session.deviceId === deviceId) return true;
  const isKnown =
    session.deviceId === undefined ||
    store.kind<DeviceRecord>("device").findByRef(deviceId, session.restaurantId) !== undefined;

  return isKnown && !sessions.isUsed(session, deviceId);
}
