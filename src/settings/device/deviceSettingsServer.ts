import { askAdditions } from "@/core/http/client";
import { failedAnswer } from "@/core/http/failures";
import { asRecord } from "@/core/lib/json";
import { plainClient } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { getDeviceId, regenerateDeviceId } from "@/core/session/device";
import { tr } from "@/i18n";
import {
  buildDeviceSettingsServerPayload,
  type DeviceSettingsPatch,
  normalizeDeviceSettingsRecord,
} from "./deviceSettings";

/** One save runs at a time: without an end to its wait, a dead connection would hold up all the others. */
const TIMEOUT_MS = 30_000;

/**
 * A next order number that nobody chose is where this till started from: our back end has counted on since, and keeps
 * its own.
 */
function bodyOf(change: DeviceSettingsPatch) {
  const settings = buildDeviceSettingsServerPayload(change);
  const { next } = asRecord(settings.orderNumberSettings);

  return next === undefined || change.isNextOrderNumberChosen
    ? { settings }
    : { settings, ours: { startedFrom: { settings: { orderNumberSettings: { next } } } } };
}

/**
 * Reads this till's settings from the server, or sends a change. Beside the shared client: a till whose settings
 * cannot be saved still sells, so a failure here says nothing about the server and ends no session.
 */
export async function deviceSettingsRequest(
  method: "GET" | "PUT",
  posId: string | null,
  change: DeviceSettingsPatch = {},
  canRetry = true,
): Promise<DeviceSettingsPatch | undefined> {
  const { token, apiUrl } = authStore.getState();
  if (!token) return undefined;

  const path = `${apiUrl}/api/device/settings/${encodeURIComponent(getDeviceId())}${posId ? `?posId=${encodeURIComponent(posId)}` : ""}`;
  const options = { headers: { Authorization: `Bearer ${token}` }, timeout: TIMEOUT_MS };

  try {
    const body = method === "PUT" ? bodyOf(change) : undefined;
    const { data } = await plainClient(askAdditions).request(method, path, body, options);
    return normalizeDeviceSettingsRecord(asRecord(asRecord(data).settings));
  } catch (error) {
    const { status } = failedAnswer(error);
    if (!status) throw error;
    if (status !== 409 || !canRetry)
      throw new Error(tr("Synchronisation reglages impossible ({{p0}})", { p0: status }));

    // Another till has this identifier.
    regenerateDeviceId();
    return deviceSettingsRequest(method, posId, change, false);
  }
}
