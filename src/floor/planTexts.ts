import { tr } from "@/i18n";

const MINUTE_MS = 60_000;
const OVERDUE_MS = 90 * MINUTE_MS;

/** 12min, 1h, 2h30. */
export function formatMinutes(minutes: number): string {
  if (minutes < 60) return `${minutes}min`;
  const rest = minutes % 60;
  return `${Math.floor(minutes / 60)}h${rest === 0 ? "" : rest}`;
}

export function formatElapsed(since: string | Date, now: Date): string {
  const minutes = Math.floor((now.getTime() - new Date(since).getTime()) / MINUTE_MS);
  return minutes < 1 ? tr("Maintenant") : formatMinutes(minutes);
}

/** A table that has been open for an hour and a half is worth a look. */
export const isTableOverdue = (openedAt: string | Date, now: Date): boolean => now.getTime() - new Date(openedAt).getTime() >= OVERDUE_MS;

export const reservationChipLabel = (time: string, partySize: number): string => `${time} · ${partySize} pers.`;
