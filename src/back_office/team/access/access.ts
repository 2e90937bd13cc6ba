import type { Device } from "@/core/device/devices";
import { serverTime } from "@/core/time/clock";
import { tr } from "@/i18n";

export type WorkHours = { start: string; end: string } | null;

const SHOWN_MS = 30 * 86_400_000;

export const dayLabels = () => [tr("Lun"), tr("Mar"), tr("Mer"), tr("Jeu"), tr("Ven"), tr("Sam"), tr("Dim")];

/** A till that was not seen for a month is forgotten, unless the member may use it. */
export const visibleTills = (tills: readonly Device[], selected: readonly string[], now = serverTime()): Device[] =>
  tills.filter(({ identifier, active, lastHeartbeat }) => {
    const wasSeenLately = lastHeartbeat !== null && Date.parse(lastHeartbeat) >= now - SHOWN_MS;
    return selected.includes(identifier) || (active && wasSeenLately);
  });

/** An empty list is no restriction. */
export const selectedTillsFromAllowed = (allowed: readonly string[], listed: readonly string[]): string[] =>
  allowed.length === 0 ? [...listed] : allowed.filter((identifier) => listed.includes(identifier));

/**
 * Null when no till is chosen: saved like that, the member could not sign in anywhere. An empty list means every till.
 */
export function allowedDeviceIdsFromSelection(
  selection: readonly string[],
  listed: readonly string[],
): string[] | null {
  if (selection.length === 0) return null;
  return listed.every((identifier) => selection.includes(identifier)) ? [] : [...selection];
}

export const sameWorkHours = (a: WorkHours, b: WorkHours): boolean => a?.start === b?.start && a?.end === b?.end;

const hourText = (time: string) => {
  const [hour = "", minutes = ""] = time.split(":");
  return `${hour}h${minutes === "00" ? "" : minutes}`;
};

export const formatWorkHours = (hours: WorkHours): string =>
  hours ? `${hourText(hours.start)}–${hourText(hours.end)}` : tr("Présent");

export const toggledDay = (days: readonly number[], day: number): number[] =>
  days.includes(day) ? days.filter((known) => known !== day) : [...days, day].sort((a, b) => a - b);
