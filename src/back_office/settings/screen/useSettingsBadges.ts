/*
 * Gathers the small counts shown beside section names in the sidebar. The number of offline
 * devices is fetched when the hook mounts and again if the right to count changes; the number of
 * zones follows the device settings store live.
 */
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { countOfflineDevices, fetchDevices } from "@/core/device/devices";
import { usePermissions } from "@/core/permissions/usePermissions";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { SettingsSectionId } from "./sections";
import type { SectionBadge } from "./SettingsSidebar";

/** What stands beside a section's name: the silent devices and the preparation zones. */
export function useSettingsBadges(): Partial<Record<SettingsSectionId, SectionBadge>> {
  const { can } = usePermissions();
  // Either right is enough; with neither, no request is sent.
  const mayCount = can("manage_employees") || can("manage_roles");
  const [offline, setOffline] = useState(0);
  useEffect(() => {
    if (!mayCount) return;
    // Cleared by the cleanup, so an answer that arrives after unmounting or after a change of
    // rights is ignored.
    let isShown = true;
    fetchDevices().then(
      (devices) => isShown && setOffline(countOfflineDevices(devices)),
      // A badge is no place for an error.
      () => undefined,
    );

    return () => {
      isShown = false;
    };
  }, [mayCount]);
  const zones = useStore(deviceSettingsStore, (state) => state.kitchenPrinterRoutes.length);

  // A count of zero adds no key, so the sidebar draws no badge instead of a "0".
  return {
    ...(offline > 0 ? { appareils: { text: String(offline), alert: true } } : {}),
    ...(zones > 0 ? { zones: { text: String(zones) } } : {}),
  };
}
