/*
 * Lists devices of one kind with their icon, subtitle and status. The caller filters the devices
 * and gives the time, and that one `now` serves the sorting, the status and the subtitle, so they
 * agree within a render. A long list starts shortened, with a row that opens and closes it.
 */
import { ChefHat, type LucideIcon, Monitor, ScreenShare } from "lucide-react";
import { type ReactNode, useState } from "react";
import { type Device, deviceStatus } from "@/core/device/devices";
import { getDeviceId } from "@/core/session/device";
import { tr, trPlural } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { SettingsRow, SettingsSection, type Tone, ToneIcon } from "@/ui/settings";
import { DEVICE_STATUS_LABELS, deviceSubtitle, sortDevices } from "./deviceList";

/**
 * With 9 devices, 6 are shown and the row offers 3 more. With 4, `hidden` is -2 and there is no
 * row.
 */
const SHOWN_AT_FIRST = 6;

/**
 * Keyed by the device type, so a new type without an icon fails to compile.
 */
const ICONS: Readonly<Record<Device["type"], { icon: LucideIcon; tone: Tone }>> = {
  CAISSE: { icon: Monitor, tone: "ventes" },
  KDS: { icon: ChefHat, tone: "coral" },
  QUEUE_DISPLAY: { icon: ScreenShare, tone: "blue" },
};
/**
 * Must have a tone for each status that `deviceStatus` returns.
 */
const PILLS = { online: "success", offline: "warning", disabled: "neutral" } as const;

interface DeviceStatusRowProps {
  icon: ReactNode;
  name: string;
  subtitle: string;
  pill: { label: string; tone: "success" | "warning" | "neutral" };
}

/**
 * Knows nothing of `Device`, which lets the kiosks use the same row.
 */
export const DeviceStatusRow = ({ icon, name, subtitle, pill }: DeviceStatusRowProps) => (
  <div className="flex min-h-14 items-center gap-3 px-4 py-2">
    {icon}
    <span className="min-w-0 flex-1">
      <span className="block truncate text-[15px] font-medium text-main">{name}</span>
      <span className="block truncate text-[13px] text-muted">{subtitle}</span>
    </span>
    <span className={cn(ds.badge.base, ds.badge[pill.tone])}>
      <span aria-hidden className="size-1.5 rounded-full bg-current" />
      {pill.label}
    </span>
  </div>
);

/** The devices of one kind, those at work first. */
export function DeviceGroup({ title, devices, now }: { title: string; devices: readonly Device[]; now: number }) {
  const [isExpanded, setExpanded] = useState(false);
  // Comes after `useState`, because hooks must run in the same order on every render, even for an
  // empty group.
  if (devices.length === 0) return null;

  const sorted = sortDevices(devices, now);
  // Counted from the full list whether it is open or not, so the row stays there to close it
  // again.
  const hidden = sorted.length - SHOWN_AT_FIRST;

  return (
    <SettingsSection title={title}>
      {(isExpanded ? sorted : sorted.slice(0, SHOWN_AT_FIRST)).map((device) => {
        const status = deviceStatus(device, now);
        const { icon, tone } = ICONS[device.type];

        return (
          <DeviceStatusRow
            key={device.id}
            icon={<ToneIcon icon={icon} tone={tone} />}
            name={device.identifier === getDeviceId() ? `${device.name} ${tr("(cet appareil)")}` : device.name}
            subtitle={deviceSubtitle(device, now)}
            pill={{ label: DEVICE_STATUS_LABELS()[status], tone: PILLS[status] }}
          />
        );
      })}
      {hidden > 0 && (
        <SettingsRow
          label={
            isExpanded
              ? tr("Réduire la liste")
              : trPlural(hidden, "Afficher l'autre appareil", "Afficher les {{n}} autres appareils")
          }
          expanded={isExpanded}
          onClick={() => setExpanded(!isExpanded)}
        />
      )}
    </SettingsSection>
  );
}
