import { businessToday } from "@/core/business/today";
import { shiftDateKey } from "@/core/time";
import { tr } from "@/i18n";
import { formatDay, monthOf, shiftMonth } from "./calendar";

/** Days and times as texts; all four empty for no range, `to` empty for the single day `from`. */
export interface DateRange {
  from: string;
  to: string;
  fromTime: string;
  toTime: string;
}

export const EMPTY_RANGE: DateRange = { from: "", to: "", fromTime: "", toTime: "" };

export interface RangePreset {
  id: string;
  label: string;
  from: string;
  to: string;
}

export function dateRangePresets(today = businessToday()): RangePreset[] {
  const yesterday = shiftDateKey(today, 1);
  const month = monthOf(today);

  return [
    { id: "today", label: tr("Aujourd'hui"), from: today, to: today },
    { id: "yesterday", label: tr("Hier"), from: yesterday, to: yesterday },
    { id: "7d", label: tr("7 derniers jours"), from: shiftDateKey(today, 6), to: today },
    { id: "month", label: tr("Ce mois"), from: month, to: today },
    { id: "lastMonth", label: tr("Mois dernier"), from: shiftMonth(month, -1), to: shiftDateKey(month, 1) },
  ];
}

export const dayTimePresets = () => [
  { id: "allDay", label: tr("Toute la journée"), fromTime: "", toTime: "" },
  { id: "lunch", label: tr("Midi"), fromTime: "11:00", toTime: "15:00" },
  { id: "evening", label: tr("Soir"), fromTime: "18:00", toTime: "23:45" },
];

export function describeRange({ from, to, fromTime, toTime }: DateRange, withTimes: boolean): string {
  if (!from) return "";
  const days =
    !to || to === from ? formatDay(from, "short") : `${formatDay(from, "short")} → ${formatDay(to, "short")}`;

  return withTimes && (fromTime || toTime) ? `${days} · ${fromTime || "00:00"}–${toTime || "23:59"}` : days;
}
