import { authStore } from "@/core/session/authStore";
import {
  addUnsentSettings,
  readScopedDeviceSettings,
  readUnsentSettings,
  scopeKey,
  settleSentSettings,
  signedInContext,
  writeScopedDeviceSettings,
} from "./deviceScopes";
import { type DeviceSettingsPatch, type DeviceSettingsSync, mergeDeviceSettingsRecord } from "./deviceSettings";
import { deviceSettingsRequest } from "./deviceSettingsServer";

/* Kept in French: the screen that shows the status translates it. */
const SAVED_HERE = "Sauvegarde locale effectuee";
const SYNCED = "Synchronise serveur";
const FAILED = "Synchronisation serveur impossible";

interface SyncedStore {
  showStatus: (sync: DeviceSettingsSync) => void;
  /** The settings changed by more than a setter: the whole record is new. */
  replace: (record: DeviceSettingsPatch, posId: string | null) => void;
}

/** Keeps the server's copy of this till's settings and the device's own in step. */
export function createSettingsSync({ showStatus, replace }: SyncedStore) {
  let isSending = false;
  /** Counts changes made and changes confirmed: an answer asked for before one of them is out of date. */
  let revision = 0;

  const show = (status: DeviceSettingsSync["status"], message: string) =>
    showStatus({ status, message, updatedAt: Date.now() });

  /**
   * Names the session that asked. An answer that comes after somebody else has signed in is dropped: the new session
   * asks for its own settings.
   */
  const sessionKey = () => {
    const { apiUrl, token } = authStore.getState();
    return [scopeKey(signedInContext()), apiUrl, token].join(" ");
  };

  const showFailure = (error: unknown) => show("error", (error instanceof Error && error.message) || FAILED);

  /** Sends what the server does not have yet, one request at a time and the latest values only. */
  const sendUnsent = async (): Promise<void> => {
    if (isSending) return;
    isSending = true;

    for (;;) {
      const context = signedInContext();
      const session = sessionKey();
      const change = authStore.getState().token ? readUnsentSettings(context) : undefined;
      if (!change) break;

      try {
        await deviceSettingsRequest("PUT", context.posId, change);
      } catch (error) {
        if (session !== sessionKey()) continue;
        showFailure(error);
        break;
      }

      settleSentSettings(context, change);
      revision += 1;
      if (session === sessionKey() && !readUnsentSettings(context)) show("synced", SYNCED);
    }

    isSending = false;
  };

  return {
    /** Whether the server still lacks a change of this till. */
    hasPendingSave: () => isSending || readUnsentSettings(signedInContext()) !== undefined,

    sendUnsent,

    save: (change: DeviceSettingsPatch): void => {
      show("local", SAVED_HERE);
      revision += 1;
      const context = signedInContext();
      addUnsentSettings(context, change);
      // With nobody signed in, the device's copy is all there is.
      if (context.restaurantId && authStore.getState().token) void sendUnsent();
    },

    /** Takes over the server's copy, and lays over it what the server does not have yet. */
    pull: async (): Promise<void> => {
      const context = signedInContext();
      const session = sessionKey();
      if (!context.restaurantId) return;

      let remote: DeviceSettingsPatch | undefined;
      let asked: number;

      try {
        do {
          asked = revision;
          remote = await deviceSettingsRequest("GET", context.posId);
          if (session !== sessionKey()) return;
        } while (asked !== revision);
      } catch (error) {
        if (session === sessionKey()) showFailure(error);
        return;
      }

      if (remote && Object.keys(remote).length > 0) {
        const merged = mergeDeviceSettingsRecord(readScopedDeviceSettings(context), {
          ...remote,
          ...readUnsentSettings(context),
        });

        writeScopedDeviceSettings(context, merged);
        replace(merged, context.posId);
      }

      if (readUnsentSettings(context)) void sendUnsent();
      else if (remote && Object.keys(remote).length > 0) show("synced", SYNCED);
    },
  };
}
